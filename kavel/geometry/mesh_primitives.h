// The building blocks of body meshes: faces, whole modelled meshes from tables, and a few shapes and
// deformers.
//
// A body part lies in its node's own space: x runs along the link from its joint (0) to about the next (1), y
// and z run across it, and z = 0 parts left from right. The node's object scale stretches it to the link.
//
// A smoothing group is the number of one bit of the face's smoothing word; FLAT leaves the face without any.
// Edge 0 of a face runs from its first to its second corner, edge 1 to the third, edge 2 back. Only visible
// edges show in wireframe, so a quad is two triangles that both hide their diagonal. Seen from outside the
// corners run counter-clockwise.
#pragma once

#include <cstdint>
#include <span>

#include "platform/host/scene/mesh.h"

namespace kavel {

constexpr int FLAT = -1;

// A modelled mesh as a table. Its right-hand twin has every z negated and every face turned over.
struct ModelledFace {
    uint8_t a, b, c;
    int8_t group;
    uint8_t edges;  // bit n: edge n is visible
};

struct ModelledMesh {
    std::span<const Point3> vertices;
    std::span<const ModelledFace> faces;
};

void BuildModelledMesh(Mesh& mesh, const ModelledMesh& model, bool isRight = false);

// Faces, written in place. Of a pair only the first face is given, the other one follows it.
void SetFace(int group, Face& face, uint32_t a, uint32_t b, uint32_t c);  // shows all edges
void SetQuadFaces(int group, Face* pair, uint32_t a, uint32_t b, uint32_t c,
                  uint32_t d);  // (a, b, c), (c, d, a)
void SetFaceEdges(int group, Face& face, int e0, int e1, int e2, int reverse, uint32_t p, uint32_t q,
                  uint32_t r);
void ShowMiddleEdgesOfPair(Face* pair);

// Two pyramids on one square base around the origin: 6 vertices and 8 faces, then room for what the caller
// adds.
void BuildBipyramid(Mesh& mesh, int extraVertices, int extraFaces, float radius, float halfHeight);
// A disk in the plane z = 0, five times the radius wide, that can be seen from both sides. Takes segments + 1
// vertices and 2 * segments faces of a mesh that has them, and the group after the given one for its back.
void BuildDoubleSidedDisk(Mesh& mesh, float radius, int centre, int firstFace, int segments, int group);
void BuildKnuckleHand(Mesh& mesh, int mirror);

// Deformers of finished meshes
void ShapeKnuckleFinger(Mesh& mesh,
                        float factor);  // a finger link becomes the first one of a hand with knuckles
void MirrorScaleMeshY(Mesh& mesh, float scale);  // to the other side of the plane y = 0, y and z scaled
void AlignMeshTopToZero(Mesh& mesh);             // moves it along y until nothing lies above 0

}  // namespace kavel
