#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Paths of the nodes through the animation, for every frame.
void InvalidatePart(KavMaster& rig, int part, int link);  // marks what the link moves
void RecomputeTrajectory(KavMaster& rig, bool all, int firstFrame, int lastFrame);
int UpdateSelectedTrajectories(KavMaster& rig);
void UpdateTrajectoriesAroundTime(KavMaster& rig, int t);
void ApplyCOMKeyEdits(KavMaster& rig, const KeyTrack& track, bool wholeTrack);
Trajectory* GetTrajectory(KavMaster& rig, int part, int link, bool atEnd);
void GetTrajectoryFrameRange(KavMaster& rig, int& first, int& last);
void EnsureTrajectoryCapacity(KavMaster& rig);

}  // namespace kavel
