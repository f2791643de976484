// The time that arms, back and head have from pose to pose, where footsteps get other times.
#pragma once

#include <vector>

namespace kavel {

struct KeyTrack;

// Keys go along with their footsteps. Where these leave less time, a hand that was raised at a pace would
// leap up: an animator's poses keep the time for the ways between them, as far as there is any beside them.
// The track's keys have their new times, and their former order. Poses at steps give way last.
std::vector<int> GetTimesWithWaysToPoses(const KeyTrack& track, const std::vector<int>& formerTimes,
                                         const std::vector<bool>& areAtSteps);

}  // namespace kavel
