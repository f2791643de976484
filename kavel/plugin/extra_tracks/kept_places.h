// What extra tracks leave in place goes on standing there once they have become keys.
#pragma once

#include <vector>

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

// Marks the sample of each gap between keys that is farthest off, where that is seen. Ways are in lengths of
// a leg.
template <class T>
void ChooseBetweenKeys(KavSlaveControl& keyed, const BaseTime<T>& samples, const std::vector<float>& ways,
                       BitArray& chosen);

// An extra track that turns or moves the body balances it, and limbs that are held, or are on their way
// between footsteps, stay where they are. Keys carry them along: free limbs on the base, and on a layer,
// which only adds to the layers below, everything. And a planted hand or foot stays where it was planted,
// unless its own extra track moves it.
class KeptPlaces {
  public:
    // While the extra track still counts.
    KeptPlaces(KavSlaveControl& owner, const Interval& range);

    // The times are those of the keys that carry them.
    void PutBack(const std::vector<int>& times);

  private:
    struct Part {
        KavSlaveControl* keyed;
        KavSlaveControl* shown;  // what the keys put back
        EndPlaces places;
        float leastWay;  // in lengths of a leg, that it is put back
    };

    PosTime SamplePlaces(KavSlaveControl& track) const;
    void PutBack(const Part& part, const std::vector<int>& times);
    void ChooseCarriedKeys(const Part& part, const std::vector<float>& ways, bool again,
                           BitArray& chosen) const;
    void LetGoOfPivot(const Part& part, int time) const;

    KavMaster& master;
    const Interval range;
    const bool isOnLayer;
    std::vector<Part> parts;
};

}  // namespace kavel
