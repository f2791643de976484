// What every edit of a motion on footsteps ends with: the body's heights and the legs under it, as the next
// edit would leave them.
#pragma once

class Interval;

namespace kavel {

struct SkeletonRecord;

// Rigs in free form or figure mode don't, nor those with footsteps that have no motion yet.
bool FollowsFootsteps(const SkeletonRecord& record);

void SettleFootstepMotion(SkeletonRecord& record, int from, int to);
// The same where only part of that time was edited: poses beside it stay as they are.
void SettleFootstepMotion(SkeletonRecord& record, int from, int to, const Interval& edited);

// After the body's rotations changed while there were no angles. It may turn right over between two keys,
// whatever its footsteps do.
void RefreshTurnAngles(SkeletonRecord& record, int from, int to);
// By angles the body and its parts go another way between their keys. Feet still reach the footsteps there.
void FollowBodysAngles(SkeletonRecord& record, int from, int to);

}  // namespace kavel
