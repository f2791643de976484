// How deep feet are in the ground and in stairs, or how high above them. Whoever asks poses the rig.
#pragma once

#include <functional>

namespace kavel {

struct LimbRecord;
struct Point;
struct SkeletonRecord;

// How high a point of the foot, as it is, is over the ground, at the lowest; a negative height is below it.
float GetHeightOfFootOver(LimbRecord& leg, const std::function<float(const Point&)>& groundAt);

// How far a swinging foot is below the lower of the footsteps around it. Before its first one it may come
// from a stair that is as much below the other foot's, if it is down there as the motion begins; behind its
// last one it comes beside that. One without footsteps goes beside those of the other foot.
float GetDepthUnderFootsteps(SkeletonRecord& record, int side, int time);

// The same over the stairs that it climbs, which only footsteps tell of; negative above them.
float GetDepthOfSwingingFoot(SkeletonRecord& record, int side, int time);

// How deep the foot stands in the footsteps beside a time, as recorded feet may.
float GetDepthOfStandingFoot(SkeletonRecord& record, int side, int time);

}  // namespace kavel
