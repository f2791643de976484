// The page for footsteps that exist: they get motion, lose it, are copied, bent and scaled.
#include <numbers>

#include "kavel/engine/gait/footstep_reshaping.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/panel_refresh.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

enum Control : int {
    ScaleSpinner = 1074,
    ScaleEdit = 1075,
    ScaleLength = 1083,
    ScaleWidth = 1084,
    BendEdit = 1085,
    BendSpinner = 1086,
};
constexpr int TOOLBAR = 1070;
constexpr PageButton BUTTONS[] = {{ActivateFootsteps, BUTTON_PUSH, 0, 51},
                                  {FreeFootsteps, BUTTON_PUSH, 2, 52},
                                  {RemoveFootsteps, BUTTON_PUSH, 4, 53, true},
                                  {CopyButton, BUTTON_PUSH, 6, 54, true},
                                  {PasteFootsteps, BUTTON_CHECK, 8, 55}};

bool isDragged = false;

// Both say how much more, so they rest at no change.
void ResetSpinners(HWND page) {
    ShowSpinner(page, BendSpinner, 0);
    ShowSpinner(page, ScaleSpinner, 1);
}

void OpenPage(HWND page) {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 14, 162, 163);
    FillPageToolbar(GetDlgItem(page, TOOLBAR), images, BUTTONS);
    HighlightToolbarButton(page, TOOLBAR, PasteFootsteps, GetColorManager()->Colour(COLOUR_HIGHLIGHT));
    SetUpSpinner(page, BendSpinner, BendEdit, -1e30, 1e30, 0.05f, SPINNER_FLOAT);
    SetUpSpinner(page, ScaleSpinner, ScaleEdit, -1e30, 1e30, 0.01f, SPINNER_FLOAT);
    ResetSpinners(page);
    const FootstepCreationSettings& settings = GetFootstepCreationSettings();
    CheckDlgButton(page, ScaleLength, settings.scaleLength != 0);
    CheckDlgButton(page, ScaleWidth, settings.scaleWidth != 0);
}

void MakeMotion(KavMaster& master) {
    constexpr int UNDO = 129;
    if (master.records.record->figureMode || master.modes.motionFlowMode) return;
    const RigEdit step(master, UNDO);
    master.NewFootprintKeys();
    RedrawNow();
}

void SwitchPaste(KavMaster& master) {
    enum { HOLDING = 3 };
    if (!master.footsteps.footstepsChanged) {
        GetFootstepCopy().pasteState = HOLDING;
        return BeginFootstepPaste(master, true);
    }
    ApplyPendingFootstepChanges(master);
    TellCentreOfMassChanged(master);
    InvalidatePart(master, part::Footprints, 0);
    UpdateSelectedTrajectories(master);
    RedrawNow();
}

void Command(KavMaster& master, HWND page, int id) {
    FootstepCreationSettings& settings = GetFootstepCreationSettings();
    if (id == ActivateFootsteps) MakeMotion(master);
    if (id == FreeFootsteps) DeactivateFootsteps(master);
    if (id == RemoveFootsteps) DeleteFootsteps(master, SelectedFootsteps);
    if (id == CopyButton) CopySelectedFootsteps(master);
    if (id == PasteFootsteps) SwitchPaste(master);
    if (id == ScaleLength) settings.scaleLength = IsDlgButtonChecked(page, id) != 0;
    if (id == ScaleWidth) settings.scaleWidth = IsDlgButtonChecked(page, id) != 0;
    UpdateFootstepSelectionButtons(master);
    UpdateFootstepCreationButtons(master);
}

void Reshape(KavMaster& master, HWND page, int spinner) {
    constexpr float DEGREE = std::numbers::pi_v<float> / 180;
    const float value = ReadSpinner(page, spinner);
    SaveUndo(master, 0);
    if (spinner == BendSpinner)
        BendSelectedFootsteps(master, value * DEGREE);
    else
        ScaleSelectedFootsteps(master, value);
}

bool MayReshape(int spinner) {
    const FootstepCreationSettings& settings = GetFootstepCreationSettings();
    return spinner == BendSpinner || settings.scaleLength || settings.scaleWidth;
}

void Begin(KavMaster& master) {
    SaveFootstepComOffsets(*master.records.record);
    theHold.Begin();
}

void Finish(KavMaster& master, HWND page, int spinner, bool isAccepted) {
    ResetSpinners(page);
    if (isAccepted && MayReshape(spinner))
        return ApplyFootstepEdit(master, spinner == BendSpinner ? FootstepEdit::Bend : FootstepEdit::Scale);
    theHold.Cancel();
    RedrawNow();
}

// A drag is one step, and each of its values counts from where the footsteps were before.
void OnSpinner(KavMaster& master, HWND page, unsigned message, int spinner, bool isAccepted) {
    if (spinner != BendSpinner && spinner != ScaleSpinner) return;
    if (message == SPINNER_BUTTON_DOWN) {
        isDragged = true;
        Begin(master);
    } else if (message == SPINNER_BUTTON_UP) {
        isDragged = false;
        Finish(master, page, spinner, isAccepted);
    } else if (isDragged) {
        Reshape(master, page, spinner);
    } else if (MayReshape(spinner)) {
        Begin(master);
        Reshape(master, page, spinner);
        Finish(master, page, spinner, true);
    } else {
        ResetSpinners(page);
    }
}

}  // namespace

LRESULT FootstepOperationsRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        OpenMotionPage(PageFootstepOperations, page, lParam);
        OpenPage(page);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageFootstepOperations, page, message, wParam, lParam);
    if (!master || !master->records.record) return 0;
    switch (message) {
        case WM_COMMAND:
            Command(*master, page, LOWORD(wParam));
            break;
        case SPINNER_BUTTON_DOWN:
        case SPINNER_CHANGED:
        case SPINNER_BUTTON_UP:
            OnSpinner(*master, page, message, LOWORD(wParam), HIWORD(wParam) != 0);
            break;
        default:
            break;
    }
    return 0;
}

}  // namespace kavel
