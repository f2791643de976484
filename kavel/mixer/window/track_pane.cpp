// The mouse in the mixer's track pane. A press finds what lies under the cursor and opens an undo step; moves
// change it; the release ends the step, or takes it back when the other button was pressed meanwhile.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kavel/keytools/resources.h"
#include "kavel/mixer/commands/balance_dialog.h"
#include "kavel/mixer/commands/mixdown_commands.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/drag_feedback.h"
#include "kavel/mixer/window/dragged_pane.h"
#include "kavel/mixer/window/editor_drags.h"
#include "kavel/mixer/window/editor_drops.h"
#include "kavel/mixer/window/editor_hits.h"
#include "kavel/mixer/window/left_pane.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_painting.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/mixer/window/named_selections.h"
#include "kavel/mixer/window/right_pane.h"
#include "kavel/mixer/window/time_view.h"
#include "kavel/mixer/window/track_pane.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/areas.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/drawing.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

void PressItem(MixerMain& editor, unsigned mouseFlags);
void PressSelectable(MixerMain& editor, unsigned mouseFlags);
void PressWeightCurve(MixerMain& editor);
void PressTimeWarpLine(MixerMain& editor);
void Pan(MixerMain& editor);
void DrawSelectionBand(MixerMain& editor, bool moves);
void ReleaseBand(MixerMain& editor, unsigned mouseFlags);
void DragItem(MixerMain& editor);
void DropItem(MixerMain& editor);
void DropSplitter(MixerMain& editor);

// In pixels along one axis. A press that moves 4 still counts as a click, at 5 it is a drag.
constexpr int kClickDistance = 5;

// A click that only selects.
int ClickText(HitKind kind) {
    // Used at the release for the text of a step that no drop has named.
    switch (kind) {
        case HitKind::Clip: return text::SelectClip;
        case HitKind::TrackRow: return text::SelectTrack;
        case HitKind::TrackgroupName: return text::SelectTrackgroup;
        case HitKind::WeightKey: return text::SelectWeightKey;
        case HitKind::TimeWarpPoint: return text::SelectWarpPoint;
        default: return text::Select;
    }
}

bool IsViewTool(Tool tool) {
    return tool == Tool::Zoom || tool == Tool::Pan || tool == Tool::ZoomRegion;
}

int SelectionActionOf(unsigned mouseFlags) {
    // Alt wins over Ctrl when both are held. Shift is not looked at here: PressSelectable takes it
    // as copying, and PressItem handles it for transitions before asking this function.
    return mouseFlags & MouseAlt ? Deselect : mouseFlags & MouseCtrl ? ToggleSelection : SelectAlone;
}

// Everything later in the drag is measured from what is stored here: the press point and time, the
// scroll positions and the hit. Which button tool is active decides the branch, and dragState then
// tells the moves and the release what to do.
void OnTrackPanePress(MixerMain& editor, POINT point, unsigned mouseFlags) {
    editor.drag.pressPoint = editor.drag.currentPoint = point;
    editor.drag.pressTime = ScreenXToTime(point.x);
    // Cleared at each press, because the branches below set only the flags they need and would
    // otherwise inherit those of the last drag.
    editor.drag.plainClick = editor.drag.pressSelected = editor.drag.dragCopies = editor.drag.dragTrim =
        false;
    editor.drag.dragState = NoDrag;
    editor.drag.dragKind = DragKind::None;
    // Pan adds the distance from the press to these positions, not to the current ones, so its
    // moves do not accumulate.
    editor.drag.pressVScrollPos = editor.view.vScrollPos;
    editor.drag.pressHScrollPos = editor.view.hScrollPos;
    TrackPaneHitTest(editor, point);
    FindDropRow(editor);
    // Asked before the tools, so that the splitter can be dragged whichever tool is active.
    // EditDrag makes the moves and the release do the same.
    if (editor.hit.hitKind == HitKind::Splitter) {
        MoveSplitterFeedback(editor, point.x, true);
        editor.drag.dragState = EditDrag;
    } else if (editor.tools.tool == Tool::Zoom) {
        BeginZoomAt(editor);
    } else if (editor.tools.tool == Tool::Pan) {
        GetCursorPos(&editor.drag.pressCursor);
        editor.drag.currentCursor = editor.drag.pressCursor;
    } else if (editor.tools.tool == Tool::ZoomRegion) {
        DrawSelectionBand(editor, false);
        // Not a band yet. Only a move of kClickDistance or more turns this into SelectionBand, so
        // a mere click with this tool zooms nowhere.
        editor.drag.dragState = ZoomBand;
    } else {
        PressItem(editor, mouseFlags);
    }
    SetTrackPaneCursor(editor, editor.tools.tool == Tool::Edit || editor.tools.tool == Tool::Slide, true);
    UpdateToolbar(editor);
    UpdateTransitionEditors(editor, true);
    ShowDragStatus(editor);
}

