#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Retargeting: marked limbs keep their place over other motion.
void AdoptReferenceAnimation(KavMaster& rig, KavMaster& reference);  // what it shows
int SetRetargetReference(KavMaster& rig, INode* node);

}  // namespace kavel
