// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/geometry/mesh_primitives.h"
#include "kavel/geometry/skel_object.h"

namespace kavel {
namespace {

void BuildLinkBox(Mesh& mesh) {
    BuildBox(mesh, Box3(Point3(0, -0.5f, -0.5f), Point3(1, 0.5f, 0.5f)));
}

}  // namespace

void BuildKnuckleHand(Mesh& mesh, int mirror) {
    Unbuilt("BuildKnuckleHand");
}

void SkelObject::BuildStyle0Mesh() {
    if (kind == 9) return BuildStyle0SpineMesh();
    Unbuilt("SkelObject::BuildStyle0Mesh");
    BuildLinkBox(mesh);
}

void SkelObject::BuildStyle1Mesh() {
    if (kind == 9) return BuildSpineMeshStyle1();
    Unbuilt("SkelObject::BuildStyle1Mesh");
    BuildLinkBox(mesh);
}

void SkelObject::BuildStyle2Mesh() {
    if (linkCount > 5) return BuildStyle1Mesh();
    if (kind == 9) return BuildSpineMeshStyle2();
    Unbuilt("SkelObject::BuildStyle2Mesh");
    BuildLinkBox(mesh);
}

void SkelObject::BuildStyle3Mesh() {
    Unbuilt("SkelObject::BuildStyle3Mesh");
    BuildLinkBox(mesh);
}

void SkelObject::BuildStyle0SpineMesh() {
    Unbuilt("SkelObject::BuildStyle0SpineMesh");
    BuildLinkBox(mesh);
}

void SkelObject::BuildSpineMeshStyle1() {
    Unbuilt("SkelObject::BuildSpineMeshStyle1");
    BuildLinkBox(mesh);
}

void SkelObject::BuildSpineMeshStyle2() {
    Unbuilt("SkelObject::BuildSpineMeshStyle2");
    BuildLinkBox(mesh);
}

}  // namespace kavel