void PressItem(MixerMain& editor, unsigned mouseFlags) {
    const bool isPlain = !(mouseFlags & (MouseShift | MouseCtrl | MouseAlt));
    switch (editor.hit.hitKind) {
        case HitKind::Clip:
        case HitKind::TrackRow:
        case HitKind::WeightKey:
        case HitKind::TimeWarpPoint:
        case HitKind::TransitionPoint: PressSelectable(editor, mouseFlags); return;
        // pressSelected stays false for these, so even a release without any move goes to DropItem
        // and not to the click branch. DropItem then cancels the step when nothing was changed.
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
        case HitKind::TrackgroupEdge:
            BeginDragStep(editor, false);
            SnapshotForDrag(editor);
            SnapshotRowLayout(editor);
            editor.drag.dragState = EditDrag;
            return;
        // Opens no undo step, and DropItem likewise returns at once for this kind.
        case HitKind::TimeCursor: editor.drag.dragState = EditDrag; return;
        case HitKind::WeightCurve: PressWeightCurve(editor); return;
        case HitKind::TimeWarpLine: PressTimeWarpLine(editor); return;
        case HitKind::MixdownBar:
            // The hit may be another kind of BaseMixer; the cast gives null for that and the press
            // does nothing. Otherwise each press switches between playing the mix and playing its
            // mixdown. No step is opened and no drag begins.
            if (auto* mixer = dynamic_cast<Mixer*>(editor.hit.hitMixer))
                mixer->IsPlayingMixdown() ? PlayMix(editor, *mixer) : PlayMixdown(editor, *mixer);
            return;
        case HitKind::Transition:
            BeginDragStep(editor, false);
            // With Shift the selection is extended up to the hit transition. The other keys act as
            // they do for any other item.
            SelectHitItem(editor, mouseFlags & MouseShift ? SelectUpTo : SelectionActionOf(mouseFlags));
            return;
        default:
            // Nothing that can be dragged was hit, so a band begins. A plain press clears the
            // selection first; with Shift, Ctrl or Alt it is kept, and SelectInBand gets the keys
            // held at the release. The step opened here is ended by ReleaseBand.
            BeginDragStep(editor, false);
            if (isPlain) DeselectEverything(editor);
            DrawSelectionBand(editor, false);
            editor.drag.dragState = SelectionBand;
            InvalidateTrackPane(editor);
            InvalidateSidePanes(editor);
    }
}

