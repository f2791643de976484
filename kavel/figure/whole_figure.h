// The height of the whole figure.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void RefreshHeightSpinner(KavMaster& rig);             // on its page
float LowestSoleHeight(const SkeletonRecord& record);  // of both feet, in the current posture

}  // namespace kavel
