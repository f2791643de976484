#include "kavel/core/turn_keys.h"

#include "kavel/core/key_lists.h"
#include "kavel/files/record_io.h"

namespace kavel {
namespace {

constexpr int kFirstVersionWithRelativeRotation = 5;

}  // namespace

void WriteTurnKeyRecord(const TurnKeyRecord& record) {
    RecordWriteQuat(record.eulers);
    for (float value : record.rotation.value) RecordWriteFloat(value);
    for (float value : record.relativeRotation.value) RecordWriteFloat(value);
    RecordWriteInt(record.support);
}

void ReadTurnKeyRecord(TurnKeyRecord& record) {
    RecordReadQuat(record.eulers);
    for (float& value : record.rotation.value) RecordReadFloat(&value);
    if (CurrentFileVersion() >= kFirstVersionWithRelativeRotation)
        for (float& value : record.relativeRotation.value) RecordReadFloat(&value);
    RecordReadInt(&record.support);
}

void WriteTurnKeyList(const TurnKeyList& list) {
    RecordWriteInt(int(list.records.size()));
    RecordWriteBool(list.eulerMode);
    RecordWriteInt(list.eulerOrder);
    for (const TurnKeyRecord& record : list.records) WriteTurnKeyRecord(record);
}

}  // namespace kavel
