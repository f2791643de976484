// Whether a key may be set: by the rig's mode, its footsteps and its layer.
#include <algorithm>
#include <iterator>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/key_working_set.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/edit/scripted_change.h"

namespace kavel {
namespace {

// The result is false in any case, so that callers can refuse and tell in one return.
bool Refuse(int text, bool showMessage) {
    if (showMessage) ShowResourceMessage(text, AS_WARNING);
    return false;
}

}  // namespace

// Called for its message alone, so the answer is dropped.
void TellScriptWhyNot(KavMaster& rig) {
    if (ScriptedChange::IsRunning()) MayKeyInCurrentMode(rig, true);
}

// The first reason that applies is the one told. A rig without a record is refused without a
// message.
bool MayKeyInCurrentMode(KavMaster& rig, bool showMessage) {
    const SkeletonRecord* record = rig.records.record;
    if (!record) return false;
    if (IsDrivenByMotionFlow(rig)) return Refuse(text::LeaveMotionFlowFirst, showMessage);
    if (record->figureMode) return Refuse(text::LeaveFigureModeFirst, showMessage);
    if (rig.IsBaseWithLayersAndSwitches()) return Refuse(text::BaseLayerLocked, showMessage);
    if (record->footsteps.HasInactiveFootsteps()) return Refuse(text::KeysForNewFootstepsFirst, showMessage);
    if (record->layerBelow && !record->layerActive) return Refuse(text::LayerIsOff, showMessage);
    return true;
}

// The rig must have a record, which callers test first.
bool IsOwnMotionHidden(KavMaster& rig) {
    // Both cases make MayKeyInCurrentMode refuse, so that call is there for its message. Its other
    // refusals, such as a layer that is off, don't hide the motion.
    const bool isCovered = rig.records.record->figureMode || IsDrivenByMotionFlow(rig);
    return (isCovered && !MayKeyInCurrentMode(rig, true)) || IsMovedByMixer(rig);
}

// The mode is asked first, which also makes sure that there is a record.
bool MayKeyAtTimeWithFootsteps(KavMaster& rig, int t, bool showMessage) {
    if (!MayKeyInCurrentMode(rig, showMessage)) return false;
    const SkeletonRecord& record = *rig.records.record;
    // The footsteps of the base layer count, even on a layer above it or in free form, as this
    // stands before the return for those.
    if (t < 0 && GetBaseLayer(record).footsteps.count > 0)
        return Refuse(text::NothingBeforeTimeZero, showMessage);
    int start = 0, end = 0;
    // Both ends of the range are allowed: with footsteps from 10 to 50, 9 and 51 are refused, 10
    // and 50 are not.
    if (record.freeForm || record.layerBelow || !record.footsteps.GetTimeRange(&start, &end)) return true;
    if (t < start) return Refuse(text::BeforeFootsteps, showMessage);
    return t <= end || Refuse(text::AfterFootsteps, showMessage);
}

// With footsteps from 10 to 50, a time of 60 becomes 50 and -5 becomes 10. Needs a record.
int GetNearestKeyableTime(KavMaster& rig, int t) {
    const SkeletonRecord& record = *rig.records.record;
    int start = 0, end = 0;
    // std::clamp requires that the upper bound is not below the lower one, hence the max.
    if (!record.freeForm && !record.layerBelow && record.footsteps.GetTimeRange(&start, &end))
        t = std::clamp(t, start, std::max(start, end));
    // In free form no range applies, but with footsteps in the base layer -5 still becomes 0.
    return GetBaseLayer(record).footsteps.count > 0 ? std::max(t, 0) : t;
}

bool MaySetKeys(KavMaster& rig, int t) {
    return !IsMovedByMixer(rig) && MayKeyAtTimeWithFootsteps(rig, t, true);
}

// Refuses just a limb with a retarget state on a layer that has another below.
bool MayKeyLimbOnLayer(KavMaster& rig, int part, bool showMessage) {
    if (!rig.records.record || !rig.records.record->layerBelow || !rig.GetLimbRetargetState(part))
        return true;
    return Refuse(text::RetargetedLimbLocked, showMessage);
}

bool MayKeyPart(KavMaster& rig, int part, int t, bool showMessage) {
    return MayKeyAtTimeWithFootsteps(rig, t, showMessage) && MayKeyLimbOnLayer(rig, part, showMessage);
}

// Refused standard parts are taken out of the caller's flags. Xtras are not tested, and one of
// them is enough for true.
bool FilterKeyableParts(KavMaster& rig, PartFlags& parts) {
    bool anyLeft = false, anyRefused = false;
    for (int part = 0; part < part::StandardCount; ++part) {
        if (!parts.parts[part]) continue;
        // Asked without a message, so that several refused limbs give one message after the loop.
        const bool isAccepted = MayKeyLimbOnLayer(rig, part, false);
        (isAccepted ? anyLeft : anyRefused) = true;
        if (!isAccepted) parts.parts[part] = 0;
    }
    if (anyRefused) Refuse(text::RetargetedLimbLocked, true);
    const int xtras = rig.records.record ? GetXtraCount(*rig.records.record) : 0;
    // The count of Xtras is limited to the size of the flag array.
    return anyLeft || std::any_of(parts.xtras, parts.xtras + std::min<int>(xtras, std::size(parts.xtras)),
                                  [](int flag) { return flag != 0; });
}

}  // namespace kavel
