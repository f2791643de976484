// Keys of the body's heading and lean, and of the pelvis.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct PelvisKeyList;
struct PelvisKeyRecord;
struct SkeletonRecord;
struct TurnKeyList;
struct TurnKeyRecord;

// The rotation at a key parameter, and the same in a matrix. False, and nothing written, outside the keys.
// Without tcb it is drawn straight from key to key.
bool InterpolateRotationList(const TurnKeyList& list, float keyParameter, TurnKeyRecord& out, bool tcb);
bool InterpolateRotationListToMatrix(const TurnKeyList& list, float keyParameter, TurnKeyRecord& out,
                                     Matrix& m);

// The heading at a time near a key, straight and the shorter way: with mode 2 behind the key, else before it.
void InterpolateTurnHeading(const TurnKeyList& list, int key, int time, int mode, float* heading);
void UnwrapTurnHeadings(TurnKeyList& list);  // each at most half a turn from the one before

Rotation QuatFromTwoAngles(float roll, float yaw);
Rotation QuatFromHeading(float angle);  // the one angle that pelvis keys had at first

// The pelvis at a time, and the hips that it carries.
void UpdatePelvisAtTime(SkeletonRecord& record, int time);

// Files. The keys only: read the track too and let the list check both.
void WriteTurnKeyRecord(const TurnKeyRecord& record);
void ReadTurnKeyRecord(TurnKeyRecord& record);
void WriteTurnKeyList(const TurnKeyList& list);
void ReadTurnKeyList(TurnKeyList& list);
void WritePelvisKeyRecord(const PelvisKeyRecord& record);
void ReadPelvisKeyRecord(PelvisKeyRecord& record);
void WritePelvisKeyList(const PelvisKeyList& list);
void ReadPelvisKeyList(PelvisKeyList& list);
void ReadOldPelvisKeyList(PelvisKeyList& list);  // of one angle each

}  // namespace kavel
