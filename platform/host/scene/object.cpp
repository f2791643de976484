/*
 * Implements the default answers of scene objects and the objects that the host itself provides: a
 * mesh object, a box of lines, a solid box, a stack with modifiers and a camera. Display, hit
 * testing and bounding boxes take a node, whose object matrix at the given time carries the
 * object's own space into the world. Setters correct the values where limits exist, renew what is
 * derived from them and then notify dependents. Save and Load pass plain floats through two shared
 * helpers, which match values by their position in the list.
 */
#include "platform/host/scene/object.h"

#include <algorithm>
#include <cmath>

#include "platform/host/base/matrix3.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"

namespace {

constexpr Class_ID DERIVED_CLASS(0x300, 0);

const HostClassDesc dummyClass(
    "Dummy", SUPER_CLASS_DUMMY, DUMMY_CLASS, [] { return static_cast<ReferenceTarget*>(new DummyObject); },
    true);
const HostClassDesc boxClass(
    "Box", SUPER_CLASS_GEOMETRY, BOX_CLASS, [] { return static_cast<ReferenceTarget*>(new BoxObject); },
    true);
const HostClassDesc derivedClass("Derived Object", SUPER_CLASS_DERIVED_OBJECT, DERIVED_CLASS,
                                 [] { return static_cast<ReferenceTarget*>(new DerivedObject); });
const HostClassDesc cameraClass(
    "Camera", SUPER_CLASS_CAMERA, CAMERA_CLASS,
    [] { return static_cast<ReferenceTarget*>(new CameraObject); }, true);

constexpr uint16_t CHUNK_VALUES = 1;

// Objects of the host store a few floats in one chunk.
IOResult SaveFloats(ISave* save, std::initializer_list<float> values) {
    // All values share one chunk and carry no names, so each Load must list its floats in the
    // order of its Save. DummyObject, for example, uses low x, y, z and then high x, y, z.
    save->StartChunk(CHUNK_VALUES);
    for (float value : values) save->Write(value);
    save->FinishChunk();
    return IO_OK;
}

IOResult LoadFloats(ILoad* load, std::initializer_list<float*> values) {
    while (true) {
        IOResult result = load->NextChunk();
        // Running out of chunks is the normal end, also for an object that stored none; its values
        // then stay as they were.
        if (result == IO_END) return IO_OK;
        if (result != IO_OK) return result;
        if (load->ChunkId() == CHUNK_VALUES)
            for (float* value : values) {
                // Starting from the present value means that a read which delivers nothing writes
                // the old number back.
                float stored = *value;
                result = load->Read(stored);
                // A NaN or an infinity from the file is dropped and the value before it stays,
                // since boxes and meshes are computed from these numbers.
                if (std::isfinite(stored)) *value = stored;
            }
        // The chunk is left before the result is checked, so a failed read leaves it too. Chunks
        // with another id are passed over here unread.
        load->LeaveChunk();
        if (result != IO_OK) return result;
    }
}

}  // namespace

int CreateMouseCallBack::proc(ViewExp*, int, int, int, IPoint2, Matrix3&) {
    return 1;
}

// Defaults

int BaseObject::Display(int, INode*, ViewExp*, int) {
    return 0;
}
int BaseObject::HitTest(int, INode*, int, int, int, IPoint2*, ViewExp*) {
    return 0;
}
void BaseObject::GetWorldBoundBox(int, INode*, ViewExp*, Box3& box) {
    // The box is the caller's, so it is emptied rather than left with old contents.
    box.SetEmpty();
}
void BaseObject::LocalBox(int, INode*, ViewExp*, Box3& box) {
    box.SetEmpty();
}
void BaseObject::Snap(int, INode*, SnapInfo*, IPoint2*, ViewExp*) {}
CreateMouseCallBack* BaseObject::CreateCallback() {
    return nullptr;
}
const char* BaseObject::ObjectName() {
    return "Object";
}

ObjectState Object::Evaluate(int) {
    return ObjectState{this};
}
Interval Object::ObjectValidity(int) {
    return Interval::AllTime();
}
int Object::CanConvertToType(Class_ID id) {
    // The comparison goes through the virtual ClassID, so a derived class matches its own id
    // without overriding this.
    return id == ClassID();
}
Object* Object::ConvertToType(int, Class_ID) {
    return nullptr;
}
void Object::GetDeformBBox(int, Box3& box, Matrix3*, int) {
    box.SetEmpty();
}
int Object::IntersectRay(int, Ray&, float&, Point3&) {
    return 0;
}
int Object::TakesMapping() {
    return 0;
}
void Object::ApplyUVWMap(int, float, float, float, int, int, int, int, const Matrix3&, int) {}
int Object::IsRenderable() {
    return 0;
}
void Object::DefaultNodeName(CStr& name) {
    // ObjectName is virtual, so a box gets the node name "Box" with no override of this method.
    name = CStr(ObjectName());
}
void Object::DropCaches() {}

