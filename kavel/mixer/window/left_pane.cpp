// The names of mixers and trackgroups, with boxes that fold them, and mute and solo their tracks. Names can
// be dragged to another place.
#include <algorithm>

#include "kavel/keytools/resources.h"
#include "kavel/mixer/commands/balance_dialog.h"
#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/drag_feedback.h"
#include "kavel/mixer/window/dragged_pane.h"
#include "kavel/mixer/window/editor_drops.h"
#include "kavel/mixer/window/left_pane.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_painting.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/track_pane.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/ui/areas.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

void HitLeftPane(MixerMain& editor, POINT point, bool acts);

// While the button is up, the hit test runs without acting, so hovering notes what lies under the
// mouse and changes nothing. While it is held, the hit of the press is kept, because
// ReleaseLeftPane may still select that item.
void MoveInLeftPane(MixerMain& editor, POINT point, unsigned held) {
    editor.drag.currentPoint = point;
    if (!(held & MouseLeft)) {
        HitLeftPane(editor, point, false);
    } else if (editor.drag.dragState == EditDrag && editor.drag.buttonState == NormalButtons) {
        UpdateDragTarget(editor, point, editor.drag.dragKind);
        InvalidateTrackPane(editor);
    }
    SetTrackPaneCursor(editor, false, true);
}

