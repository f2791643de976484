// Keys of the centre of mass in files.
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/rig/airborne_period.h"

namespace kavel {
namespace {

// First versions with a value, or without one.
constexpr int kWithDynamicsBlend = 4;
constexpr int kWithSpareFloats = 5;
constexpr int kWithBallisticTension = 11;
constexpr int kWithBalanceFactor = 17;
constexpr int kWithPolar = 20;
constexpr int kWithLegFraction = 22;
constexpr int kWithoutSpares = 27;

void DropFloats(int count) {
    float dropped;
    while (count-- > 0) RecordReadFloat(&dropped);
}

// Fields come in file order, and the version only decides which are there. One that the file lacks
// keeps what the record had before.
void ReadHorizontalKey(HorizontalKeyRecord& key, int version) {
    RecordReadQuat(key.position.Floats());
    if (version < kWithoutSpares) {
        Point dropped;
        RecordReadQuat(dropped.Floats());
        RecordReadQuat(dropped.Floats());
    }
    RecordReadInt(&key.supportState);
    for (int& state : key.legStates) RecordReadInt(&state);
    // Versions 5 to 26 have two floats here. Version 4 has none yet and 27 none any more; without
    // both tests all later fields would be read out of step.
    if (version >= kWithSpareFloats && version < kWithoutSpares) DropFloats(2);
    if (version >= kWithPolar) {
        RecordReadFloat(&key.polarAngle);
        RecordReadFloat(&key.polarDistance);
    }
    if (version >= kWithBalanceFactor) RecordReadFloat(&key.balanceFactor);
}

// Takes one leg's part of a key. The heights, fractions, tension and blend are not kept by leg,
// yet stand in each leg's part, so those read last stay.
void ReadVerticalKey(VerticalKeyRecord& key, int leg, int version) {
    RecordReadFloat(&key.spare0[leg]);
    RecordReadFloat(&key.reach[leg]);
    RecordReadFloat(&key.comHeight);
    RecordReadFloat(&key.height);
    RecordReadFloat(&key.spare4[leg]);
    RecordReadFloat(&key.spare6[leg]);
    RecordReadFloat(&key.spare8[leg]);
    RecordReadInt();  // whether it is in flight
    RecordReadInt(&key.phase[leg]);
    if (version < kWithLegFraction)
        key.legFraction = 0;  // there is no other height to which the body would rise
    if (version < kWithDynamicsBlend) {
        int dropped;
        RecordReadInt(&dropped);
        return;
    }
    // Versions 4 to 10 end with this value. From 22 on legFraction stands between it and the
    // tension, so these reads cannot change places.
    RecordReadFloat(&key.heightFraction);
    if (version >= kWithLegFraction) RecordReadFloat(&key.legFraction);
    if (version >= kWithBallisticTension) {
        RecordReadFloat(&key.ballisticTension);
        RecordReadFloat(&key.dynamicsBlend);
    }
}

}  // namespace

// Writes the layout that ReadHorizontalKey takes from version 27 on; a field added here needs a
// version test there.
void WriteHorizontalKeys(const HorizontalKeyList& list) {
    RecordWriteInt(int(list.records.size()));
    for (const HorizontalKeyRecord& key : list.records) {
        RecordWriteQuat(key.position.Floats());
        RecordWriteInt(key.supportState);
        for (int state : key.legStates) RecordWriteInt(state);
        RecordWriteFloat(key.polarAngle);
        RecordWriteFloat(key.polarDistance);
        RecordWriteFloat(key.balanceFactor);
    }
}

void ReadHorizontalKeys(HorizontalKeyList& list) {
    const int version = CurrentFileVersion();
    ReadRecords(list.records, RecordReadCount(),
                [version](HorizontalKeyRecord& key) { ReadHorizontalKey(key, version); });
    // A failed read leaves an empty list, not a half-filled one.
    if (!RecordsAreGood()) list.Clear();
}

void WriteVerticalKeys(const VerticalKeyList& list, int leg) {
    RecordWriteInt(int(list.records.size()));
    for (int i = 0; i < int(list.records.size()); ++i) {
        const VerticalKeyRecord& key = list.records[i];
        for (float value : {key.spare0[leg], key.reach[leg], key.comHeight, key.height, key.spare4[leg],
                            key.spare6[leg], key.spare8[leg]})
            RecordWriteFloat(value);
        // Worked out from the list and not a field of the key; ReadVerticalKey passes over it.
        RecordWriteInt(IsInFlight(list, i));
        RecordWriteInt(key.phase[leg]);
        for (float value : {key.heightFraction, key.legFraction, key.ballisticTension, key.dynamicsBlend})
            RecordWriteFloat(value);
    }
}

// Has to run for leg 0 first: that pass makes the records, and the next one fills the other leg's
// places in them.
void ReadVerticalKeys(VerticalKeyList& list, int leg) {
    const int version = CurrentFileVersion();
    int count = 0;
    RecordReadInt(&count);
    if (leg == 0) list.records.clear();
    // A later leg must bring as many keys as the first one made, since Edit(i) below counts on a
    // record for each.
    if (count < 0 || (leg > 0 && count != int(list.records.size()))) RefuseRecords();
    for (int i = 0; i < count && RecordsAreGood(); ++i) {
        if (leg == 0) list.records.emplace_back();
        ReadVerticalKey(list.records.Edit(i), leg, version);
    }
    // A failure in the second leg also throws away what the first one read.
    if (!RecordsAreGood()) list.Clear();
}

}  // namespace kavel
