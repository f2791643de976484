// Keys of heading, lean and pelvis in motion files and scenes.
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/posture/turn_keys.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kRelativeRotationVersion = 5;
constexpr int kEulerVersion = 35;

void WriteFloats(const float* values, int count) {
    for (int i = 0; i < count; ++i) RecordWriteFloat(values[i]);
}

void ReadFloats(float* values, int count) {
    for (int i = 0; i < count; ++i) RecordReadFloat(&values[i]);
}

void WriteMode(const RotationMode& mode) {
    RecordWriteBool(mode.eulerMode);
    RecordWriteInt(mode.eulerOrder);
}

void ReadMode(RotationMode& mode) {
    mode.eulerMode = mode.eulerOrder = 0;
    if (CurrentFileVersion() < kEulerVersion) return;
    RecordReadBool(&mode.eulerMode);
    RecordReadInt(&mode.eulerOrder);
}

int ReadCount() {
    int count = 0;
    RecordReadInt(&count);
    if (count < 0) RefuseRecords();
    return count;
}

// Only as many keys come to life as the file holds, whatever its count says.
template <typename Record, typename ReadRecord>
void ReadRecords(std::vector<Record>& records, int count, ReadRecord read) {
    records.clear();
    for (int i = 0; i < count && RecordsAreGood(); ++i) read(records.emplace_back());
    if (!RecordsAreGood()) records.clear();
}

}  // namespace

void WriteTurnKeyRecord(const TurnKeyRecord& record) {
    RecordWriteQuat(record.eulers);
    WriteFloats(record.rotation, 4);
    WriteFloats(record.relativeRotation, 4);
    RecordWriteInt(record.support);
}

void ReadTurnKeyRecord(TurnKeyRecord& record) {
    RecordReadQuat(record.eulers);
    ReadFloats(record.rotation, 4);
    if (CurrentFileVersion() >= kRelativeRotationVersion) ReadFloats(record.relativeRotation, 4);
    RecordReadInt(&record.support);
}

void WriteTurnKeyList(const TurnKeyList& list) {
    RecordWriteInt(int(list.records.size()));
    WriteMode(list);
    for (const TurnKeyRecord& record : list.records) WriteTurnKeyRecord(record);
}

void ReadTurnKeyList(TurnKeyList& list) {
    const int count = ReadCount();
    ReadMode(list);
    ReadRecords(list.records, count, ReadTurnKeyRecord);
}

void WritePelvisKeyRecord(const PelvisKeyRecord& record) {
    WriteFloats(record.rotation, 4);
    WriteFloats(record.euler, 3);
}

void ReadPelvisKeyRecord(PelvisKeyRecord& record) {
    ReadFloats(record.rotation, 4);
    if (CurrentFileVersion() >= kEulerVersion) ReadFloats(record.euler, 3);
}

void WritePelvisKeyList(const PelvisKeyList& list) {
    RecordWriteInt(int(list.records.size()));
    WriteMode(list);
    for (const PelvisKeyRecord& record : list.records) WritePelvisKeyRecord(record);
}

void ReadPelvisKeyList(PelvisKeyList& list) {
    const int count = ReadCount();
    ReadMode(list);
    ReadRecords(list.records, count, ReadPelvisKeyRecord);
}

void ReadOldPelvisKeyList(PelvisKeyList& list) {
    const int count = ReadCount();
    ReadRecords(list.records, count, [](PelvisKeyRecord& record) {
        float angle = 0;
        RecordReadFloat(&angle);
        QuatFromHeading(angle, record.rotation);
    });
}

}  // namespace kavel
