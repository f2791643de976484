/*
 * Runs the window that picks leg and body keys by their footstep phase and scales the selected
 * tail keys. The window procedure keeps the open window in multipleKeysDialog and its rig in the
 * window itself, and looks that rig up again for later messages. The check boxes decide what
 * Select marks in the key tracks, while a spinner goes through OnFactor to ScaleTailKeys, which
 * edits the keys as one undo step and then poses the rig anew. Whoever changes the tail's key
 * selection or the window's rig has to call UpdateTailKeySpinners, as nothing here watches for it.
 */
#include "kavel/keytools/pages/multiple_keys_dialog.h"

#include <algorithm>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace multiple_keys_dialog;

struct FactorSpinner {
    int spinner, edit;
};
// A row's place is the component number that ScaleTailKeys gets: OnFactor passes factor - FACTORS,
// so SecondTailSpinner gives 1. Moving a row would scale another value.
constexpr FactorSpinner FACTORS[3] = {{FirstTailSpinner, FirstTailEdit},
                                      {SecondTailSpinner, SecondTailEdit},
                                      {ThirdTailSpinner, ThirdTailEdit}};  // by the tail's values

bool IsAnyChecked(HWND dialog, std::initializer_list<int> boxes) {
    for (int box : boxes)
        if (IsDlgButtonChecked(dialog, box)) return true;
    return false;
}

void EnableSelection(HWND dialog) {
    // Both a track and a phase are needed. With a leg checked but no phase, Select would find no
    // key and just clear the old selection.
    const bool on = IsAnyChecked(dialog, {LeftLeg, RightLeg, HorizontalTrack, VerticalTrack}) &&
                    IsAnyChecked(dialog, {TouchDown, Inside, LiftOff, Outside});
    for (int button : {SelectButton, DeselectButton}) EnableControl(dialog, button, on);
}

void TellSelectionChanged(KavMaster& rig, int part) {
    TellChanged(GetNodeControl(rig, part, 0));
}

void ClearSelection(KavMaster& rig) {
    // -1 lies before the first part; NextPartId moves part on until there is none left.
    for (int part = -1; NextPartId(*rig.records.record, part);) {
        KeyTrack* track = GetPartKeyTrack(*rig.records.record, part);
        // Footprints keep their selection, and a part without a key track has none to clear.
        if (!track || part == part::Footprints) continue;
        track->SetSelection(BitArray(track->GetNumKeys()));
        track->ClearLinkTrackSelection(-1);
        TellSelectionChanged(rig, part);
    }
}

void Select(KavMaster& rig, HWND dialog, bool on) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    const auto isChecked = [dialog](int box) { return IsDlgButtonChecked(dialog, box) != 0; };
    // The place in this array is the phase number of a key: phase 2 matches when LiftOff is
    // checked. A phase outside 0 to 3 matches nothing and never indexes the array.
    const bool wanted[] = {isChecked(TouchDown), isChecked(Inside), isChecked(LiftOff), isChecked(Outside)};
    const auto matches = [&wanted](int phase) { return phase >= 0 && phase < 4 && wanted[phase]; };
    // Selecting replaces the old selection; deselecting just takes the matching keys out of it.
    if (on) ClearSelection(rig);
    // Records and track keys share one index, so record 5 stands for key 5 of the track. The
    // part's change is told once, after the loop.
    const auto selectIn = [&](int part, const auto& list, auto isWanted) {
        for (size_t key = 0; key < list.records.size(); ++key)
            if (isWanted(list.records[key])) list.track->SetKeySelected(int(key), on);
        TellSelectionChanged(rig, part);
    };
    const auto legMatches = [&](const LimbKeyRecord& key) { return matches(key.footstepPhase); };
    if (isChecked(LeftLeg))
        selectIn(part::LeftLeg, GetLimbRecordOfPart(record, part::LeftLeg)->keys, legMatches);
    if (isChecked(RightLeg))
        selectIn(part::RightLeg, GetLimbRecordOfPart(record, part::RightLeg)->keys, legMatches);
    // A body key holds two phases and one match is enough: with just TouchDown checked, a key with
    // phases 0 and 3 is taken.
    if (isChecked(VerticalTrack))
        selectIn(part::Vertical, record.verticalKeys, [&](const VerticalKeyRecord& key) {
            return matches(key.phase[0]) || matches(key.phase[1]);
        });
    if (isChecked(HorizontalTrack))
        selectIn(part::Horizontal, record.horizontalKeys, [&](const HorizontalKeyRecord& key) {
            return matches(key.legStates[0]) || matches(key.legStates[1]);
        });
    RedrawNow();
}

