/*
 * Writes chain keys as Euler angles and rebuilds their rotations on reading. The list functions
 * handle the header and go through the keys with the record functions, which bring older layouts
 * and other link counts to what the chain has now. The steps depend on their order: old angles are
 * converted while they are still angles, then become rotations, and only then are resampled or
 * joined with the figure's pose.
 */
#include "kavel/engine/posture/chain_key_files.h"

#include <algorithm>
#include <span>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/rig/chain_record.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kNewAnglesVersion = 2;
constexpr int kValueCountVersion = 7;  // before, a key also had some values that nobody needs
constexpr int kBaseVersion = 47;

constexpr int kMaxValues = 3 * kMaxChainLinks;

// Values beyond the room in a key are still read, into unused, so that the next field is found in
// its place.
void ReadValues(float values[kMaxValues], int count) {
    float unused;
    for (int i = 0; i < count && RecordsAreGood(); ++i)
        RecordReadFloat(i < kMaxValues ? &values[i] : &unused);
}

void DropUnusedValues() {
    Point unused;
    for (float& value : std::span(unused.Floats(), 4)) RecordReadFloat(&value);
    for (int i = 0; i < 3; ++i) RecordReadQuat(unused.Floats());
    for (int i = 0; i < 2; ++i) RecordReadInt();
}

// The first spines turned about other axes.
void ConvertOldChainAngles(float v[12]) {
    constexpr float h = 1.57f;
    // All twelve are worked out before any is copied back, since values also change places: the
    // new 1 comes from the old 2. A key of zeros gets 1.57 in places 1, 2, 6 and 9 and -1.57 in
    // place 3.
    const float converted[12] = {v[0],        v[2] + h, -(v[1] - h), v[4] - h,     v[3],  v[5],
                                 -(v[7] - h), -v[8],    v[6],        -(v[10] - h), -v[9], v[11]};
    std::copy_n(converted, 12, v);
}

void AddFigurePose(const ChainKeyRecord& figure, ChainKeyRecord& key) {
    for (int link = 0; link < key.valueCount / 3; ++link) {
        const float* angles = figure.eulers + 3 * link;
        const Rotation reference = EulerTripleToQuat(angles[2], angles[0], angles[1], false, 0);
        key.rotations[link] = key.rotations[link] * reference;
    }
    // The product changed only the rotations, so the angles are made again to match.
    ChainKeyQuatsToEuler(key, false, 0);
}

}  // namespace

void WriteChainKeyRecord(const ChainKeyRecord& record, int valueCount) {
    valueCount = std::clamp(valueCount, 0, kMaxValues);
    RecordWriteInt(valueCount);
    for (int i = 0; i < valueCount; ++i) RecordWriteFloat(record.eulers[i]);
    RecordWriteQuat(record.base.Floats());
}

void ReadChainKeyRecord(ChainKeyRecord& record, int valueCount, bool useOrder, int order) {
    const int version = CurrentFileVersion();
    const int expected = std::clamp(valueCount, 0, kMaxValues);
    // Older files have no count in the key, so the caller's has to be the one it was written with.
    const int stored = version >= kValueCountVersion ? RecordReadInt() : valueCount;
    if (stored < 0) RefuseRecords();
    ReadValues(record.eulers, stored);
    if (expected == kOldSpineValues && version < kNewAnglesVersion) ConvertOldChainAngles(record.eulers);
    if (version < kValueCountVersion) DropUnusedValues();
    if (version >= kBaseVersion) RecordReadQuat(record.base.Floats());
    // After a failed read the record's count and rotations stay as they were.
    if (!RecordsAreGood()) return;

    // Whole links only: 14 stored values make 4 links with 12 angles.
    record.valueCount = std::min(stored, kMaxValues) / 3 * 3;
    ChainKeyEulerToQuats(record, useOrder, order);
    // A key of 9 values on a chain of 12 goes from 3 links to 4.
    if (record.valueCount != expected / 3 * 3)
        ResampleChainKey(record, expected, record.valueCount, useOrder, order);
}

void WriteChainKeyList(ChainRecord& chain) {
    ChainKeyList& list = chain.keys;
    // Changes the chain itself, and does so before the header is written, so that header and keys
    // have the same count.
    if (chain.entryCount == kOldSpineValues) --chain.entryCount;
    // Only angles go into the file, so they are first brought up to date with the rotations.
    ChainKeyListQuatsToEuler(list);
    RecordWriteInt(int(list.records.size()));
    RecordWriteInt(chain.entryCount);
    RecordWriteBool(list.eulerMode);
    RecordWriteInt(list.eulerOrder);
    for (const ChainKeyRecord& key : list.records) WriteChainKeyRecord(key, chain.entryCount);
}

void ReadChainKeyList(ChainRecord& chain) {
    ChainKeyList& list = chain.keys;
    const int version = CurrentFileVersion();
    const int count = RecordReadInt(), stored = RecordReadInt();
    list.eulerMode = list.eulerOrder = 0;
    if (version >= kEulerVersion) {
        RecordReadBool(&list.eulerMode);
        RecordReadInt(&list.eulerOrder);
    }
    if (count < 0 || stored < 0) RefuseRecords();

    // Newer keys bring their own count and are fitted to the chain's. Older ones are read by the
    // header's count and not resampled.
    const int values = version >= kValueCountVersion ? chain.entryCount : stored;
    ReadRecords(list.records, count, [&](ChainKeyRecord& key) {
        ReadChainKeyRecord(key, values, list.eulerMode != 0, list.eulerOrder);
        // Needs the rotations and the value count that the call above has just set.
        if (version < kEulerVersion) AddFigurePose(chain.second, key);
    });
    // Each key's rotations were made from its angles alone, and a quaternion and its negative are
    // the same turn. Signs can be matched between neighbours only once all keys are there.
    list.EnforceLinkQuatContinuity();
}

}  // namespace kavel
