// The body mesh of one node of a rig.
//
// The mesh is built from the body style of the rig and the part kind of the node, for spine links also from
// their place in the spine. Only a few kinds use the two dimensions. Its length is 1: the node's object scale
// stretches it to the link. It never depends on the time, so it is built once after each change, when
// somebody first asks for it.
#pragma once

#include "platform/host/scene/object.h"

namespace kavel {

constexpr Class_ID SKEL_OBJECT_CLASS_ID(0x9125, 0);

struct BodyMeshOptions {
    int FlipClassicThighs = 0;  // turns the thighs of body style 3 half round. Kept in the settings file
};

inline BodyMeshOptions bodyMeshOptions;

class SkelObject : public MeshObject {
  public:
    // To be read; change them through the setters, which make the mesh stale and tell the dependents.
    int style = 0;      // 0 to 3
    int kind = 0;       // 0 to 41
    int flipFaces = 0;  // turns boxes inside out. Comes only from scene files
    int linkIndex = 1, linkCount = 1;
    float dim1 = 0, dim2 = 0;

    void SetStyleAndKind(int style, int kind);
    void SetDimensions(float first, float second);
    void SetLinkInfo(int link, int links);

    // Answers from the mesh, brought up to date first.
    int Display(int t, INode* node, ViewExp* view, int flags) override;
    int HitTest(int t, INode* node, int type, int crossing, int flags, IPoint2* points,
                ViewExp* view) override;
    void GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void LocalBox(int t, INode* node, ViewExp* view, Box3& box) override;
    void Snap(int t, INode* node, SnapInfo* info, IPoint2* point, ViewExp* view) override;
    void GetDeformBBox(int t, Box3& box, Matrix3* transform, int useSelection) override;
    int IntersectRay(int t, Ray& ray, float& distance, Point3& normal) override;
    Mesh* GetRenderMesh(int t, INode* node, ViewExp* view, bool& deleteIt) override;
    Interval ObjectValidity(int t) override;
    int CanConvertToType(Class_ID id) override;
    Object* ConvertToType(int t, Class_ID id) override;

    // A mapping goes to the mesh as it is, and is lost when that is built anew.
    void ApplyUVWMap(int type, float uTiling, float vTiling, float wTiling, int uFlip, int vFlip, int wFlip,
                     int cap, const Matrix3& transform, int channel) override;
    void DropCaches() override;
    int IsRenderable() override;
    const char* ObjectName() override;
    void DefaultNodeName(CStr& name) override;
    CreateMouseCallBack* CreateCallback() override;

    Class_ID ClassID() override { return SKEL_OBJECT_CLASS_ID; }
    void GetClassName(CStr& name) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

  private:
    void MeshChanged();
    void DropNonsense();
    void UpdateMesh(int t);

    // Each fills the empty mesh; a kind or spine link that the style doesn't have leaves it empty.
    void BuildMesh();
    void BuildStyle0Mesh();  // a skeleton of bones
    void BuildStyle1Mesh();  // smooth shapes
    void BuildStyle2Mesh();  // the same with slimmer limbs and another trunk
    void BuildStyle3Mesh();  // boxes, and simple limbs
    void BuildStyle0SpineMesh();
    void BuildSpineMeshStyle1();
    void BuildSpineMeshStyle2();

    Interval validity;  // empty: the mesh is stale
};

SkelObject* GetSkelObject(INode* node);  // null without a node or with another object

}  // namespace kavel