void Open(KavMaster& rig, HWND dialog) {
    SetDlgFont(dialog);
    for (const auto& [id, edit] : FACTORS) {
        SetUpSpinner(dialog, id, edit, -1e30, 1e30, 0.01f, SPINNER_POSITIVE_FLOAT);
        ShowSpinner(dialog, id, 1);
    }
    EnableSelection(dialog);
    // Needs multipleKeysDialog and the window's rig to be set already, or it returns without
    // touching the spinners.
    UpdateTailKeySpinners(rig);
    GetCOREInterface()->AddDialogWindow(dialog);
}

// A factor works once, when the user lets go.
void OnFactor(KavMaster& rig, HWND dialog, unsigned message, WPARAM wParam) {
    const int spinner = LOWORD(wParam);
    const auto factor = std::ranges::find(FACTORS, spinner, &FactorSpinner::spinner);
    if (factor == std::end(FACTORS)) return;
    // The spinner holds a factor, not a value of the keys, so show puts it back to 1, which means
    // no change.
    EditBySpinner(message, wParam,
                  {.finish = [&] { ScaleTailKeys(rig, ReadSpinner(dialog, spinner), int(factor - FACTORS)); },
                   .show = [&] { ShowSpinner(dialog, spinner, 1); }});
}

}  // namespace

void ScaleTailKeys(KavMaster& rig, float factor, int component) {
    if (!rig.records.record || component < 0 || component > 2) return;
    SkeletonRecord& record = *rig.records.record;
    const WaitCursor wait;
    // Made before the keys change and kept until the return, so the new pose falls within the same
    // edit.
    const RigEdit step(rig, text::ScaleTailKeys);
    ScaleSelectedTailKeys(record, factor, component);
    // In either figure mode the keys are scaled but the posture is left as it is.
    if (record.figureMode || record.talentFigMode) return;
    // Forward kinematics works from the evaluated posture, so this order matters; the notices and
    // the redraw follow once the pose is new.
    EvaluatePosture(record, GetCOREInterface()->GetTime());
    RunForwardKinematics(record, true);
    TellCentreOfMassChanged(rig);
    UpdateDependentIKObjectKeys(rig);
    RedrawNow();
}

void TakeOverMultipleKeysDialog(KavMaster& rig) {
    if (!multipleKeysDialog) return;
    // The rig must be set first, because UpdateTailKeySpinners ignores a rig that the window does
    // not belong to.
    SetWindowMaster(multipleKeysDialog, reinterpret_cast<LPARAM>(&rig));
    UpdateTailKeySpinners(rig);
}

void CloseMultipleKeysDialogOf(const KavMaster& rig) {
    // A dialog that has passed to another rig stays open.
    if (multipleKeysDialog && GetWindowMaster(multipleKeysDialog) == &rig) CloseMultipleKeysDialog();
}

void UpdateTailKeySpinners(KavMaster& rig) {
    if (!multipleKeysDialog || GetWindowMaster(multipleKeysDialog) != &rig || !rig.records.record) return;
    const KeyTrack* track = GetPartKeyTrack(*rig.records.record, part::Tail);
    // Without a tail the track is null, any stays false and the spinners are greyed.
    bool any = false;
    for (int key = 0; track && key < track->GetNumKeys(); ++key)
        any |= track->IsKeySelectedInAnyLinkTrack(key);
    for (const FactorSpinner& factor : FACTORS) EnableControl(multipleKeysDialog, factor.spinner, any);
}

LRESULT SetMultipleKeysDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // The handle and the rig are stored before Open, which already uses both through
        // UpdateTailKeySpinners.
        multipleKeysDialog = dialog;
        SetWindowMaster(dialog, lParam);
        Open(*GetWindowMaster(dialog), dialog);
        return 1;
    }
    KavMaster* rig = GetWindowMaster(dialog);
    // Windows sends some messages, such as WM_SETFONT, before WM_INITDIALOG, when no rig is set
    // yet.
    if (!rig) return 0;
    const int id = LOWORD(wParam);
    switch (message) {
        case WM_CLOSE: DestroyWindow(dialog); return 1;
        case WM_DESTROY:
            GetCOREInterface()->RemoveDialogWindow(dialog);
            multipleKeysDialog = nullptr;
            return 0;
        case WM_COMMAND:
            if (id == Apply) rig->SetMultipleKeys();
            if (id == SelectButton || id == DeselectButton) Select(*rig, dialog, id == SelectButton);
            // Clicks on the check boxes arrive as commands too, so this keeps the two buttons in
            // step with them.
            EnableSelection(dialog);
            return 0;
        default:
            if (IsSpinnerMessage(message)) OnFactor(*rig, dialog, message, wParam);
            return 0;
    }
}

void CloseMultipleKeysDialog() {
    // SendMessage waits, and DestroyWindow sends WM_DESTROY before it returns, so
    // multipleKeysDialog is null again afterwards.
    if (multipleKeysDialog) SendMessage(multipleKeysDialog, WM_CLOSE, 0, 0);
}

}  // namespace kavel