// acts: a box that is hit changes what it stands for. An edit forgets the hit, so it is noted afterwards.
void HitLeftPane(MixerMain& editor, POINT point, bool acts) {
    editor.hit = {};
    const auto found = [&](HitKind kind, BaseMixer& mixer, MXtrackgroup* group) {
        editor.hit.hitKind = kind;
        editor.hit.hitMixer = &mixer;
        editor.hit.hitTrackgroup = group;
    };
    // The rects tested here come from the layout, so a fold must lay the rows out again. Its
    // callers return right after it, since the rects they were walking through have moved.
    const auto fold = [&](int& minimized) {
        minimized = !minimized;
        UpdateLayout(editor, false);
        UpdateBalanceDialog(editor);
    };
    for (int i = 0; i < editor.NumMixers(); ++i) {
        BaseMixer& mixer = *editor.GetMixer(i);
        if (Contains(mixer.nameRect, point)) return found(HitKind::MixerName, mixer, nullptr);
        if (Contains(mixer.expandRect, point)) {
            if (acts) fold(mixer.minimized);
            return found(HitKind::Box, mixer, nullptr);
        }
        // RowLayout::Place returns early for a folded mixer, which leaves the rects of its
        // trackgroups and tracks as an earlier layout set them. Without this line they would still
        // catch clicks.
        if (mixer.minimized) continue;
        // The layout sets balanceBoxRect under the same condition. When the balance isn't shown,
        // the rect may be an old one.
        if (mixerOptions.showBalance && !mixer.IsTavoMixer() && Contains(mixer.balanceBoxRect, point)) {
            if (acts) {
                const EditorStep step(editor, text::MuteTrack);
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
            // PlaceTracks gives the tracks of a folded group no new rects either, so their boxes
            // must not be tested.
            if (group->minimized) continue;
            for (const auto& track : group->tracks) {
                const bool isMute = Contains(track->muteRect, point);
                if (!isMute && !Contains(track->soloRect, point)) continue;
                if (acts) {
                    isMute ? track->SetMute(!track->mute) : track->SetSolo(!track->solo);
                    InvalidateSidePanes(editor);
                    RedrawNow();
                }
                return found(HitKind::Box, mixer, group.get());
            }
        }
    }
}

// Boxes act at once, on the press: they reach neither branch below, so the selection stays and no
// drag kind is set. Only a name can start a drag of rows.
void PressLeftPane(MixerMain& editor, POINT point, unsigned held) {
    editor.drag.pressPoint = editor.drag.currentPoint = point;
    editor.drag.dragState = NoDrag;
    editor.drag.dragKind = DragKind::None;
    editor.drag.dragCopies = editor.drag.pressSelected = false;
    HitLeftPane(editor, point, true);
    const bool isGroup = editor.hit.hitKind == HitKind::TrackgroupName,
               canMove = editor.tools.tool != Tool::Select;
    if (editor.hit.hitKind == HitKind::Nothing && !(held & (MouseCtrl | MouseAlt))) {
        BeginDragStep(editor, false);
        DeselectMixers(editor);
        DeselectTrackgroups(editor);
        DeselectTracks(editor);
        InvalidateTrackPane(editor);
        InvalidateSidePanes(editor);
    } else if (isGroup || editor.hit.hitKind == HitKind::MixerName) {
        BeginDragStep(editor, isGroup && canMove);
        // Shift means copying for trackgroups and a range for mixers, which is why SelectUpTo
        // leaves out groups below. With Shift on a group the action is SelectAlone.
        editor.drag.dragCopies = isGroup && held & MouseShift && editor.tools.tool == Tool::Edit;
        // Alt goes before Ctrl, and Ctrl before Shift: Ctrl and Alt together deselect.
        const int action = held & MouseAlt                 ? Deselect
                           : held & MouseCtrl              ? ToggleSelection
                           : held & MouseShift && !isGroup ? SelectUpTo
                                                           : SelectAlone;
        SelectHitItem(editor, action);
        // The release needs to know that this was a plain press. If the mouse has hardly moved by
        // then, it reduces the selection to the pressed item.
        editor.drag.pressSelected = action == SelectAlone;
        // With the Select tool the kind stays None. UpdateDragTarget then finds Nowhere, and the
        // release moves nothing.
        if (canMove) editor.drag.dragKind = isGroup ? DragKind::Trackgroups : DragKind::Mixers;
    }
    SetTrackPaneCursor(editor, false, true);
    UpdateToolbar(editor);
    UpdateModeMenu(editor);
}

// The threshold is tested before the drop, so a click with a slight tremble selects instead of
// moving rows. The text names the step and also decides on the redraw at the end: it stays Select
// for moved mixers and for trackgroups whose move returned false, and then the host's views aren't
// redrawn.
void ReleaseLeftPane(MixerMain& editor, POINT point, unsigned) {
    editor.drag.currentPoint = point;
    int text = text::Select;
    if (editor.drag.dragState == EditDrag) {
        if (editor.drag.pressSelected && IsBelowDragThreshold(editor)) {
            DeselectMixers(editor);
            DeselectTrackgroups(editor);
            DeselectTracks(editor);
            SelectHitItem(editor, SelectAlone);
        } else if (editor.drag.dropKind == DropKind::BetweenMixers) {
            MoveSelectedMixers(editor);
        } else if (editor.drag.dropKind == DropKind::BetweenTrackgroups && MoveSelectedTrackgroups(editor)) {
            // dragCopies has to be read before ResetDrag.
            text = editor.drag.dragCopies ? text::CopyTrackgroups : text::MoveTrackgroups;
        }
    }
    EndDragStep(editor, text);
    ResetDrag(editor);
    UpdateLayout(editor, false);
    if (text != text::Select) GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// What the press has selected stays so.
void CancelLeftPaneDrag(MixerMain& editor, POINT point) {
    // With no target both moves in ReleaseLeftPane are passed over, but the step is still ended
    // and the drag reset there. After a plain press below the threshold, the selection is reduced
    // to the pressed item as usual.
    editor.drag.dropKind = DropKind::Nowhere;
    ReleaseLeftPane(editor, point, 0);
}

void ShowLeftPaneMenu(MixerMain& editor, POINT point) {
    editor.drag.pressPoint = editor.drag.currentPoint = point;
    // This acts too, so a box toggles here just as it does in PressLeftPane. No menu follows,
    // because the hit is then a box and not a name.
    HitLeftPane(editor, point, true);
    const bool isGroup = editor.hit.hitKind == HitKind::TrackgroupName;
    if (!isGroup && editor.hit.hitKind != HitKind::MixerName) return;
    int& selected = isGroup ? editor.hit.hitTrackgroup->selected : editor.hit.hitMixer->selected;
    // An item that is already selected keeps the others selected with it. An unselected one
    // becomes the only one of its kind, and it must be marked after the deselecting, which would
    // clear it again.
    if (!selected) {
        isGroup ? DeselectTrackgroups(editor) : DeselectMixers(editor);
        selected = 1;
        InvalidateSidePanes(editor);
    }
    UpdateToolbar(editor);
    ShowContextMenu(editor, GetSubMenu(editor.windows.menuBar, isGroup ? TrackgroupMenu : MixerMenu));
    UpdateModeMenu(editor);
}

}  // namespace

LRESULT LeftPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr DraggedPane PANE = {&MixerWindows::leftPane, PaintLeftPane,      MoveInLeftPane,  PressLeftPane,
                                  ReleaseLeftPane,         CancelLeftPaneDrag, ShowLeftPaneMenu};
    return HandlePane(PANE, window, message, wParam, lParam);
}

// ---- Where rows are dropped: in the gaps between others

