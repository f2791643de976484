// Feet whose keys gave their footsteps other times: the motion follows, and they stand as long as they can.
#pragma once

#include <optional>

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Where time was cut out: the last steps of both feet come earlier, by the same time, but not the first ones.
std::optional<int> FindClosedUpTime(const FootprintTrack& former, const FootprintTrack& now);

// Once the footsteps have their new times.
void FollowRetimedSteps(SkeletonRecord& record);

// A moment of a stand may be left where time was cut out beside it, or between two keys of a foot. No
// footstep is so short: whoever edits any of them would be refused for this one.
void StandLeastTime(SkeletonRecord& record);

// Where time is gone since the former footsteps, the body hurries on from one to the next. Each foot comes
// down when its leg reaches that, and is lifted before the leg is too short.
void StandWithinReach(SkeletonRecord& record, const FootprintTrack& former);

}  // namespace kavel
