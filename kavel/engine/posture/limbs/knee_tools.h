// Finds and mends what disturbs the motion of a knee: one that bends and straightens again within a short
// time, and one that a planted foot pulls straight.
#pragma once

#include <vector>

namespace kavel {

struct LimbRecord;
struct SkeletonRecord;

// Two bends of the knee closer together than minimumGap make a wobble. A bend counts when the knee
// straightens by more than the threshold after it. Looks at the keys from first on, before last.
struct KneeWobbleSearch {
    float threshold = 0;  // radians
    int minimumGap = 0;   // ticks
    int first = 0;
    int last = 0;
};
// The times of the keys before the second of two such bends.
std::vector<int> CollectKneeWobbleTimes(const LimbRecord& leg, KneeWobbleSearch search);
void RemoveKneeWobble(SkeletonRecord& record, LimbRecord& leg, const std::vector<int>& times);

// Keys from first on, before last, that hold the leg while its knee is straighter than the limit.
std::vector<int> CollectKneeExtensionTimes(const LimbRecord& leg, int first, int last, float maximumAngle);
// Bends the knee of such keys to the limit; the foot turns about its pivot.
void FixKneeExtension(SkeletonRecord& record, LimbRecord& leg, int first, int last, float maximumAngle);
void FixKneeExtensionAtKey(SkeletonRecord& record, LimbRecord& leg, float maximumAngle, int key);

}  // namespace kavel
