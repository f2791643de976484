// Makes the angles of a pose follow its rotations. In Euler mode they run on from those of the key before the
// time, of those that the link has.
#pragma once

namespace kavel {

struct ChainKeyList;
struct ChainKeyRecord;
struct HeadKeyList;
struct HeadKeyRecord;
struct LimbKeyRecord;
struct LimbRecord;
struct PelvisKeyList;
struct PelvisKeyRecord;
struct TurnKeyList;
struct TurnKeyRecord;

// A pose that is about to be keyed also takes part in whole turns that its neighbours make. Keys whose angles
// are made anew know of none yet.
enum class AnglesOf { Pose, Key };

void RefreshLimbEulerValues(const LimbRecord& limb, LimbKeyRecord& pose, int time, AnglesOf of);
void RefreshFingerEulerValues(const LimbRecord& arm, LimbKeyRecord& pose, int time, AnglesOf of);
void WrapDigitBendAngles(LimbKeyRecord& current);  // in every mode; into the half turns either way
void RefreshChainEulerValues(const ChainKeyList& list, ChainKeyRecord& pose, int time, int valueCount,
                             AnglesOf of);
void RefreshHeadNeckEulerValues(const HeadKeyList& list, HeadKeyRecord& pose, int time, AnglesOf of);
void RefreshPelvisEulerValues(const PelvisKeyList& list, PelvisKeyRecord& pose, int time, AnglesOf of);
void RefreshTurnEulerValues(const TurnKeyList& list, TurnKeyRecord& pose, int time, AnglesOf of);

// Of all keys, after these were turned as one: a body that turns right over between two keys still does.
void FollowTurnedKeys(TurnKeyList& list);

}  // namespace kavel
