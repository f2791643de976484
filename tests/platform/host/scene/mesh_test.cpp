/*
 * Checks the mesh by geometry whose answers can be worked out by hand: smoothing by angle,
 * flipping a face, and meeting a ray. Prism builds a closed solid with known angles between its
 * faces, and EdgeOf names an edge by its two vertices, so that faces can be compared across the
 * edge they share. The ray cases use a box around the origin and list the expected distance and
 * normal.
 */
#include "platform/host/scene/mesh.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>

#include "platform/host/base/matrix3.h"

namespace {

// A closed prism around z with flat ends: its sides meet at 360 / sides degrees, the ends at 90.
Mesh Prism(uint32_t sides) {
    Mesh mesh;
    // The lower ring comes first, then the upper ring, then the two centres at 2 * sides and 2 *
    // sides + 1. With 16 sides that makes 34 vertices and 64 faces.
    mesh.setNumVerts(static_cast<int>(2 * sides + 2));
    for (uint32_t i = 0; i < sides; ++i) {
        const float angle = 6.2831853f * static_cast<float>(i) / static_cast<float>(sides);
        mesh.vertices[i] = Point3(std::cos(angle), std::sin(angle), 0);
        mesh.vertices[sides + i] = mesh.vertices[i] + Point3(0, 0, 1);
    }
    mesh.vertices[2 * sides] = Point3(0, 0, 0);
    mesh.vertices[2 * sides + 1] = Point3(0, 0, 1);
    mesh.setNumFaces(static_cast<int>(4 * sides));
    for (uint32_t i = 0; i < sides; ++i) {
        const uint32_t next = (i + 1) % sides;
        // The order of the vertices makes each normal point outwards. The lower end therefore runs
        // from next to i, against the upper one.
        mesh.faces[4 * i].setVerts(i, next, sides + next);
        mesh.faces[4 * i + 1].setVerts(i, sides + next, sides + i);
        mesh.faces[4 * i + 2].setVerts(next, i, 2 * sides);
        mesh.faces[4 * i + 3].setVerts(sides + i, sides + next, 2 * sides + 1);
    }
    return mesh;
}

using Edge = std::pair<uint32_t, uint32_t>;
// The smaller index goes first, because neighbouring faces run along their shared edge in opposite
// directions: 3 to 7 and 7 to 3 must give the same key.
Edge EdgeOf(const Face& face, int i) {
    return std::minmax({face.v[i], face.v[(i + 1) % 3]});
}

}  // namespace

TEST(Mesh, FacesThatShareAnEdgeShareABitExactlyWhenTheSurfaceIsSmoothThere) {
    // The first two limits lie below the 0.39 of the sides, so only the two halves of a flat side
    // are smooth. 0.7 takes in the sides, and 2.0 also the ends at 1.57.
    for (float limit : {0.1f, 0.22f, 0.7f, 2.0f}) {
        Mesh mesh = Prism(16);  // sides meet at 0.39 radians
        mesh.AutoSmooth(limit, 0, 1);
        std::map<Edge, std::vector<int>> edges;
        for (int i = 0; i < mesh.getNumFaces(); ++i)
            for (int e = 0; e < 3; ++e) edges[EdgeOf(mesh.faces[static_cast<size_t>(i)], e)].push_back(i);
        for (const auto& [edge, faces] : edges) {
            // The prism is closed, so exactly two faces meet at every edge.
            ASSERT_EQ(faces.size(), 2u);
            // Rounding can lift the product of two equal normals just above 1, where acos gives no
            // number.
            const float angle =
                std::acos(std::min(Dot(mesh.FaceNormal(faces[0]), mesh.FaceNormal(faces[1])), 1.0f));
            const bool shared = mesh.faces[static_cast<size_t>(faces[0])].smoothing &
                                mesh.faces[static_cast<size_t>(faces[1])].smoothing;
            EXPECT_EQ(shared, angle < limit) << "at " << angle << " with limit " << limit;
        }
    }
}

TEST(Mesh, AFlippedFaceLooksTheOtherWayAndKeepsItsVisibleEdges) {
    Mesh mesh = Prism(5);
    mesh.faces[0].setEdgeVisFlags(1, 0, 0);
    const Point3 before = mesh.FaceNormal(0);
    // Visible edges are compared by their vertices, since flipping may change which index an edge
    // has in the face.
    auto visible = [&] {
        std::set<Edge> edges;
        for (int e = 0; e < 3; ++e)
            if (mesh.faces[0].EdgeVisible(e)) edges.insert(EdgeOf(mesh.faces[0], e));
        return edges;
    };
    const std::set<Edge> edges = visible();
    mesh.FlipNormal(0);
    // Opposite normals add up to nothing.
    EXPECT_LT(Length(mesh.FaceNormal(0) + before), 1e-6f);
    EXPECT_EQ(visible(), edges);
}

TEST(Mesh, ARayFindsTheNearestSurfaceInFrontOfIt) {
    Mesh box;
    BuildBox(box, Box3(Point3(-1, -2, -3), Point3(1, 2, 3)));
    struct Case {
        Ray ray;
        int hit;
        float distance;
        Point3 normal;
    };
    // The second ray has a direction of length 2, so the way from 10 down to 3 counts as 7 / 2 =
    // 3.5. The last one passes at y = 5, outside the box, which ends at 2.
    const Case cases[] = {
        {{Point3(10, 0.5f, 0.5f), Point3(-1, 0, 0)}, 1, 9, Point3(1, 0, 0)},
        {{Point3(0.2f, 0.1f, 10), Point3(0, 0, -2)},
         1,
         3.5f,
         Point3(0, 0, 1)},                                                     // in lengths of the direction
        {{Point3(0, 0.1f, 0.2f), Point3(0, 1, 0)}, 1, 1.9f, Point3(0, 1, 0)},  // from inside
        {{Point3(10, 0, 0), Point3(1, 0, 0)}, 0, 0, Point3()},                 // behind it
        {{Point3(10, 5, 0), Point3(-1, 0, 0)}, 0, 0, Point3()},
    };
    for (const Case& c : cases) {
        float distance = 0;
        Point3 normal;
        EXPECT_EQ(box.IntersectRay(c.ray, distance, normal), c.hit);
        EXPECT_NEAR(distance, c.distance, 1e-5f);
        EXPECT_LT(Length(normal - c.normal), 1e-5f);
    }
    const Matrix3 shift = TranslationMatrix(Point3(10, 0, 0));
    // The box is measured after the shift, so its lowest x is -1 + 10 = 9.
    EXPECT_EQ(box.getBoundingBox(&shift).Min(), Point3(9, -2, -3));
    box.FreeAll();
    EXPECT_TRUE(box.getBoundingBox().IsEmpty());
}
