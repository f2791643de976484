/*
 * Keeps the mesh of one body part in step with the style, kind, dimensions and link numbers that
 * describe it. Setters and Load only empty the validity interval and notify dependents; the mesh
 * is rebuilt by UpdateMesh when display, picking, bounds, rendering or conversion next needs it.
 * BuildMesh then hands over to the builder of the style and declares the result valid for all
 * time. Conversion gives away new objects with copies of the mesh. Files and clones carry the
 * describing values, not the mesh.
 */
#include "kavel/geometry/skel_object.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "kavel/geometry/part_kinds.h"
#include "kavel/geometry/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/mesh_convert.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// These numbers stand in scene files, so they must keep their values. The old shape chunk is only
// read; Save writes the other two.
constexpr uint16_t CHUNK_OLD_SHAPE = 0x2601, CHUNK_SHAPE = 0x2602, CHUNK_STYLE = 0x2603;

// The first result that isn't good, of reading or writing one value after the other.
template <class... Value>
IOResult ReadAll(ILoad& load, Value&... values) {
    // The comma fold goes from left to right, and after the first failure the remaining values are
    // skipped and keep what they held.
    IOResult result = IO_OK;
    ((result == IO_OK ? void(result = load.Read(values)) : void()), ...);
    return result;
}

template <class... Value>
IOResult WriteChunk(ISave& save, uint16_t id, Value... values) {
    // The order and the types of the arguments are the layout of the chunk, and Load must read
    // them back in the same way. The chunk is finished even when a write fails, so that it doesn't
    // stay open.
    IOResult result = IO_OK;
    save.StartChunk(id);
    ((result == IO_OK ? void(result = save.Write(values)) : void()), ...);
    save.FinishChunk();
    return result;
}

// No edge stays hidden in the polygon mesh, not even the diagonal of a quad, and nothing starts
// out selected.
void ClearFlags(MNMesh& mesh) {
    for (MNMesh::Edge& edge : mesh.edges)
        edge.flags &= ~uint32_t(MNMesh::EDGE_INVISIBLE | MNMesh::FLAG_SELECTED);
    for (MNMesh::Vertex& vertex : mesh.vertices) vertex.flags &= ~uint32_t(MNMesh::FLAG_SELECTED);
    for (MNMesh::Polygon& face : mesh.faces) face.flags &= ~uint32_t(MNMesh::FLAG_SELECTED);
}

}  // namespace

// Sets both values before the one notification, so no dependent sees the new style with the old
// kind.
void SkelObject::SetStyleAndKind(int newStyle, int newKind) {
    style = newStyle;
    kind = newKind;
    MeshChanged();
}

// What the two numbers measure depends on the kind: half widths for a box, radius and half height
// for the mark of the centre of mass, the lengths behind and before the ankle for a foot.
void SkelObject::SetDimensions(float first, float second) {
    dim1 = first;
    dim2 = second;
    MeshChanged();
}

void SkelObject::SetLinkInfo(int link, int links) {
    linkIndex = link;
    linkCount = links;
    MeshChanged();
}

// The interval must be emptied before the notification: a dependent that asks for the mesh while
// being notified would otherwise get the old one.
void SkelObject::MeshChanged() {
    validity.SetEmpty();
    NotifyDependents(Interval::AllTime(), PART_GEOMETRY, MESSAGE_CHANGED);
}

// The interval is either empty or all of time, so a rebuild follows a change of the values and not
// a change of the time.
void SkelObject::UpdateMesh(int t) {
    if (!validity.InInterval(t)) BuildMesh();
}

void SkelObject::BuildMesh() {
    validity.SetAllTime();
    // The builders count on an empty mesh. A style outside 0 to 3, or a part that the style lacks,
    // therefore shows nothing instead of the previous shape.
    mesh.FreeAll();
    switch (style) {
        case 0: BuildStyle0Mesh(); break;
        case 1: BuildStyle1Mesh(); break;
        case 2: BuildStyle2Mesh(); break;
        case 3: BuildStyle3Mesh(); break;
    }
    // The builders write vertices and faces directly, so anything cached from the former mesh has
    // to be dropped by hand.
    mesh.InvalidateGeomCache();
    mesh.InvalidateTopologyCache();
    mesh.EnableEdgeList(1);
}

