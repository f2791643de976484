// Whether parts may be keyed in the present mode, layer and time. Refusals are told if asked for.
#pragma once

namespace kavel {

class KavMaster;
struct PartFlags;

// For the host's edits of single tracks, which do nothing where the rig doesn't allow them. Users see that by
// the panels. A script is told why.
void TellScriptWhyNot(KavMaster& rig);

// Leaves those that may be keyed; false: none. The user is told.
bool FilterKeyableParts(KavMaster& rig, PartFlags& parts);
bool MayKeyInCurrentMode(KavMaster& rig, bool showMessage);
// By the figure, which would be spoilt if the rig were posed for its keys, by a motion flow, or by a mix,
// which new keys would be lost with. The user is told.
bool IsOwnMotionHidden(KavMaster& rig);
bool MayKeyAtTimeWithFootsteps(KavMaster& rig, int t, bool showMessage);
int GetNearestKeyableTime(KavMaster& rig, int t);  // where footsteps allow keys
bool MaySetKeys(KavMaster& rig, int t);            // the same, and no mix moves the rig. The user is told
bool MayKeyLimbOnLayer(KavMaster& rig, int part, bool showMessage);
bool MayKeyPart(KavMaster& rig, int part, int t, bool showMessage);  // all of this

}  // namespace kavel
