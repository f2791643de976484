// Leg keys of a motion that has got footsteps: each key on a footstep says which point of the foot carries
// the weight, and where that is.
#pragma once

class Matrix3;

namespace kavel {

struct SkeletonRecord;

// moveFootsteps puts the footsteps where the feet then are. quick leaves out new keys and the bending of
// straight knees; keepKeys only the latter.
void FitLegKeysToFootsteps(SkeletonRecord& record, bool moveFootsteps, bool quick, bool keepKeys);

// A key in the middle of each swing.
void FixLegFootstepKeys(SkeletonRecord& record);
// The same; the motion is then free of footsteps.
void InsertMidStepLegKeys(SkeletonRecord& record);
}  // namespace kavel
