// The section of the key-info page for what the head looks at, and how far it turns there.
#include <memory>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/followed_node_picks.h"
#include "kavel/keytools/pages/head_target_section.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/look.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace head_target_section;

// The head can be edited only on a rig with a record that motion flow doesn't drive, outside both
// figure modes and with no layer below. The record is tested first because the later tests read
// it.
bool MayEditHead(const KavMaster& rig) {
    const SkeletonRecord* record = rig.records.record;
    return record && !IsDrivenByMotionFlow(rig) && !record->figureMode && !record->talentFigMode &&
           !record->layerBelow;
}

bool IsKeyedNow(const SkeletonRecord& record) {
    return HasShownKey(*GetPartKeyTrack(record, part::Head), GetCOREInterface()->GetTime());
}

// Null when no key is current or the index lies past the end: with 3 keys, -1 and 3 both give
// null. The pointer leads into the key list, so don't keep it while keys are changed.
const HeadKeyRecord* CurrentKey(const SkeletonRecord& record) {
    const int key = keyInfoSelection.currentKey;
    return key >= 0 && key < int(record.headKeys.records.size()) ? &record.headKeys.records[key] : nullptr;
}

// The window is stored first, as later updates and spinner reads find the section through it.
void InitHeadTargetRollout(HWND window) {
    keyInfoSections.headTarget = window;
    SetUpWeightSpinner(window, HeadSpinner, HeadEdit);
    ShowText(window, TargetName, "");
    FillFollowToolbar(window, text::PickHeadTarget);
}

// The value goes into the current pose and, if there is a current key, into that key too. Writing
// just the pose would leave the key with its old blend, which is the one UpdateHeadTargetRollout
// shows.
void SetHeadBlend(KavMaster& rig) {
    if (keyInfoSelection.selectedPart != part::Head) return;
    const float blend = ReadSpinner(keyInfoSections.headTarget, HeadSpinner);
    rig.records.record->headCurrent.headBlend = blend;
    if (CurrentKey(*rig.records.record)) {
        rig.records.record->headKeys.records.Edit(keyInfoSelection.currentKey).headBlend = blend;
    }
}

// SetHeadBlend only stores numbers; the rig is told of the change here, separately.
void FinishHeadBlend(KavMaster& rig) {
    TellRigChanged(rig, RigChange::Motion);
}

}  // namespace

void UpdateHeadTargetRollout(KavMaster& rig) {
    HWND section = keyInfoSections.headTarget;
    if (!IsKeyInfoPageOpen() || !section || !rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    const bool mayEdit = MayEditHead(rig);
    if (keyInfoSelection.selectedPart == part::Head) {
        const HeadKeyRecord* key = CurrentKey(record);
        // A current key wins over the pose: with 0.8 in the key and 0.5 in the pose, the spinner
        // shows 0.8. Without a key it shows 0.5.
        ShowSpinner(section, HeadSpinner, key ? key->headBlend : record.headCurrent.headBlend);
        // The blend can be changed only at a time that has a head key, while the value is shown at
        // other times too.
        EnableControl(section, HeadSpinner, mayEdit && IsKeyedNow(record));
    } else {
        ShowNoValue(section, HeadSpinner);
        EnableControl(section, HeadSpinner, false);
    }
    // The target belongs to the rig, not to a key, so it can be picked whatever part is selected
    // and whether or not a key is here.
    EnableFollowButton(section, mayEdit);
    ShowText(section, TargetName, rig.ik.headTarget ? rig.ik.headTarget->Name() : "");
}

LRESULT HeadTargetRolloutProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetDlgFont(section);
        InitHeadTargetRollout(section);
        // The panel must already have its rig when this section opens, as the pointer is used
        // untested.
        UpdateHeadTargetRollout(*GetMotionPanel().panelMaster);
        return 1;
    }
    KavMaster* rig = GetKeySectionMaster(section, message, wParam, lParam);
    // The window is forgotten even when no rig was found, so this must stay above the return
    // below. UpdateHeadTargetRollout then sees null and leaves the destroyed section alone.
    if (message == WM_DESTROY) keyInfoSections.headTarget = nullptr;
    if (!rig) return 0;
    switch (message) {
        case WM_COMMAND:
            if (LOWORD(wParam) != ik_key_section::Follow) return 0;
            // The button has already changed when the command arrives, so its new state decides:
            // down starts a pick and hands over the new mode, up ends the pick.
            IsFollowButtonChecked(section) ? StartNodePick(std::make_unique<HeadTargCMode>(*rig))
                                           : EndNodePick();
            return 0;
        default:
            if (IsSpinnerMessage(message) && LOWORD(wParam) == HeadSpinner)
                EditWithKeySpinner(
                    *rig, message, wParam, [=] { SetHeadBlend(*rig); }, [=] { FinishHeadBlend(*rig); });
            return 0;
    }
}

}  // namespace kavel
