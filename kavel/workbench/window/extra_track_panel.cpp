/*
 * Handles the controls for extra tracks: buttons that add a controller, boxes that switch options,
 * and a collapse command. A click collects the tracks of the selected rigs afresh, takes those
 * chosen on the filter page, and changes them within one undoable edit. Two tables tie the
 * switches and add buttons to what they do, so a new one needs a row there. Showing goes the other
 * way: the switches are read from the first shown track, though a click writes to the chosen ones.
 */
#include "kavel/workbench/window/extra_track_panel.h"

#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/extra_track_lists.h"
#include "kavel/plugin/extra_tracks/sub_anim_collapse.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/workbench/fixer_undo.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/window/filter_panel.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Binds a box to a pair of member functions: OnCommand calls set with the state of the box, and
// ShowExtraTrackSwitches calls get to fill it.
struct Switch {
    int control;
    bool (KavelSubAnims::*get)();
    void (KavelSubAnims::*set)(bool on);
};
constexpr Switch kSwitches[] = {
    {extra_track_panel::PositionCounts, &KavelSubAnims::GetPosSubAnimParam,
     &KavelSubAnims::SetPosSubAnimParam},
    {extra_track_panel::RotationCounts, &KavelSubAnims::GetRotSubAnimParam,
     &KavelSubAnims::SetRotSubAnimParam},
    {extra_track_panel::ScaleCounts, &KavelSubAnims::GetScaleSubAnimParam,
     &KavelSubAnims::SetScaleSubAnimParam},
    {extra_track_panel::KeyPerFrame, &KavelSubAnims::GetPerFrameParam, &KavelSubAnims::SetPerFrameParam},
    {extra_track_panel::KeepTracks, &KavelSubAnims::GetKeepParam, &KavelSubAnims::SetKeepParam},
};

// The super class decides which controllers the dialog offers, and the kind what the pick is
// checked against and appended as, so the two must match.
struct AddButton {
    int control;
    ExtraTrack kind;
    unsigned controllers;  // their super class
};
constexpr AddButton kAddButtons[] = {
    {extra_track_panel::AddPosition, ExtraTrack::Position, SUPER_CLASS_POSITION},
    {extra_track_panel::AddRotation, ExtraTrack::Rotation, SUPER_CLASS_ROTATION},
    {extra_track_panel::AddScale, ExtraTrack::Scale, SUPER_CLASS_SCALE}};

// What the user chooses from the host's controllers of one kind.
struct SubAnimPick {
    unsigned superClass;
    Control* chosen = nullptr;  // the caller deletes it
    bool onlyIfMissing = false;
};

// Fills the SubAnimPick that AddController passes as lParam. The pointer is stored in the window
// on WM_INITDIALOG, since later messages do not carry it; messages that arrive earlier find null
// and are left to the default handling.
LRESULT SubAnimControllerPickerProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(dialog, GWL_USERDATA, lParam);
    auto* pick = reinterpret_cast<SubAnimPick*>(GetWindowLong(dialog, GWL_USERDATA));
    if (!pick) return 0;
    const ClassDirectory& classes = ClassDirectory::Get();
    const HWND list = GetDlgItem(dialog, add_extra_track_dialog::ClassList);
    if (message == WM_INITDIALOG) {
        // Row i has to stay class i, since OK uses the selected row as an index into PublicClass;
        // a list box that sorts its rows would break this.
        for (int i = 0; i < classes.PublicCount(pick->superClass); ++i)
            SendMessage(list, LB_ADDSTRING, 0,
                        reinterpret_cast<LPARAM>(classes.PublicClass(pick->superClass, i)->ClassName()));
        return 1;
    }
    if (message == WM_CLOSE) EndDialog(dialog, 0);
    if (message != WM_COMMAND) return 0;
    if (LOWORD(wParam) == IDOK) {
        const LRESULT row = SendMessage(list, LB_GETCURSEL, 0, 0);
        // Without a selected row chosen stays null, and AddController then adds nothing, although
        // the dialog closes as with a pick.
        if (ClassDesc* found = row == LB_ERR ? nullptr : classes.PublicClass(pick->superClass, int(row)))
            pick->chosen = static_cast<Control*>(classes.NewObject(pick->superClass, found->ClassID()));
        pick->onlyIfMissing = IsDlgButtonChecked(dialog, add_extra_track_dialog::AddsAgain) == BST_UNCHECKED;
        EndDialog(dialog, 1);
    }
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, 0);
    return 0;
}

