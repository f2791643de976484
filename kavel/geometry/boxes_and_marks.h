// Meshes that are computed from an object's two dimensions: boxes, and the marks of the centre of mass and of
// the footsteps. All body styles share them.
#pragma once

#include "kavel/geometry/mesh_primitives.h"

namespace kavel {

// Vertices 0 to 3 go round the side z1 from (x0, y0) over (x1, y0), vertices 4 to 7 the same way round the
// side z0.
struct BoxCorners {
    float x0, x1, y0, y1, z0, z1;
};

// The twelve faces of a box whose corners lie from firstVertex on, its six sides each in a group of its own.
// Inward turns them over.
void SetBoxFaces(Mesh& mesh, int firstFace, uint32_t firstVertex, int firstGroup, bool inward);
void BuildCornerBox(Mesh& mesh, const BoxCorners& corners, bool inward);

// True when it built the part. `inward` turns boxes inside out.
bool BuildBoxOrMark(Mesh& mesh, int kind, float dim1, float dim2, bool inward);

}  // namespace kavel
