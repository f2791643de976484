// The meshes of spine links in body styles 0 to 2, for spines of any length.
#include <algorithm>
#include <tuple>

#include "kavel/geometry/part_kinds.h"
#include "tests/fixtures/plugin_test.h"
#include "tests/kavel/geometry/body_mesh.h"

namespace kavel {
namespace {

using Spines = PluginTest;

// Both dimensions are 1, so a link is modelled at unit size however many links the spine has.
// Links count from 0.
Mesh LinkOf(int style, int link, int links) {
    return MeshOf({style, part_kind::Spine, 1, 1, link, links});
}

// The mirror plane is z = 0. A vertex on it is its own twin, and so is one that lies off it by
// less than half the tolerance: z = 0.000013 is 0.000026 away from its mirror image. Only
// positions are compared, not faces.
void ExpectMirrorSymmetry(const Mesh& mesh, float tolerance) {
    for (const Point3& vertex : mesh.vertices) {
        const Point3 twin(vertex.x, vertex.y, -vertex.z);
        const bool hasTwin =
            std::any_of(mesh.vertices.begin(), mesh.vertices.end(),
                        [&](const Point3& other) { return Length(other - twin) < tolerance; });
        EXPECT_TRUE(hasTwin) << vertex.x << " " << vertex.y << " " << vertex.z;
    }
}

// Neighbouring faces of a closed surface run along their common edge in opposite directions, so an
// edge gives two entries, (a, b) and (b, a). If they differed, the edge would be drawn or hidden
// depending on which face is asked.
void ExpectSameEdgesFromBothSides(const Mesh& mesh) {
    std::map<std::pair<uint32_t, uint32_t>, bool> visible;
    for (const Face& face : mesh.faces)
        for (int e = 0; e < 3; ++e) visible[{face.v[e], face.v[(e + 1) % 3]}] = face.EdgeVisible(e);
    // Looking up a direction that no face has inserts it as hidden. A std::map keeps its iterators
    // valid through that, so the loop may go on.
    for (const auto& [edge, isVisible] : visible)
        EXPECT_EQ(visible[std::pair(edge.second, edge.first)], isVisible) << edge.first << " " << edge.second;
}

// Vertices of each link, spine by spine. A whole solid of triangles has twice as many faces less four.
constexpr int VERTICES[3][15] = {
    {65, 65, 65, 65, 65, 65, 65, 65, 65, 65, 65, 65, 65, 65, 65},
    {42, 21, 28, 14, 14, 21, 14, 14, 14, 21, 14, 14, 14, 14, 21},
    {59, 31, 41, 21, 37, 29, 14, 24, 27, 23, 14, 21, 27, 23, 21},
};

TEST_F(Spines, AreWholeSymmetricSolids) {
    for (int style = 0; style < 3; ++style) {
        // The row holds 1 + 2 + 3 + 4 + 5 = 15 entries, and the pointer walks through them in the
        // order of the two loops below. Link 1 of 3 is entry 3 + 1 = 4, which is 37 vertices in
        // style 2.
        const int* vertices = VERTICES[style];
        for (int links = 1; links <= 5; ++links) {
            for (int link = 0; link < links; ++link) {
                SCOPED_TRACE("style " + std::to_string(style) + ", link " + std::to_string(link) + " of " +
                             std::to_string(links));
                const Mesh mesh = LinkOf(style, link, links);
                EXPECT_EQ(mesh.getNumVerts(), *vertices);
                // The step to the next entry happens here, after both counts have used the current
                // one. For 65 vertices the formula gives 126 faces, for 14 it gives 24.
                EXPECT_EQ(mesh.getNumFaces(), 2 * *vertices++ - 4);
                ExpectWholeSurface(mesh);
                ExpectSameEdgesFromBothSides(mesh);
                ExpectMirrorSymmetry(mesh, 0.003f);
                EXPECT_GT(Volume(mesh), 0);
            }
        }
    }
}

TEST_F(Spines, AreCutFromOneTorso) {
    for (int style : {1, 2}) {
        // A spine of one link is the uncut torso, against which the cut ones are measured.
        const double whole = Volume(LinkOf(style, 0, 1));
        for (int links = 2; links <= 5; ++links) {
            SCOPED_TRACE("style " + std::to_string(style) + ", links " + std::to_string(links));
            double sum = 0;
            for (int link = 0; link < links; ++link) {
                const Mesh mesh = LinkOf(style, link, links);
                sum += Volume(mesh);
                if (!link) continue;
                // The ring that begins this link is the one that ends the link before.
                const Mesh before = LinkOf(style, link - 1, links);
                int shared = 0;
                // Both links start at their own origin and are one unit long, so the start of this
                // one is moved by 1 along x to meet the end of the one before. Cutting into more
                // links enlarges them, and their differences too, so the tolerance grows from 0.02
                // for two links to 0.05 for five.
                for (const Point3& vertex : mesh.vertices)
                    for (const Point3& other : before.vertices)
                        shared +=
                            Length(vertex + Point3(1, 0, 0) - other) < 0.01f * static_cast<float>(links);
                // The smallest links have 14 vertices, which is two rings of seven, so a full ring
                // in common gives at least seven matches.
                EXPECT_GE(shared, 7);
            }
            // A link of a torso cut in n is enlarged n times to unit length, which multiplies its
            // volume by n * n * n. With two links the sum is divided by 8, with five by 125,
            // before it is compared with the whole.
            EXPECT_NEAR(sum / (links * links * links) / whole, 1, 0.05);
        }
    }
}

TEST_F(Spines, HaveModelledVertebrae) {
    struct Row {
        int link, links;
        size_t vertex;
        Point3 place;
    };
    // The first row asks for link 7 of a spine of one and still expects a vertebra. The vertex
    // numbers go up to 64, the last of the 65 that a link of style 0 has.
    const Row rows[] = {
        {7, 1, 0, {0.419792f, -0.058964f, 0.000013f}},
        {0, 1, 13, {0.78098f, 0.029983f, -0.176937f}},
        {0, 1, 40, {0.019736f, -0.019767f, 0}},
        {0, 1, 64, {-0.027933f, 0.000022f, 0}},
        {0, 2, 35, {0.961916f, 0.110639f, 0.000027f}},
        {1, 2, 13, {0.671806f, 0.060676f, -0.428172f}},
        {0, 3, 12, {0.616246f, -0.107194f, -0.398181f}},
        {1, 3, 14, {0.616587f, 0.320647f, -0.153483f}},
        {2, 3, 18, {0.616246f, -0.107195f, 0.462007f}},
        {1, 4, 11, {0.59477f, -0.430255f, -0.114467f}},
        {2, 4, 23, {0.821714f, 0.121766f, -0.840027f}},
        {3, 4, 35, {0.845167f, 0.222136f, 0}},
        {0, 5, 10, {0.469816f, -0.655877f, 0}},
        {1, 5, 23, {0.798551f, 0.15239f, -0.830989f}},
        {3, 5, 27, {0.798551f, 0.152387f, 0.983987f}},
        {4, 5, 13, {0.371265f, 0.15273f, -0.972256f}},
        {4, 5, 50, {0, 0, -0.139664f}},
        {4, 5, 46, {0.098813f, 0.069753f, -0.069832f}},
    };
    for (const Row& row : rows)
        EXPECT_LT(Length(LinkOf(0, row.link, row.links).vertices[row.vertex] - row.place), 1e-5)
            << "vertex " << row.vertex << " of link " << row.link << " of " << row.links;
}

TEST_F(Spines, OfBonesVaryInAFewFaces) {
    struct Row {
        int link, links;
        size_t face;
        std::tuple<uint32_t, uint32_t, uint32_t, uint32_t, int> values;  // corners, smoothing, edges
    };
    // Face 68 of link 0 has the same corners in spines of one and of three links, but smoothing
    // 512 in the first and 256 in the second. Rows like these hold on to such differences.
    const Row rows[] = {
        {0, 1, 0, {0, 1, 11, 128, 3}},   {0, 1, 23, {11, 22, 21, 16, 6}}, {0, 1, 68, {1, 0, 40, 512, 7}},
        {0, 1, 124, {3, 46, 4, 256, 4}}, {0, 3, 68, {1, 0, 40, 256, 7}},  {0, 3, 0, {0, 1, 11, 128, 3}},
        {2, 3, 0, {0, 1, 11, 64, 3}},    {2, 3, 42, {21, 22, 32, 8, 3}},  {2, 4, 125, {3, 46, 4, 512, 4}},
        {0, 5, 22, {11, 12, 22, 32, 3}}, {0, 5, 20, {20, 11, 21, 16, 6}}, {0, 5, 77, {43, 6, 5, 0, 7}},
        {1, 5, 72, {2, 42, 3, 512, 6}},  {4, 5, 124, {6, 47, 7, 512, 4}},
    };
    for (const Row& row : rows) {
        // The face is copied because the mesh is a temporary that ends with this statement; a
        // reference into it would dangle.
        const Face face = LinkOf(0, row.link, row.links).faces[row.face];
        EXPECT_EQ(std::tuple(face.v[0], face.v[1], face.v[2], face.smoothing, face.flags & 7), row.values)
            << "face " << row.face << " of link " << row.link << " of " << row.links;
    }
}

TEST_F(Spines, OfTorsosHaveHardEdgesWhereTheyAreCut) {
    // Counts the faces for each smoothing value. Faces whose values share no bit, such as 4 and 8,
    // meet in a hard edge.
    const auto smoothings = [](const Mesh& mesh) {
        std::map<uint32_t, int> faces;
        for (const Face& face : mesh.faces) ++faces[face.smoothing];
        return faces;
    };
    using Counts = std::map<uint32_t, int>;
    // The counts add up to all faces of the link: 75 + 5 = 80 = 2 * 42 - 4. Five triangles are
    // what it takes to close a ring of seven.
    EXPECT_EQ(smoothings(LinkOf(1, 0, 1)), (Counts{{4, 75}, {8, 5}}));
    EXPECT_EQ(smoothings(LinkOf(1, 3, 4)), (Counts{{8, 33}, {16, 5}}));
    EXPECT_EQ(smoothings(LinkOf(2, 0, 1)), (Counts{{4, 114}}));
    EXPECT_EQ(smoothings(LinkOf(2, 1, 3)), (Counts{{4, 59}, {2, 11}}));
    // This link is cut at both ends: 14 triangles go round between two rings of seven, and 5 + 5
    // close them.
    EXPECT_EQ(smoothings(LinkOf(2, 0, 4)), (Counts{{8, 14}, {4, 10}}));
}

TEST_F(Spines, OfManyLinksRepeatOne) {
    // A long spine of style 2 is one of style 1.
    const Mesh samples[] = {LinkOf(0, 1, 4), LinkOf(1, 0, 5), LinkOf(1, 0, 5)};
    // Links 0, 5 and 24 are the first, an inner and the last one, and all must equal the sample of
    // their style. The vertices are compared exactly, without a tolerance.
    for (int style = 0; style < 3; ++style)
        for (int link : {0, 5, 24}) EXPECT_EQ(LinkOf(style, link, 25).vertices, samples[style].vertices);
}

// A link number has to lie from 0 to links - 1, so link 2 of 2 is already outside and gives an
// empty mesh. Spines of one link are not among the cases, since HaveModelledVertebrae expects a
// mesh for link 7 of 1.
TEST_F(Spines, HaveNoLinksOutsideThem) {
    for (int style = 0; style < 3; ++style)
        for (auto [link, links] : {std::pair(0, 0), {0, -1}, {2, 2}, {-1, 2}, {-1, 4}, {5, 5}})
            EXPECT_EQ(LinkOf(style, link, links).getNumVerts(), 0) << link << " of " << links;
}

}  // namespace
}  // namespace kavel
