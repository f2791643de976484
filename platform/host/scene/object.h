// What nodes show: the bases of geometric objects and the few objects that the host itself offers.
//
// The host calls these operations; every one has a harmless default, so an object answers only what it can.
// Ask an object for its mesh or its boxes at a time, and it brings itself up to date first.
#pragma once

#include "platform/host/base/points.h"
#include "platform/host/scene/mesh.h"
#include "platform/host/scene/references.h"

class INode;
class Matrix3;
class RemapDir;
class Object;
class ViewExp;

// The answer to "what is there at this time": the object itself, nothing is built for it.
struct ObjectState {
    Object* object = nullptr;
};

// What snapping to an object's points found so far; nearer finds replace it.
struct SnapInfo {
    int reach = 10;  // pixels
    bool found = false;
    float distance = 0.0f;  // pixels from the mouse
    Point3 local;           // in the object's space
    Point3 world;
};

// The mouse work of creating an object by dragging.
class CreateMouseCallBack {
  public:
    virtual ~CreateMouseCallBack() = default;
    virtual int proc(ViewExp* view, int message, int point, int flags, IPoint2 mouse,
                     Matrix3& matrix);  // 1: done
};

class BaseObject : public ReferenceTarget {
  public:
    virtual int Display(int t, INode* node, ViewExp* view, int flags);
    virtual int HitTest(int t, INode* node, int type, int crossing, int flags, IPoint2* points,
                        ViewExp* view);
    virtual void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box);
    virtual void LocalBox(int t, INode* node, ViewExp* view, Box3& box);
    virtual void Snap(int t, INode* node, SnapInfo* info, IPoint2* point, ViewExp* view);
    virtual CreateMouseCallBack* CreateCallback();  // null: not made by dragging
    virtual const char* ObjectName();
};

class Object : public BaseObject {
  public:
    virtual ObjectState Evaluate(int t);
    virtual Interval ObjectValidity(int t);
    virtual int CanConvertToType(Class_ID id);
    virtual Object* ConvertToType(int t, Class_ID id);  // a new object that the caller owns, or null
    virtual void GetDeformBBox(int t, Box3& box, Matrix3* transform = nullptr, int useSelection = 0);
    virtual int IntersectRay(int t, Ray& ray, float& distance, Point3& normal);
    virtual int TakesMapping();
    virtual void ApplyUVWMap(int type, float uTiling, float vTiling, float wTiling, int uFlip, int vFlip,
                             int wFlip, int cap, const Matrix3& transform, int channel = 1);
    virtual int IsRenderable();
    virtual void DefaultNodeName(CStr& name);
    virtual void DropCaches();
};

class GeomObject : public Object {
  public:
    unsigned SuperClassID() override;
    // The mesh at t, up to date. With `deleteIt` set the caller deletes it, else it stays the object's.
    virtual Mesh* GetRenderMesh(int t, INode* node, ViewExp* view, bool& deleteIt);
    int TakesMapping() override;
    int IsRenderable() override;
};

// The base of host objects that are nothing but a mesh.
class MeshObject : public GeomObject {
  public:
    int Display(int t, INode* node, ViewExp* view, int flags) override;
    int HitTest(int t, INode* node, int type, int crossing, int flags, IPoint2* points,
                ViewExp* view) override;
    void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void LocalBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void Snap(int t, INode* node, SnapInfo* info, IPoint2* point, ViewExp* view) override;
    void GetDeformBBox(int t, Box3& box, Matrix3* transform, int useSelection) override;
    int IntersectRay(int t, Ray& ray, float& distance, Point3& normal) override;
    Mesh* GetRenderMesh(int t, INode* node, ViewExp* view, bool& deleteIt) override;

  protected:
    Mesh mesh;
};

constexpr Class_ID DUMMY_CLASS(0x876234, 0);

// A box of lines that never renders: it marks the ends of chains and carries controllers into files.
class DummyObject : public Object {
  public:
    void SetBox(const Box3& newBox);
    const Box3& GetBox() const { return box; }

    int Display(int t, INode* node, ViewExp* view, int flags) override;
    int HitTest(int t, INode* node, int type, int crossing, int flags, IPoint2* points,
                ViewExp* view) override;
    void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void LocalBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void GetDeformBBox(int t, Box3& box, Matrix3* transform, int useSelection) override;
    const char* ObjectName() override;

    unsigned SuperClassID() override;
    Class_ID ClassID() override;
    void GetClassName(CStr& out) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

  private:
    Box3 box{Point3(-10, -10, -10), Point3(10, 10, 10)};
};

constexpr Class_ID BOX_CLASS(16, 0);

// A solid box around the origin, for scripts and scenes with host objects.
class BoxObject : public MeshObject {
  public:
    BoxObject();
    float Length() const { return size.y; }
    float Width() const { return size.x; }
    float Height() const { return size.z; }
    void SetSize(float length, float width, float height);  // along y, x and z

    const char* ObjectName() override;
    Class_ID ClassID() override;
    void GetClassName(CStr& out) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

  private:
    void Build();

    Point3 size{25, 25, 25};
};

// An object with modifiers on top. Who wants the object itself goes down until the super class is another.
// Modifiers are carried along and change nothing.
class DerivedObject : public Object {
  public:
    ~DerivedObject() override;
    int ModifierCount() const { return static_cast<int>(modifiers.size()); }
    ReferenceTarget* ModifierAt(int i) const;
    void AddModifier(ReferenceTarget* modifier);
    Object* Base() const { return base; }
    void SetBase(Object* object);

    ObjectState Evaluate(int t) override;
    int Display(int t, INode* node, ViewExp* view, int flags) override;
    int HitTest(int t, INode* node, int type, int crossing, int flags, IPoint2* points,
                ViewExp* view) override;
    void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void LocalBox(int t, INode* node, ViewExp* view, Box3& box) override;

    unsigned SuperClassID() override;
    Class_ID ClassID() override;
    void GetClassName(CStr& out) override;
    int NumRefs() override;
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    ReferenceTarget* Clone(RemapDir& remap) override;

  private:
    Object* base = nullptr;
    std::vector<ReferenceTarget*> modifiers;
};

constexpr unsigned SUPER_CLASS_CAMERA = 0x70;
constexpr Class_ID CAMERA_CLASS(0x310, 0);

// Its node gives the place; it looks along the node's -z axis with y up.
class CameraObject : public Object {
  public:
    float FieldOfView(int t) const { return fieldOfView; }  // radians, across the picture's width
    void SetFieldOfView(float radians);

    const char* ObjectName() override;
    unsigned SuperClassID() override;
    Class_ID ClassID() override;
    void GetClassName(CStr& out) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

  private:
    float fieldOfView = 0.7854f;
};
