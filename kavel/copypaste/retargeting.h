// Retargeting: hands and feet stay where another motion puts them while the rest of the body is changed. That
// motion is the one of the layers below, or of another rig.
//
// A limb is marked in the master. The flags in the records say what is evaluated behind the sum of the
// layers; they are set when the rig is retargeted.
#pragma once

#include <functional>

namespace kavel {

class KavMaster;
struct LimbRecord;
struct Matrix;
struct SkeletonRecord;

enum RetargetSource : int { RetargetToLayerBelow = 1, RetargetToReference = 2 };

// The limb is solved in the space of the object that it follows.
bool IsRetargetedLimbWithIKObjectMatrix(const LimbRecord& limb);

// The user clicks the rig that is to be the reference. A click on nothing drops it.
void StartReferencePick(KavMaster& master);

// From where the rig's reference has something to where the rig has it. Either may be carried by what moves.
// Empty: they are placed alike.
std::function<Matrix(int time)> FindWayFromReference(KavMaster& rig);

bool AnyLimbRetargeted(const KavMaster& rig);  // marked so
// Told when so: a mix has none, neither the rig's nor that of the reference (which may be null).
bool HasNoKeysToRetarget(const KavMaster& rig, const KavMaster* reference);
// Retargeting: marked limbs keep their place over other motion. False when there is none.
bool Retarget(KavMaster& rig);
void RetargetLimbs(KavMaster& rig, SkeletonRecord& source);
void ToggleLimbRetarget(KavMaster& rig, int limb);
void ChangeLimbRetargetState(KavMaster& rig, int limb, bool on);
void SetLimbRetargetFlag(KavMaster& rig, LimbRecord& limb, bool on);
void ApplyRetargetFlagsToLayers(KavMaster& rig, bool on);
void MarkIKObjectLimbsRetargeted(KavMaster& rig);
// Keys taken over from another rig's limb, which held them to an object that this one doesn't follow, are
// free.
void LetGoOfOthersObject(KavMaster& rig, const LimbRecord& other, int part);

}  // namespace kavel
