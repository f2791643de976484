// The names of mixers and trackgroups, with boxes that fold them, and mute and solo their tracks. Names can
// be dragged to another place.
#include <algorithm>

#include "kavel/mixer/editor_step.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/pane_editor.h"
#include "kavel/ui/areas.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Turns mouse messages over the left pane into folding, muting, selecting and moving of mixers and
// trackgroups. A press records the hit and the kind of drag in MixerMain, moves look for the gap
// under the mouse, and the release carries out the drop and closes the undo step. The drop is
// found from the rectangles of the last layout, so each change of the layout has to be followed by
// UpdateLayout. Trackgroups and tracks lie in reverse on the screen: the last in the list stands
// on top.
enum UndoText { SelectionStep = 40060, CopyGroupsStep = 40194, MoveGroupsStep = 40195, MuteStep = 40212 };

}  // namespace

LRESULT LeftPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    MixerMain* editor = PaneEditor(window, message, lParam, &MixerWindows::leftPane);
    if (!editor) return 0;
    switch (message) {
        case WM_PAINT:
            editor->PaintLeftPane();
            return 1;
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP:
        case WM_RBUTTONDOWN:
        case WM_RBUTTONUP:
            editor->OnLeftPaneMessage(message, wParam, lParam);
            return 1;
        default:
            // Nonzero tells the dialog manager that the message was handled. Of the remaining
            // messages, that is so only for WM_INITDIALOG.
            return message == WM_INITDIALOG;
    }
}

// ---- Mouse

unsigned MixerMain::MakeMouseState(WPARAM keys, LPARAM position, POINT& point) const {
    // These macros keep the sign. With the mouse captured, a point left of or above the pane is
    // negative.
    point = {GET_X_LPARAM(position), GET_Y_LPARAM(position)};
    // The key flags of a mouse message don't include Alt, so it is asked for separately.
    unsigned held = GetKeyState(VK_MENU) < 0 ? MouseAlt : 0;
    if (keys & MK_CONTROL) held |= MouseCtrl;
    if (keys & MK_SHIFT) held |= MouseShift;
    // A button counts as held only after a press has set buttonDown. One that went down elsewhere
    // and is moved into the pane starts nothing.
    if (drag.buttonDown && keys & MK_LBUTTON) held |= MouseLeft;
    if (drag.buttonDown && keys & MK_MBUTTON) held |= MouseMiddle;
    return held;
}

void MixerMain::OnLeftPaneMessage(unsigned message, WPARAM wParam, LPARAM lParam) {
    ForgetLostItems(*this);
    POINT point;
    const unsigned held = MakeMouseState(wParam, lParam, point);
    switch (message) {
        case WM_MOUSEMOVE:
            drag.currentPoint = point;
            // Only a move without the left button looks for a new hit. During a drag the hit stays
            // with the item that was pressed.
            if (!(held & MouseLeft)) {
                HitLeftPane(point, false);
            } else if (drag.dragState == EditDrag && drag.buttonState == NormalButtons) {
                UpdateDragTarget(point, drag.dragKind);
                InvalidateTrackPane();
            }
            SetTrackPaneCursor(false, true);
            return;
        case WM_LBUTTONDOWN:
            drag.buttonState = NormalButtons;
            drag.buttonDown = true;
            // Keeps moves and the release coming to this pane when the mouse leaves it during a
            // drag.
            SetCapture(windows.leftPane);
            PressLeftPane(point, held);
            break;
        case WM_RBUTTONDOWN:
            if (held & MouseLeft) {
                // A right press during a left drag cancels it. From here moves no longer update
                // the target, and the next release of either button ends the drag.
                drag.buttonState = CancelledByButton;
            } else {
                drag.buttonState = NormalButtons;
                ShowLeftPaneMenu(point);
            }
            break;
        default:  // a button is released
            // This is the second release after a cancelled drag. The first one has already ended
            // it, so this one only restores the normal state.
            if (drag.buttonState == SwallowRelease) {
                drag.buttonState = NormalButtons;
                return;
            }
            if (drag.buttonState == CancelledByButton) {
                drag.buttonState = SwallowRelease;
                // With no place to drop, ReleaseLeftPane moves nothing but still ends the step and
                // the capture.
                drag.dropKind = DropKind::Nowhere;
            } else if (message != WM_LBUTTONUP || !drag.buttonDown) {
                break;
            }
            drag.buttonDown = false;
            ReleaseCapture();
            ReleaseLeftPane(point);
    }
    SyncSelectionCombo();
}

