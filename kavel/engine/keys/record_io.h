// Single values of key records, through the stream that is open at the moment. The same record codec thus
// serves text files, binary files and scenes. After a failure values read keep what they had; whoever reads
// the whole file asks the stream for its status.
#pragma once

#include <vector>

namespace kavel {

// The version of the motion that is being read; the newest one otherwise.
int CurrentFileVersion();

// Nothing has failed so far. RefuseRecords says that what was read makes no sense: the whole file then fails.
bool RecordsAreGood();
void RefuseRecords();

int RecordReadInt();  // 0 after a failure, as is the next
float RecordReadFloat();
int RecordReadCount();  // refuses a negative one
void RecordReadInt(int* value);
void RecordWriteInt(int value);
void RecordReadBool(int* value);
void RecordWriteBool(int value);
void RecordReadFloat(float* value);
void RecordWriteFloat(float value);
void RecordReadFloats(float* values, int count);
void RecordWriteFloats(const float* values, int count);
void RecordReadQuat(float value[4]);
void RecordWriteQuat(const float value[4]);

// Labels, which only text files have.
void RecordReadString(char* buffer, int size);
void RecordWriteString(const char* text);

// Only as many records come to life as the file holds, whatever its count says; none after a failure.
template <typename List, typename Read>
void ReadRecords(List& records, int count, Read read) {
    records.clear();
    for (int i = 0; i < count && RecordsAreGood(); ++i) read(records.emplace_back());
    if (!RecordsAreGood()) records.clear();
}

}  // namespace kavel
