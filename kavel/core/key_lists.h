// The key records of one part, paired with its track: record i belongs to key i of the track, through
// every insert, delete and sort.
#pragma once

#include <memory>
#include <vector>

#include "kavel/core/key_records.h"
#include "kavel/core/key_track.h"

namespace kavel {

template <typename Record>
struct KeyList {
    std::vector<Record> records;
    std::unique_ptr<KeyTrack> track;
};

// How the rotations of a part are interpolated.
struct RotationMode {
    int eulerMode = 0;   // 0 quaternion, nonzero Euler
    int eulerOrder = 0;  // 0 to 5
    int savedMode = 0;   // the mode while it is set aside; list copies leave it out
};

// Limbs: the digits have a mode of their own. Hands, feet and toes follow the limb's.
struct LimbKeyList : KeyList<LimbKeyRecord>, RotationMode {
    int digitEulerMode = 0;
    int digitEulerOrder = 0;
    int digitSavedMode = 0;
};

struct ChainKeyList : KeyList<ChainKeyRecord>, RotationMode {};
struct HeadKeyList : KeyList<HeadKeyRecord>, RotationMode {};
struct PelvisKeyList : KeyList<PelvisKeyRecord>, RotationMode {};

// Its mode serves all tracks of the centre of mass.
struct TurnKeyList : KeyList<TurnKeyRecord>, RotationMode {
    void EnforceQuatContinuity();  // each rotation in the hemisphere of the one before
};

struct VerticalKeyList : KeyList<VerticalKeyRecord> {};
struct HorizontalKeyList : KeyList<HorizontalKeyRecord> {};
struct PropKeyList : KeyList<PropKeyRecord> {};

}  // namespace kavel