void PressSelectable(MixerMain& editor, unsigned mouseFlags) {
    // Selects the hit item first and then prepares the drag, so that the snapshot is taken with
    // the new selection. The undo step has to be open before both, since it must hold the state
    // before the press.
    const bool isClip = editor.hit.hitKind == HitKind::Clip,
               isTrack = editor.hit.hitKind == HitKind::TrackRow;
    const bool edits = editor.tools.tool != Tool::Select;
    // What goes to another mixer may need a source of its own.
    BeginDragStep(editor,
                  edits && (isClip || (isTrack && editor.tools.allowTrackDrag)) && editor.NumMixers() > 1);
    // Shift copies only with the Edit tool, and never time warp or transition points. A clip is
    // copied only by its body: at an edge the same keys still trim it.
    editor.drag.dragCopies = (mouseFlags & MouseShift) && editor.tools.tool == Tool::Edit &&
                             editor.hit.hitKind != HitKind::TimeWarpPoint &&
                             editor.hit.hitKind != HitKind::TransitionPoint &&
                             (!isClip || editor.hit.hitClipPart == HitPart::Body);
    // plainClick and pressSelected are read together at the release. Ctrl and Alt have done their
    // work here already, so only a plain click selects again there.
    editor.drag.plainClick = !(mouseFlags & (MouseShift | MouseCtrl | MouseAlt));
    editor.drag.pressSelected = SelectHitItem(editor, SelectionActionOf(mouseFlags)) != 0;
    // With the Select tool a clip can be selected but not moved, so no snapshot is taken and
    // dragKind stays None.
    if (isClip && !edits) return;
    SnapshotForDrag(editor);
    switch (editor.hit.hitKind) {
        case HitKind::Clip:
            editor.drag.dragKind = DragKind::Clips;
            editor.drag.dragTrim = editor.tools.rippleTrim && editor.hit.hitClipPart != HitPart::Body;
            break;
        case HitKind::TrackRow:
            // When tracks may not be dragged, dragKind stays None although the track has been
            // selected.
            if (editor.tools.allowTrackDrag) editor.drag.dragKind = DragKind::Tracks;
            break;
        case HitKind::WeightKey: editor.drag.dragKind = DragKind::WeightKeys; break;
        case HitKind::TimeWarpPoint: editor.drag.dragKind = DragKind::TimeWarpPoints; break;
        default: editor.drag.dragKind = DragKind::TransitionPoint;
    }
}

// A new key, which the same drag moves on.
void PressWeightCurve(MixerMain& editor) {
    BeginDragStep(editor, false);
    DeselectEverything(editor);
    // The key is added first and then found by a second hit test at the same point, which replaces
    // the curve in editor.hit by the key. From there on the drag is that of an existing key. If
    // the test finds something else, the key stays but nothing is dragged.
    AddWeightKeyAtPoint(*editor.hit.Curve(), editor.drag.pressPoint, PlaceOfHitCurve(editor));
    editor.hit.hitMixer->SetDirty(false);
    TrackPaneHitTest(editor, editor.drag.pressPoint);
    // Lets a release close to the press count as a click. plainClick is still false, so that click
    // does not change the selection again.
    editor.drag.pressSelected = true;
    if (editor.hit.hitKind == HitKind::WeightKey) {
        SelectHitItem(editor, SelectAlone);
        SnapshotForDrag(editor);
        editor.drag.dragKind = DragKind::WeightKeys;
    }
    InvalidateTrackPane(editor);
}

// The new point is an undo step of its own, its drag another one.
void PressTimeWarpLine(MixerMain& editor) {
    MXclip& clip = *editor.hit.hitClip;
    BeginDragStep(editor, false);
    // Time warps are kept relative to the start of the clip: with a clip that starts at 1000, a
    // press at time 1480 inserts at 480. A negative index means that no point was inserted, so the
    // step just opened is taken back.
    const int index = clip.timeWarps.InsertAt(editor.drag.pressTime - clip.globstart);
    if (index < 0) {
        CancelDragStep(editor);
        return;
    }
    DeselectEverything(editor);
    WarpPoint& point = clip.timeWarps.points[index];
    point.warpSelected = 1;
    // The warped side is what the drag takes hold of. The original side is selected with it only
    // where both lie at the same time.
    point.orgSelected = point.org == point.warp;
    editor.hit.hitMixer->SetDirty(true);
    EndDragStep(editor, text::InsertTimeWarp);

    // This second step holds only the move. If the point is not moved, DropItem cancels this step,
    // and the insertion in the step before it remains.
    BeginDragStep(editor, false);
    // The hit is set by hand to what a press on the new point would have found, since DragItem and
    // DropItem choose by hitKind.
    editor.hit.hitKind = HitKind::TimeWarpPoint;
    editor.hit.hitTimeWarpKey = index;
    editor.hit.hitTimeWarpSide = WarpWarped;
    SnapshotForDrag(editor);
    editor.drag.dragKind = DragKind::TimeWarpPoints;
    editor.drag.dragState = EditDrag;
    InvalidateTrackPane(editor);
}