unsigned GeomObject::SuperClassID() {
    return SUPER_CLASS_GEOMETRY;
}
int GeomObject::TakesMapping() {
    return 1;
}
int GeomObject::IsRenderable() {
    return 1;
}
Mesh* GeomObject::GetRenderMesh(int, INode*, ViewExp*, bool& deleteIt) {
    // Set even though there is no mesh, because the caller may pass an uninitialised flag and look
    // at it afterwards.
    deleteIt = false;
    return nullptr;
}

// MeshObject

int MeshObject::Display(int t, INode* node, ViewExp* view, int flags) {
    GraphicsWindow* window = view->Graphics();
    // The mesh is kept in the object's space, so the window needs this node's matrix before
    // anything is drawn.
    window->SetTransform(node->ObjectMatrix(t));
    RECT damage = view->DamageRect();
    // Bit 0 of the flags limits drawing to the damaged rectangle; without it a null pointer is
    // passed. The rectangle is a local copy that lives until render returns.
    mesh.render(window, window->CurrentMaterial(), flags & 1 ? &damage : nullptr);
    return 1;
}

int MeshObject::HitTest(int t, INode* node, int type, int crossing, int flags, IPoint2* points,
                        ViewExp* view) {
    GraphicsWindow* window = view->Graphics();
    window->SetTransform(node->ObjectMatrix(t));
    HitRegion region;
    MakeHitRegion(region, type, crossing, 4, points);
    return mesh.select(window, window->CurrentMaterial(), &region, flags & HIT_STOP_AT_FIRST);
}

void MeshObject::GetWorldBoundBox(int t, INode* node, ViewExp*, Box3& box) {
    Matrix3 matrix = node->ObjectMatrix(t);
    // The matrix goes into the mesh's own computation, unlike in DummyObject, which transforms a
    // finished box.
    box = mesh.getBoundingBox(&matrix);
}

void MeshObject::LocalBox(int, INode*, ViewExp*, Box3& box) {
    box = mesh.getBoundingBox();
}

void MeshObject::Snap(int t, INode* node, SnapInfo* info, IPoint2* point, ViewExp* view) {
    Matrix3 matrix = node->ObjectMatrix(t);
    // The window and the mesh get the same matrix, so that screen distances and world positions
    // refer to the same place.
    view->Graphics()->SetTransform(matrix);
    mesh.snap(view->Graphics(), info, point, matrix);
}

void MeshObject::GetDeformBBox(int, Box3& box, Matrix3* transform, int) {
    box = mesh.getBoundingBox(transform);
}

int MeshObject::IntersectRay(int, Ray& ray, float& distance, Point3& normal) {
    return mesh.IntersectRay(ray, distance, normal);
}

Mesh* MeshObject::GetRenderMesh(int, INode*, ViewExp*, bool& deleteIt) {
    // The mesh is a member, so the caller must not delete it, and the pointer is good only as long
    // as the object lives.
    deleteIt = false;
    return &mesh;
}

// DummyObject

void DummyObject::SetBox(const Box3& newBox) {
    box = newBox;
    // The box has no animation, so the change holds for all time.
    NotifyDependents(Interval::AllTime(), PART_GEOMETRY, MESSAGE_CHANGED);
}

int DummyObject::Display(int t, INode* node, ViewExp* view, int) {
    if (box.IsEmpty()) return 0;
    GraphicsWindow* window = view->Graphics();
    window->SetTransform(node->ObjectMatrix(t));
    const Point3& colour = window->CurrentMaterial()->colour;
    window->SetLineColour(colour.x, colour.y, colour.z);
    const Point3 ends[2] = {box.Min(), box.Max()};
    // The three bits of a corner's number choose low or high on each axis: bit 0 for x, bit 1 for
    // y, bit 2 for z. Corner 5, binary 101, has the high x, the low y and the high z.
    auto corner = [&](int i) { return Point3(ends[i & 1].x, ends[i >> 1 & 1].y, ends[i >> 2].z); };
    // An edge runs from a corner whose axis bit is clear to the one where it is set, so each of
    // the 12 edges is drawn once. Corner 0 starts three edges, to 1, 2 and 4, and corner 7 starts
    // none.
    for (int i = 0; i < 8; ++i)
        for (int axis : {1, 2, 4})
            if (!(i & axis)) {
                const Point3 edge[2] = {corner(i), corner(i | axis)};
                window->Polyline(2, edge, nullptr, 0, nullptr);
            }
    return 1;
}

