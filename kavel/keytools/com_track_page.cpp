// The page of the motion panel on which the tracks of the centre of mass are chosen.
#include "kavel/figure/page_controls.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int TOOLBAR = 1069;
enum Button : int {
    OppositeButton = 1079,
    HorizontalButton = 1137,
    VerticalButton = 1138,
    TurnButton = 2022,
    SymmetricalButton = 2031,
    LockButton = 2205,
};

constexpr PageButton BUTTONS[] = {
    {HorizontalButton, BUTTON_CHECK, 0, 22},
    {VerticalButton, BUTTON_CHECK, 2, 21},
    {TurnButton, BUTTON_CHECK, 4, 23},
    {LockButton, BUTTON_CHECK, 10, 521},
    {SymmetricalButton, BUTTON_PUSH, 6, 25, true},
    {OppositeButton, BUTTON_PUSH, 8, 26},
};

struct TrackButton {
    int button, track;
};
// Ties each track's button to its bit in the track mask. Both Command and UpdateCOMTrackButtons go
// through this table, so a new track needs an entry here besides its toolbar button. The lock is
// missing because it is no track.
constexpr TrackButton TRACK_BUTTONS[] = {
    {HorizontalButton, COMHorizontal}, {VerticalButton, COMVertical}, {TurnButton, COMTurn}};

// Loaded at the first call and shared by later openings of the page, so the list must not be freed
// together with a page's window.
HIMAGELIST TrackImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 12, 139, 144);
    return images;
}

void Command(KavMaster& master, int button) {
    for (const TrackButton& choice : TRACK_BUTTONS)
        if (choice.button == button) ToggleCOMTrack(master, choice.track);
    // Goes through the master instead of setting the flag, because giving up the lock can also
    // change the chosen tracks.
    if (button == LockButton) master.SetLockCom(!comTrackSelection.lock);
    if (button == SymmetricalButton) SelectSymmetricalParts(master);
    if (button == OppositeButton) SelectOppositeParts(master);
}

}  // namespace

void UpdateCOMTrackButtons(KavMaster& master) {
    constexpr unsigned ACTIVE = 0x55CCEE, PASSIVE = 0x6DA5B5;
    const MotionPanel& panel = GetMotionPanel();
    if (!master.life.panelOpen || !panel.pages[PageCOMTracks].window) return;
    for (int button : {SymmetricalButton, OppositeButton})
        EnableToolbarButton(PageCOMTracks, TOOLBAR, button, !panel.footstepsSelected);

    const INode* centre = master.GetNode(part::Horizontal, 0);
    const bool isSelected = centre && centre->Selected();
    for (int button : {HorizontalButton, VerticalButton, TurnButton, LockButton})
        HighlightToolbarButton(PageCOMTracks, TOOLBAR, button, !centre || isSelected ? ACTIVE : PASSIVE);
    // The mask outlives the selection of the centre, but is shown only while the centre is
    // selected or the lock is on. With horizontal and vertical chosen and the centre not selected,
    // the lock keeps both checked in the passive colour; without it neither is checked.
    const int shown = centre && (isSelected || comTrackSelection.lock) ? comTrackSelection.trackMask : 0;
    for (const auto& [button, track] : TRACK_BUTTONS)
        ShowToolbarCheck(PageCOMTracks, TOOLBAR, button, shown & track);
    ShowToolbarCheck(PageCOMTracks, TOOLBAR, LockButton, comTrackSelection.lock);
}

LRESULT COMTrackRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        KavMaster& master = OpenMotionPage(PageCOMTracks, page, lParam);
        // The buttons must be in the toolbar before their states can be set.
        FillPageToolbar(GetDlgItem(page, TOOLBAR), TrackImages(), BUTTONS);
        UpdateCOMTrackButtons(master);
        return 1;
    }
    KavMaster* master = GetMasterForMessage(PageCOMTracks, page, message, wParam, lParam);
    if (!master) return 0;
    if (message == WM_COMMAND) Command(*master, LOWORD(wParam));
    return 0;
}

}  // namespace kavel