// It moves the view.
void OnMiddleButton(MixerMain& editor, bool isPressed, POINT point) {
    ForgetLostItems(editor);
    // Panning this way opens no undo step. It only fills in the press values that Pan reads, as a
    // left press with the Pan tool does.
    editor.drag.panning = editor.drag.buttonDown = isPressed;
    editor.drag.plainClick = false;
    if (isPressed) {
        SetCapture(editor.windows.trackPane);
        editor.drag.buttonState = NormalButtons;
        editor.drag.pressPoint = editor.drag.currentPoint = point;
        editor.drag.pressVScrollPos = editor.view.vScrollPos;
        editor.drag.pressHScrollPos = editor.view.hScrollPos;
        TrackPaneHitTest(editor, point);
        GetCursorPos(&editor.drag.pressCursor);
        editor.drag.currentCursor = editor.drag.pressCursor;
        SetTrackPaneCursor(editor, false, true);
        SetFocus(editor.windows.trackPane);
    } else {
        editor.drag.pressSelected = false;
        ReleaseCapture();
        SetStatus(editor, "", "");
    }
    SyncSelectionCombo(editor);
}

// While the left button is down no hit test is made here, so the drag goes on with what the press
// found even when the cursor passes over other items. Without a button the hit follows the cursor;
// with the middle button it stays and the view moves.
void OnTrackPaneMove(MixerMain& editor, POINT point, unsigned mouseFlags) {
    editor.drag.currentPoint = point;
    FindDropRow(editor);
    if (!(mouseFlags & MouseLeft)) {
        if (mouseFlags & MouseMiddle) {
            Pan(editor);
        } else {
            TrackPaneHitTest(editor, point);
            SetTrackPaneCursor(editor, false, true);
        }
        return;
    }
    const int dx = point.x - editor.drag.pressPoint.x, dy = point.y - editor.drag.pressPoint.y;
    // Asked before the tools because a splitter drag runs as EditDrag under any tool, also under
    // Zoom or Pan.
    if (editor.drag.dragState == EditDrag) {
        DragItem(editor);
    } else if (editor.tools.tool == Tool::Zoom) {
        // Passes the zoom at the press and the whole distance since then, so that moving back to
        // the press point does not add up rounding from the moves between.
        if (dx != 0) SetZoom(editor, ZoomedBy(editor, editor.drag.pressZoom, dx));
    } else if (editor.tools.tool == Tool::Pan) {
        Pan(editor);
    } else if (editor.drag.dragState == ZoomBand &&
               (std::abs(dx) >= kClickDistance || std::abs(dy) >= kClickDistance)) {
        // The band starts empty at the press point; the next move is the first to draw it.
        DrawSelectionBand(editor, false);
        editor.drag.dragState = SelectionBand;
        editor.drag.pressSelected = false;
        SetCursor(LoadCursor(nullptr, IDC_ARROW));
    } else if (editor.drag.dragState == SelectionBand) {
        DrawSelectionBand(editor, true);
    }
    ShowDragStatus(editor);
}

