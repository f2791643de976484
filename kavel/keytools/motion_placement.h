// Moves and turns the whole animation of a rig: the path of its centre of mass, its footsteps, its props, and
// the places in the scene that its limbs hold.
#pragma once

#include <functional>

class Matrix3;

namespace kavel {

class KavMaster;
struct LimbRecord;
struct Matrix;
struct SkeletonRecord;

// The matrix in engine axes, of a rotation about the vertical and a translation. Limbs that follow an object
// have to be set again afterwards.
void MoveMotion(SkeletonRecord& record, const Matrix& matrix);

// The same for keys that each go their own way, since what carries the rig moves. What has no keys goes the
// way of now.
using WayAtTime = std::function<Matrix(int time)>;
void MoveKeys(SkeletonRecord& record, const WayAtTime& wayAt, int now);

// Only the places that the keys of one limb hold.
void MoveHeldPlaces(LimbRecord& limb, const WayAtTime& wayAt);

// What goes along with a path that takes another direction at a time: the places that limbs hold from then
// on, props, and what layers add to the path.
void TakeAlong(SkeletonRecord& record, const Matrix& matrix, int behind);

// With layers. Keys carry only what is upright: a place and a heading.
void PlaceMotion(SkeletonRecord& record, const Matrix3& placement);
bool IsUpright(const Matrix3& placement);

// Clearing, mirroring, held limbs, bent paths.
void CollapseMoveAllMode(KavMaster& rig);

}  // namespace kavel
