// The key-info page: keys of the body, its height and its balance.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

void UpdateHorizontalKeySection(KavMaster& rig);
void UpdateVerticalKeySection(KavMaster& rig);

}  // namespace kavel
