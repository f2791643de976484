// What an arm or a leg takes over from one that is longer or shorter.
#pragma once

namespace kavel {

struct LimbRecord;
struct SkeletonRecord;

// For keys and postures that limbs of the rig take over from those on the other side: feet come where those
// were, and so do hands that hold something. Free arms swing as far.
bool FitKeysToOtherSide(LimbRecord& limb, const LimbRecord& other);  // false: all stay
void FitPostureToOtherSide(SkeletonRecord& posture, const SkeletonRecord& rig);

}  // namespace kavel
