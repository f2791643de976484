/*
 * Writes faces with their visible edges and smoothing, and builds or reshapes whole meshes.
 * SetFace and SetQuadFaces both go through SetFaceEdges, the one place that can turn a face over
 * while writing it. Builders size the mesh before they index into it, and BuildBipyramid can
 * reserve room that BuildDoubleSidedDisk fills afterwards. Deformers change the vertices of a
 * finished mesh in place; one that mirrors must also flip the faces, or they would look inward.
 */
#include "kavel/geometry/mesh_primitives.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/math/scalars.h"

namespace kavel {
namespace {

// Group 3 gives the word 8. A group outside 0 to 30, such as FLAT, leaves the word as it was.
void SetSmoothing(int group, Face& face) {
    if (group >= 0 && group <= 30) face.smoothing = 1u << group;
}

}  // namespace

void BuildModelledMesh(Mesh& mesh, const ModelledMesh& model, bool isRight) {
    mesh.setNumVerts(static_cast<int>(model.vertices.size()));
    mesh.setNumFaces(static_cast<int>(model.faces.size()));
    std::copy(model.vertices.begin(), model.vertices.end(), mesh.vertices.begin());
    if (isRight)
        for (Point3& vertex : mesh.vertices) vertex.z = -vertex.z;
    for (size_t i = 0; i < model.faces.size(); ++i) {
        const ModelledFace& face = model.faces[i];
        // Negating z reverses the way the corners go round, so isRight is also passed as reverse
        // to keep the faces looking outward.
        SetFaceEdges(face.group, mesh.faces[i], face.edges & 1, face.edges & 2, face.edges & 4, isRight,
                     face.a, face.b, face.c);
    }
}

void SetFace(int group, Face& face, uint32_t a, uint32_t b, uint32_t c) {
    SetFaceEdges(group, face, 1, 1, 1, 0, a, b, c);
}

// The third edge of both triangles is the diagonal between a and c, which is why it is the hidden
// one.
void SetQuadFaces(int group, Face* pair, uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    SetFaceEdges(group, pair[0], 1, 1, 0, 0, a, b, c);
    SetFaceEdges(group, pair[1], 1, 1, 0, 0, c, d, a);
}

void SetFaceEdges(int group, Face& face, int e0, int e1, int e2, int reverse, uint32_t p, uint32_t q,
                  uint32_t r) {
    // The corners p, q, r become r, q, p. Edge 0 then joins r and q, which was edge 1, and edge 1
    // joins q and p, which was edge 0; edge 2 still joins the same two corners, so its flag stays.
    if (reverse) {
        std::swap(p, r);
        std::swap(e0, e1);
    }
    face.setVerts(p, q, r);
    face.setEdgeVisFlags(e0, e1, e2);
    SetSmoothing(group, face);
}

// In a pair from SetQuadFaces the edges left visible are b to c and d to a.
void ShowMiddleEdgesOfPair(Face* pair) {
    pair[0].setEdgeVisFlags(0, 1, 0);
    pair[1].setEdgeVisFlags(0, 1, 0);
}

// Vertex 0 is the upper tip, 1 to 4 are the square and 5 is the lower tip. The caller's own
// vertices start at 6 and its faces at 8.
void BuildBipyramid(Mesh& mesh, int extraVertices, int extraFaces, float radius, float halfHeight) {
    mesh.setNumVerts(6 + extraVertices);
    mesh.setNumFaces(8 + extraFaces);
    mesh.vertices[0] = Point3(0, 0, halfHeight);
    for (size_t i = 0; i < 4; ++i) {
        const float angle = static_cast<float>(i) * kHalfPi;
        mesh.vertices[1 + i] = Point3(radius * std::cos(angle), radius * std::sin(angle), 0);
    }
    mesh.vertices[5] = Point3(0, 0, -halfHeight);
    for (uint32_t i = 0; i < 4; ++i) {
        const uint32_t corner = 1 + i, next = 1 + (i + 1) % 4;
        SetFace(0, mesh.faces[i], 0, corner, next);
        // The lower faces go to the places 6, 5, 4 and 7 for i = 0 to 3, so each is filled once.
        // Their corners run the other way round because they are seen from below.
        SetFace(0, mesh.faces[4 + (6 - i) % 4], 5, next, corner);
    }
}

void BuildDoubleSidedDisk(Mesh& mesh, float radius, int centre, int firstFace, int segments, int group) {
    const float diskRadius = 5 * radius, step = kTwoPi / static_cast<float>(segments);
    const auto middle = static_cast<uint32_t>(centre);
    mesh.vertices[middle] = Point3(0, 0, 0);
    Face* front = &mesh.faces[static_cast<size_t>(firstFace)];
    Face* back = front + segments;
    for (int i = 0; i < segments; ++i) {
        const float angle = static_cast<float>(i) * step;
        const uint32_t here = middle + 1 + static_cast<uint32_t>(i);
        // The last segment returns to the first rim vertex: with centre 6 and 44 segments the rim
        // is 7 to 50, and 50 joins 7.
        const uint32_t next = i + 1 < segments ? here + 1 : middle + 1;
        mesh.vertices[here] = Point3(diskRadius * std::cos(angle), diskRadius * std::sin(angle), 0);
        SetFaceEdges(group, front[i], 0, 1, 0, 0, middle, here, next);
        SetFaceEdges(group + 1, back[i], 0, 1, 0, 0, middle, next, here);
    }
}

void ShapeKnuckleFinger(Mesh& mesh, float factor) {
    if (mesh.vertices.empty()) return;
    // The ring of the joint has the greatest z. Its corners there become a ridge as high as the ring next to
    // it.
    float maxX = mesh.vertices[0].x, maxZ = mesh.vertices[0].z;
    for (const Point3& vertex : mesh.vertices) {
        maxX = std::max(maxX, vertex.x);
        maxZ = std::max(maxZ, vertex.z);
    }
    // Finds the greatest z that is clearly below maxZ, which is the height of the ring next to the
    // joint.
    float secondZ = mesh.vertices[0].z;
    for (const Point3& vertex : mesh.vertices)
        if (vertex.z > secondZ && !IsNearZero(maxZ - vertex.z)) secondZ = vertex.z;

    constexpr float NEAR_END = 0.4f, FAR_END = 0.6f;
    // With secondZ 0.3 and factor 0.6 the ridge is at 0.186, just above the neighbouring ring,
    // which the loop below scales to 0.18 if it lies at the near end.
    const auto ridge = static_cast<float>((secondZ + 0.01) * factor);
    size_t top = 0;
    float topX = 0;
    for (size_t i = 0; i < mesh.vertices.size(); ++i) {
        Point3& vertex = mesh.vertices[i];
        if (IsNearZeroCoarse(maxZ - vertex.z)) {
            vertex.z = ridge;
            top = i;
            topX = vertex.x;
        } else if (IsNearZeroCoarse(-maxZ - vertex.z)) {
            vertex.z = -ridge;
        } else if (vertex.x < NEAR_END) {
            vertex.z *= factor;
        }
    }
    // Both ends are drawn together, the near one to 0.3 of its distance from topX and the far one
    // to 0.35 of its distance from maxX; what lies from 0.4 to 0.6 stays. This has to follow the
    // loop above, which tests the x values as modelled.
    for (Point3& vertex : mesh.vertices) {
        if (vertex.x < NEAR_END) {
            vertex.x = (vertex.x - topX) * 0.3f + topX;
        } else if (vertex.x > FAR_END) {
            vertex.x = (vertex.x - maxX) * 0.35f + maxX;
        }
    }
    const float shift = topX - mesh.vertices[top].x;
    for (Point3& vertex : mesh.vertices)
        if (vertex.x < NEAR_END) vertex.x += shift;
}

void MirrorScaleMeshY(Mesh& mesh, float scale) {
    for (Point3& vertex : mesh.vertices) {
        vertex.y = -(vertex.y * scale);
        vertex.z *= scale;
    }
    // Negating y alone would leave the mesh inside out.
    for (int face = 0; face < mesh.getNumFaces(); ++face) mesh.FlipNormal(face);
}

// Afterwards the greatest y is 0, so a mesh that lies wholly below 0 moves up. The search starts
// at -10000 and expects vertices above that.
void AlignMeshTopToZero(Mesh& mesh) {
    float top = -10000;
    for (const Point3& vertex : mesh.vertices) top = std::max(top, vertex.y);
    for (Point3& vertex : mesh.vertices) vertex.y -= top;
}

}  // namespace kavel
