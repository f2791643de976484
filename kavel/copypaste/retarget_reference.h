// The rig whose motion another one keeps its hands and feet to.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void AdoptReferenceAnimation(KavMaster& rig, KavMaster& reference);  // what it shows
int SetRetargetReference(KavMaster& rig, INode* node);

}  // namespace kavel
