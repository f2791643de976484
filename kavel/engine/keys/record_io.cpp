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

void RecordReadInt(int* value) {
    FileStream.ReadInt(value);
}

void RecordWriteInt(int value) {
    FileStream.WriteInt(value);
}

void RecordReadBool(int* value) {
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

void RecordReadQuat(float value[4]) {
    FileStream.ReadFloat4(value);
}

void RecordWriteQuat(const float value[4]) {
    FileStream.WriteFloat4(value);
}

void RecordReadString(char* buffer, int size) {
    if (FileStream.GetMode() == IOProcessor::Text) FileStream.ReadString(buffer, size);
}

void RecordWriteString(const char* text) {
    if (FileStream.GetMode() == IOProcessor::Text) FileStream.WriteString(text);
}

}  // namespace kavel
