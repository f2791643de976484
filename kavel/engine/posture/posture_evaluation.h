// From the keys to the current posture at a time, and to all matrices of the rig.
//
// Layers are evaluated from the base up, and each adds its posture to that of the layer below it.
#pragma once

#include "kavel/engine/math/values.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"

namespace kavel {

class KavMaster;
class RotationCurves;
struct LimbRecord;
struct SkeletonRecord;

// The whole posture.
void EvaluatePosture(SkeletonRecord& record, int time, FootHold hold = FootHold::OnPivots);

// The same with the rig's extra tracks. A part that is to be keyed gets none: they come on top of its keys.
void EvaluatePostureWithSubAnims(SkeletonRecord& record, KavMaster& master, int time, int keyedPart = -1);
// What has no keys adds nothing to the layers below.
void ResetUnkeyedPartPostures(SkeletonRecord& record);

// Limbs that are held stay where they are when the body of the shown posture moves.
void SolveHeldLimbs(SkeletonRecord& record, int time);

// Parts of it, for editing.
void EvaluateComAndSpine(SkeletonRecord& record, int time);
void EvaluateLegsAndComHeight(SkeletonRecord& record, int time, FootHold hold = FootHold::OnPivots);
void EvaluatePostureFor(const LimbRecord& limb, SkeletonRecord& record,
                        int time);                         // of a base: what poses the limb
void EvaluateComTracks(SkeletonRecord& record, int time);  // place on the ground, heading and support
void EvaluatePelvisKeys(SkeletonRecord& record, int time);
void EvaluateSpine(SkeletonRecord& record, int time);
void EvaluateProps(SkeletonRecord& record, int time);
// Their rotations are there when the curves are finished.
void EvaluateTail(SkeletonRecord& record, int time, RotationCurves& curves);
void EvaluatePonytails(SkeletonRecord& record, int time, RotationCurves& curves);
void EvaluateXtras(SkeletonRecord& record, int time, RotationCurves& curves);
// With skipKeys the head only turns to its target.
void EvaluateHeadAndNeck(SkeletonRecord& record, int time, bool skipKeys);

// Move or turn the centre of mass; limbs that are held stay where they are.
void OffsetComPosition(SkeletonRecord& record, float dx, float dy, float dz, int time);
void SetComPosition(SkeletonRecord& record, float x, float y, float z, int time);
void SetComHeading(SkeletonRecord& record, float angle, int time);

// The body leans against the bend of its spine, as far as the keys' balance factor says.
void ComputeBalanceOffset(SkeletonRecord& record, int time);
// Where a layer bends the spine the body stays, and its node goes there: as in keys that are made of all
// layers.
void BalanceNodeOnLayer(SkeletonRecord& record);
float GetBalanceFactor(const SkeletonRecord& record, int time);
void GetBalancedComPosition(SkeletonRecord& record, int time, Vec& out);  // writes for a base record only

// Standing height by the structure alone.
float ComputeFigureHeight(const SkeletonRecord& record);

}  // namespace kavel
