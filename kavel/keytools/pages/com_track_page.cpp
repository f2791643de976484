// The page of the motion panel on which the tracks of the centre of mass are chosen.
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/scene/node.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace tracks_page;

constexpr PageButton BUTTONS[] = {
    {Horizontal, BUTTON_CHECK, 0, text::SelectHorizontal},
    {Vertical, BUTTON_CHECK, 2, text::SelectVertical},
    {Turn, BUTTON_CHECK, 4, text::SelectTurn},
    {CombineTracks, BUTTON_CHECK, 10, text::CombineTracks},
    {SymmetricalParts, BUTTON_PUSH, 6, text::SymmetricalParts, true},
    {OppositeParts, BUTTON_PUSH, 8, text::OppositeParts},
};

struct TrackButton {
    int button, track;
};
// Pairs each button with its bit in the track mask. Command uses the pairs to toggle a track and
// UpdateCOMTrackButtons to show it, so a new track button needs an entry here for both.
constexpr TrackButton TRACK_BUTTONS[] = {
    {Horizontal, COMHorizontal}, {Vertical, COMVertical}, {Turn, COMTurn}};

HIMAGELIST TrackImages() {
    static const HIMAGELIST images = LoadButtonImages(16, 15, 12, strip::BodyTracks, strip::BodyTracksMask);
    return images;
}

// An id that matches none of the tests does nothing, so notifications from other controls can be
// passed in unfiltered.
void Command(KavMaster& rig, int button) {
    for (const TrackButton& choice : TRACK_BUTTONS)
        if (choice.button == button) ToggleCOMTrack(rig, choice.track);
    // Asks for the opposite of the present lock, so the same button both combines the tracks and
    // separates them.
    if (button == CombineTracks) rig.SetLockCom(!comTrackSelection.lock);
    if (button == SymmetricalParts) SelectSymmetricalParts(rig);
    if (button == OppositeParts) SelectOppositeParts(rig);
}

}  // namespace

void UpdateCOMTrackButtons(KavMaster& rig) {
    constexpr unsigned ACTIVE = 0x55CCEE, PASSIVE = 0x6DA5B5;
    const MotionPanel& panel = GetMotionPanel();
    // The page may be closed while the rig is in the panel; without its window there is no toolbar
    // to update.
    if (!IsInPanel(rig) || !panel.pages[PageCOMTracks].window) return;
    // These two buttons act on selected body parts, and are disabled while footsteps are selected
    // instead.
    for (int button : {SymmetricalParts, OppositeParts})
        EnableToolbarButton(PageCOMTracks, Toolbar, button, !panel.footstepsSelected);

    // The node of the centre can be missing, so each later use tests it first.
    const INode* centre = rig.GetNode(part::Horizontal, 0);
    const bool isSelected = centre && centre->Selected();
    // The duller colour appears only when the centre exists but isn't selected. A rig without that
    // node gets the active colour, though none of its tracks is shown as chosen.
    for (int button : {Horizontal, Vertical, Turn, CombineTracks})
        HighlightToolbarButton(PageCOMTracks, Toolbar, button, !centre || isSelected ? ACTIVE : PASSIVE);
    // The chosen tracks show only while the centre is selected or the tracks are locked together.
    // With horizontal and turn chosen, an unselected centre and no lock, the mask becomes 0 and
    // all three buttons are up; with the lock on, those two stay pressed.
    const int shown = centre && (isSelected || comTrackSelection.lock) ? comTrackSelection.trackMask : 0;
    for (const auto& [button, track] : TRACK_BUTTONS)
        ShowToolbarCheck(PageCOMTracks, Toolbar, button, shown & track);
    // The lock is shown whatever is selected, unlike the tracks above.
    ShowToolbarCheck(PageCOMTracks, Toolbar, CombineTracks, comTrackSelection.lock);
}

LRESULT COMTrackRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    // The toolbar must be filled before the update, which enables, colours and checks its buttons.
    if (message == WM_INITDIALOG) {
        KavMaster& rig = OpenMotionPage(PageCOMTracks, page);
        FillPageToolbar(GetDlgItem(page, Toolbar), TrackImages(), BUTTONS);
        UpdateCOMTrackButtons(rig);
        return 1;
    }
    KavMaster* rig = GetMasterForMessage(PageCOMTracks, page, message, wParam, lParam);
    if (!rig) return 0;
    if (message == WM_COMMAND) Command(*rig, LOWORD(wParam));
    return 0;
}

}  // namespace kavel
