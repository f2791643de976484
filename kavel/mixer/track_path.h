// How a rig's body goes through the clips of a transition track.
#pragma once

#include <optional>
#include <vector>

#include "kavel/engine/clips/held_feet.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/sources/clip_source.h"
#include "kavel/mixer/track.h"

namespace kavel {

class Mixer;
class MXtrackgroup;

// A transition and the clip behind it, as if they began at the origin. Times count from the transition's start.
struct PathStretch {
    std::vector<SharedMotion> motions;  // of which it was made
    std::vector<FlowPathSample> path;   // frame by frame; feet that stand stay in place
    std::optional<PathCut> cut;
    FootSlide slide;
    float into = 0;  // frame in which the transition begins
    int plantStart[2] = {-1, -1};
    int plantEnd[2] = {-1, -1};
};

// Works out the track's path, and where its clips lie on it. The record is posed on the way.
void BuildTrackPath(Mixer& mixer, SkeletonRecord& mix, MXtrackgroup& trackgroup, MXtrack& track);

}  // namespace kavel
