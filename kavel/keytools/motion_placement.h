// Moves and turns the whole animation of a rig: the path of its centre of mass, and its footsteps.
#pragma once

namespace kavel {

class KavMaster;
struct Matrix;
struct SkeletonRecord;

// The matrix in engine axes, of a rotation about the vertical and a translation. Limbs that are held to a
// place in the scene have to be set again afterwards.
void MoveMotion(SkeletonRecord& record, const Matrix& matrix);

// Clearing, mirroring, held limbs, bent paths.
void CollapseMoveAllMode(KavMaster& rig);

}  // namespace kavel
