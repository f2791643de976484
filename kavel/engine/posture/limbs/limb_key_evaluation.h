// What the keys of an arm or a leg say at a time: angles and upper rotation, how far the end is held, and
// where.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct KeySegment;
struct LimbKeyList;
struct LimbKeyRecord;
struct LimbRecord;
struct SkeletonRecord;
class RotationCurves;

// In Euler mode an angle that stands alone has its tangents in a component of its own, which curves show, and
// not in the place that an Euler order would give it. Bend and horse angle take the first, the clavicle's two
// the others.
constexpr int kBendComponent = 2;
constexpr int kClavicleComponents[2] = {2, 1};

// The angles, the upper rotation, the IK blend and the swivel, into the limb's current posture. Run its
// forward kinematics afterwards. Without keys nothing changes.
void EvaluateLimbAtTime(const SkeletonRecord& record, LimbRecord& limb, int time);
// The same, but the upper link has its rotation once the curves are finished.
void EvaluateLimbAtTime(const SkeletonRecord& record, LimbRecord& limb, int time, RotationCurves& curves);
void InterpolateLimbKeyScalars(const LimbKeyList& list, int time, float clavicle[2]);

// Where the end is held, and its pivot. Both are in the IK object's space. False without keys.
bool EvaluateLimbTargetAtTime(const SkeletonRecord& record, const LimbRecord& limb, int time, Point& target,
                              Point& pivot);

// The end position in limb space; false, and nothing written, where there are no keys. A key index may lie
// between two keys, as GetEasedKeyParameter gives it.
bool EvaluateLimbEndAtTime(const SkeletonRecord& record, const LimbRecord& limb, int time, Point& end);
bool InterpolateLimbEndAtKeyIndex(const LimbRecord& limb, double keyIndex, Point& end);

// The keys around a time that move the limb, without those that only its digits have.
bool GetLimbKeySegment(const SkeletonRecord& record, int part, int time, KeySegment* segment);

// The foot or hand turns about the front of its sole at the time, not about a digit.
bool IsLimbKeyBodySpaceAtTime(const SkeletonRecord& record, const LimbRecord& limb, int time);

// The two poses are held at different pivots.
bool LimbKeyIKStateDiffers(const LimbKeyRecord& a, const LimbKeyRecord& b);
// Where the pivot of a key lies at the key behind it.
const Point& PivotAtNextKey(const LimbKeyRecord& key, const LimbKeyRecord& next);

}  // namespace kavel
