// What is done to whole poses: copying one link, resetting, and the difference and sum that animation layers
// are made of. Whole records are assigned with =.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainKeyRecord;
struct DigitRecord;
struct HandFootPose;
struct HeadKeyRecord;
struct HorizontalKeyRecord;
struct LimbKeyRecord;
struct PelvisKeyRecord;
struct PropKeyRecord;
struct TurnKeyRecord;
struct VerticalKeyRecord;

// One link of a part. A limb's link brings the limb's end, phase and IK state along; with keepBlend a
// destination that follows its IK target is not released by a source that does not.
void AssignLimbKeyRecordLink(LimbKeyRecord& destination, const LimbKeyRecord& source, int link, bool isLeg,
                             bool hasHorseLink, bool keepBlend);
void AssignChainKeyRecordLink(ChainKeyRecord& destination, const ChainKeyRecord& source, int link);
void AssignHeadKeyRecordLink(HeadKeyRecord& destination, const HeadKeyRecord& source, int link);

// About which point the hand or foot turns, not where that lies.
void CopyPivotChoice(const LimbKeyRecord& from, LimbKeyRecord& to);

// Back to the neutral pose; what else a key holds stays.
void ResetLimbKeyRecord(LimbKeyRecord& record, int digitCount);
void ResetChainKeyRecord(ChainKeyRecord& record);
void ResetHeadKeyRecord(HeadKeyRecord& record);
void ResetPelvisKeyRecord(PelvisKeyRecord& record);
void ResetVerticalKeyRecord(VerticalKeyRecord& record);
void ResetTurnKeyRecord(TurnKeyRecord& record);
void ResetPropKeyRecord(PropKeyRecord& record);

// out = a - b, and out = a + b; a rotation a - b is a times the inverse of b. The output may be an input.
// Limbs have three forms: by rotations, by end position and bend plane, and by the bend plane alone.
void DiffLimbKeyRecordRotations(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out);
void AddLimbKeyRecordRotations(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out);
void DiffLimbKeyRecordIK(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out);
void AddLimbKeyRecordIK(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out);
void DiffLimbKeyRecordSwivel(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out);
void AddLimbKeyRecordSwivel(const LimbKeyRecord& a, const LimbKeyRecord& b, LimbKeyRecord& out);
void DiffHandFootBlock(const HandFootPose& a, const HandFootPose& b, HandFootPose& out);
void DiffChainKeyRecord(const ChainKeyRecord& a, const ChainKeyRecord& b, ChainKeyRecord& out);
void AddChainKeyRecord(const ChainKeyRecord& a, const ChainKeyRecord& b, ChainKeyRecord& out);
void DiffHeadKeyRecord(const HeadKeyRecord& a, const HeadKeyRecord& b, HeadKeyRecord& out);
void AddHeadKeyRecord(const HeadKeyRecord& a, const HeadKeyRecord& b, HeadKeyRecord& out);
void DiffVerticalKeyRecord(const VerticalKeyRecord& a, const VerticalKeyRecord& b, VerticalKeyRecord& out);
void AddVerticalKeyRecord(const VerticalKeyRecord& a, const VerticalKeyRecord& b, VerticalKeyRecord& out);
void DiffPropKeyRecord(const PropKeyRecord& a, const PropKeyRecord& b, PropKeyRecord& out);
void AddPropKeyRecord(const PropKeyRecord& a, const PropKeyRecord& b, PropKeyRecord& out);
// The leading rotation of pelvis and turn records, and the position of horizontal ones.
Rotation DiffKeyRotation(const Rotation& a, const Rotation& b);
Rotation AddKeyRotation(const Rotation& a, const Rotation& b);
Vec DiffKeyVector(const Vec& a, const Vec& b);
Vec AddKeyVector(const Vec& a, const Vec& b);

}  // namespace kavel
