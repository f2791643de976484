// From a motion that is posed freely back to one on footsteps.
#pragma once

namespace kavel {

struct FootstepSearchSettings;
struct SkeletonRecord;

// The rig walks on footsteps that lie where its feet stand. Its keys make the motion from then on, and the
// footsteps follow from them. They are sought in the second record, which may be the same: with a key in
// every frame the rig's own keys no longer tell where a foot stands. Flattened footsteps lie at height 0.
//
// False, and still in free form, when no foot stands anywhere.
bool WalkOnFoundFootsteps(SkeletonRecord& record, SkeletonRecord& motion,
                          const FootstepSearchSettings& search, bool flattens);

}  // namespace kavel
