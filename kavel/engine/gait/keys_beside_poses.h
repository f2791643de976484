// An animator who crouches for a moment means the way there and back, too: the gait's keys right beside the
// pose follow it, or the body would leap from one to the other.
#pragma once

#include <cmath>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"

namespace kavel {

struct SkeletonRecord;

constexpr int kBesidePose = 5 * kGaitFrame;
// Whoever poses the body frame by frame tells its way himself, as a recording does, also where some of that
// is posed.
bool MayBeFollowed(const KeyTrack& track, int key);
// How far the body gets from a pose in a time, in leg lengths: it sets off slowly.
float GetWayFromPose(int time);

// Between which heights the body may be at a key beside such poses, in leg lengths over the ground. Only
// poses have a part in that, so that other keys change nothing.
struct HeightsBesidePoses {
    float lowest = -INFINITY, highest = INFINITY;
};
HeightsBesidePoses GetHeightsBesidePoses(const SkeletonRecord& record, int key);

}  // namespace kavel
