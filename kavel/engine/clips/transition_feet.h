// Feet that stand while one clip goes over into the next: when they do so, and keys that hold them. Of each
// pair the right foot comes first.
#pragma once

#include <vector>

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

// In keys that were baked from the clips: holds each foot in its place from where it was found still on, for
// as long as it stays there, and thins out the keys behind one that slid. The window is in ticks. The motion
// tells where the feet are: the record itself, or when that has few keys, the same with keys in every frame.
void FixLegsAcrossClipTransitions(SkeletonRecord& record, SkeletonRecord& motion,
                                  const std::vector<TransitionFeet>& transitions, int window);

}  // namespace kavel
