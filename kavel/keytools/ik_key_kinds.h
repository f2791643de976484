// The three ways to key a hand or foot: put down and turning about its former pivot, put down anew, or free.
#pragma once

namespace kavel {

class KavMaster;

enum IKKeyKind : int { PlantedKey = 2129, SlidingKey = 2130, FreeKey = 2131 };

struct IKKeyDefaults {
    int UseTcbIkDefaults = 1;  // new keys of a kind take these values, each 0 to 50
    float PlantedTension = 25, PlantedContinuity = 25, PlantedBias = 25;
    float SlidingTension = 25, SlidingContinuity = 25, SlidingBias = 25;
    float FreeTension = 25, FreeContinuity = 25, FreeBias = 25;
};

inline IKKeyDefaults ikKeyDefaults;

// Keys the selection now. Only limbs have kinds: other parts get an ordinary key.
void KeySelectionAs(KavMaster& rig, int kind);

}  // namespace kavel
