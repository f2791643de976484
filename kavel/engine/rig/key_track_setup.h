// Key lists of a whole rig: their tracks fit its structure.
#pragma once

namespace kavel {

struct SkeletonRecord;

void CreateAllKeyTracks(SkeletonRecord& record);  // for every part, whether it exists or not
void ClearAllKeyLists(SkeletonRecord& record);
void SnapKeyTimesToFrames(SkeletonRecord& record);
void RescaleKeyTimesToTicksPerFrame(SkeletonRecord& record);  // from the footsteps' timeBase to the host's

}  // namespace kavel