// Decides between three outcomes: a click, which at most reduces the selection to the hit item,
// the end of a band, or a drop. A press that was none of these, such as one with the Zoom tool,
// only goes through the common ending.
void OnTrackPaneRelease(MixerMain& editor, POINT point, unsigned mouseFlags) {
    editor.drag.panning = false;
    editor.drag.currentPoint = point;
    // Both flags are read and cleared in one go, so none is left over whichever branch follows.
    // currentPoint must already be that of the release, since the threshold is measured with it.
    const bool isClick = std::exchange(editor.drag.pressSelected, false) && IsBelowDragThreshold(editor);
    const bool isPlain = std::exchange(editor.drag.plainClick, false);
    if (isClick) {
        if (isPlain) {
            DeselectEverything(editor);
            SelectHitItem(editor, SelectAlone);
        }
    } else if (editor.drag.dragState == SelectionBand) {
        ReleaseBand(editor, mouseFlags);
    } else if (editor.drag.dragState == EditDrag) {
        DropItem(editor);
    }
    // Reached on every path, also when the band or the drop has already ended or cancelled its
    // step. For a click, or a track that was not dropped between tracks, this is the call that
    // names the step.
    EndDragStep(editor, ClickText(editor.hit.hitKind));
    ResetDrag(editor);
}

void OnTrackPaneContextMenu(MixerMain& editor, POINT point) {
    editor.drag.pressPoint = editor.drag.currentPoint = point;
    TrackPaneHitTest(editor, point, false);
    if (editor.hit.hitKind == HitKind::MixdownBar) {
        // This menu is not part of the menu bar, so it is loaded for the occasion and destroyed
        // afterwards. What is shown is its first popup.
        const HMENU menu = LoadMenu(resourceLibrary, mixdown_menu::Menu);
        editor.mixdownMenuMixer = editor.hit.hitMixer;
        ShowContextMenu(editor, GetSubMenu(menu, 0));
        editor.mixdownMenuMixer = nullptr;
        DestroyMenu(menu);
        return;
    }
    int* selected = nullptr;
    int popup = 0;
    // A hit on a transition has a clip too, so it is excluded here. The clip is asked before the
    // track, so that a hit with both opens the clip's menu.
    if (editor.hit.hitClip && editor.hit.hitKind != HitKind::Transition) {
        popup = ClipMenu;
        selected = &editor.hit.hitClip->selected;
    } else if (editor.hit.hitKind == HitKind::Transition) {
        popup = TransitionMenu;
        selected = &editor.hit.hitClip->transitionSelected;
    } else if (editor.hit.hitTrack) {
        popup = TrackMenu;
        selected = &editor.hit.hitTrack->selected;
    } else if (editor.hit.hitKind == HitKind::TrackgroupRange) {
        popup = TrackgroupMenu;
        selected = &editor.hit.hitTrackgroup->selected;
    } else if (editor.hit.hitKind == HitKind::MixerRange) {
        popup = MixerMenu;
        selected = &editor.hit.hitMixer->selected;
    } else if (IsViewTool(editor.tools.tool)) {
        // With nothing under the cursor, a right click leaves a view tool and goes back to the one
        // used before it.
        editor.tools.tool = editor.tools.previousTool;
        UpdateToolbar(editor);
        return;
    } else {
        return;
    }
    // An item that is already selected keeps the others selected with it, and the menu opens for
    // all of them. Otherwise the item becomes the only one; its flag is set after the deselection,
    // which would clear it again.
    if (!*selected) {
        DeselectEverything(editor);
        *selected = 1;
        editor.selectionChanged = true;
        InvalidateTrackPane(editor);
        InvalidateSidePanes(editor);
    }
    UpdateToolbar(editor);
    UpdateBalanceDialog(editor);
    ShowContextMenu(editor, GetSubMenu(editor.windows.menuBar, popup));
}

// The other button was pressed: everything is as before the press.
void CancelTrackPaneDrag(MixerMain& editor, POINT) {
    CancelDragStep(editor);
    // With these cleared and dragState back at NoDrag, a release that still arrives neither
    // selects nor drops anything.
    editor.drag.pressSelected = editor.drag.plainClick = editor.drag.panning = false;
    ResetDrag(editor);
    ShowChangedMixes(editor);
}

