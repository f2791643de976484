// The meshes of all body styles, asked for as the host does it.
#include <tuple>

#include "kavel/geometry/part_kinds.h"
#include "tests/fixtures/plugin_test.h"
#include "tests/kavel/geometry/body_mesh.h"

namespace kavel {
namespace {

using part_kind::PartKind;

// The mirror plane is z = 0, and vertices and faces are matched by index, so both sides must be
// built in the same order. Mirroring alone would turn the faces inside out; the right side
// therefore lists the corners of each face backwards.
void ExpectMirrorImages(const Mesh& left, const Mesh& right) {
    // The loops below index the right mesh by the left one's counts, so unequal counts have to end
    // the comparison here. ASSERT leaves only this helper, and the calling test goes on.
    ASSERT_EQ(left.getNumVerts(), right.getNumVerts());
    ASSERT_EQ(left.getNumFaces(), right.getNumFaces());
    for (size_t i = 0; i < left.vertices.size(); ++i) {
        const Point3 &l = left.vertices[i], &r = right.vertices[i];
        EXPECT_NEAR(Length(Point3(l.x, l.y, -l.z) - r), 0, 1e-6) << "vertex " << i;
    }
    for (size_t i = 0; i < left.faces.size(); ++i) {
        const Face &l = left.faces[i], &r = right.faces[i];
        EXPECT_EQ(std::tuple(l.v[0], l.v[1], l.v[2], l.smoothing),
                  std::tuple(r.v[2], r.v[1], r.v[0], r.smoothing));
        // Edge 0 runs from corner 0 to 1, edge 1 from 1 to 2 and edge 2 from 2 to 0. With the
        // corners reversed, the left edge 0 is the right edge 1 and the other way round, while
        // edge 2 stays in its place.
        EXPECT_EQ(std::tuple(l.EdgeVisible(0), l.EdgeVisible(1), l.EdgeVisible(2)),
                  std::tuple(r.EdgeVisible(1), r.EdgeVisible(0), r.EdgeVisible(2)));
    }
}

using BodyMeshes = PluginTest;

struct Counts {
    int vertices, faces;
};
// The index into styles is the style number, 0 to 3. A pair {0, 0} states that the kind has no
// mesh in that style; {8, 12} is a box, with two triangles on each of its six sides.
struct KindRow {
    int kind;
    Counts styles[4];
};
// Whole solids. The right-hand kinds are compared with their left-hand ones.
constexpr KindRow SOLIDS[] = {
    {PartKind::Box, {{8, 12}, {8, 12}, {8, 12}, {8, 12}}},
    {PartKind::Head, {{87, 170}, {87, 170}, {87, 170}, {37, 70}}},
    {PartKind::Profile, {{0, 0}, {0, 0}, {0, 0}, {16, 28}}},
    {PartKind::Finger, {{45, 86}, {45, 86}, {45, 86}, {8, 12}}},
    {PartKind::CentreOfMass, {{6, 8}, {6, 8}, {6, 8}, {6, 8}}},
    {5, {{0, 0}, {0, 0}, {0, 0}, {16, 24}}},
    {8, {{0, 0}, {0, 0}, {0, 0}, {16, 24}}},
    {PartKind::Foot, {{54, 104}, {23, 42}, {23, 42}, {8, 12}}},
    {12, {{0, 0}, {0, 0}, {0, 0}, {0, 0}}},
    {PartKind::PelvisBox, {{8, 12}, {8, 12}, {8, 12}, {8, 12}}},
    {PartKind::Thigh, {{53, 108}, {31, 58}, {31, 58}, {16, 28}}},
    {PartKind::Calf, {{51, 98}, {44, 84}, {44, 84}, {12, 20}}},
    {PartKind::UpperArm, {{41, 78}, {41, 78}, {41, 78}, {16, 28}}},
    {PartKind::Forearm, {{45, 86}, {37, 70}, {37, 70}, {12, 20}}},
    {PartKind::Prop, {{8, 12}, {8, 12}, {8, 12}, {8, 12}}},
    {PartKind::Neck, {{31, 58}, {18, 32}, {18, 32}, {0, 0}}},
    {PartKind::Pelvis, {{27, 50}, {21, 38}, {20, 36}, {0, 0}}},
    {PartKind::Hand, {{28, 52}, {28, 52}, {28, 52}, {0, 0}}},
    {PartKind::Clavicle, {{18, 32}, {18, 32}, {18, 32}, {0, 0}}},
    {PartKind::Toe, {{16, 28}, {16, 28}, {16, 28}, {8, 12}}},
    {31, {{0, 0}, {0, 0}, {0, 0}, {0, 0}}},
    {PartKind::TailLink, {{25, 46}, {38, 72}, {38, 72}, {0, 0}}},
    {PartKind::HorseLink, {{36, 68}, {10, 16}, {10, 16}, {0, 0}}},
    {PartKind::CalfOfThreeLinks, {{0, 0}, {44, 84}, {44, 84}, {0, 0}}},
    {PartKind::ForeFootFinger, {{16, 28}, {16, 28}, {16, 28}, {8, 12}}},
    {PartKind::RightKnuckleHand, {{14, 24}, {14, 24}, {14, 24}, {0, 0}}},
    {PartKind::LeftKnuckleHand, {{14, 24}, {14, 24}, {14, 24}, {0, 0}}},
    {PartKind::KnuckleFinger, {{45, 86}, {45, 86}, {45, 86}, {8, 12}}},
    {42, {{0, 0}, {0, 0}, {0, 0}, {0, 0}}},
    {-1, {{0, 0}, {0, 0}, {0, 0}, {0, 0}}},
};

// Counts alone would miss a hole or a flipped face, so the surface and the sign of the volume are
// checked as well. Shapes get the default dimensions 1 and 3 here, and link 1 of 1.
TEST_F(BodyMeshes, AreWholeSolidsThatFaceOutward) {
    for (const KindRow& row : SOLIDS) {
        for (int style = 0; style < 4; ++style) {
            SCOPED_TRACE("style " + std::to_string(style) + ", kind " + std::to_string(row.kind));
            const Mesh mesh = MeshOf({style, row.kind});
            EXPECT_EQ(mesh.getNumVerts(), row.styles[style].vertices);
            EXPECT_EQ(mesh.getNumFaces(), row.styles[style].faces);
            ExpectWholeSurface(mesh);
            // An empty mesh has volume 0 and would fail the check for a positive one.
            if (mesh.getNumFaces()) {
                // A closed surface that is turned inside out as a whole still has all its edges
                // paired. Only its volume shows it, by being negative.
                EXPECT_GT(Volume(mesh), 0);
            }
        }
    }
    // Style 4 is the first one past the four in the table, and gives an empty mesh.
    EXPECT_EQ(MeshOf({4, PartKind::Head}).getNumFaces(), 0);
}

// For the kinds in this list the right-hand one is the left-hand one plus 1, so their numbering
// must keep these pairs together. Where a style has no mesh for a kind, two empty meshes are
// compared and pass.
TEST_F(BodyMeshes, OfTheRightSideAreMirrorImages) {
    for (int style = 0; style < 4; ++style) {
        for (int left :
             {PartKind::Thigh, PartKind::Calf, PartKind::UpperArm, PartKind::Forearm, PartKind::Hand,
              PartKind::Clavicle, PartKind::HorseLink, PartKind::CalfOfThreeLinks}) {
            SCOPED_TRACE("style " + std::to_string(style) + ", kind " + std::to_string(left));
            ExpectMirrorImages(MeshOf({style, left}), MeshOf({style, left + 1}));
        }
    }
    // The knuckle hands are named one by one instead of by adding 1. Which of them comes first
    // doesn't matter, as the mirror check works the same both ways.
    const Mesh left = MeshOf({2, PartKind::LeftKnuckleHand}), right = MeshOf({2, PartKind::RightKnuckleHand});
    ExpectMirrorImages(right, left);
}

// Independent figures of the solids: volume, then the ends along x, y and z.
TEST_F(BodyMeshes, HaveTheirVolumeAndSize) {
    struct Row {
        Shape shape;
        double volume;
        Point3 low, high;
    };
    // The box, for example, goes from 0 to 1 along x and from -1 to 1 along y and z, which gives 1
    // * 2 * 2 = 4. The two rows for the foot of style 2 differ in their dimensions, yet have the
    // same volume: the solid only moves along y, by 0.297822 at both ends.
    const Row rows[] = {
        {{3, PartKind::Box, 1, 1}, 4, {0, -1, -1}, {1, 1, 1}},
        {{0, PartKind::PelvisBox, 0.3f, 0.2f}, 0.24, {-0.2f, -0.3f, -0.5f}, {0.2f, 0.3f, 0.5f}},
        {{0, PartKind::Prop, 0.5f, 0.25f}, 0.5, {-0.25f, -0.5f, 0}, {0.25f, 0.5f, 1}},
        {{1, PartKind::CentreOfMass, 8, 8}, 8 * 8 * 8 * 4 / 3.0, {-8, -8, -8}, {8, 8, 8}},
        {{3, PartKind::Toe, 0.5f, 0.5f}, 1, {0, 0, -0.5f}, {1, 1, 0.5f}},
        {{3, PartKind::ForeFootFinger, 1, 1}, 4, {0, -2, -1}, {1, 0, 1}},
        {{3, PartKind::Foot, 1, 3}, 0.75, {0, -0.25f, -0.5f}, {1, 0.75f, 0.5f}},
        {{2, PartKind::Foot, 1, 1},
         0.555316,
         {0.003961f, -0.510958f, -0.613842f},
         {1.00688f, 0.481794f, 0.608338f}},
        {{2, PartKind::Foot, 2, 8},
         0.555316,
         {0.003961f, -0.213136f, -0.613842f},
         {1.00688f, 0.779616f, 0.608338f}},
        {{2, PartKind::Thigh},
         0.071842,
         {-0.076158f, -0.216208f, -0.146096f},
         {0.995888f, 0.14983f, 0.198429f}},
        {{2, PartKind::Calf},
         0.038022,
         {-0.129288f, -0.148832f, -0.159764f},
         {1.074376f, 0.150596f, 0.141168f}},
        {{1, PartKind::HorseLink}, 0.094491, {0, -0.177963f, -0.160952f}, {1.122639f, 0.12771f, 0.159282f}},
        {{2, PartKind::Toe},
         0.835963,
         {-0.006593f, -0.005725f, -0.497616f},
         {0.996915f, 0.971574f, 0.485714f}},
        {{2, PartKind::ForeFootFinger},
         0.161842,
         {-0.006593f, -0.427493f, -0.218951f},
         {0.996915f, 0.002519f, 0.213714f}},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE("style " + std::to_string(row.shape.style) + ", kind " + std::to_string(row.shape.kind));
        const Mesh mesh = MeshOf(row.shape);
        // The tolerance is relative above a volume of 1 and absolute below it. The centre of mass,
        // at about 682.67, may be off by about 0.0014, and small solids by 0.000002.
        EXPECT_NEAR(Volume(mesh), row.volume, 2e-6 * std::max(1.0, row.volume));
        EXPECT_LT(Length(mesh.getBoundingBox().Min() - row.low), 1e-5);
        EXPECT_LT(Length(mesh.getBoundingBox().Max() - row.high), 1e-5);
    }
}

TEST_F(BodyMeshes, OfKnucklesAreShortAtTheJoint) {
    const Mesh plain = MeshOf({2, PartKind::Finger}), knuckle = MeshOf({2, PartKind::KnuckleFinger});
    // These vertices must be exactly equal to those of the plain finger, without a tolerance. The
    // vertices checked after them are pinned to numbers of their own; 44 is the last of the 45.
    for (size_t i : {0, 1, 2, 3, 12, 19})
        EXPECT_EQ(knuckle.vertices[i], plain.vertices[i]);  // tip and middle stay
    EXPECT_NEAR(knuckle.vertices[4].x, 0.94459957, 1e-6);
    EXPECT_NEAR(knuckle.vertices[34].z, 0.12238321, 1e-6);
    EXPECT_LT(Length(knuckle.vertices[44] - Point3(-0.059399f, -0.003653f, 0.0000432f)), 1e-6);
    EXPECT_LT(
        Length(MeshOf({2, PartKind::RightKnuckleHand}).vertices[6] - Point3(0.792f, -0.207296f, 0.439404f)),
        1e-6);
}

TEST_F(BodyMeshes, ShowTheFootprintsAndTheMovedRigAsFlatMarks) {
    // The octagon is eight triangles that face up.
    const Mesh octagon = MeshOf({0, PartKind::Footprints, 6, 1});
    ASSERT_EQ(octagon.getNumFaces(), 8);
    for (int i = 0; i < 8; ++i) {
        EXPECT_GT(octagon.FaceNormal(i).z, 0.99f);
        // The low three bits tell which edges are visible. The value 2 leaves just the edge
        // between corners 1 and 2.
        EXPECT_EQ(octagon.faces[static_cast<size_t>(i)].flags & 7, 2);  // only the rim shows
    }
    // The plain centre of mass has 6 vertices and 8 faces, so the disk adds 45 vertices and 88
    // faces.
    const Mesh disk = MeshOf({1, PartKind::CentreOfMassWithDisk, 8, 8});
    ASSERT_EQ(disk.getNumVerts(), 51);
    ASSERT_EQ(disk.getNumFaces(), 96);
    // The disk reaches out to five times the dimension of 8.
    EXPECT_NEAR(disk.getBoundingBox().Max().x, 40, 1e-4);
    // This face and the last one join the same three vertices in opposite order, so that the disk
    // can be seen from both sides. Both close the ring, from vertex 50 back to 7.
    EXPECT_EQ(std::tuple(disk.faces[51].v[0], disk.faces[51].v[1], disk.faces[51].v[2]),
              std::tuple(6u, 50u, 7u));
    EXPECT_EQ(std::tuple(disk.faces[95].v[0], disk.faces[95].v[1], disk.faces[95].v[2]),
              std::tuple(6u, 7u, 50u));
}

TEST_F(BodyMeshes, OfBoxedSpinesFollowTheLinksPlace) {
    // The last two numbers are the link and the count of links: link 0 of 1, then link 1 of 3.
    // Links are counted from 0.
    const Mesh only = MeshOf({3, PartKind::Spine, 0, 0, 0, 1}),
               middle = MeshOf({3, PartKind::Spine, 0, 0, 1, 3});
    const Point3 onlyCorners[] = {{0.025f, -0.05f, -0.2375f},
                                  {0.925f, -0.05f, -0.27499f},
                                  {0.975f, -0.1f, -0.025f},
                                  {0.025f, -0.1f, -0.025f}};
    const Point3 middleCorners[] = {{0.075f, -0.225f, -0.725f},
                                    {0.925f, -0.225f, -0.775f},
                                    {0.925f, -0.45f, -0.075f},
                                    {0.075f, -0.45f, -0.075f}};
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_LT(Length(only.vertices[i] - onlyCorners[i]), 2e-5);
        EXPECT_LT(Length(middle.vertices[i] - middleCorners[i]), 2e-5);
    }
    // Goes through each link of spines with one to eight links, 36 meshes in all, since the shape
    // depends on both numbers.
    for (int links = 1; links < 9; ++links)
        for (int link = 0; link < links; ++link) {
            const Mesh mesh = MeshOf({3, PartKind::Spine, 0, 0, link, links});
            ExpectWholeSurface(mesh);
            EXPECT_GT(Volume(mesh), 0);
        }
    // A spine without links gives an empty mesh.
    EXPECT_EQ(MeshOf({3, PartKind::Spine, 0, 0, 0, 0}).getNumFaces(), 0);
}

// Both dimensions are 0 here. A comparison with NaN is false and infinity isn't below 2, so the
// one check on length catches both.
TEST_F(BodyMeshes, OfFeetWithoutLengthsAreStillFinite) {
    for (int style = 0; style < 4; ++style)
        for (const Point3& vertex : MeshOf({style, PartKind::Foot, 0, 0}).vertices)
            EXPECT_LT(Length(vertex), 2);
}

TEST_F(BodyMeshes, OfLongSpinesLookLikeTheStockyBody) {
    // The change comes between five and six links. By the table above, style 2 has 20 vertices and
    // style 1 has 21; with six links style 2 gets the 21.
    EXPECT_EQ(MeshOf({2, PartKind::Pelvis, 1, 1, 0, 6}).getNumVerts(),
              MeshOf({1, PartKind::Pelvis}).getNumVerts());
    EXPECT_EQ(MeshOf({2, PartKind::Pelvis, 1, 1, 0, 5}).getNumVerts(),
              MeshOf({2, PartKind::Pelvis}).getNumVerts());
}

TEST_F(BodyMeshes, CanTurnClassicThighsHalfRound) {
    const Mesh plain = MeshOf({3, PartKind::Thigh});
    // The option is shared by all meshes made after it is set, so it goes back to 0 as soon as the
    // turned thigh is built, before any check.
    bodyMeshOptions.FlipClassicThighs = 1;
    const Mesh turned = MeshOf({3, PartKind::Thigh});
    bodyMeshOptions.FlipClassicThighs = 0;
    ExpectWholeSurface(turned);
    EXPECT_GT(Volume(turned), 0);
    // Half a turn about x negates both y and z. Negating just one of them would be a mirror image,
    // and would turn the faces inward.
    EXPECT_EQ(turned.vertices[0], Point3(plain.vertices[0].x, -plain.vertices[0].y, -plain.vertices[0].z));
}

}  // namespace
}  // namespace kavel
