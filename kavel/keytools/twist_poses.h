// Poses of a limb with the twist that its links take there. A rig has one set of them for all layers.
#pragma once

namespace kavel {

class KavMaster;
struct TwistPoseTable;

TwistPoseTable* GetTwistPoseTable(KavMaster& rig, int part);
int GetCurrentTwistPoseIndex(KavMaster& rig, int part);
bool SetCurrentTwistPose(KavMaster& rig, int part, int index);
void ShareTwistsWithLayers(KavMaster& rig);    // the rig has one set of them: run it after a change
void SaveTwistPosesToGlobals(KavMaster& rig);  // does so, too, and keeps them for the next rig

}  // namespace kavel
