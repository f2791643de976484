// Whether a key may be set: by the rig's mode, its footsteps and its layer.
#include <algorithm>
#include <iterator>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/key_working_set.h"
#include "kavel/keytools/keying_checks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"

namespace kavel {
namespace {

constexpr int IN_FIGURE_MODE = 152, BEFORE_FOOTSTEPS = 154, AFTER_FOOTSTEPS = 155, INACTIVE_FOOTSTEPS = 156,
              NEGATIVE_TIME = 148, IN_MOTION_FLOW = 270, BASE_LOCKED = 581, RETARGETED_LIMB = 590,
              LAYER_OFF = 40076;

bool Refuse(int text, bool showMessage) {
    if (showMessage) ShowResourceMessage(text, AS_WARNING);
    return false;
}

}  // namespace

// The tests run in a fixed order and the first that fails picks the message, so a rig that fails
// several shows one text. A rig without a record is refused with no message at all.
bool MayKeyInCurrentMode(KavMaster& rig, bool showMessage) {
    const SkeletonRecord* record = rig.records.record;
    if (!record) return false;
    if (IsDrivenByMotionFlow(rig)) return Refuse(IN_MOTION_FLOW, showMessage);
    if (record->figureMode) return Refuse(IN_FIGURE_MODE, showMessage);
    if (rig.IsBaseWithLayersAndSwitches()) return Refuse(BASE_LOCKED, showMessage);
    if (record->footsteps.HasInactiveFootsteps()) return Refuse(INACTIVE_FOOTSTEPS, showMessage);
    // This concerns a layer that lies on another one; the base has no layerBelow and passes.
    if (record->layerBelow && !record->layerActive) return Refuse(LAYER_OFF, showMessage);
    return true;
}

bool MayKeyAtTimeWithFootsteps(KavMaster& rig, int t, bool showMessage) {
    if (!MayKeyInCurrentMode(rig, showMessage)) return false;
    const SkeletonRecord& record = *rig.records.record;
    // The footsteps of the base layer count here, so a layer above it is refused negative times
    // too. The test has to stand before the early return below, which lets layers and free-form
    // motion through.
    if (t < 0 && GetBaseLayer(record).footsteps.count > 0) return Refuse(NEGATIVE_TIME, showMessage);
    int start = 0, end = 0;
    if (record.freeForm || record.layerBelow || !record.footsteps.GetTimeRange(&start, &end)) return true;
    if (t < start) return Refuse(BEFORE_FOOTSTEPS, showMessage);
    // Both ends of the range belong to it. With footsteps from 30 to 120, times 30 and 120 pass,
    // 29 was refused above and 121 is refused here, as Refuse returns false.
    return t <= end || Refuse(AFTER_FOOTSTEPS, showMessage);
}

bool MayKeyLimbOnLayer(KavMaster& rig, int part, bool showMessage) {
    if (!rig.records.record || !rig.records.record->layerBelow || !rig.GetLimbRetargetState(part))
        return true;
    return Refuse(RETARGETED_LIMB, showMessage);
}

// Standard parts are asked one by one without messages, so that several refused limbs give a
// single message at the end. The result tells whether anything is left to key, even when
// clearRefused is off and the refused flags stay set. Xtras are not tested, just looked for.
bool FilterKeyableParts(KavMaster& rig, PartFlags& parts, bool showMessage, bool clearRefused) {
    bool anyLeft = false, anyRefused = false;
    for (int part = 0; part < part::StandardCount; ++part) {
        if (!parts.parts[part]) continue;
        const bool isAccepted = MayKeyLimbOnLayer(rig, part, false);
        (isAccepted ? anyLeft : anyRefused) = true;
        if (!isAccepted && clearRefused) parts.parts[part] = 0;
    }
    if (anyRefused) Refuse(RETARGETED_LIMB, showMessage);
    // Without a record no Xtra counts. The count is also kept within the size of the flag array.
    const int xtras = rig.records.record ? GetXtraCount(*rig.records.record) : 0;
    return anyLeft || std::any_of(parts.xtras, parts.xtras + std::min<int>(xtras, std::size(parts.xtras)),
                                  [](int flag) { return flag != 0; });
}

}  // namespace kavel
