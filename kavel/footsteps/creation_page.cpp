// The page from which footsteps are made: one by one, or in rows, in the gait and with the times that it
// shows.
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_creation.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace new_footsteps_page;

// Walk, Run and Jump need consecutive ids in the order of the gaits, because Command and
// UpdateGaitControls compute one from the other.
constexpr PageButton BUTTONS[] = {{AppendFootsteps, BUTTON_CHECK, 0, text::AppendFootsteps},
                                  {CreateFootsteps, BUTTON_CHECK, 2, text::CreateFootstepsAtCurrentTime},
                                  {CreateSeveral, BUTTON_CHECK, 4, text::CreateSeveralFootsteps},
                                  {Walk, BUTTON_CHECK, 6, text::Walk, true},
                                  {Run, BUTTON_CHECK, 8, text::Run},
                                  {Jump, BUTTON_CHECK, 10, text::Jump}};

// Fewest and most frames, as ticks.
void SetTimeRange(HWND page, int id, int fewest) {
    constexpr int MOST = 10000;
    const HeldControl<ISpinnerControl> spinner(page, id);
    if (!spinner) return;
    // The spinner counts in ticks. At 160 ticks a frame, a fewest of 2 gives a range from 320 to
    // 1,600,000.
    const int frame = GetTicksPerFrame();
    spinner->SetRange(fewest * frame, MOST * frame, 0);
}

void LinkTimeSpinner(HWND page, int id, int edit) {
    constexpr float STEP = 10;
    const HeldControl<ISpinnerControl> spinner(page, id);
    if (!spinner) return;
    spinner->SetStep(STEP);
    spinner->AttachEdit(GetDlgItem(page, edit), SPINNER_TIME);
}

// Prepares the controls once for each new page window. The ground range is set here because it is
// the same for the three gaits; UpdateGaitControls sets that of the air time.
void OpenPage(HWND page) {
    constexpr int SHORTEST_GROUND = 2;
    // Static, so the images are loaded at the first opening and shared by later ones.
    static const HIMAGELIST images =
        LoadButtonImages(16, 15, 12, strip::NewFootsteps, strip::NewFootstepsMask);
    FillPageToolbar(GetDlgItem(page, Toolbar), images, BUTTONS);
    for (int button : {AppendFootsteps, CreateFootsteps})
        HighlightToolbarButton(page, Toolbar, button, GetColorManager()->Colour(COLOUR_HIGHLIGHT));
    LinkTimeSpinner(page, GroundSpinner, GroundEdit);
    LinkTimeSpinner(page, AirSpinner, AirEdit);
    SetTimeRange(page, GroundSpinner, SHORTEST_GROUND);
    UpdateGaitControls();
}

// Hands the spinner's value to the master in ticks, without converting it to frames. Other spinner
// ids change nothing.
void TakeTime(KavMaster& master, HWND page, int spinner) {
    const int ticks = ReadWholeSpinner(page, spinner);
    if (spinner == GroundSpinner) master.SetFSGroundDuration(ticks);
    if (spinner == AirSpinner) master.SetFSAirDuration(ticks);
}

void Command(KavMaster& master, int id) {
    if (id == AppendFootsteps) master.SetFSAppendState(!master.GetFSAppendState());
    if (id == CreateFootsteps) master.SetFSCreateState(!master.GetFSCreateState());
    if (id == CreateSeveral) master.MultipleFSDlg();
    // With Walking as 1 and Jumping as 3, the ids from Walk to Walk + 2 pass, and Walk + 1 becomes
    // gait 2, the run.
    if (id >= Walk && id < Walk + Jumping) master.SetFSGaitMode(id - Walk + Walking);
    if (id == footstep_actions::OtherSide || id == footstep_actions::OtherSideToo) ToggleFootstepAddSide();
    // Both buttons are set from the master's state after each command, whichever it was, so they
    // show what the setters really left behind.
    CheckFootstepButton(AppendFootsteps, master.GetFSAppendState() != 0);
    CheckFootstepButton(CreateFootsteps, master.GetFSCreateState() != 0);
}

}  // namespace

// Fills the page from the settings and does nothing while it is closed or the gait is out of
// range, which also protects the index into GROUND_TEXTS.
void UpdateGaitControls() {
    const HWND page = GetMotionPanel().pages[PageFootstepCreation].window;
    const int gait = GetFootstepCreationSettings().gait;
    if (!page || gait < Walking || gait > Jumping) return;
    for (int other = Walking; other <= Jumping; ++other)
        ShowToolbarCheck(page, Toolbar, Walk + other - Walking, other == gait);
    // The comparison serves as the fewest frames: a jump needs at least 1 in the air, while walk
    // and run may have 0.
    SetTimeRange(page, AirSpinner, gait == Jumping);
    const FootstepTiming& timing = FootstepTimingOf(gait);
    ShowSpinner(page, GroundSpinner, timing.ground);
    ShowSpinner(page, AirSpinner, timing.air);
    constexpr int GROUND_TEXTS[] = {text::WalkFootstepLabel, text::RunFootstepLabel, text::BothFeetLabel};
    // The second time has two meanings: in a walk both feet are down during it, in a run or jump
    // the figure is in the air.
    ShowText(page, GroundLabel, LoadResourceCStr(GROUND_TEXTS[gait - Walking]).Data());
    ShowText(page, AirLabel,
             LoadResourceCStr(gait == Walking ? text::BothDownLabel : text::InTheAirLabel).Data());
}

LRESULT FootstepCreationRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // This must come before OpenPage, which ends in UpdateGaitControls; that looks the window
        // up in the motion panel and returns if there is none.
        OpenMotionPage(PageFootstepCreation, page);
        OpenPage(page);
        return 1;
    }
    // Without a master for this message there is nothing to edit, and it counts as not handled.
    KavMaster* master = GetMasterForMessage(PageFootstepCreation, page, message, wParam, lParam);
    if (!master) return 0;
    if (message == WM_COMMAND) Command(*master, LOWORD(wParam));
    // Finishing stores the spinner's time in the master; showing fills the page again from the
    // settings.
    if (IsSpinnerMessage(message))
        EditBySpinner(
            message, wParam,
            {.finish = [&] { TakeTime(*master, page, LOWORD(wParam)); }, .show = UpdateGaitControls});
    return 0;
}

}  // namespace kavel
