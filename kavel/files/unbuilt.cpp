// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/files/record_io.h"
#include "kavel/files/settings_file.h"

namespace kavel {

int CurrentFileVersion() {
    constexpr int kNewest = 52;
    Unbuilt("CurrentFileVersion");
    return kNewest;
}

bool RecordsAreGood() {
    Unbuilt("RecordsAreGood");
    return true;
}

void RefuseRecords() {
    Unbuilt("RefuseRecords");
}

void RecordReadInt(int*) {
    Unbuilt("RecordReadInt");
}

void RecordWriteInt(int) {
    Unbuilt("RecordWriteInt");
}

void RecordReadBool(int*) {
    Unbuilt("RecordReadBool");
}

void RecordWriteBool(int) {
    Unbuilt("RecordWriteBool");
}

void RecordReadFloat(float*) {
    Unbuilt("RecordReadFloat");
}

void RecordWriteFloat(float) {
    Unbuilt("RecordWriteFloat");
}

void RecordReadQuat(float*) {
    Unbuilt("RecordReadQuat");
}

void RecordWriteQuat(const float*) {
    Unbuilt("RecordWriteQuat");
}

void RecordReadString(char*, int) {
    Unbuilt("RecordReadString");
}

void RecordWriteString(const char*) {
    Unbuilt("RecordWriteString");
}

void SaveSettingsFile() {
    Unbuilt("SaveSettingsFile");
}

}  // namespace kavel
