/*
 * Passes single values between key records and one global stream, FileStream, whose mode also
 * decides whether labels are stored. Failures gather in the stream's status, so a codec may read
 * on and ask once.
 */
#include "kavel/engine/keys/record_io.h"

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/io_processor.h"

namespace kavel {

int CurrentFileVersion() {
    return fileReading.FileVersion;
}

bool RecordsAreGood() {
    return FileStream.IsGood();
}

void RefuseRecords() {
    FileStream.SetFailed();
}

int RecordReadInt() {
    int value = 0;
    RecordReadInt(&value);
    return value;
}

float RecordReadFloat() {
    float value = 0;
    RecordReadFloat(&value);
    return value;
}

int RecordReadCount() {
    const int count = RecordReadInt();
    // The negative count is still returned; a loop up to it runs zero times.
    if (count < 0) RefuseRecords();
    return count;
}

void RecordReadInt(int* value) {
    FileStream.ReadInt(value);
}

void RecordWriteInt(int value) {
    FileStream.WriteInt(value);
}

void RecordReadBool(int* value) {
    // Takes a whole int, and passes it on without reducing it to 0 or 1.
    FileStream.ReadInt(value);
}

void RecordWriteBool(int value) {
    FileStream.WriteInt(value);
}

void RecordReadFloat(float* value) {
    FileStream.ReadFloat(value);
}

void RecordWriteFloat(float value) {
    FileStream.WriteFloat(value);
}

void RecordReadFloats(float* values, int count) {
    for (int i = 0; i < count; ++i) RecordReadFloat(&values[i]);
}

void RecordWriteFloats(const float* values, int count) {
    for (int i = 0; i < count; ++i) RecordWriteFloat(values[i]);
}

void RecordReadQuat(float value[4]) {
    FileStream.ReadFloat4(value);
}

void RecordWriteQuat(const float value[4]) {
    FileStream.WriteFloat4(value);
}

void RecordReadString(char* buffer, int size) {
    // In other modes the buffer keeps what it had, not even a terminator is written. Writing tests
    // the same mode, so both stay in step.
    if (FileStream.GetMode() == IOProcessor::Text) FileStream.ReadString(buffer, size);
}

void RecordWriteString(const char* text) {
    if (FileStream.GetMode() == IOProcessor::Text) FileStream.WriteString(text);
}

}  // namespace kavel
