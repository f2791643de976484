// What the extra tracks of a rig's nodes have to do with its posture.
#pragma once

#include <vector>

class Control;
class INode;
struct Quat;

namespace kavel {

class KavMaster;
class KavSlaveControl;
struct ExtraTrackEffect;
struct SkeletonRecord;

// Whether extra tracks have, or may have, a part in how the rig is posed.
bool HasExtraTracks(KavMaster& master);
void LookForEntriesAnew(KavSlaveControl& control);  // it got other tracks

// Whether a position track moves where the limb or chain begins, which belongs to the figure: no key can hold
// it. Digits, the head and props are moved as links.
bool MovesBase(int part, int link);
// Whether its tracks turn or move the node itself, now or at other times.
bool MovesNode(KavSlaveControl& control, int t);
// Sets the keys that such parts lack, from the posture without the tracks, which may be hidden.
void KeyPartsThatTracksMove(KavMaster& rig, int t);

// The value that gives the node a rotation in the world. The rig is posed for that time, without the track.
Quat GetExtraRotation(KavSlaveControl& control, INode& node, const Quat& world, int t);

// Before parts are keyed from the posture: their tracks come on top of their keys. With an edit on top of
// them the edit stays.
void TakeExtraTracksOff(KavMaster& master, const std::vector<int>& parts, int t);
void TakeAllExtraTracksOff(KavMaster& master, int t);

// As long as this lives, no other extra track turns or moves a node of the rig.
class OnlyExtraTrack {
  public:
    OnlyExtraTrack(KavMaster& master, const Control* track);
    ~OnlyExtraTrack();
    OnlyExtraTrack(const OnlyExtraTrack&) = delete;
    OnlyExtraTrack& operator=(const OnlyExtraTrack&) = delete;

    static bool Allows(const KavMaster& master, const Control* track);
    static bool IsInForce(const KavMaster& master);

  private:
    KavMaster& master;
    const Control* track;
    OnlyExtraTrack* former;
};

// A node's place at a time. The whole rig is posed for the first node that is asked.
void EvaluateSubAnims(KavMaster& rig, int t);
void ApplySubAnimsToPosture(KavMaster& rig, int t);
// The same of values that stand in no list of a node: turns in the node's axes, moves in the rig's space.
void AddToPosture(KavMaster& rig, int t, const std::vector<ExtraTrackEffect>& added);

}  // namespace kavel