namespace {

// Where a trackgroup's rows end.
int EndOf(const MXtrackgroup& group) {
    // Tracks are laid out from the last to the first, so front() is the lowest on the screen. The
    // same holds for the trackgroups of a mixer below.
    if (group.minimized) return group.nameRect.bottom;
    return group.tracks.empty() ? group.heights.separatorY - 5 : group.tracks.front()->rowRect.bottom;
}

// The rows of balance and mixdown aren't counted. They belong to the gap before the next mixer, so
// a drop on them lands there.
int EndOf(const BaseMixer& mixer) {
    return mixer.minimized || mixer.trackgroups.empty() ? mixer.nameRect.bottom
                                                        : EndOf(*mixer.trackgroups.front());
}

// The index found is that of the mixer beneath the gap. Below the last mixer it stays -1, as
// UpdateDragTarget has set it, with dropKind alone telling that there is a target.
void FindMixerGap(MixerMain& editor, int y) {
    constexpr int kBelowLast = 10;
    for (int i = 0; i < editor.NumMixers(); ++i) {
        const RECT& name = editor.GetMixer(i)->nameRect;
        // Nothing lies above the first mixer, so the upper half of its name stands in for a gap.
        // With the name from 1 to 12, that is 1 to 6.
        const bool isHere = i == 0 ? IsBetween(y, name.top, (name.top + name.bottom) / 2)
                                   : IsBetween(y, EndOf(*editor.GetMixer(i - 1)), name.top);
        if (!isHere) continue;
        editor.drag.dropKind = DropKind::BetweenMixers;
        editor.drag.dropMixerIndex = i;
        return;
    }
    if (editor.NumMixers() == 0) return;
    const BaseMixer& last = *editor.GetMixer(editor.NumMixers() - 1);
    const bool isFolded = last.minimized || last.trackgroups.empty();
    const int end = isFolded ? last.nameRect.bottom : last.trackgroups.front()->heights.separatorY;
    if (IsBetween(y, end, end + kBelowLast)) editor.drag.dropKind = DropKind::BetweenMixers;
}

// Goes down the screen, from the last group to the first, with above holding the end of what came
// before. The index found is that of the group beneath the gap, or -1 below the lowest one.
void FindTrackgroupGap(MixerMain& editor, BaseMixer& mixer, int y) {
    int above = mixer.nameRect.bottom;
    for (int i = int(mixer.trackgroups.size()) - 1; i >= 0; --i) {
        MXtrackgroup& group = *mixer.trackgroups[i];
        const bool startsWithTrack =
            !group.minimized && !group.tracks.empty() && !mixerOptions.showTgRangebars;
        // Without range bars the top track starts 2 pixels below the top of the name, and the gap
        // reaches down to it. For the first group of a mixer at 0 it runs from 12 to 21 instead of
        // 19.
        if (IsBetween(y, above, startsWithTrack ? group.tracks.back()->rowRect.top : group.nameRect.top)) {
            editor.drag.dropKind = DropKind::BetweenTrackgroups;
            editor.drag.dropTrackgroupIndex = i;
            return;
        }
        above = EndOf(group);
    }
    const bool isEmpty = mixer.trackgroups.empty();
    // An empty mixer takes the drop on its own name. Otherwise a narrow strip below the lowest
    // group does: one open layer track without range bars, in a mixer at 0, has its row end at 46
    // and its separator at 55, so the strip runs from 46 to 50.
    const int top = isEmpty ? mixer.nameRect.top : above;
    const int bottom = isEmpty ? mixer.nameRect.bottom : mixer.trackgroups.front()->heights.separatorY - 5;
    if (IsBetween(y, top, std::max(top, bottom))) editor.drag.dropKind = DropKind::BetweenTrackgroups;
}

// Works down the screen like FindTrackgroupGap, but enters each open group. dropTrackIndex is the
// track beneath the gap, and -1 means below the lowest track of the group.
void FindTrackGap(MixerMain& editor, BaseMixer& mixer, int y) {
    int above = mixer.nameRect.bottom;
    for (int i = int(mixer.trackgroups.size()) - 1; i >= 0; --i) {
        MXtrackgroup& group = *mixer.trackgroups[i];
        const auto found = [&](int track) {
            editor.drag.dropKind = DropKind::BetweenTracks;
            editor.drag.dropTrackgroupIndex = i;
            editor.drag.dropTrackIndex = track;
        };
        if (!group.minimized) {
            for (int track = group.NumTracks() - 1; track >= 0; --track) {
                const RECT& row = group.tracks[track]->rowRect;
                if (IsBetween(y, above, row.top)) return found(track);
                above = row.bottom;
            }
            // In a group without tracks the whole space from its name downwards takes the drop. A
            // folded group takes none, and the search goes on below it.
            if (IsBetween(y, group.tracks.empty() ? group.nameRect.top : above, group.heights.separatorY - 5))
                return found(-1);
        }
        above = group.heights.separatorY - 2;
    }
}

}  // namespace

void UpdateDragTarget(MixerMain& editor, POINT point, DragKind kind) {
    // The old target is cleared first, so a mouse that has left a gap doesn't drop there.
    editor.drag.dropKind = kind == DragKind::Clips ? DropKind::Clips : DropKind::Nowhere;
    editor.drag.dropMixerIndex = editor.drag.dropTrackgroupIndex = editor.drag.dropTrackIndex = -1;
    if (kind == DragKind::Mixers) return FindMixerGap(editor, point.y);
    if (kind != DragKind::Trackgroups && kind != DragKind::Tracks) return;
    for (int i = 0; i < editor.NumMixers() && editor.drag.dropKind == DropKind::Nowhere; ++i) {
        BaseMixer& mixer = *editor.GetMixer(i);
        if (mixer.minimized) continue;
        // The index is set before the search and remains when nothing is found, so it has a
        // meaning only if dropKind isn't Nowhere.
        editor.drag.dropMixerIndex = i;
        kind == DragKind::Tracks ? FindTrackGap(editor, mixer, point.y)
                                 : FindTrackgroupGap(editor, mixer, point.y);
    }
}

}  // namespace kavel
