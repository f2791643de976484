#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Retargeting: marked limbs keep their place over other motion.
void AdoptReferenceAnimation(KavMaster& rig, SkeletonRecord& reference);
int SetRetargetReference(KavMaster& rig, INode* node);

}  // namespace kavel
