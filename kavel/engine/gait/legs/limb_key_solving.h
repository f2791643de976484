// Limb keys set again from the posture that the rig shows at their times, after something else than the keys
// changed the motion.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The foot is from now on held where the key has it.
void ConvertLegKeyToObjectSpace(SkeletonRecord& record, int side, int key);
// Does so with every leg key on a footstep or held already, and sets it again.
void RegenerateLegFootstepKeys(SkeletonRecord& record);

}  // namespace kavel
