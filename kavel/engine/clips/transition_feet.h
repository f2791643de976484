// Feet that stand while one clip goes over into the next: they neither slide nor swing. Motion flow and mixer
// put their clips together with it. Of each pair the right foot comes first.
#pragma once

#include <functional>
#include <vector>

#include "kavel/engine/clips/path_steps.h"
#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

// A transition, with the times at which each foot was found still, and moving again; -1: never.
struct TransitionFeet {
    int start = 0;
    int end = 0;
    int plantStart[2] = {-1, -1};
    int plantEnd[2] = {-1, -1};
    int focus = 0;  // what the user wants to stay in place; 0: found out here
};

enum TransitionKind {
    NoFootPlants = 1,
    LeftFootPlantsFirst = 2,
    RightFootPlantsFirst = 3,
    BothFeetPlant = 4
};
TransitionKind GetTransitionKind(int start, int end, int right, int left);

// What the record is blended from at a time.
struct BlendedClips {
    ClipMoment from, to;
    float weight = 0;
};

// How far the record has to move so that the feet that stand stay in place, on the ground, in each frame of
// the transition; what lies behind moves as its end does. pose puts the record into its posture at a time.
// Of two that stand the body follows the one that did so first. Empty when none was found to stand.
std::vector<Point> MeasureFootSlide(SkeletonRecord& record, const TransitionFeet& feet,
                                    const std::function<void(int)>& pose,
                                    const std::function<BlendedClips(int)>& clipsAt);

// In keys that were baked from the clips: holds each foot in its place from where it was found still on, for
// as long as it stays there, and thins out the keys behind one that slid. The window is in ticks. The motion
// tells where the feet are: the record itself, or when that has few keys, the same with keys in every frame.
void FixLegsAcrossClipTransitions(SkeletonRecord& record, SkeletonRecord& motion,
                                  const std::vector<TransitionFeet>& transitions, int window);

}  // namespace kavel
