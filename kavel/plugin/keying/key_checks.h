// Finds keys and footsteps that cannot be, and repairs them.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

int CheckFootstepsAndKeys(KavMaster& rig, int kind, int ask);  // 1: a problem was told and stays
void RecomputeSelectedFootstepMotion(KavMaster& rig);

// Whether key times are in order; 0: they are, or were repaired.
int CheckKeyTimes(KavMaster& rig, int kind, int ask);
void ValidateMotionBeforeSave(KavMaster& rig);

int CountKeys(const SkeletonRecord& record);
bool CheckFootstepSides(KavMaster& rig, int kind);
void ShowKeyEditRefused(KavMaster& rig);

}  // namespace kavel