// acts: a box that is hit changes what it stands for. An edit forgets the hit, so it is noted afterwards.
void MixerMain::HitLeftPane(POINT point, bool acts) {
    hit = {};
    const auto found = [&](HitKind kind, BaseMixer& mixer, MXtrackgroup* group) {
        hit.hitKind = kind;
        hit.hitMixer = &mixer;
        hit.hitTrackgroup = group;
    };
    // Takes the flag by reference, so mixers and trackgroups fold through the same code. The
    // layout follows at once because the rectangles below have moved.
    const auto fold = [&](int& minimized) {
        minimized = !minimized;
        UpdateLayout(false);
        UpdateBalanceDialog();
    };
    for (int i = 0; i < NumMixers(); ++i) {
        BaseMixer& mixer = *GetMixer(i);
        if (Contains(mixer.nameRect, point)) return found(HitKind::MixerName, mixer, nullptr);
        if (Contains(mixer.expandRect, point)) {
            if (acts) fold(mixer.minimized);
            return found(HitKind::Box, mixer, nullptr);
        }
        // What a folded mixer contains is not on the screen, so its rectangles must not be tested.
        // The same goes for a folded trackgroup below.
        if (mixer.minimized) continue;
        if (mixerOptions.showBalance && !mixer.IsTavoMixer() && Contains(mixer.balanceBoxRect, point)) {
            if (acts) {
                // The step ends with this block, before the hit is noted.
                const EditorStep step(*this, MuteStep);
                mixer.SetBalanceMute(!mixer.balanceMute);
            }
            return found(HitKind::Box, mixer, nullptr);
        }
        for (const auto& group : mixer.trackgroups) {
            if (Contains(group->nameRect, point)) return found(HitKind::TrackgroupName, mixer, group.get());
            if (Contains(group->expandRect, point)) {
                if (acts) fold(group->minimized);
                return found(HitKind::Box, mixer, group.get());
            }
            if (group->minimized) continue;
            for (const auto& track : group->tracks) {
                const bool isMute = Contains(track->muteRect, point);
                // Neither box of this track was hit. Past this line, isMute false means solo.
                if (!isMute && !Contains(track->soloRect, point)) continue;
                if (acts) {
                    isMute ? track->SetMute(!track->mute) : track->SetSolo(!track->solo);
                    InvalidateSidePanes();
                }
                return found(HitKind::Box, mixer, group.get());
            }
        }
    }
}

void MixerMain::PressLeftPane(POINT point, unsigned held) {
    drag.pressPoint = drag.currentPoint = point;
    drag.dragState = NoDrag;
    drag.dragKind = DragKind::None;
    drag.dragCopies = drag.pressSelected = false;
    // A box does its work here and leaves HitKind::Box, for which neither branch below starts a
    // drag or touches the selection.
    HitLeftPane(point, true);
    const bool isGroup = hit.hitKind == HitKind::TrackgroupName, canMove = tools.tool != Tool::Select;
    // Pressing empty space clears the selection of mixers, trackgroups and tracks. Ctrl and Alt,
    // which add to or take from a selection, leave it alone.
    if (hit.hitKind == HitKind::Nothing && !(held & (MouseCtrl | MouseAlt))) {
        BeginDragStep(false);
        DeselectMixers();
        DeselectTrackgroups();
        DeselectTracks();
        InvalidateTrackPane();
        InvalidateSidePanes();
    } else if (isGroup || hit.hitKind == HitKind::MixerName) {
        BeginDragStep(isGroup && canMove);
        // Shift means copying on a trackgroup but selecting a range on a mixer, which is why
        // SelectUpTo below leaves trackgroups out.
        drag.dragCopies = isGroup && held & MouseShift && tools.tool == Tool::Edit;
        // Alt wins over Ctrl, and Ctrl over Shift.
        const int action = held & MouseAlt                 ? Deselect
                           : held & MouseCtrl              ? ToggleSelection
                           : held & MouseShift && !isGroup ? SelectUpTo
                                                           : SelectAlone;
        SelectHitItem(action);
        // Lets ReleaseLeftPane treat a press that hardly moved as a click, which leaves this item
        // as the only one selected.
        drag.pressSelected = action == SelectAlone;
        // With the Select tool dragKind stays None, so UpdateDragTarget finds no place and the
        // release moves nothing.
        if (canMove) drag.dragKind = isGroup ? DragKind::Trackgroups : DragKind::Mixers;
    }
    SetTrackPaneCursor(false, true);
    UpdateToolbar();
    UpdateModeMenu();
}