// Runs Display in pick mode and asks the window whether a line met the region, so the lines that
// can be picked are exactly those that are drawn.
int DummyObject::HitTest(int t, INode* node, int type, int crossing, int, IPoint2* points, ViewExp* view) {
    GraphicsWindow* window = view->Graphics();
    HitRegion region;
    MakeHitRegion(region, type, crossing, 4, points);
    window->SetHitRegion(&region);
    int limits = window->RenderLimits();
    window->SetRenderLimits((limits & ~GraphicsWindow::LIMIT_PAINT) | GraphicsWindow::LIMIT_PICK);
    // An earlier hit must be cleared before drawing, or it would count for this object.
    window->ClearHit();
    Display(t, node, view, 0);
    // The window is shared with other drawing, so its former limits are put back.
    window->SetRenderLimits(limits);
    return window->WasHit();
}

void DummyObject::GetWorldBoundBox(int t, INode* node, ViewExp*, Box3& world) {
    world = box * node->ObjectMatrix(t);
}
void DummyObject::LocalBox(int, INode*, ViewExp*, Box3& local) {
    local = box;
}
void DummyObject::GetDeformBBox(int, Box3& out, Matrix3* transform, int) {
    // Without a transform the answer is in the object's own space.
    out = transform ? box * *transform : box;
}
const char* DummyObject::ObjectName() {
    return "Dummy";
}
unsigned DummyObject::SuperClassID() {
    return SUPER_CLASS_DUMMY;
}
Class_ID DummyObject::ClassID() {
    return DUMMY_CLASS;
}
void DummyObject::GetClassName(CStr& out) {
    out = CStr("Dummy");
}

ReferenceTarget* DummyObject::Clone(RemapDir& remap) {
    auto* clone = new DummyObject;
    clone->box = box;
    BaseClone(this, clone, remap);
    return clone;
}

IOResult DummyObject::Save(ISave* save) {
    const Point3 &low = box.Min(), &high = box.Max();
    return SaveFloats(save, {low.x, low.y, low.z, high.x, high.y, high.z});
}

IOResult DummyObject::Load(ILoad* load) {
    Point3 low = box.Min(), high = box.Max();
    IOResult result = LoadFloats(load, {&low.x, &low.y, &low.z, &high.x, &high.y, &high.z});
    // Corners that the file lacks keep their present values, for a new object -10 and 10 on each
    // axis.
    box = Box3(low, high);
    return result;
}

// BoxObject

BoxObject::BoxObject() {
    Build();
}

void BoxObject::Build() {
    // The inherited MeshObject methods look only at the mesh, so this must follow every change of
    // size. The default size of 25 gives a box from -12.5 to 12.5 on each axis.
    BuildBox(mesh, Box3(size * -0.5f, size * 0.5f));
}

void BoxObject::SetSize(float length, float width, float height) {
    // The arguments come as length, width, height but are stored as x, y, z: SetSize(10, 20, 5)
    // gives a size of (20, 10, 5). Negative numbers become 0.
    size = Point3(std::max(width, 0.0f), std::max(length, 0.0f), std::max(height, 0.0f));
    Build();
    NotifyDependents(Interval::AllTime(), PART_GEOMETRY, MESSAGE_CHANGED);
}

const char* BoxObject::ObjectName() {
    return "Box";
}
Class_ID BoxObject::ClassID() {
    return BOX_CLASS;
}
void BoxObject::GetClassName(CStr& out) {
    out = CStr("Box");
}

ReferenceTarget* BoxObject::Clone(RemapDir& remap) {
    auto* clone = new BoxObject;
    clone->size = size;
    // The constructor has already built a mesh of the default size, which must be replaced after
    // the size is copied.
    clone->Build();
    BaseClone(this, clone, remap);
    return clone;
}

IOResult BoxObject::Save(ISave* save) {
    return SaveFloats(save, {size.x, size.y, size.z});
}

IOResult BoxObject::Load(ILoad* load) {
    IOResult result = LoadFloats(load, {&size.x, &size.y, &size.z});
    // Built even after a failed read, because some of the sizes may have been replaced by then.
    Build();
    return result;
}

// DerivedObject

DerivedObject::~DerivedObject() {
    // Must happen here: in a base destructor, virtual calls no longer reach this class's NumRefs,
    // GetReference and SetReference.
    DeleteAllRefsFromMe();
}

