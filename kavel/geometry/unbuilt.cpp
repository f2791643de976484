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
