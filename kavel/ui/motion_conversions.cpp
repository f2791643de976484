// From a motion on footsteps to one in free form, and back.

#include "kavel/ui/motion_conversions.h"

#include <memory>

#include "kavel/engine/editing/free_form.h"
#include "kavel/engine/rig/footstep_search.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/figure/display_settings.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/resources.h"

namespace kavel {
namespace {

// Without it new keys lie only where the motion needs them.
void KeyEveryFrame(KavMaster& master) {
    if (!modeSwitches.keyPerFrame) return;
    SkeletonRecord& record = *master.records.record;
    int first = 0, last = 0;
    if (!GetKeyRange(record, &first, &last) && record.footsteps.count == 0)
        return;  // nothing moves, or a mix does
    BakeOptions everyFrame;
    everyFrame.keyEveryFrame = true;
    BakeMotionSourceToKeys(record, master, record, first, last, everyFrame);
}

FootstepSearchSettings GetFootstepSearch() {
    FootstepSearchSettings search = GetMocapImport();
    search.fsSlidingAngle = float(slidingFootSettings.SlidingAngle);
    search.fsSlidingDist = float(slidingFootSettings.SlidingDist);
    return search;
}

std::unique_ptr<SkeletonRecord> CopyMotion(const SkeletonRecord& record) {
    auto copy = std::make_unique<SkeletonRecord>(true, record.scaledDisplay != 0);
    CopyFigureWithMotion(*copy, record);
    return copy;
}

void ShowConvertedMotion(KavMaster& master) {
    TellRigChanged(master, RigChange::Structure);
    RedrawNow();
}

}  // namespace

void ConvertToFreeForm(KavMaster& rig) {
    if (!rig.records.record || IsOwnMotionHidden(rig)) return;
    const bool isFree = rig.records.record->freeForm && rig.records.record->footsteps.count == 0;
    if (isFree && !modeSwitches.keyPerFrame) return;
    const RigEdit step(rig, text::ConvertToFreeForm);  // first of all: what follows drops a pose without keys
    EndAnchors(rig);
    UpdatePostMatrices(rig, *rig.records.record);
    const WaitCursor wait;
    SkeletonRecord& record = *rig.records.record;
    KeyEveryFrame(rig);
    if (modeSwitches.keyPerFrame) record.freeForm = record.footsteps.allFreeForm = 1;  // the keys say all
    {
        const KeysWithoutExtraTracks own(rig);
        WalkWithoutFootsteps(record);
    }
    ShowConvertedMotion(rig);
}

bool HasRoomForFootsteps(KavMaster& rig) {
    const bool hasRoom = !HasKeyBeforeZero(rig);
    if (!hasRoom) ShowResourceMessage(text::KeysBeforeStart, AS_WARNING);
    return hasRoom;
}

int ConvertToFootSteps(KavMaster& rig) {
    if (!rig.records.record || IsOwnMotionHidden(rig) || !HasRoomForFootsteps(rig)) return 0;
    // The keys of a walk on footsteps don't give all of them back.
    if (!rig.records.record->freeForm && rig.records.record->footsteps.count > 0) return 0;
    bool isConverted = false;
    theHold.Begin();  // also within a step of the caller, who may have done more in it
    {
        const RigEdit step(rig, text::ConvertToFootsteps);
        EndAnchors(rig);
        UpdatePostMatrices(rig, *rig.records.record);
        const WaitCursor wait;
        SkeletonRecord& record = *rig.records.record;
        UpdateMotionRange(record);
        // Keys at every frame hold no foot: the keys before them tell where one stands.
        const std::unique_ptr<SkeletonRecord> kept = modeSwitches.keyPerFrame ? CopyMotion(record) : nullptr;
        SkeletonRecord& motion = kept ? *kept : record;
        KeyEveryFrame(rig);
        {
            const KeysWithoutExtraTracks own(rig);
            isConverted = WalkOnFoundFootsteps(record, motion, GetFootstepSearch(), modeSwitches.flattenToZ);
        }
        SetDisplayFootsteps(rig, 1);
        ShowConvertedMotion(rig);
    }
    if (isConverted) {
        theHold.Accept(LoadResourceCStr(text::ConvertToFootsteps).Data());
    } else {
        ShowResourceMessage(text::NoFootOnGround, AS_INFORMATION);
        theHold.Cancel();
    }
    return 1;
}

}  // namespace kavel
