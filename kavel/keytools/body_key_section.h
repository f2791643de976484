#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// The key-info page.
void UpdateHorizontalKeySection(KavMaster& rig);
void UpdateVerticalKeySection(KavMaster& rig);

}  // namespace kavel
