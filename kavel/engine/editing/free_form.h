// A motion leaves its footsteps, and gets some again.
#pragma once

namespace kavel {

struct FootstepSearchSettings;
struct SkeletonRecord;

// The motion goes on in free form. Keys hold the feet where the footsteps were.
void WalkWithoutFootsteps(SkeletonRecord& record);
// The same, but nothing holds the feet.
void PoseWithoutFootsteps(SkeletonRecord& record);

// The rig walks on footsteps that lie where its feet stand. Its keys make the motion from then on, and the
// footsteps follow from them. They are sought in the second record, which may be the same: with a key in
// every frame the rig's own keys no longer tell where a foot stands. Flattened footsteps lie at height 0.
//
// False, and still in free form, when no foot stands anywhere.
bool WalkOnFoundFootsteps(SkeletonRecord& record, SkeletonRecord& motion,
                          const FootstepSearchSettings& search, bool flattens);

}  // namespace kavel
