// Limb keys set again from the posture at their times, after the figure, its placement or an IK object
// changed what they depend on.
#pragma once

namespace kavel {

class KavMaster;
struct LimbRecord;
struct SkeletonRecord;

// With a rig its IK objects and the extra tracks of its nodes count. Limbs that no key holds in object
// space stay as they are; with convert these keys take their targets and pivots anew from the rotations.
void ResetLimbKeys(KavMaster* rig, SkeletonRecord& record, LimbRecord& limb, bool convert);
void ResetAllLimbKeys(SkeletonRecord& record, KavMaster* rig);
void ResetFollowersKeys(SkeletonRecord& record, KavMaster& rig, bool convert);  // of limbs with IK objects

// The angles of a key become those with which the limb holds its place. The rig is then posed at that time.
void SolveHeldKey(KavMaster& rig, SkeletonRecord& record, LimbRecord& limb, int key, bool withSubAnims);
// After a limb was keyed at a time: the keys around it that hold the limb without a break are solved anew.
// keepKey: the key at the time stays as it is. The rig is then posed at the time.
void UpdateIKKeyRun(KavMaster& rig, SkeletonRecord& record, LimbRecord& limb, int time, bool keepKey);
// After the figure was refitted: the same for the first key alone, without the extra tracks.
void UpdateFirstIKKey(SkeletonRecord& record, KavMaster& rig, LimbRecord& limb);

}  // namespace kavel
