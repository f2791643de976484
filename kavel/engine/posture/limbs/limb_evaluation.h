// Arms and legs at a time: the pose of the keys, blended into the one that holds the hand or foot.
//
// A limb of a layer may be marked to be solved after the layers are summed, when the body is in its place.
#pragma once

namespace kavel {

struct LimbRecord;
struct SkeletonRecord;

enum class LimbPass { BeforeLayerSum, AfterLayerSum };

// Where feet stay that are held in the world: at the pivots of their keys, or as their keys pose them, where
// pivots may not be set yet.
enum class FootHold { OnPivots, AsKeyed };

// Only poses: the matrices of the rig are up to date after forward kinematics.
void EvaluateLimbs(SkeletonRecord& record, int time, FootHold hold, LimbPass pass);
bool PoseLegs(SkeletonRecord& record, int time, FootHold hold, LimbPass pass);  // true when one is held
bool HasLimbsAfterLayerSum(const SkeletonRecord& record);
void EvaluateLegs(SkeletonRecord& record, int time, FootHold hold, LimbPass pass);

// Only the limbs that are held in the space of an IK object or of the scene.
void EvaluateLegsInObjectSpace(SkeletonRecord& record, int time, LimbPass pass);
void EvaluateArmsInObjectSpace(SkeletonRecord& record, int time, LimbPass pass);
void EvaluateLimbInObjectSpace(SkeletonRecord& record, LimbRecord& limb, int time);

bool IsHeldByKeys(const SkeletonRecord& record, const LimbRecord& limb, int time);  // in object space
// The arm or leg that a digit or prop moves with, or the limb itself; -1: none.
int FindLimbThatMoves(const SkeletonRecord& record, int moved, int time);
// What the limb follows hangs from the limb itself, as a prop does that its hand has taken. It can't hold the
// limb then, which moves by its keys alone.
bool CarriesItsObject(const SkeletonRecord& record, const LimbRecord& limb, int time);

// Where the limbs begin.
void UpdateClavicleMatrices(SkeletonRecord& record);  // from the clavicle angles
void UpdateHipAttachPoints(SkeletonRecord& record);   // from the pelvis
void UpdateLegWorldBase(const SkeletonRecord& record, LimbRecord& leg);
void UpdateArmWorldBase(const SkeletonRecord& record, LimbRecord& arm);

}  // namespace kavel
