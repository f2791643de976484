// Meshes of body parts for tests, asked for as the host does it, and what holds for all of them.
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <utility>

#include "kavel/geometry/skel_object.h"

namespace kavel {

struct Shape {
    int style, kind;
    float dim1 = 1, dim2 = 3;
    int link = 1, links = 1;
};

inline Mesh MeshOf(const Shape& shape) {
    SkelObject object;
    object.SetStyleAndKind(shape.style, shape.kind);
    object.SetDimensions(shape.dim1, shape.dim2);
    object.SetLinkInfo(shape.link, shape.links);
    bool deleteIt = true;
    const Mesh mesh = *object.GetRenderMesh(0, nullptr, nullptr, deleteIt);
    EXPECT_FALSE(deleteIt);
    return mesh;
}

inline double Volume(const Mesh& mesh) {
    double six = 0;
    for (const Face& face : mesh.faces)
        six += Dot(mesh.vertices[face.v[0]], CrossProd(mesh.vertices[face.v[1]], mesh.vertices[face.v[2]]));
    return six / 6;
}

// Every edge runs as often one way as the other, and every face has an area.
inline void ExpectWholeSurface(const Mesh& mesh) {
    std::map<std::pair<uint32_t, uint32_t>, int> edges;
    for (int i = 0; i < mesh.getNumFaces(); ++i) {
        const Face& face = mesh.faces[static_cast<size_t>(i)];
        for (int e = 0; e < 3; ++e) {
            ASSERT_LT(face.v[e], mesh.vertices.size());
            ++edges[{face.v[e], face.v[(e + 1) % 3]}];
        }
        const Point3 &a = mesh.vertices[face.v[0]], &b = mesh.vertices[face.v[1]],
                     &c = mesh.vertices[face.v[2]];
        EXPECT_GT(Length(CrossProd(b - a, c - a)), 1e-5f) << "face " << i;
    }
    for (const auto& [edge, count] : edges) {
        const auto back = edges.find({edge.second, edge.first});
        EXPECT_EQ(back == edges.end() ? 0 : back->second, count) << edge.first << " to " << edge.second;
    }
}

}  // namespace kavel
