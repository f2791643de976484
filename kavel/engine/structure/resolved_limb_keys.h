// Limb keys set again from the posture that the rig shows at their times, after something else than the keys
// changed the motion.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Every key, whether held or not.
void ResolveLegKeys(SkeletonRecord& record);
void ResolveArmKeys(SkeletonRecord& record);

}  // namespace kavel
