// What a motion on footsteps does when a layer above it is collapsed into it.
#pragma once

namespace kavel {

struct FootstepSearchSettings;
struct SkeletonRecord;

// Before the layer's keys come in. Behind its last footstep nothing moves a rig but its layers: who stands
// there stands on, so that it still has the time for what they do.
void StandUntil(SkeletonRecord& record, int time);

// Afterwards. The footsteps lie where the feet are now.
void FollowCollapsedLayer(SkeletonRecord& record, const FootstepSearchSettings& search);

}  // namespace kavel
