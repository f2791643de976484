// Who posed the keys of a rig on footsteps. Where its gait made them they follow other footsteps, an
// animator's stay as they are.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Whether the current posture takes a part elsewhere than its keys have it at the time. Whoever keys it as
// they show it anyway poses nothing.
bool IsPosedAnew(SkeletonRecord& record, int part, int time);

// An animator gave the key another pose.
void TellPosed(SkeletonRecord& record, int part, int key);

}  // namespace kavel
