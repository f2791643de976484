// The object that carries a body mesh: when it builds, what it stores, what it turns into.
#include "kavel/geometry/skel_object.h"

#include <climits>
#include <cmath>
#include <memory>

#include "kavel/geometry/part_kinds.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/mesh_convert.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/plugin_test.h"

namespace kavel {
namespace {

using part_kind::PartKind;

// Each test gets a fresh box in style 1, with dimensions 1 and 2 and the link numbers 2 and 4. The
// tests change it through its setters, its fields or a stream, and judge most results by the mesh
// it builds.
class BodyObject : public PluginTest {
  protected:
    BodyObject() {
        object.SetStyleAndKind(1, PartKind::Box);
        object.SetDimensions(1, 2);
        object.SetLinkInfo(2, 4);
    }
    // The bounds come from the mesh the object holds, so a vertex that was moved by hand shows in
    // them until the next rebuild.
    static Box3 BoxOf(SkelObject& object) {
        Box3 box;
        object.GetDeformBBox(0, box, nullptr, 0);
        return box;
    }

    SkelObject object;
};

TEST_F(BodyObject, BuildsItsMeshOncePerChange) {
    bool deleteIt;
    // The pointer is used again after a rebuild, so the test counts on the object building anew
    // inside the same Mesh.
    Mesh* mesh = object.GetRenderMesh(0, nullptr, nullptr, deleteIt);
    mesh->vertices[0].x = -5;  // a mark that lasts until the mesh is built anew
    EXPECT_EQ(object.ObjectValidity(70), Interval::AllTime());
    EXPECT_EQ(BoxOf(object).Min().x, -5);
    // Setting the values it already has still counts as a change: the marked vertex goes from -5
    // back to 0.
    object.SetDimensions(1, 2);
    EXPECT_EQ(BoxOf(object).Min().x, 0);
    mesh->vertices[0].x = -5;
    object.DropCaches();
    EXPECT_EQ(BoxOf(object).Min().x, 0);
}

TEST_F(BodyObject, ComesBackFromItsChunks) {
    object.flipFaces = 1;
    ISave save;
    ASSERT_EQ(object.Save(&save), IO_OK);
    // Loading goes into a second object, so the values checked below have to come out of the
    // stream.
    SkelObject loaded;
    ILoad load(save.Bytes());
    ASSERT_EQ(loaded.Load(&load), IO_OK);
    EXPECT_EQ(loaded.style, 1);
    EXPECT_EQ(loaded.kind, PartKind::Box);
    EXPECT_EQ(loaded.flipFaces, 1);
    EXPECT_EQ(loaded.linkIndex, 2);
    EXPECT_EQ(loaded.linkCount, 4);
    EXPECT_EQ(loaded.dim1, 1);
    EXPECT_EQ(loaded.dim2, 2);
    bool deleteIt;
    Mesh* mesh = loaded.GetRenderMesh(0, nullptr, nullptr, deleteIt);
    EXPECT_LT(mesh->FaceNormal(0).z, -0.99f);  // inside out
}

TEST_F(BodyObject, ReadsOlderFilesInTheStyleOfTheirTime) {
    ISave old;
    // The older chunk has three integers that go unused, the dimensions 3 and 4, and two more
    // integers. None of the integers is 3, so the style of 3 has to come from the loader.
    old.StartChunk(0x2601);
    for (int unused : {7, 8, 9}) old.Write(unused);
    for (float dimension : {3.0f, 4.0f}) old.Write(dimension);
    for (int value : {0, 14}) old.Write(value);
    old.FinishChunk();
    // A chunk with a foreign id follows. Load must still return IO_OK and keep what it read
    // before.
    old.StartChunk(0x7777);
    old.Write(1);
    old.FinishChunk();
    ILoad load(old.Bytes());
    ASSERT_EQ(object.Load(&load), IO_OK);
    EXPECT_EQ(object.style, 3);
    EXPECT_EQ(object.kind, PartKind::PelvisBox);
    EXPECT_EQ(object.dim2, 4);
    EXPECT_EQ(object.linkCount, 4);  // kept
}

TEST_F(BodyObject, TellsOfChunksThatAreCutShort) {
    ISave cut;
    // The next test fills this chunk with two floats and four integers, 24 bytes. Here it ends
    // after 4, and Load has to report that.
    cut.StartChunk(0x2602);
    cut.Write(1.0f);
    cut.FinishChunk();
    ILoad load(cut.Bytes());
    EXPECT_NE(object.Load(&load), IO_OK);
}

TEST_F(BodyObject, ShowsABoxInPlaceOfNonsense) {
    ISave save;
    save.StartChunk(0x2602);
    save.Write(NAN);
    save.Write(1.0f);
    // The explicit type fixes the width at four bytes for each value, whatever the type of the
    // constants.
    for (int value : {0, INT_MIN, INT_MAX, INT_MIN}) save.Write<int32_t>(value);
    save.FinishChunk();
    ILoad load(save.Bytes());
    EXPECT_EQ(object.Load(&load), IO_OK);
    for (int style = 0; style < 4; ++style) {
        // The kind stays as it was loaded, so all four styles have to cope with it.
        object.SetStyleAndKind(style, object.kind);
        const Point3 size = BoxOf(object).Max();
        // One NaN or infinity among the three makes the sum non-finite, so a single check covers
        // them all.
        EXPECT_TRUE(std::isfinite(size.x + size.y + size.z));
    }
}

TEST_F(BodyObject, ClonesKeepTheirOwnMesh) {
    DefaultRemapDir remap;
    std::unique_ptr<SkelObject> copy(static_cast<SkelObject*>(object.Clone(remap)));
    // The original changes after the copy was made; the copy must still measure 1 by 1 by 2.
    object.SetDimensions(5, 5);
    EXPECT_EQ(BoxOf(*copy).Max(), Point3(1, 1, 2));
    EXPECT_EQ(copy->linkCount, 4);
}

TEST_F(BodyObject, TurnsIntoOtherKindsOfMesh) {
    for (Class_ID id : {defObjectClassID, triObjectClassID, mapObjectClassID}) {
        ASSERT_TRUE(object.CanConvertToType(id));
        // The caller owns the result, so it has to be a new object: the unique_ptr would otherwise
        // delete the fixture's member.
        std::unique_ptr<Object> triangles(object.ConvertToType(0, id));
        EXPECT_EQ(triangles->ClassID(), triObjectClassID);
        EXPECT_EQ(static_cast<TriObject*>(triangles.get())->GetMesh().getNumFaces(), 12);
        EXPECT_EQ(triangles->ObjectValidity(0), Interval::AllTime());
    }
    std::unique_ptr<Object> patches(object.ConvertToType(0, patchObjectClassID));
    EXPECT_EQ(static_cast<PatchObject*>(patches.get())->patch.triangles.getNumFaces(), 12);
    std::unique_ptr<Object> polygons(object.ConvertToType(0, polyObjectClassID));
    // The 12 triangles of the box share 12 * 3 / 2 = 18 edges. A box of six quads would have 12,
    // so the diagonals are kept as edges.
    EXPECT_EQ(static_cast<PolyObject*>(polygons.get())->mesh.edges.size(), 18u);
    EXPECT_FALSE(object.CanConvertToType(DUMMY_CLASS));
    EXPECT_EQ(object.ConvertToType(0, DUMMY_CLASS), nullptr);
}

TEST_F(BodyObject, HasAWorldBoxAroundItsTurnedLocalBox) {
    auto* octahedron = new SkelObject;
    octahedron->SetStyleAndKind(1, PartKind::CentreOfMass);
    octahedron->SetDimensions(2, 1);
    INode* node = core->NewNode(octahedron);
    Matrix3 turned = RotateZMatrix(0.78539816f);
    turned.SetTranslation({10, 0, 0});
    node->SetWorldMatrix(0, turned);
    Box3 box;
    octahedron->GetWorldBoundBox(0, node, nullptr, box);
    // The local box reaches to 2 in x and y, and an eighth of a turn takes its corner (2, 2) to
    // (0, 2.83). The tip of the octahedron at (2, 0) would get no further than 1.41.
    const float reach = 2 * std::sqrt(2.0f);  // of the local box's corners, not of the octahedron's
    EXPECT_LT(Length(box.Min() - Point3(10 - reach, -reach, -1)), 1e-4);
    EXPECT_LT(Length(box.Max() - Point3(10 + reach, reach, 1)), 1e-4);
}

TEST_F(BodyObject, RendersUnlessItIsAMark) {
    for (int kind = 0; kind < 42; ++kind) {
        object.SetStyleAndKind(0, kind);
        EXPECT_EQ(!object.IsRenderable(), kind == 4 || kind == 10 || kind == 35) << kind;
    }
}

}  // namespace
}  // namespace kavel
