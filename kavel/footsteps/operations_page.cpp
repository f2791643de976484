// The page for footsteps that exist: they get motion, lose it, are copied, bent and scaled.
#include <numbers>

#include "kavel/engine/editing/footstep_reshaping.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_activation.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr PageButton BUTTONS[] = {
    {footsteps_page::MakeMotion, BUTTON_PUSH, 0, text::MakeMotionOfFootsteps},
    {footsteps_page::DeactivateFootsteps, BUTTON_PUSH, 2, text::DeactivateFootsteps},
    {footsteps_page::DeleteFootsteps, BUTTON_PUSH, 4, text::DeleteFootsteps, true},
    {footsteps_page::CopyFootsteps, BUTTON_PUSH, 6, text::CopyFootsteps, true},
    {footsteps_page::PasteFootsteps, BUTTON_CHECK, 8, text::PasteFootsteps}};

// Both say how much more, so they rest at no change.
void ResetSpinners(HWND page) {
    ShowSpinner(page, footsteps_page::BendSpinner, 0);
    ShowSpinner(page, footsteps_page::ScaleSpinner, 1);
}

void OpenPage(HWND page) {
    // Loaded when the page first opens and kept for each later opening.
    static const HIMAGELIST images = LoadButtonImages(16, 15, 14, strip::Footsteps, strip::FootstepsMask);
    FillPageToolbar(GetDlgItem(page, footsteps_page::Toolbar), images, BUTTONS);
    HighlightToolbarButton(page, footsteps_page::Toolbar, footsteps_page::PasteFootsteps,
                           GetColorManager()->Colour(COLOUR_HIGHLIGHT));
    // The range is so wide that it sets no practical limit; the last number is the step.
    SetUpSpinner(page, footsteps_page::BendSpinner, footsteps_page::BendEdit, -1e30, 1e30, 0.05f,
                 SPINNER_FLOAT);
    SetUpSpinner(page, footsteps_page::ScaleSpinner, footsteps_page::ScaleEdit, -1e30, 1e30, 0.01f,
                 SPINNER_FLOAT);
    ResetSpinners(page);
    const FootstepCreationSettings& settings = GetFootstepCreationSettings();
    CheckDlgButton(page, footsteps_page::ScaleLength, settings.scaleLength != 0);
    CheckDlgButton(page, footsteps_page::ScaleWidth, settings.scaleWidth != 0);
}

// Figure mode and motion flow mode are ruled out before the undo step begins, so a refused click
// leaves none. The caller has already made sure of a record.
void MakeMotion(KavMaster& master) {
    if (master.records.record->figureMode || master.modes.motionFlowMode) return;
    const RigEdit step(master, text::MakeMotion);
    master.NewFootprintKeys();
    RedrawNow();
}

// One button with two meanings. With no changed footsteps pending it starts a paste, and the state
// is set before BeginFootstepPaste runs. With changes pending it applies them, tells the centre of
// mass and redraws.
void SwitchPaste(KavMaster& master) {
    enum { HOLDING = 3 };
    if (!master.footsteps.footstepsChanged) {
        GetFootstepCopy().pasteState = HOLDING;
        return BeginFootstepPaste(master, true);
    }
    ApplyPendingFootstepChanges(master);
    TellCentreOfMassChanged(master);
    RedrawNow();
}

// An id matches at most one of these lines. The two check boxes move nothing by themselves; they
// change the shared settings that the next scaling reads.
void Command(KavMaster& master, HWND page, int id) {
    FootstepCreationSettings& settings = GetFootstepCreationSettings();
    if (id == footsteps_page::MakeMotion) MakeMotion(master);
    if (id == footsteps_page::DeactivateFootsteps) DeactivateFootsteps(master);
    if (id == footsteps_page::DeleteFootsteps) DeleteFootsteps(master, SelectedFootsteps);
    if (id == footsteps_page::CopyFootsteps) CopySelectedFootsteps(master);
    if (id == footsteps_page::PasteFootsteps) SwitchPaste(master);
    if (id == footsteps_page::ScaleLength) settings.scaleLength = IsDlgButtonChecked(page, id) != 0;
    if (id == footsteps_page::ScaleWidth) settings.scaleWidth = IsDlgButtonChecked(page, id) != 0;
}

// Bend is typed in degrees and passed on in radians, so 90 becomes about 1.571. Scale is passed on
// as a plain factor: 1.5 makes the chosen dimensions half as large again.
void Reshape(KavMaster& master, HWND page, int spinner) {
    constexpr float DEGREE = std::numbers::pi_v<float> / 180;
    const float value = ReadSpinner(page, spinner);
    if (spinner == footsteps_page::BendSpinner)
        BendSelectedFootsteps(master, value * DEGREE);
    else
        ScaleSelectedFootsteps(master, value);
}

// A drag is one step, and each of its values counts from where the footsteps were before.
void OnSpinner(KavMaster& master, HWND page, unsigned message, WPARAM wParam) {
    const int spinner = LOWORD(wParam);
    const bool isBend = spinner == footsteps_page::BendSpinner;
    if (!isBend && spinner != footsteps_page::ScaleSpinner) return;
    const FootstepCreationSettings& settings = GetFootstepCreationSettings();
    // Scaling with both boxes clear would change nothing, so it counts like an empty selection:
    // save, change and finish stay unset, no undo is taken, and the spinner merely returns to
    // rest.
    const bool mayReshape =
        HasSelectedFootsteps(master) && (isBend || settings.scaleLength || settings.scaleWidth);
    const auto show = [&] {
        ResetSpinners(page);
        RedrawNow();
    };
    // The callbacks refer to locals of this call and must not be kept beyond it.
    SpinnerEdit edit = {.undoText = isBend ? text::BendFootsteps : text::ScaleFootsteps, .show = show};
    if (mayReshape) {
        // Does what RigEdit and the saving of offsets do in BendFootprints and ScaleFootprints,
        // before the first value moves a footstep.
        edit.save = [&] {
            SaveUndo(master, 0);
            SaveFootstepComOffsets(*master.records.record);
        };
        // Moves the footsteps only. The motion that follows from them is computed in finish, so
        // the values of a drag don't each have to wait for it.
        edit.change = [&] { Reshape(master, page, spinner); };
        edit.finish = [&] { FinishFootstepShaping(master); };
    }
    EditBySpinner(message, wParam, edit);
}

}  // namespace

LRESULT FootstepOperationsRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        OpenMotionPage(PageFootstepOperations, page);
        OpenPage(page);
        return 1;
    }
    // GetMasterForMessage comes after the WM_INITDIALOG branch because OpenMotionPage has to take
    // the page first.
    KavMaster* master = GetMasterForMessage(PageFootstepOperations, page, message, wParam, lParam);
    // Command and Reshape use the record without a check of their own and rely on this one.
    if (!master || !master->records.record) return 0;
    switch (message) {
        case WM_COMMAND: Command(*master, page, LOWORD(wParam)); break;
        default:
            if (IsSpinnerMessage(message)) OnSpinner(*master, page, message, wParam);
            break;
    }
    return 0;
}

}  // namespace kavel