ReferenceTarget* DerivedObject::ModifierAt(int i) const {
    return i >= 0 && i < ModifierCount() ? modifiers[static_cast<size_t>(i)] : nullptr;
}

void DerivedObject::AddModifier(ReferenceTarget* modifier) {
    // Reference 0 is the base and modifier k has number k + 1. With two modifiers the new one gets
    // number 3, one past the last, which SetReference takes as an append.
    if (modifier) ReplaceReference(1 + ModifierCount(), modifier);
}

void DerivedObject::SetBase(Object* object) {
    ReplaceReference(0, object);
}

ObjectState DerivedObject::Evaluate(int t) {
    // The base may be a derived object itself, so the call goes down the stack to the first object
    // that answers for itself. With no base the state holds null.
    return base ? base->Evaluate(t) : ObjectState();
}
int DerivedObject::Display(int t, INode* node, ViewExp* view, int flags) {
    // Drawing, hit testing and the two node boxes are passed to the base. Questions such as
    // IsRenderable and GetDeformBBox keep the defaults of Object here, so put them to the object
    // that Evaluate returns.
    return base ? base->Display(t, node, view, flags) : 0;
}
int DerivedObject::HitTest(int t, INode* node, int type, int crossing, int flags, IPoint2* points,
                           ViewExp* view) {
    return base ? base->HitTest(t, node, type, crossing, flags, points, view) : 0;
}
void DerivedObject::GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) {
    base ? base->GetWorldBoundBox(t, node, view, box) : box.SetEmpty();
}
void DerivedObject::LocalBox(int t, INode* node, ViewExp* view, Box3& box) {
    base ? base->LocalBox(t, node, view, box) : box.SetEmpty();
}

unsigned DerivedObject::SuperClassID() {
    return SUPER_CLASS_DERIVED_OBJECT;
}
Class_ID DerivedObject::ClassID() {
    return DERIVED_CLASS;
}
void DerivedObject::GetClassName(CStr& out) {
    out = CStr("Derived Object");
}
int DerivedObject::NumRefs() {
    return 1 + ModifierCount();
}
ReferenceTarget* DerivedObject::GetReference(int i) {
    return i == 0 ? base : ModifierAt(i - 1);
}

void DerivedObject::SetReference(int i, ReferenceTarget* target) {
    if (i == 0) {
        auto* object = dynamic_cast<Object*>(target);
        // A target that is no Object leaves the base alone, while null clears it.
        if (object || !target) base = object;
    } else if (i > 0 && i <= ModifierCount()) {
        // Null is stored as well and keeps its place, so the modifiers behind it keep their
        // numbers.
        modifiers[static_cast<size_t>(i) - 1] = target;
    } else if (i == 1 + ModifierCount() && target) {
        modifiers.push_back(target);
    }
}

ReferenceTarget* DerivedObject::Clone(RemapDir& remap) {
    auto* clone = new DerivedObject;
    // The order must be ascending, because SetReference appends only at the number one past the
    // last and ignores higher ones.
    for (int i = 0; i < NumRefs(); ++i) clone->ReplaceReference(i, remap.CloneRef(GetReference(i)));
    BaseClone(this, clone, remap);
    return clone;
}

// CameraObject

void CameraObject::SetFieldOfView(float radians) {
    // Keeps the angle above zero and below a half turn, which is about 3.14: a request for 3.5
    // becomes 3.0.
    fieldOfView = std::clamp(radians, 0.01f, 3.0f);
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

const char* CameraObject::ObjectName() {
    return "Camera";
}
unsigned CameraObject::SuperClassID() {
    return SUPER_CLASS_CAMERA;
}
Class_ID CameraObject::ClassID() {
    return CAMERA_CLASS;
}
void CameraObject::GetClassName(CStr& out) {
    out = CStr("Camera");
}

ReferenceTarget* CameraObject::Clone(RemapDir& remap) {
    auto* clone = new CameraObject;
    clone->fieldOfView = fieldOfView;
    BaseClone(this, clone, remap);
    return clone;
}

IOResult CameraObject::Save(ISave* save) {
    return SaveFloats(save, {fieldOfView});
}

IOResult CameraObject::Load(ILoad* load) {
    float stored = fieldOfView;
    IOResult result = LoadFloats(load, {&stored});
    // A file may hold an angle outside the limits, so it passes the same ones as in
    // SetFieldOfView, here without a message to dependents.
    fieldOfView = std::clamp(stored, 0.01f, 3.0f);
    return result;
}
