// Keys of head and neck in motion files and scenes.
#include <algorithm>
#include <span>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/posture/chain_key_files.h"
#include "kavel/engine/posture/chain_keys.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kNeckVersion = 7;
constexpr int kTargetVersion = 30;

}  // namespace

// The order of these fields is the file format, and Read takes them in the same order. A new field
// has to go at the end, behind a version check in Read.
void HeadKeyRecord::Write(int valueCount) const {
    for (float value : std::span(rotation.Floats(), 4)) RecordWriteFloat(value);
    for (float value : std::span(euler.Floats(), 3)) RecordWriteFloat(value);
    WriteChainKeyRecord(neck, valueCount);
    RecordWriteFloat(headBlend);
}

void HeadKeyRecord::Read(int valueCount, bool useOrder, int order) {
    const int version = CurrentFileVersion();
    for (float& value : std::span(rotation.Floats(), 4)) RecordReadFloat(&value);
    if (version >= kEulerVersion)
        for (float& value : std::span(euler.Floats(), 3)) RecordReadFloat(&value);
    if (version >= kNeckVersion) {
        ReadChainKeyRecord(neck, valueCount, useOrder, order);
    } else {
        // Without a neck in the file, the values come from a fresh record. valueCount counts
        // angles, three for each link, so 9 fills nine angles and three rotations; the clamp keeps
        // both copies inside their arrays.
        const ChainKeyRecord straight;
        neck.valueCount = std::clamp(valueCount, 0, 3 * kMaxChainLinks);
        std::copy_n(straight.eulers, neck.valueCount, neck.eulers);
        std::copy_n(straight.rotations, neck.valueCount / 3, neck.rotations);
    }
    // For older files headBlend keeps the value the record had before the call.
    if (version >= kTargetVersion) RecordReadFloat(&headBlend);
}

void HeadKeyList::Write(int valueCount) const {
    RecordWriteInt(int(records.size()));
    RecordWriteBool(eulerMode);
    RecordWriteInt(eulerOrder);
    for (const HeadKeyRecord& key : records) {
        // The conversion writes into the neck, so it works on a copy and leaves the list's own key
        // alone.
        HeadKeyRecord written = key;
        ChainKeyQuatsToEuler(written.neck, eulerMode != 0, eulerOrder);  // files hold only the angles
        written.Write(valueCount);
    }
}

void HeadKeyList::Read(int valueCount) {
    const int count = RecordReadCount();
    // Set before the keys are read, because each key needs the mode and order to interpret its
    // neck. Files older than kEulerVersion leave both at 0.
    eulerMode = eulerOrder = 0;
    if (CurrentFileVersion() >= kEulerVersion) {
        RecordReadBool(&eulerMode);
        RecordReadInt(&eulerOrder);
    }
    ReadRecords(records, count,
                [&](HeadKeyRecord& key) { key.Read(valueCount, eulerMode != 0, eulerOrder); });
}

}  // namespace kavel
