// Prop keys in motion files and scenes.
#include "kavel/engine/keys/key_lists.h"

#include <span>
#include "kavel/engine/keys/record_io.h"
#include "kavel/engine/posture/prop_keys.h"

namespace kavel {

// The order of the fields is the format: both parents, each rotation as four floats, then the
// points. ReadPropKeyRecord walks the same fields in the same order, so a change in one needs the
// same change in the other.
void WritePropKeyRecord(const PropKeyRecord& pose) {
    RecordWriteInt(pose.posSpace);
    RecordWriteInt(pose.rotSpace);
    for (const Rotation& rotation : pose.rotations)
        for (float value : std::span(rotation.Floats(), 4)) RecordWriteFloat(value);
    for (const Point& point : pose.points) RecordWriteQuat(point.Floats());
}

void ReadPropKeyRecord(PropKeyRecord& pose) {
    RecordReadInt(&pose.posSpace);
    RecordReadInt(&pose.rotSpace);
    for (Rotation& rotation : pose.rotations)
        for (float& value : std::span(rotation.Floats(), 4)) RecordReadFloat(&value);
    for (Point& point : pose.points) RecordReadQuat(point.Floats());
}

void WritePropKeyList(const PropKeyList& list) {
    // The count goes first, because ReadPropKeyList has to know how many records to take before it
    // reads one.
    RecordWriteInt(int(list.records.size()));
    for (const PropKeyRecord& key : list.records) WritePropKeyRecord(key);
}

void ReadPropKeyList(PropKeyList& list) {
    ReadRecords(list.records, RecordReadCount(), ReadPropKeyRecord);
}

}  // namespace kavel
