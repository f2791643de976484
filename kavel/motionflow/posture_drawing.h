// Draws a posture that is not the one that the rig shows, as lines: of clips, other layers or a capture.
#pragma once

#include "kavel/engine/math/values.h"

class Box3;
class GraphicsWindow;
class Matrix3;
struct Point3;

namespace kavel {

struct SkeletonRecord;

// Links that are drawn white, by part (or extra chain) times kMaxLinks plus the link.
struct WhiteLinks {
    const int* parts = nullptr;
    const int* xtras = nullptr;
};

// The posture as forward kinematics left it. With a window it is drawn there, under the transform that the
// caller gave to the window. Without one the box grows by it, under the given transform.
void DrawPosture(const SkeletonRecord& motion, GraphicsWindow* window, Box3& box, const Matrix3& transform,
                 const Point3& colour, const WhiteLinks& white = {});

// Where a clip stands that was turned about its own place on the ground, and then moved. Both are in the
// rig's axes, with y up. Clips of other legs are scaled over the ground, and in height.
Matrix3 GetClipPlacement(const Vec& place, float heading, const Vec& way, float strides = 1,
                         float height = 1);

}  // namespace kavel
