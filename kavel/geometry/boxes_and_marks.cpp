/*
 * Computes boxes, a flat octagon and the marks of the centre of mass from an object's two
 * dimensions. BuildBoxOrMark chooses the shape by kind, and each builder sizes the mesh before it
 * writes vertices and faces by index. The boxes share SetBoxFaces, which relies on one numbering
 * of the eight corners: four round one side, then the four opposite them in the same order.
 */
#include "kavel/geometry/boxes_and_marks.h"

#include <cmath>

#include "kavel/engine/math/scalars.h"
#include "kavel/geometry/part_kinds.h"

namespace kavel {
namespace {

// The sides z1, x0, x1, y0, y1 and z0 of a BoxCorners box, each counter-clockwise seen from
// outside. A side's place in this list also decides its two faces and its smoothing group.
constexpr uint32_t BOX_SIDES[6][4] = {{0, 1, 2, 3}, {0, 3, 7, 4}, {1, 5, 6, 2},
                                      {0, 4, 5, 1}, {7, 3, 2, 6}, {4, 7, 6, 5}};

void BuildProp(Mesh& mesh, float halfY, float halfX, bool inward) {
    mesh.setNumVerts(8);
    mesh.setNumFaces(12);
    for (size_t i = 0; i < 8; ++i) {
        const size_t corner = i % 4;
        mesh.vertices[i] = Point3(i < 4 ? halfX : -halfX, corner < 2 ? -halfY : halfY,
                                  corner == 1 || corner == 2 ? 1.0f : 0.0f);
    }
    SetBoxFaces(mesh, 0, 0, 1, !inward);  // its corners go round the other way
}

void BuildOctagon(Mesh& mesh, float radius) {
    constexpr uint32_t CORNERS = 8;
    mesh.setNumVerts(CORNERS + 1);
    mesh.setNumFaces(CORNERS);
    for (uint32_t i = 0; i < CORNERS; ++i) {
        const float angle = static_cast<float>(i) * kHalfPi / 2;
        mesh.vertices[i + 1] = Point3(radius * std::cos(angle), radius * std::sin(angle), 0);
        // Only the rim edge is visible. The remainder closes the ring: for i = 7 the corners are
        // 0, 8 and 1.
        SetFaceEdges(1, mesh.faces[i], 0, 1, 0, 0, 0, i + 1, (i + 1) % CORNERS + 1);
    }
}

}  // namespace

// The mesh must already have the twelve faces from firstFace on. The groups firstGroup to
// firstGroup + 5 are used up.
void SetBoxFaces(Mesh& mesh, int firstFace, uint32_t firstVertex, int firstGroup, bool inward) {
    Face* pair = &mesh.faces[static_cast<size_t>(firstFace)];
    for (const auto& side : BOX_SIDES) {
        const uint32_t a = firstVertex + side[0], b = firstVertex + side[1];
        const uint32_t c = firstVertex + side[2], d = firstVertex + side[3];
        if (inward) {
            SetQuadFaces(firstGroup, pair, d, c, b, a);
        } else {
            SetQuadFaces(firstGroup, pair, a, b, c, d);
        }
        pair += 2;
        ++firstGroup;
    }
}

void BuildCornerBox(Mesh& mesh, const BoxCorners& box, bool inward) {
    mesh.setNumVerts(8);
    mesh.setNumFaces(12);
    for (size_t i = 0; i < 8; ++i) {
        const size_t corner = i % 4;
        mesh.vertices[i] = Point3(corner == 1 || corner == 2 ? box.x1 : box.x0, corner < 2 ? box.y0 : box.y1,
                                  i < 4 ? box.z1 : box.z0);
    }
    SetBoxFaces(mesh, 0, 0, 1, inward);
}

bool BuildBoxOrMark(Mesh& mesh, int kind, float dim1, float dim2, bool inward) {
    switch (kind) {
        // x runs from 0 to 1 because the node's scale stretches the box to its link; the
        // dimensions are half widths.
        case part_kind::Box: BuildCornerBox(mesh, {0, 1, -dim1, dim1, -dim2, dim2}, inward); return true;
        case part_kind::PelvisBox:
            BuildCornerBox(mesh, {-dim2, dim2, -dim1, dim1, -0.5f, 0.5f}, inward);
            return true;
        case part_kind::Prop: BuildProp(mesh, dim1, dim2, inward); return true;
        case part_kind::Footprints: BuildOctagon(mesh, dim1); return true;
        case part_kind::CentreOfMass: BuildBipyramid(mesh, 0, 0, dim1, dim2); return true;
        case part_kind::CentreOfMassWithDisk: {
            constexpr int SEGMENTS = 44;
            // Makes 6 + 45 = 51 vertices and 8 + 88 = 96 faces, so the disk can start at vertex 6
            // and face 8.
            BuildBipyramid(mesh, SEGMENTS + 1, 2 * SEGMENTS, dim1, dim2);
            BuildDoubleSidedDisk(mesh, dim1, 6, 8, SEGMENTS, 2);
            return true;
        }
        // The mesh is still untouched here, so the caller can go on to build the part itself.
        default: return false;
    }
}

}  // namespace kavel