int SkelObject::Display(int t, INode* node, ViewExp* view, int flags) {
    UpdateMesh(t);
    MeshObject::Display(t, node, view, flags);
    return 0;
}

int SkelObject::HitTest(int t, INode* node, int type, int crossing, int flags, IPoint2* points,
                        ViewExp* view) {
    // The inherited method knows nothing of style or kind, so the mesh must be brought up to date
    // first; the same goes for the overrides below.
    UpdateMesh(t);
    return MeshObject::HitTest(t, node, type, crossing, flags, points, view);
}

void SkelObject::GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) {
    // LocalBox also updates the mesh, so no separate call is needed here.
    LocalBox(t, node, view, box);
    box = box * node->ObjectMatrix(t);
}

void SkelObject::LocalBox(int t, INode* node, ViewExp* view, Box3& box) {
    UpdateMesh(t);
    MeshObject::LocalBox(t, node, view, box);
}

void SkelObject::Snap(int t, INode* node, SnapInfo* info, IPoint2* point, ViewExp* view) {
    UpdateMesh(t);
    MeshObject::Snap(t, node, info, point, view);
}

void SkelObject::GetDeformBBox(int t, Box3& box, Matrix3* transform, int useSelection) {
    UpdateMesh(t);
    MeshObject::GetDeformBBox(t, box, transform, useSelection);
}

int SkelObject::IntersectRay(int t, Ray& ray, float& distance, Point3& normal) {
    UpdateMesh(t);
    return MeshObject::IntersectRay(t, ray, distance, normal);
}

Mesh* SkelObject::GetRenderMesh(int t, INode* node, ViewExp* view, bool& deleteIt) {
    UpdateMesh(t);
    return MeshObject::GetRenderMesh(t, node, view, deleteIt);
}

Interval SkelObject::ObjectValidity(int t) {
    // Without the update, an object that has just changed would report an empty interval, valid at
    // no time.
    UpdateMesh(t);
    return validity;
}

int SkelObject::CanConvertToType(Class_ID id) {
    return id == defObjectClassID || id == triObjectClassID || id == mapObjectClassID ||
           id == patchObjectClassID || id == polyObjectClassID;
}

// Returns a new object with its own copy of the mesh and the same validity. The default, triangle
// and mappable types all end as a TriObject at the bottom; a type not listed in CanConvertToType
// is left to the base class.
Object* SkelObject::ConvertToType(int t, Class_ID id) {
    if (!CanConvertToType(id)) return GeomObject::ConvertToType(t, id);
    UpdateMesh(t);
    if (id == patchObjectClassID) {
        auto* object = new PatchObject;
        object->patch = mesh;
        for (int channel : {0, 1}) object->SetChannelValidity(channel, validity);
        return object;
    }
    if (id == polyObjectClassID) {
        auto* object = new PolyObject;
        MNMesh& polygons = object->mesh;
        polygons.AddTri(mesh);
        // The edges are made here from the bare triangles, so this has to come before the removal
        // of bad vertices and before ClearFlags, which runs over the edges.
        polygons.FillInMesh();
        polygons.EliminateBadVerts(0);
        ClearFlags(polygons);
        polygons.selectionLevel = 0;
        polygons.freeVData(0);
        polygons.displayFlags = 0;
        constexpr unsigned ALL_PARTS = 0x23FF;
        object->SetPartValidity(ALL_PARTS, validity);
        return object;
    }
    TriObject* object = CreateNewTriObject();
    object->GetMesh() = mesh;
    for (int channel : {0, 1}) object->SetChannelValidity(channel, validity);
    return object;
}

void SkelObject::ApplyUVWMap(int type, float uTiling, float vTiling, float wTiling, int uFlip, int vFlip,
                             int wFlip, int cap, const Matrix3& transform, int channel) {
    // The mapping goes to the present mesh only; the next BuildMesh frees it along with the rest.
    mesh.ApplyUVWMap(type, uTiling, vTiling, wTiling, uFlip, vFlip, wFlip, cap, transform, channel);
}

void SkelObject::DropCaches() {
    // Must go together with freeing the mesh, or UpdateMesh would take the empty mesh for a valid
    // one. Dependents aren't notified, as the shape itself stays the same.
    validity.SetEmpty();
    mesh.FreeAll();
}