void AddController(const AddButton& button, const std::vector<KavSlaveControl*>& tracks) {
    Interface* host = GetCOREInterface();
    SubAnimPick pick{button.controllers};
    host->ModalDialog(resourceLibrary, add_extra_track_dialog::Dialog, host->MainWindow(),
                      SubAnimControllerPickerProc, reinterpret_cast<LPARAM>(&pick));
    if (!pick.chosen) return;
    if (IsSubAnimControllerAllowed(button.kind, pick.chosen)) {
        const WorkbenchEdit step(text::FilterTracks);
        for (KavSlaveControl* track : tracks)
            AppendExtraTrack(*track, button.kind, *pick.chosen, pick.onlyIfMissing);
    }
    // Reached for a controller that was not allowed, too. The tracks must not hold on to this very
    // object, as it is given up here.
    pick.chosen->DeleteThis();
}

void CollapseTracks(HWND panel, const std::vector<KavSlaveControl*>& tracks) {
    const std::optional<Interval> range = filterOptions.choice.Range();
    const bool position = IsDlgButtonChecked(panel, extra_track_panel::CollapsePosition) == BST_CHECKED,
               rotation = IsDlgButtonChecked(panel, extra_track_panel::CollapseRotation) == BST_CHECKED;
    const WorkbenchEdit step(text::FilterTracks);
    for (KavSlaveControl* track : ChooseTracksToCollapse(tracks)) {
        // Without a range chosen on the page, GetCollapseRange is asked for each track, so tracks
        // may be collapsed over different spans.
        if (position) track->subAnims->CollapsePosition(range ? *range : GetCollapseRange(*track));
        if (rotation) track->subAnims->CollapseRotation(range ? *range : GetCollapseRange(*track));
    }
}

void OnCommand(HWND panel, int control) {
    CollectSelectedRigTracks();
    const std::vector<KavSlaveControl*> tracks = filterOptions.choice.Tracks();
    if (tracks.empty()) return;
    for (const AddButton& button : kAddButtons) {
        if (control == button.control) AddController(button, tracks);
    }
    for (const Switch& option : kSwitches) {
        if (control != option.control) continue;
        const WorkbenchEdit step(text::FilterTracks);
        const bool on = IsDlgButtonChecked(panel, control) == BST_CHECKED;
        for (KavSlaveControl* track : tracks) {
            // Tracks that have no subAnims are passed over, and the others still get the switch.
            if (KavelSubAnims* extra = track->subAnims) (extra->*option.set)(on);
        }
    }
    if (control == extra_track_panel::Collapse) {
        CollapseTracks(panel, tracks);
        // Ticks both collapse boxes again, even one the user had cleared, and reads the switches
        // anew.
        RefreshSubAnimSubPanel(panel);
    }
    RedrawNow();
}

}  // namespace

void RefreshSubAnimSubPanel(HWND panel) {
    CheckDlgButton(panel, extra_track_panel::CollapsePosition, BST_CHECKED);
    CheckDlgButton(panel, extra_track_panel::CollapseRotation, BST_CHECKED);
    ShowExtraTrackSwitches(panel);
}

void ShowExtraTrackSwitches(HWND panel) {
    CollectSelectedRigTracks();
    const std::vector<KavSlaveControl*> shown = GetShownTracks();
    KavelSubAnims* extra = shown.empty() ? nullptr : shown[0]->subAnims;
    // With no shown track, or a first one without subAnims, the switches keep the state they had.
    if (!extra) return;
    for (const Switch& option : kSwitches)
        CheckDlgButton(panel, option.control, (extra->*option.get)() ? BST_CHECKED : BST_UNCHECKED);
}

LRESULT FilterSubAnimSubPanelProc(HWND panel, unsigned message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        RefreshSubAnimSubPanel(panel);
        return 1;
    }
    if (message == WM_COMMAND && HIWORD(wParam) == BN_CLICKED) OnCommand(panel, LOWORD(wParam));
    return 0;
}

}  // namespace kavel
