// Whether parts may be keyed in the present mode, layer and time. Refusals are told if asked for.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

bool FilterKeyableParts(KavMaster& rig, PartFlags& parts, bool showMessage, bool clearRefused);
bool MayKeyInCurrentMode(KavMaster& rig, bool showMessage);
bool MayKeyAtTimeWithFootsteps(KavMaster& rig, int t, bool showMessage);
bool MayKeyLimbOnLayer(KavMaster& rig, int part, bool showMessage);

}  // namespace kavel
