// The page from which footsteps are made: one by one, or in rows, in the gait and with the times that it
// shows.
#include "kavel/figure/panel_refresh.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_creation.h"
#include "kavel/footsteps/footstep_pages.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

enum Control : int {
    GroundSpinner = 1074,
    GroundEdit = 1075,
    AirEdit = 1080,
    AirSpinner = 1081,
    GroundLabel = 1087,
    AirLabel = 1088,
};
constexpr int TOOLBAR = 1079, FIRST_GAIT = 2032;  // walk, run, jump
constexpr PageButton BUTTONS[] = {
    {AppendFootsteps, BUTTON_CHECK, 0, 45},   {CreateFootsteps, BUTTON_CHECK, 2, 46},
    {MultipleFootsteps, BUTTON_CHECK, 4, 47}, {FIRST_GAIT, BUTTON_CHECK, 6, 48, true},
    {FIRST_GAIT + 1, BUTTON_CHECK, 8, 49},    {FIRST_GAIT + 2, BUTTON_CHECK, 10, 50}};

// Fewest and most frames, as ticks.
void SetTimeRange(HWND page, int id, int fewest) {
    constexpr int MOST = 10000;
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(page, id));
    if (!spinner) return;
    const int frame = KavGetTicksPerFrame();
    spinner->SetRange(fewest * frame, MOST * frame, 0);
    ReleaseISpinner(spinner);
}

void LinkTimeSpinner(HWND page, int id, int edit) {
    constexpr float STEP = 10;
    ISpinnerControl* spinner = GetISpinner(GetDlgItem(page, id));
    if (!spinner) return;
    spinner->SetStep(STEP);
    spinner->AttachEdit(GetDlgItem(page, edit), SPINNER_TIME);
    ReleaseISpinner(spinner);
}

void OpenPage(HWND page) {
    constexpr int SHORTEST_GROUND = 2;
    static const HIMAGELIST images = LoadButtonImages(16, 15, 12, 168, 169);
    FillPageToolbar(GetDlgItem(page, TOOLBAR), images, BUTTONS);
    for (int button : {AppendFootsteps, CreateFootsteps})
        HighlightToolbarButton(page, TOOLBAR, button, GetColorManager()->Colour(COLOUR_HIGHLIGHT));
    LinkTimeSpinner(page, GroundSpinner, GroundEdit);
    LinkTimeSpinner(page, AirSpinner, AirEdit);
    SetTimeRange(page, GroundSpinner, SHORTEST_GROUND);
    UpdateGaitControls();
}

void Command(KavMaster& master, int id) {
    constexpr int OTHER_SIDE = 40003, OTHER_SIDE_TOO = 40130;
    if (id == AppendFootsteps) master.SetFSAppendState(!master.GetFSAppendState());
    if (id == CreateFootsteps) master.SetFSCreateState(!master.GetFSCreateState());
    if (id == MultipleFootsteps) master.MultipleFSDlg();
    if (id >= FIRST_GAIT && id < FIRST_GAIT + Jumping) master.SetFSGaitMode(id - FIRST_GAIT + Walking);
    if (id == OTHER_SIDE || id == OTHER_SIDE_TOO) ToggleFootstepAddSide(false);
    CheckFootstepButton(AppendFootsteps, master.GetFSAppendState() != 0);
    CheckFootstepButton(CreateFootsteps, master.GetFSCreateState() != 0);
    UpdateFootstepCreationButtons(master);
}

}  // namespace

void UpdateGaitControls() {
    const HWND page = GetMotionPanel().pages[PageFootstepCreation].window;
    const int gait = GetFootstepCreationSettings().gait;
    if (!page || gait < Walking || gait > Jumping) return;
    for (int other = Walking; other <= Jumping; ++other)
        ShowToolbarCheck(page, TOOLBAR, FIRST_GAIT + other - Walking, other == gait);
    SetTimeRange(page, AirSpinner, gait == Jumping);
    const FootstepTiming& timing = FootstepTimingOf(gait);
    ShowSpinner(page, GroundSpinner, timing.ground);
    ShowSpinner(page, AirSpinner, timing.air);
    constexpr int GROUND_TEXTS[] = {83, 85, 87}, BOTH_FEET_DOWN = 84, IN_THE_AIR = 86;
    ShowText(page, GroundLabel, LoadResourceCStr(GROUND_TEXTS[gait - Walking]).Data());
    ShowText(page, AirLabel, LoadResourceCStr(gait == Walking ? BOTH_FEET_DOWN : IN_THE_AIR).Data());
}

LRESULT FootstepCreationRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        OpenMotionPage(PageFootstepCreation, page, lParam);
        OpenPage(page);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageFootstepCreation, page, message, wParam, lParam);
    if (!master) return 0;
    if (message == WM_COMMAND) Command(*master, LOWORD(wParam));
    if (message == SPINNER_CHANGED) {
        const int spinner = LOWORD(wParam), ticks = int(ReadSpinner(page, spinner));
        if (spinner == GroundSpinner) master->SetFSGroundDuration(ticks);
        if (spinner == AirSpinner) master->SetFSAirDuration(ticks);
    }
    return 0;
}

}  // namespace kavel
