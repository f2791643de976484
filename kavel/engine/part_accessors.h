// Finds what belongs to a body part of a rig.
#pragma once

namespace kavel {

struct LimbRecord;
struct SkeletonRecord;

int GetLimbPartId(const SkeletonRecord& record, const LimbRecord& limb);  // -1 for a limb of another record

// Keys of a limb, without those of its digits where these have a track of their own.
int FindLimbKeyAtOrBeforeTime(const SkeletonRecord& record, int part, int time);
int GetNextLimbKeyIndex(const SkeletonRecord& record, int part, int key);

}  // namespace kavel
