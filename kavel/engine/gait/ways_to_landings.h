// The ways of arms, back and head to poses at landings, where a gap between footsteps closes.
#pragma once

#include <vector>

namespace kavel {

struct FootprintTrack;
struct KeyTrack;

struct WaysToLandings {
    struct Place {
        int key, time;
    };
    std::vector<Place> places;  // of keys that lead up to a pose
    std::vector<int> gone;      // the gait's keys that would come between, in order
};

// Keys that came to lie just before such a pose, or behind it, where a gap before it closed: what led up to
// the pose does so in the time that is left since the keys before the gap. The track's keys have their new
// times and their former order.
WaysToLandings FindWaysToLandings(const KeyTrack& track, const std::vector<int>& formerTimes,
                                  const std::vector<bool>& areAtLandings, const FootprintTrack& footsteps);

}  // namespace kavel
