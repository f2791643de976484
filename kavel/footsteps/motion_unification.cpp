/*
 * Bakes the clips of the active script into a work record and then puts the result in place of the
 * rig's own keys. Unless the call is quiet, a dialog first edits the parameters, which are shared
 * by the whole program, so a quiet call uses whatever was set last. The dialog finds them through
 * a pointer kept in its window data and writes each change straight into them.
 */
#include "kavel/footsteps/motion_unification.h"

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/limbs/knee_tools.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/files/settings_file.h"
#include "kavel/footsteps/resources.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace kavel {

namespace {

using namespace unify_motion_dialog;

constexpr float kRadians = 3.14159f / 180;

struct CheckBox {
    int id;
    int UnifyMotionParams::*value;
    int spinner, edit;  // that the box switches on; 0: none
};
// Open saves the boxes' values into checksBefore in this order and Click reads them back in the
// same order, so that array needs a place for each entry here.
constexpr CheckBox kCheckBoxes[] = {
    {KeyAllParts, &UnifyMotionParams::keyAllParts, 0, 0},
    {FixTransitionLegs, &UnifyMotionParams::fixTransitionLegs, SpanSpinner, SpanEdit},
    {FixKnees, &UnifyMotionParams::fixKnees, KneeSpinner, KneeEdit},
};

void EnableField(HWND dialog, const UnifyMotionParams& params, const CheckBox& box) {
    EnableControl(dialog, box.spinner, params.*box.value != 0);
}

// The limit is kept in radians and shown in degrees: 2.9 appears as about 166.2. TakeValue
// converts it back.
void ShowValues(HWND dialog, const UnifyMotionParams& params) {
    ShowSpinner(dialog, SpanSpinner, params.transitionSpan);
    ShowSpinner(dialog, KneeSpinner, params.kneeLimit * kDegreesPerRadian);
}

void Open(HWND dialog, UnifyMotionParams& params) {
    PlaceWindowNearCursor(dialog);
    SetUpSpinner(dialog, SpanSpinner, SpanEdit, 0, 100, 1, SPINNER_POSITIVE_INT);
    SetUpSpinner(dialog, KneeSpinner, KneeEdit, 0, 180, 0.1f, SPINNER_POSITIVE_FLOAT);
    ShowValues(dialog, params);
    // Taken before the user can click anything, so that Cancel has the old values to return to.
    int* before = params.checksBefore;
    for (const CheckBox& box : kCheckBoxes) {
        *before++ = params.*box.value;
        CheckDlgButton(dialog, box.id, params.*box.value != 0);
        EnableField(dialog, params, box);
    }
}

void Click(HWND dialog, UnifyMotionParams& params, int id) {
    for (const CheckBox& box : kCheckBoxes)
        if (box.id == id) {
            params.*box.value = IsDlgButtonChecked(dialog, id) != 0;
            EnableField(dialog, params, box);
        }
    // OK has nothing left to copy, since the parameters already hold every change; it only writes
    // the settings file and closes.
    if (id == IDOK) {
        SaveSettingsFile();
        EndDialog(dialog, 1);
    } else if (id == IDCANCEL) {
        // Only the boxes go back. Span and knee limit keep what the spinners gave them.
        const int* before = params.checksBefore;
        for (const CheckBox& box : kCheckBoxes) params.*box.value = *before++;
        EndDialog(dialog, 0);
    }
}

void TakeValue(HWND dialog, UnifyMotionParams& params, int spinner) {
    if (spinner == SpanSpinner) params.transitionSpan = ReadWholeSpinner(dialog, spinner);
    if (spinner == KneeSpinner) params.kneeLimit = ReadSpinner(dialog, spinner) * kRadians;
}

bool AskForParams(UnifyMotionParams& params) {
    // Only OK ends the dialog with 1. Cancel gives 0, and closing the window or a dialog that
    // can't be opened gives -1; all of these count as no.
    return DialogBoxParam(resourceLibrary, unify_motion_dialog::Dialog, GetCOREInterface()->MainWindow(),
                          UnifyMotionDlgProc, reinterpret_cast<LPARAM>(&params)) == 1;
}

}  // namespace

// False also comes back when there is no active script, when the rig is not in motion flow mode,
// while a clip is being edited, or when baking fails.
bool UnifyMotion(KavMaster& master, int start, int end, bool quiet) {
    SkeletonRecord& rig = *master.records.record;
    if (!master.sources.moflow || !master.sources.moflow->GetActiveScript()) return false;
    if (!master.modes.motionFlowMode || rig.clipEditActive) return false;
    UnifyMotionParams& params = GetUnifyMotionParams();
    // Asked before the undo step begins, so a cancelled dialog leaves no step behind.
    if (!quiet && !AskForParams(params)) return false;

    const RigEdit edit(master, text::UnifyMotion);
    // The clips are read from the rig while keys are being written, so the result grows in a
    // separate record that starts with the rig's structure and posture.
    SkeletonRecord& baked = GetWorkRecord(WorkRecord::MotionUnification);
    CopyStructureAndPosture(baked, rig, true);
    BakeOptions options;
    options.keyEveryFrame = params.keyAllParts != 0;
    if (params.fixTransitionLegs) options.feetHeldWithin = params.transitionSpan;
    if (!BakeClips(rig, master, baked, start, end, options)) return false;
    // Comes after the bake has succeeded; until then the base record is not overwritten.
    SkeletonRecord& base = SetLayersAside(master);
    CopySkeletonRecord(base, baked);
    base.freeForm = 1;
    ResetAllRotationModes(base);
    // Works on the keys just copied into the base, over the whole key list of each leg.
    if (params.fixKnees)
        for (LimbRecord& leg : base.legs)
            FixKneeExtension(base, leg, 0, int(leg.keys.records.size()), params.kneeLimit);
    master.records.savedPlacement = Matrix();  // the keys lie where the script showed them
    TellRigChanged(master, RigChange::Structure);
    return true;
}

UnifyMotionParams& GetUnifyMotionParams() {
    static UnifyMotionParams params;
    return params;
}

LRESULT UnifyMotionDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        Open(dialog, *reinterpret_cast<UnifyMotionParams*>(lParam));
        return 1;
    }
    // Null before WM_INITDIALOG has stored the pointer and again after WM_DESTROY has cleared it;
    // such messages are left to the default handling.
    auto* params = reinterpret_cast<UnifyMotionParams*>(GetWindowLong(dialog, GWL_USERDATA));
    if (!params) return 0;
    switch (message) {
        case WM_COMMAND:
            // A high word of 0 is a button click. Other notifications, such as those of the edit
            // fields, carry a code there and are passed over.
            if (HIWORD(wParam) == 0) Click(dialog, *params, LOWORD(wParam));
            return 1;
        case WM_CLOSE: EndDialog(dialog, -1); return 1;
        case WM_DESTROY: SetWindowLong(dialog, GWL_USERDATA, 0); return 1;
        default:
            if (!IsSpinnerMessage(message)) return 0;
            EditBySpinner(message, wParam,
                          {.finish = [&] { TakeValue(dialog, *params, LOWORD(wParam)); },
                           .show = [&] { ShowValues(dialog, *params); }});
            return 1;
    }
}

}  // namespace kavel
