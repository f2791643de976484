// Hands and feet with their digits, as the limb's keys have them at a time.
#pragma once

namespace kavel {

struct LimbKeyList;
struct LimbKeyRecord;
struct LimbRecord;
struct SkeletonRecord;
class RotationCurves;

// The rotations, and on a leg the angles that follow from them.
void EvaluateHandOrFootAtTime(const SkeletonRecord& record, const LimbKeyList& list, int time,
                              LimbKeyRecord& out, bool isArm, bool hasHorseLink);
// The same in a limb's current posture, together with other rotations that were added to the curves, which
// are finished then.
void EvaluateHandOrFootAtTime(const SkeletonRecord& record, LimbRecord& limb, int time,
                              RotationCurves& curves);

}  // namespace kavel
