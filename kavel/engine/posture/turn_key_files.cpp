// Keys of heading, lean and pelvis in motion files and scenes.
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/posture/turn_keys.h"

namespace kavel {
namespace {

// From which version on a file holds what.
constexpr int kRelativeRotationVersion = 5;

// ReadMode takes these two values in the same order. No version is tested here, as only the
// reading side deals with older files.
void WriteMode(const RotationMode& mode) {
    RecordWriteBool(mode.eulerMode);
    RecordWriteInt(mode.eulerOrder);
}

// Files before kEulerVersion hold neither value, so nothing is read from them and both stay 0,
// which selects quaternion interpolation. Clearing first also removes what a reused list held.
void ReadMode(RotationMode& mode) {
    mode.eulerMode = mode.eulerOrder = 0;
    if (CurrentFileVersion() < kEulerVersion) return;
    RecordReadBool(&mode.eulerMode);
    RecordReadInt(&mode.eulerOrder);
}

}  // namespace

void WriteTurnKeyRecord(const TurnKeyRecord& record) {
    RecordWriteQuat(record.eulers);
    RecordWriteFloats(record.rotation.Floats(), 4);
    RecordWriteFloats(record.relativeRotation.Floats(), 4);
    RecordWriteInt(record.support);
}

// Before version 5 support follows rotation directly. Reading relativeRotation there would swallow
// the bytes of support and shift all that comes after, so the field keeps the value it had.
void ReadTurnKeyRecord(TurnKeyRecord& record) {
    RecordReadQuat(record.eulers);
    RecordReadFloats(record.rotation.Floats(), 4);
    if (CurrentFileVersion() >= kRelativeRotationVersion)
        RecordReadFloats(record.relativeRotation.Floats(), 4);
    RecordReadInt(&record.support);
}

void WriteTurnKeyList(const TurnKeyList& list) {
    RecordWriteInt(int(list.records.size()));
    WriteMode(list);
    for (const TurnKeyRecord& record : list.records) WriteTurnKeyRecord(record);
}

void ReadTurnKeyList(TurnKeyList& list) {
    // The count stands before the mode in the file, so it is held back until the mode has been
    // read.
    const int count = RecordReadCount();
    ReadMode(list);
    ReadRecords(list.records, count, ReadTurnKeyRecord);
}

void WritePelvisKeyRecord(const PelvisKeyRecord& record) {
    RecordWriteFloats(record.rotation.Floats(), 4);
    RecordWriteFloats(record.euler.Floats(), 3);
}

// In files older than kEulerVersion euler keeps its former value; ReadMode turns eulerMode off for
// the same files.
void ReadPelvisKeyRecord(PelvisKeyRecord& record) {
    RecordReadFloats(record.rotation.Floats(), 4);
    if (CurrentFileVersion() >= kEulerVersion) RecordReadFloats(record.euler.Floats(), 3);
}

void WritePelvisKeyList(const PelvisKeyList& list) {
    RecordWriteInt(int(list.records.size()));
    WriteMode(list);
    for (const PelvisKeyRecord& record : list.records) WritePelvisKeyRecord(record);
}

void ReadPelvisKeyList(PelvisKeyList& list) {
    const int count = RecordReadCount();
    ReadMode(list);
    ReadRecords(list.records, count, ReadPelvisKeyRecord);
}

// Such a list is a count and then one float per key, with no mode in between. Each angle becomes a
// quaternion at once; the list's mode and euler are not set here.
void ReadOldPelvisKeyList(PelvisKeyList& list) {
    const int count = RecordReadCount();
    ReadRecords(list.records, count, [](PelvisKeyRecord& record) {
        float angle = 0;
        RecordReadFloat(&angle);
        record.rotation = QuatFromHeading(angle);
    });
}

}  // namespace kavel
