#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Upkeep of keys and footsteps.
bool OtherLinkHasKeySelection(KavMaster& rig, int part, int link, int flag);
void PropagateCurveKeySelection(KavMaster& rig, int part, int t, int operation);

// Queries about keys and footsteps, and ranges of time.
int GetLinkTrackIndex(KavMaster& rig, int part, int link, int mode);
LinkTrackSet GetLinkTrackMask(KavMaster& rig, int part, int link);
bool IsSelectionUnmixed(KavMaster& rig);
void SetCurveKeySelectionForKey(KavMaster& rig, int key, int part, int link, bool select);
void ForwardCurveKeyTimes(KavMaster& rig, int part, int a, int b);

}  // namespace kavel
