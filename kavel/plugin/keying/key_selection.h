// Selected keys, where links share tracks: what is selected on one shows on all of them.
#pragma once

#include "kavel/engine/keys/number_set.h"

class BitArray;

namespace kavel {

class KavMaster;

bool OtherLinkHasKeySelection(KavMaster& rig, int part, int link, int flag);
void PropagateCurveKeySelection(KavMaster& rig, int part, int t, int operation);

int GetLinkTrackIndex(KavMaster& rig, int part, int link, int mode);
LinkTrackSet GetLinkTrackMask(KavMaster& rig, int part, int link);
bool IsSelectionUnmixed(KavMaster& rig);
void SetCurveKeySelectionForKey(KavMaster& rig, int key, int part, int link, bool select);
// Values of a key were selected on one curve. Others that show the key leave theirs as they are.
void LeaveKeyOnOtherCurves(KavMaster& rig, int part, int t);
void ForwardCurveKeyTimes(KavMaster& rig, int part, int a, int b);
bool HaveSameBits(const BitArray& a, const BitArray& b);

}  // namespace kavel