int SkelObject::IsRenderable() {
    return kind != part_kind::CentreOfMass && kind != part_kind::Footprints &&
           kind != part_kind::CentreOfMassWithDisk;
}

const char* SkelObject::ObjectName() {
    // Loaded once and kept, because the caller gets a bare pointer that must outlive this call.
    static const std::string name = LoadResourceCStr(text::KavelObject).Data();
    return name.c_str();
}

void SkelObject::GetClassName(CStr& name) {
    name = LoadResourceCStr(text::KavelObject);
}

void SkelObject::DefaultNodeName(CStr& name) {
    name = LoadResourceCStr(text::NewRigName);
}

CreateMouseCallBack* SkelObject::CreateCallback() {
    static CreateMouseCallBack callback;  // does nothing: body nodes are made with their rig
    return &callback;
}

// A new field that describes the part has to be added here as well as in Save and Load. The mesh
// isn't copied, since it can be rebuilt from these values.
ReferenceTarget* SkelObject::Clone(RemapDir& remap) {
    auto* copy = new SkelObject;
    copy->style = style;
    copy->kind = kind;
    copy->flipFaces = flipFaces;
    copy->linkIndex = linkIndex;
    copy->linkCount = linkCount;
    copy->dim1 = dim1;
    copy->dim2 = dim2;
    BaseClone(this, copy, remap);
    return copy;
}

// The shape chunk has to come first: Load resets the style when it meets one, so a style written
// before it would be lost. Both chunks are written even if the first fails, and the first error is
// the one returned.
IOResult SkelObject::Save(ISave* save) {
    const IOResult shape = WriteChunk(*save, CHUNK_SHAPE, dim1, dim2, flipFaces, kind, linkIndex, linkCount);
    const IOResult chunk = WriteChunk(*save, CHUNK_STYLE, style);
    return shape == IO_OK ? chunk : shape;
}

// A damaged file may hold any numbers.
void SkelObject::DropNonsense() {
    // Numbers inside the range that have no name pass, as the right parts are among them. The
    // style needs no check here, because BuildMesh leaves the mesh empty for an unknown one.
    if (kind < 0 || kind > part_kind::KnuckleFinger) kind = part_kind::Box;
    // Infinity or NaN would spread into the vertices.
    for (float* size : {&dim1, &dim2})
        if (!std::isfinite(*size)) *size = 0;
}

IOResult SkelObject::Load(ILoad* load) {
    constexpr int STYLE_BEFORE_STYLES = 3;  // what files without a style chunk show
    validity.SetEmpty();
    while (true) {
        const IOResult next = load->NextChunk();
        // The end of the chunks is the normal way out; any other result is an error for the
        // caller.
        if (next != IO_OK) return next == IO_END ? IO_OK : next;

        IOResult result = IO_OK;
        const int id = load->ChunkId();
        if (id == CHUNK_SHAPE) {
            result = ReadAll(*load, dim1, dim2, flipFaces, kind, linkIndex, linkCount);
            // Holds until a style chunk follows and replaces it.
            style = STYLE_BEFORE_STYLES;
        } else if (id == CHUNK_STYLE) {
            result = ReadAll(*load, style);
        } else if (id == CHUNK_OLD_SHAPE) {
            int unused[3];
            // The first three numbers are read only to get to the dimensions behind them. This
            // chunk has no link numbers, so those keep their values.
            result = ReadAll(*load, unused[0], unused[1], unused[2], dim1, dim2, flipFaces, kind);
            style = STYLE_BEFORE_STYLES;
        }
        if (id == CHUNK_SHAPE || id == CHUNK_STYLE || id == CHUNK_OLD_SHAPE) {
            // Runs even after a failed read, which may have filled some of the values, and before
            // dependents are notified and can ask for a mesh.
            DropNonsense();
            MeshChanged();
        }
        // Comes before the error is returned, so the chunk is left in either case; it also passes
        // over chunks with an unknown id.
        load->LeaveChunk();
        if (result != IO_OK) return result;
    }
}

// Gives null for a null node, a node without an object and an object of another class; the class
// id is what makes the cast valid.
SkelObject* GetSkelObject(INode* node) {
    Object* object = node ? node->NodeObject() : nullptr;
    return object && object->ClassID() == SKEL_OBJECT_CLASS_ID ? static_cast<SkelObject*>(object) : nullptr;
}

}  // namespace kavel