// To another track, or to the other row of a transition track.
bool LeavesItsRow(const MixerMain& editor) {
    const ClipPlace &source = editor.drag.dragSource, &target = editor.drag.dropTarget;
    // Clips dragged by an edge stay in their row, and without a known source or target there is
    // nothing to compare.
    if (editor.hit.hitClipPart != HitPart::Body || !source.track || !target.track) return false;
    // A clip that fills both rows cannot change rows within its track, so for it only another
    // track counts.
    return source.track != target.track || (source.rows != BothRows && source.rows != target.rows);
}

void Pan(MixerMain& editor) {
    RECT pane;
    GetClientRect(editor.windows.trackPane, &pane);
    const int width = pane.right - pane.left;
    // The scroll range is 0 to 500 for the width of the pane. With a width of 999, dragging 200
    // pixels to the left from position 250 gives 200 / 1000 * 500 + 250 = 350.
    const int across = int(double(editor.drag.pressPoint.x - editor.drag.currentPoint.x) / (width + 1) * 500 +
                           editor.drag.pressHScrollPos);
    if (std::clamp(across, 0, 500) != editor.view.hScrollPos) {
        editor.view.hScrollPos = std::clamp(across, 0, 500);
        ApplyHorizontalScroll(editor);
    }
    GetCursorPos(&editor.drag.currentCursor);
    // Measured on the screen, against a range of 0 to 1000 for the height of the content. With a
    // height of 2000, dragging up by 100 pixels adds 50 to the position at the press. The check
    // below also avoids dividing by zero when there is no content.
    const int down = editor.drag.pressCursor.y - editor.drag.currentCursor.y;
    if (down == 0 || editor.view.contentHeight <= 0) return;
    ApplyVerticalScroll(
        editor, std::clamp(int(double(down) / editor.view.contentHeight * 1000 + editor.drag.pressVScrollPos),
                           0, 1000));
}

// Drawn twice the rectangle is gone again.
void DrawSelectionBand(MixerMain& editor, bool moves) {
    const auto draw = [&](POINT corner) {
        const HDC dc = GetDC(editor.windows.trackPane);
        // Created at the first call and kept for all later ones.
        static const HPEN dots = CreatePen(PS_DOT, 1, RGB(255, 255, 255));
        // XOR is what makes the second drawing undo the first, so the pane needs no repaint while
        // the band moves.
        SetROP2(dc, R2_XORPEN);
        SetBkMode(dc, TRANSPARENT);
        SelectObject(dc, dots);
        SelectObject(dc, GetStockObject(NULL_BRUSH));
        Rectangle(dc, editor.drag.pressPoint.x, editor.drag.pressPoint.y, corner.x, corner.y);
        ReleaseDC(editor.windows.trackPane, dc);
    };
    if (moves) {
        // First removes the band at its old corner, then draws it at the new one.
        draw(editor.drag.bandCorner);
        draw(editor.drag.currentPoint);
    }
    // Must be the corner last drawn, or the next move would draw a second band instead of removing
    // this one.
    editor.drag.bandCorner = moves ? editor.drag.currentPoint : editor.drag.pressPoint;
}

void ReleaseBand(MixerMain& editor, unsigned mouseFlags) {
    // Zooming changes no selection, and the press opened no step for this tool.
    if (editor.tools.tool == Tool::ZoomRegion) {
        ZoomToDragRegion(editor);
        return;
    }
    SelectInBand(editor, mouseFlags);
    UpdateBalanceDialog(editor);
    EndDragStep(editor, text::SelectByRegion);
}

