// Key lists of a whole rig: their tracks fit its structure.
#pragma once

namespace kavel {

struct SkeletonRecord;

void CreateAllKeyTracks(SkeletonRecord& record);  // for every part, whether it exists or not
void ClearAllKeyLists(SkeletonRecord& record);
void SnapKeyTimesToFrames(SkeletonRecord& record);

}  // namespace kavel
