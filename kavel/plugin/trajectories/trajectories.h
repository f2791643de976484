// Paths of the nodes through the animation, for every frame.
#pragma once

namespace kavel {

class KavMaster;
struct Trajectory;

// Brings the paths up to date, as far as the rig moves otherwise than when they were computed. Ask for this
// before reading them: nobody else does it. False: the store holds those of another rig.
bool UpdateTrajectories(KavMaster& rig);
Trajectory* GetTrajectory(KavMaster& rig, int part, int link, bool atEnd);
void GetTrajectoryFrameRange(KavMaster& rig, int& first, int& last);

}  // namespace kavel