// Chooses by what the press hit. Kinds that return early have either changed nothing or, like the
// splitter and the time cursor, skip the repaint and cursor change that the others share at the
// end.
void DragItem(MixerMain& editor) {
    const int offset = DraggedTime(editor);
    switch (editor.hit.hitKind) {
        case HitKind::Splitter: MoveSplitterFeedback(editor, editor.drag.currentPoint.x, false); return;
        case HitKind::Clip:
            if (editor.tools.tool == Tool::Select) return;
            if (editor.hit.hitClipPart != HitPart::Body) {
                DragClipEdge(editor, offset);
            } else {
                MoveDraggedClips(editor, offset);
                if (editor.drag.dragSource.track)
                    UpdateDragTarget(editor, editor.drag.currentPoint, DragKind::Clips);
            }
            // The release judges a clip by its horizontal pixels alone. Clearing pressSelected
            // keeps a move of a few pixels that did change the time, or one straight down to
            // another track, from being taken for a click and not dropped.
            if (offset != 0 || LeavesItsRow(editor)) editor.drag.pressSelected = false;
            break;
        case HitKind::TrackRow:
            if (editor.tools.tool == Tool::Select) return;
            // Tracks are not moved during the drag. Only the target is followed, and DropItem
            // moves them.
            UpdateDragTarget(editor, editor.drag.currentPoint, DragKind::Tracks);
            break;
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
            DragRangeBar(editor, offset);
            AutoScroll(editor, editor.drag.currentPoint);
            break;
        case HitKind::TrackgroupEdge: DragTrackgroupHeight(editor); break;
        case HitKind::TimeCursor: ScrubToX(editor, editor.drag.currentPoint.x); return;
        case HitKind::WeightKey:
            DragWeightKeys(editor, offset);
            UpdateAtTime(editor);
            break;
        case HitKind::TimeWarpPoint: DragTimeWarpKeys(editor, offset); break;
        case HitKind::TransitionPoint:
            DragTransitionPoint(editor, offset);
            editor.drag.pressSelected = false;
            break;
        default: return;
    }
    InvalidateTrackPane(editor);
    SetTrackPaneCursor(editor, true, false);
}

void DropItem(MixerMain& editor) {
    BaseMixer* mixer = editor.hit.hitMixer;
    if (mixer && mixer->IsTavoMixer()) mixer->SetDirty(true);
    const bool copies = editor.drag.dragCopies;
    switch (editor.hit.hitKind) {
        case HitKind::Splitter: DropSplitter(editor); return;
        case HitKind::Clip:
            if (editor.tools.tool == Tool::Select) return;
            if (editor.drag.dragTrim) {
                editor.hit.hitClip->FitCurvesToRange();
                EndDragStep(editor, text::TrimClip);
            } else if (editor.hit.hitClipPart == HitPart::Body && !DropClips(editor)) {
                CancelDragStep(editor);
            } else {
                EndDragStep(editor, copies ? text::CopyClips : text::MoveClip);
            }
            break;
        case HitKind::TrackRow:
            // A drop elsewhere moves nothing and leaves the step open. OnTrackPaneRelease then
            // ends it as a selection of the track.
            if (editor.drag.dropKind != DropKind::BetweenTracks || !MoveSelectedTracks(editor)) return;
            EndDragStep(editor, copies ? text::CopyTracks : text::MoveTracks);
            break;
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
            if (editor.drag.validOffset == 0) CancelDragStep(editor);  // only clicked
            EndDragStep(editor, text::ChangeRange);
            break;
        case HitKind::TrackgroupEdge:
            if (!AddTracksByHeight(editor)) CancelDragStep(editor);
            EndDragStep(editor, text::InsertTrack);
            break;
        case HitKind::TimeCursor: return;
        case HitKind::WeightKey:
            if (copies) {
                // Copied keys are only pending until now. All shown curves of all mixers are
                // asked, since the selected keys can belong to more than one of them.
                editor.ForEachMixer([](BaseMixer& own) {
                    ForEachShownCurve(own,
                                      [](const ShownCurve& shown) { shown.curve.PlaceCopiesAtPending(); });
                    own.SetDirty(false);
                });
            }
            EndDragStep(editor, copies ? text::CopyWeightKeys : text::ChangeWeight);
            break;
        case HitKind::TimeWarpPoint:
            if (DraggedTime(editor) == 0)
                CancelDragStep(editor);  // a new point, which stays where it was made
            EndDragStep(editor, text::ChangeTimeWarp);
            break;
        case HitKind::TransitionPoint: EndDragStep(editor, text::MoveTransition); break;
        default: return;
    }
    ShowChangedMixes(editor);
}

