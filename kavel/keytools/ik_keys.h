// Keys that hold hands and feet: planted, sliding or free.
#pragma once

#include <functional>

namespace kavel {

class KavMaster;
struct LimbKeyRecord;

void SetIKKeyKindAtTime(KavMaster& rig, int t, int kind, int part, int link);
// Changes how a key holds its limb, which stays where the key had it: it is keyed anew from there.
// One that newly joins the pivot of the key before goes there, with those planted behind it.
void ChangeHoldOfKey(KavMaster& rig, int t, int part, const std::function<void(LimbKeyRecord& pose)>& change);
void SetIKSpaceOrJoinOnSelection(KavMaster& rig, int control, int value);
void SetIKBlendOrTensionOnSelection(KavMaster& rig, int control, float value);
void OnIKSpinnerReleased(KavMaster& rig, int control);

}  // namespace kavel
