// Makes angles follow the rotations that they belong to. In Euler mode they run on from those of the key
// before, of those that the link has.
#pragma once

#include <climits>

namespace kavel {

struct ChainKeyList;
struct ChainKeyRecord;
struct ChainRecord;
struct HeadKeyList;
struct HeadKeyRecord;
struct LimbKeyRecord;
struct LimbRecord;
struct PelvisKeyList;
struct PelvisKeyRecord;
struct TurnKeyList;
struct TurnKeyRecord;

// Of a pose that is about to be keyed. It takes part in whole turns that its neighbours make.
void RefreshLimbEulerValues(const LimbRecord& limb, LimbKeyRecord& pose, int time);
void RefreshFingerEulerValues(const LimbRecord& arm, LimbKeyRecord& pose, int time);
void WrapDigitBendAngles(LimbKeyRecord& current);  // in every mode; into the half turns either way
void RefreshChainEulerValues(const ChainKeyList& list, ChainKeyRecord& pose, int time, int valueCount);
void RefreshHeadNeckEulerValues(const HeadKeyList& list, HeadKeyRecord& pose, int time);
void RefreshPelvisEulerValues(const PelvisKeyList& list, PelvisKeyRecord& pose, int time);
void RefreshTurnEulerValues(const TurnKeyList& list, TurnKeyRecord& pose, int time);

// The keys that came into a list, by their times. The way to them and away from them is the shortest one; all
// others go on from key to key as before, whole turns included.
struct NewKeys {
    int from = INT_MIN, to = INT_MAX;
    bool fromMotion = false;  // that may have had angles: then they, too, go on among themselves as there

    bool Contains(int time) const { return from <= time && time <= to; }
};
constexpr NewKeys kNoNewKeys = {1, 0};

// Of all keys.
void RefreshKeyAngles(LimbRecord& limb, NewKeys newKeys);  // fingers included
void RefreshKeyAngles(ChainRecord& chain, NewKeys newKeys);
void RefreshKeyAngles(HeadKeyList& list, NewKeys newKeys);
void RefreshKeyAngles(PelvisKeyList& list, NewKeys newKeys);
void RefreshKeyAngles(TurnKeyList& list, NewKeys newKeys);

}  // namespace kavel
