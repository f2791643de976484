// Limb keys set again from the posture that the rig shows at their times, after something else than the keys
// changed the motion.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The foot is from now on held where the key has it.
void ConvertLegKeyToObjectSpace(SkeletonRecord& record, int side, int key);
// Does so with every leg key on a footstep or held already, and sets it again.
void RegenerateLegFootstepKeys(SkeletonRecord& record);
// The limb no longer follows its IK object, but the next one or none. No key holds it any more; without an
// object a foot is held by its footsteps again.
void LetGoOfIKObject(SkeletonRecord& record, int part, bool hasNext);

// Every key, whether held or not.
void ResolveLegKeys(SkeletonRecord& record);
void ResolveArmKeys(SkeletonRecord& record);

}  // namespace kavel
