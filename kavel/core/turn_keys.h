// Keys of the body's heading and lean in files.
#pragma once

namespace kavel {

struct SkeletonRecord;
struct TurnKeyList;
struct TurnKeyRecord;

// The rotation at a key parameter, and the same in a matrix. False, and nothing written, outside the keys.
bool InterpolateRotationListToMatrix(const TurnKeyList& list, float keyParameter, TurnKeyRecord& out,
                                     float m[16]);

// The pelvis at a time, and the hips that it carries.
void UpdatePelvisAtTime(SkeletonRecord& record, int time);

void WriteTurnKeyRecord(const TurnKeyRecord& record);
void ReadTurnKeyRecord(TurnKeyRecord& record);
void WriteTurnKeyList(const TurnKeyList& list);

}  // namespace kavel