void MixerMain::ReleaseLeftPane(POINT point) {
    drag.currentPoint = point;
    int text = SelectionStep;
    if (drag.dragState == EditDrag) {
        // Tested before the drop, so a small tremble of the hand over a gap selects instead of
        // moving.
        if (drag.pressSelected && IsBelowDragThreshold()) {
            DeselectMixers();
            DeselectTrackgroups();
            DeselectTracks();
            SelectHitItem(SelectAlone);
        } else if (drag.dropKind == DropKind::BetweenMixers) {
            MoveSelectedMixers();
        } else if (drag.dropKind == DropKind::BetweenTrackgroups && MoveSelectedTrackgroups()) {
            // Only a successful move or copy of trackgroups changes the text, and this also
            // decides on the redraw of the scene below.
            text = drag.dragCopies ? CopyGroupsStep : MoveGroupsStep;
        }
    }
    EndDragStep(text);
    ResetDrag();
    UpdateLayout(false);
    if (text != SelectionStep) GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

void MixerMain::ShowLeftPaneMenu(POINT point) {
    drag.pressPoint = drag.currentPoint = point;
    // A right press works the boxes just as a left one does, but only names open a menu.
    HitLeftPane(point, true);
    const bool isGroup = hit.hitKind == HitKind::TrackgroupName;
    if (!isGroup && hit.hitKind != HitKind::MixerName) return;
    int& selected = isGroup ? hit.hitTrackgroup->selected : hit.hitMixer->selected;
    // A name that isn't selected replaces the selection of its own kind. One that is selected
    // keeps the others, so the menu can apply to all of them.
    if (!selected) {
        isGroup ? DeselectTrackgroups() : DeselectMixers();
        selected = 1;
        InvalidateSidePanes();
    }
    UpdateToolbar();
    ShowContextMenu(GetSubMenu(windows.menuBar, isGroup ? TrackgroupMenu : MixerMenu));
    UpdateModeMenu();
}

// ---- Where rows are dropped: in the gaps between others

namespace {

// Where a trackgroup's rows end.
int EndOf(const MXtrackgroup& group) {
    if (group.minimized) return group.nameRect.bottom;
    // The first track is the lowest, so its row ends the group.
    return group.tracks.empty() ? group.heights.separatorY - 5 : group.tracks.front()->rowRect.bottom;
}

int EndOf(const BaseMixer& mixer) {
    return mixer.minimized || mixer.trackgroups.empty() ? mixer.nameRect.bottom
                                                        : EndOf(*mixer.trackgroups.front());
}

}  // namespace

void MixerMain::UpdateDragTarget(POINT point, DragKind kind) {
    // Clips need no gap between rows, so their kind is set at once and the indices stay at -1.
    drag.dropKind = kind == DragKind::Clips ? DropKind::Clips : DropKind::Nowhere;
    drag.dropMixerIndex = drag.dropTrackgroupIndex = drag.dropTrackIndex = -1;
    if (kind == DragKind::Mixers) return FindMixerGap(point.y);
    if (kind != DragKind::Trackgroups && kind != DragKind::Tracks) return;
    for (int i = 0; i < NumMixers() && drag.dropKind == DropKind::Nowhere; ++i) {
        BaseMixer& mixer = *GetMixer(i);
        if (mixer.minimized) continue;
        // Set for each mixer that is tried, whether or not a gap is found there. The index means
        // something only if dropKind isn't Nowhere.
        drag.dropMixerIndex = i;
        kind == DragKind::Tracks ? FindTrackGap(mixer, point.y) : FindTrackgroupGap(mixer, point.y);
    }
}

void MixerMain::FindMixerGap(int y) {
    constexpr int kBelowLast = 10;
    for (int i = 0; i < NumMixers(); ++i) {
        const RECT& name = GetMixer(i)->nameRect;
        // The first mixer has none above it, so the upper half of its own name stands for the gap.
        // With a name from 20 to 40, that is 20 to 30.
        const bool isHere = i == 0 ? IsBetween(y, name.top, (name.top + name.bottom) / 2)
                                   : IsBetween(y, EndOf(*GetMixer(i - 1)), name.top);
        if (!isHere) continue;
        drag.dropKind = DropKind::BetweenMixers;
        drag.dropMixerIndex = i;
        return;
    }
    if (NumMixers() == 0) return;
    const BaseMixer& last = *GetMixer(NumMixers() - 1);
    const bool isFolded = last.minimized || last.trackgroups.empty();
    const int end = isFolded ? last.nameRect.bottom : last.trackgroups.front()->heights.separatorY;
    // Below the last mixer dropMixerIndex keeps the -1 from UpdateDragTarget, which stands for the
    // end of the list.
    if (IsBetween(y, end, end + kBelowLast)) drag.dropKind = DropKind::BetweenMixers;
}

void MixerMain::FindTrackgroupGap(BaseMixer& mixer, int y) {
    int above = mixer.nameRect.bottom;
    // Going from the last index down follows the screen from top to bottom, with above as the end
    // of what was passed.
    for (int i = int(mixer.trackgroups.size()) - 1; i >= 0; --i) {
        MXtrackgroup& group = *mixer.trackgroups[i];
        // Such a group begins on the screen with its top track, the last in the list; any other
        // begins with its name.
        const bool startsWithTrack =
            !group.minimized && !group.tracks.empty() && !mixerOptions.showTgRangebars;
        if (IsBetween(y, above, startsWithTrack ? group.tracks.back()->rowRect.top : group.nameRect.top)) {
            drag.dropKind = DropKind::BetweenTrackgroups;
            drag.dropTrackgroupIndex = i;
            return;
        }
        above = EndOf(group);
    }
    // In an empty mixer its own name row takes the drop. Below the lowest group the index stays at
    // -1.
    const bool isEmpty = mixer.trackgroups.empty();
    const int top = isEmpty ? mixer.nameRect.top : above;
    const int bottom = isEmpty ? mixer.nameRect.bottom : mixer.trackgroups.front()->heights.separatorY - 5;
    // The end of the lowest group can lie below bottom; max then keeps the range from turning
    // around.
    if (IsBetween(y, top, std::max(top, bottom))) drag.dropKind = DropKind::BetweenTrackgroups;
}

void MixerMain::FindTrackGap(BaseMixer& mixer, int y) {
    int above = mixer.nameRect.bottom;
    for (int i = int(mixer.trackgroups.size()) - 1; i >= 0; --i) {
        MXtrackgroup& group = *mixer.trackgroups[i];
        const auto found = [&](int track) {
            drag.dropKind = DropKind::BetweenTracks;
            drag.dropTrackgroupIndex = i;
            drag.dropTrackIndex = track;
        };
        if (!group.minimized) {
            for (int track = group.NumTracks() - 1; track >= 0; --track) {
                const RECT& row = group.tracks[track]->rowRect;
                // An index means the gap above that track. With tracks[1] at 50 to 70 and
                // tracks[0] at 72 to 92, y = 71 gives 0.
                if (IsBetween(y, above, row.top)) return found(track);
                above = row.bottom;
            }
            // Below the lowest track the index is -1. With rows ending at 92 and separatorY = 100,
            // that is the strip from 92 to 95. A group without tracks takes the drop from the top
            // of its name on.
            if (IsBetween(y, group.tracks.empty() ? group.nameRect.top : above, group.heights.separatorY - 5))
                return found(-1);
        }
        // The next group's first gap starts near this separator, so a drop between two groups
        // belongs to the one on its side of the line.
        above = group.heights.separatorY - 2;
    }
}

}  // namespace kavel
