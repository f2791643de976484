// Makes the angles of a current pose follow its rotations. In Euler mode they run on from those of the key
// before the time, of those that the link has.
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

void RefreshLimbEulerValues(const LimbRecord& limb, LimbKeyRecord& current, int time);
void RefreshFingerEulerValues(const LimbRecord& arm, LimbKeyRecord& current, int time);
void WrapDigitBendAngles(LimbKeyRecord& current);  // in every mode; into the half turns either way
void RefreshChainEulerValues(const ChainKeyList& list, ChainKeyRecord& current, int time, int valueCount);
void RefreshHeadNeckEulerValues(const HeadKeyList& list, HeadKeyRecord& current, int time);
void RefreshPelvisEulerValues(const PelvisKeyList& list, PelvisKeyRecord& current, int time);
void RefreshTurnEulerValues(const TurnKeyList& list, TurnKeyRecord& current, int time);

}  // namespace kavel
