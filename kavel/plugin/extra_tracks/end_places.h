// Where extra tracks have hands and feet, which keys are to have them at.
#pragma once

#include "kavel/workbench/sample_arrays.h"
#include "platform/host/base/interval.h"

namespace kavel {

class KavMaster;

// Of a hand or foot. One that is moved turns with its limb, but an extra position leaves it as it is turned.
struct EndPlaces : PosTime {
    QuatTime turns;
    KavSlaveControl* horseLink =
        nullptr;  // of a leg with four links, which may stand otherwise over its foot
    QuatTime horseTurns;

    void WriteKeys(KavSlaveControl& end, INode* reference, bool selectedOnly, bool perFrame);
    void SetKeysAtSamples(KavSlaveControl& end, INode* reference, const BitArray& chosen);
};
EndPlaces SampleEnd(KavSlaveControl& end, Interval range);

KavSlaveControl* GetEndOfLimb(KavMaster& master, int limb);
KavSlaveControl* GetHorseLink(const KavSlaveControl& end);  // null: there is none

// A planted hand or foot stays where it was planted, unless its own extra track moves it. Then its keys have
// it at these places, and it leaves its pivot.
void LeaveFormerPivots(KavSlaveControl& end, EndPlaces& places);

}  // namespace kavel