// Of the left pane and this one.
void DropSplitter(MixerMain& editor) {
    RECT pane;
    GetClientRect(editor.windows.trackPane, &pane);
    // x is relative to the track pane and negative to the left of it. From a left pane of 200, x =
    // -40 gives 160, while x = -150 would give 50 and is raised to 70. To the right, 2 pixels of
    // the track pane are kept.
    const int x = std::min(editor.drag.currentPoint.x, pane.right - pane.left - 2);
    editor.view.leftPaneSized = true;
    editor.view.leftPaneWidth = std::max(editor.view.leftPaneWidth + x, 70);
    UpdateLayout(editor, true);
}

}  // namespace

// ---- Messages

LRESULT TrackPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr DraggedPane PANE = {&MixerWindows::trackPane, PaintTrackPane,     OnTrackPaneMove,
                                  OnTrackPanePress,         OnTrackPaneRelease, CancelTrackPaneDrag,
                                  OnTrackPaneContextMenu};
    // The middle button is taken out before the shared handling, which gets all other messages.
    // Without an editor in the window's user data the press is ignored.
    if (message != WM_MBUTTONDOWN && message != WM_MBUTTONUP)
        return HandlePane(PANE, window, message, wParam, lParam);
    if (auto* editor = reinterpret_cast<MixerMain*>(GetWindowLong(window, GWL_USERDATA)))
        OnMiddleButton(*editor, message == WM_MBUTTONDOWN, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
    return 1;
}

// Each kind is measured along the direction in which it is dragged: clips, ranges and time warp
// points across, tracks and names down. A range bar pressed at x = 100 and released at 104 is
// below the threshold however far down the cursor went. Kinds not listed never count as clicks.
bool IsBelowDragThreshold(const MixerMain& editor) {
    const int dx = std::abs(editor.drag.currentPoint.x - editor.drag.pressPoint.x);
    const int dy = std::abs(editor.drag.currentPoint.y - editor.drag.pressPoint.y);
    switch (editor.hit.hitKind) {
        case HitKind::Splitter:
        case HitKind::Clip:
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
        case HitKind::TimeWarpPoint: return dx < kClickDistance;
        case HitKind::TrackRow:
        case HitKind::TrackgroupEdge:
        case HitKind::MixerName:
        case HitKind::TrackgroupName: return dy < kClickDistance;
        case HitKind::WeightKey: return dx < kClickDistance || dy < kClickDistance;
        default: return false;
    }
}

// The common end of a release and a cancelled drag. The state is cleared before the updates, which
// would otherwise still find a drag going on. pressSelected, plainClick and panning are not
// touched, so the callers clear them.
void ResetDrag(MixerMain& editor) {
    editor.drag.dragKind = DragKind::None;
    editor.drag.dropKind = DropKind::Nowhere;
    editor.drag.dragState = NoDrag;
    editor.drag.dragTrim = editor.drag.dragCopies = false;
    UpdateAtTime(editor);
    UpdateToolbar(editor);
    UpdateTransitionEditors(editor, true);
    InvalidateTrackPane(editor);
    InvalidateSidePanes(editor);
    SetStatus(editor, "", "");
}

// ---- The selection band

RECT GetSelectionBand(const MixerMain& editor) {
    // Uses currentPoint, which the release has set, and not bandCorner, which only remembers what
    // was last drawn.
    return AreaBetween(editor.drag.pressPoint, editor.drag.currentPoint);
}

// ---- The context menu

void ShowContextMenu(MixerMain& editor, HMENU menu) {
    POINT cursor;
    // TrackPopupMenu needs screen coordinates, while the points kept for the drag are relative to
    // the pane. The main window owns the menu and so receives its commands.
    GetCursorPos(&cursor);
    TrackPopupMenu(menu, 0, cursor.x, cursor.y, editor.windows.window);
}

}  // namespace kavel
