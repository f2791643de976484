#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Which parts may be keyed, and keys on all of them.
bool FilterKeyableParts(KavMaster& rig, PartFlags& parts, bool showMessage, bool clearRefused);
bool MayKeyInCurrentMode(KavMaster& rig, bool showMessage);
bool MayKeyAtTimeWithFootsteps(KavMaster& rig, int t, bool showMessage);
bool MayKeyLimbOnLayer(KavMaster& rig, int part, bool showMessage);

}  // namespace kavel
