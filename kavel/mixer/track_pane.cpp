// The mouse in the mixer's track pane. A press finds what lies under the cursor and opens an undo step; moves
// change it; the release ends the step, or takes it back when the other button was pressed meanwhile.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kavel/mixer/mixer_walks.h"
#include "kavel/mixer/pane_editor.h"
#include "kavel/mixer/reservoir.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/areas.h"
#include "kavel/ui/mode_steps.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/drawing.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// The click distance is in pixels.
constexpr int kClickDistance = 5, kMixdownMenu = 602;

// These numbers go to EndDragStep, which hands them to AcceptUndo as the text of the finished
// step.
enum StepText {
    ChangeSelectionStep = 40060,
    InsertWarpStep = 40184,
    TrimClipStep = 40185,
    MoveClipsStep = 40186,
    CopyClipsStep = 40187,
    MoveTracksStep = 40188,
    CopyTracksStep = 40189,
    MoveWeightsStep = 40190,
    CopyWeightsStep = 40191,
    MoveWarpStep = 40192,
    RangeBarStep = 40193,
    TransitionPointStep = 40208,
    TrackgroupHeightStep = 40276,
    BandStep = 40412
};

// A click that only selects.
int ClickText(HitKind kind) {
    // Matters when the step is still open at the end of OnTrackPaneRelease. A drop that ended it
    // with its own text has already won.
    switch (kind) {
        case HitKind::Clip:
            return 40408;
        case HitKind::TrackRow:
            return 40409;
        case HitKind::TrackgroupName:
            return 40410;
        case HitKind::WeightKey:
            return 40411;
        case HitKind::TimeWarpPoint:
            return 40414;
        default:
            return ChangeSelectionStep;
    }
}

bool IsViewTool(Tool tool) {
    return tool == Tool::Zoom || tool == Tool::Pan || tool == Tool::ZoomRegion;
}

int SelectionActionOf(unsigned mouseFlags) {
    // Alt goes before Ctrl. Shift is not looked at here: PressSelectable reads it for copying, and
    // the press on a transition for selecting up to it.
    return mouseFlags & MouseAlt ? Deselect : mouseFlags & MouseCtrl ? ToggleSelection : SelectAlone;
}

}  // namespace

// ---- Messages

LRESULT TrackPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    MixerMain* editor = PaneEditor(window, message, lParam, &MixerWindows::trackPane);
    if (!editor) return 0;
    switch (message) {
        case WM_PAINT:
            editor->PaintTrackPane();
            return 1;
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP:
        case WM_RBUTTONDOWN:
        case WM_RBUTTONUP:
        case WM_MBUTTONDOWN:
        case WM_MBUTTONUP:
            editor->OnTrackPaneMessage(message, wParam, lParam);
            return 1;
        default:
            // In a dialog procedure, true for WM_INITDIALOG lets Windows set the focus; false for
            // the rest leaves the message to the default handling.
            return message == WM_INITDIALOG;
    }
}

void MixerMain::OnTrackPaneMessage(unsigned message, WPARAM wParam, LPARAM lParam) {
    // hit and drag keep pointers to clips and tracks from one message to the next, so this comes
    // before anything reads them.
    ForgetLostItems(*this);
    const bool isPress = message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN || message == WM_MBUTTONDOWN;
    // The right button takes no capture: it either marks a left drag as cancelled, which has the
    // capture already, or opens a menu.
    if (isPress && message != WM_RBUTTONDOWN) {
        drag.buttonDown = true;
        SetCapture(windows.trackPane);
    }
    POINT point;
    const unsigned mouseFlags = MakeMouseState(wParam, lParam, point);
    switch (message) {
        case WM_MOUSEMOVE:
            OnTrackPaneMove(point, mouseFlags);
            // Moves return here and so skip the selection combo below, which the other messages
            // bring up to date.
            return;
        case WM_LBUTTONDOWN:
            drag.buttonState = NormalButtons;
            OnTrackPanePress(point, mouseFlags);
            break;
        case WM_MBUTTONDOWN:
            drag.buttonState = NormalButtons;
            OnTrackPaneMiddlePress(point);
            SetFocus(windows.trackPane);
            break;
        case WM_RBUTTONDOWN:
            if (wParam & MK_LBUTTON) {
                // The press just marks the drag. It is taken back when one of the two buttons is
                // released.
                drag.buttonState = CancelledByButton;
            } else {
                drag.buttonState = NormalButtons;
                // No drag may be left over when the menu opens, so the button state and the
                // capture are given up first.
                drag.buttonDown = false;
                ReleaseCapture();
                OnTrackPaneContextMenu(point);
            }
            break;
        case WM_LBUTTONUP:
        case WM_RBUTTONUP:
            // Two releases follow a cancelled drag. Left down, right down, right up: the drag is
            // taken back and SwallowRelease set. The left up after that just returns to
            // NormalButtons, and would otherwise count as the end of a drag. A left release
            // without a press seen in this pane does nothing, as buttonDown is not set.
            if (drag.buttonState == CancelledByButton) {
                CancelTrackPaneDrag();
                ReleaseCapture();
                drag.buttonDown = false;
                drag.buttonState = SwallowRelease;
            } else if (drag.buttonState == SwallowRelease) {
                drag.buttonState = NormalButtons;
            } else if (message == WM_LBUTTONUP && drag.buttonDown) {
                ReleaseCapture();
                OnTrackPaneRelease(point, mouseFlags);
                drag.buttonDown = false;
            }
            break;
        case WM_MBUTTONUP:
            drag.pressSelected = drag.plainClick = drag.panning = drag.buttonDown = false;
            ReleaseCapture();
            SetStatus("", "");
            break;
        default:
            break;
    }
    SyncSelectionCombo();
}

// ---- The undo step of a drag

void MixerMain::BeginDragStep(bool withSources) {
    // A step that is still open is accepted first, so that drag steps don't nest.
    EndDragStep(ChangeSelectionStep);
    theHold.Begin();
    // Stored right after the hold begins and before the caller changes anything, so that a cancel
    // can bring back the state at the press.
    PutMixMainRest(withSources ? UndoSources : UndoMixes);
    drag.holds = true;
}

void MixerMain::EndDragStep(int textId) {
    // The flag is cleared as it is read, so a second call does nothing and the first text stays.
    // That lets OnTrackPaneRelease call this after a drop without asking whether the step is still
    // open.
    if (std::exchange(drag.holds, false)) AcceptUndo(textId);
}

void MixerMain::CancelDragStep() {
    // Like EndDragStep, this does nothing without an open step, so it can be called at any stage
    // of a drag.
    if (std::exchange(drag.holds, false)) theHold.Cancel();
}

// When its window goes meanwhile, or what it drags.
void MixerMain::EndDrag() {
    // The step and the capture go first, as both depend on flags that the reset of drag clears.
    // The other way round, the hold would stay open.
    CancelDragStep();
    if (drag.buttonDown) ReleaseCapture();
    drag = {};
    hit = {};
}

// ---- Press

void MixerMain::OnTrackPanePress(POINT point, unsigned mouseFlags) {
    drag.pressPoint = drag.currentPoint = point;
    drag.pressTime = ScreenXToTime(point.x);
    drag.plainClick = drag.pressSelected = drag.dragCopies = drag.dragTrim = false;
    drag.dragState = NoDrag;
    drag.dragKind = DragKind::None;
    // Pan works from the scroll positions at the press and the whole way since, so rounding
    // doesn't add up from move to move.
    drag.pressVScrollPos = view.vScrollPos;
    drag.pressHScrollPos = view.hScrollPos;
    TrackPaneHitTest(point);
    FindDropRow();
    // The splitter comes before the tools and can be dragged with whichever one is chosen.
    if (hit.hitKind == HitKind::Splitter) {
        MoveSplitterFeedback(point.x, true);
        drag.dragState = EditDrag;
    } else if (tools.tool == Tool::Zoom) {
        BeginZoomAt();
    } else if (tools.tool == Tool::Pan) {
        GetCursorPos(&drag.pressCursor);
        drag.currentCursor = drag.pressCursor;
    } else if (tools.tool == Tool::ZoomRegion) {
        DrawSelectionBand(false);
        // The press alone is no region yet: OnTrackPaneMove turns ZoomBand into SelectionBand once
        // the mouse has gone far enough.
        drag.dragState = ZoomBand;
    } else {
        PressItem(mouseFlags);
    }
    SetTrackPaneCursor(tools.tool == Tool::Edit || tools.tool == Tool::Slide, true);
    UpdateToolbar();
    UpdateTransitionEditors(true);
    ShowDragStatus();
}

void MixerMain::PressItem(unsigned mouseFlags) {
    const bool isPlain = !(mouseFlags & (MouseShift | MouseCtrl | MouseAlt));
    switch (hit.hitKind) {
        case HitKind::Clip:
        case HitKind::TrackRow:
        case HitKind::WeightKey:
        case HitKind::TimeWarpPoint:
        case HitKind::TransitionPoint:
            PressSelectable(mouseFlags);
            return;
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
        case HitKind::TrackgroupEdge:
            // The step opens before the snapshots, and stays open over the moves until DropItem
            // names it or a cancel takes it back.
            BeginDragStep(false);
            SnapshotForDrag();
            SnapshotRowLayout();
            drag.dragState = EditDrag;
            return;
        case HitKind::TimeCursor:
            // Moving the time cursor opens no undo step, so the calls that end a step at the
            // release find nothing to do.
            drag.dragState = EditDrag;
            return;
        case HitKind::WeightCurve:
            PressWeightCurve();
            return;
        case HitKind::TimeWarpLine:
            PressTimeWarpLine();
            return;
        case HitKind::MixdownBar:
            // The cast gives null for a mixer of another kind, and the bar then does nothing.
            if (auto* mixer = dynamic_cast<Mixer*>(hit.hitMixer))
                mixer->IsPlayingMixdown() ? PlayMix(*mixer) : PlayMixdown(*mixer);
            return;
        case HitKind::Transition:
            // Selecting a transition is finished with the press. The step is closed here, and the
            // release has nothing left to accept.
            BeginDragStep(false);
            SelectHitItem(mouseFlags & MouseShift ? SelectUpTo : SelectionActionOf(mouseFlags));
            EndDragStep(ChangeSelectionStep);
            return;
        default:
            // The step stays open until ReleaseBand, so that the deselecting here and what the
            // band selects are undone together. With Shift, Ctrl or Alt the old selection is kept
            // for the band to work on.
            BeginDragStep(false);
            if (isPlain) DeselectEverything();
            DrawSelectionBand(false);
            drag.dragState = SelectionBand;
            InvalidateTrackPane();
            InvalidateSidePanes();
    }
}

void MixerMain::PressSelectable(unsigned mouseFlags) {
    const bool isClip = hit.hitKind == HitKind::Clip, isTrack = hit.hitKind == HitKind::TrackRow;
    const bool edits = tools.tool != Tool::Select;
    // What goes to another mixer may need a source of its own.
    BeginDragStep(edits && (isClip || (isTrack && tools.allowTrackDrag)) && NumMixers() > 1);
    // Shift copies with the Edit tool alone, and not for time warp points, transition points or
    // the edges of a clip, where there is no whole item to copy.
    drag.dragCopies = (mouseFlags & MouseShift) && tools.tool == Tool::Edit &&
                      hit.hitKind != HitKind::TimeWarpPoint && hit.hitKind != HitKind::TransitionPoint &&
                      (!isClip || hit.hitClipPart == HitPart::Body);
    drag.plainClick = !(mouseFlags & (MouseShift | MouseCtrl | MouseAlt));
    // If this is still set at the release and the mouse has hardly moved, the press was a click.
    // DragItem clears it once a clip has moved in time or left its row.
    drag.pressSelected = SelectHitItem(SelectionActionOf(mouseFlags)) != 0;
    // With the Select tool a clip is selected but not dragged, so it needs neither snapshot nor
    // drag kind. DragItem and DropItem leave such a clip alone too.
    if (isClip && !edits) return;
    SnapshotForDrag();
    switch (hit.hitKind) {
        case HitKind::Clip:
            drag.dragKind = DragKind::Clips;
            // Pulling an edge with ripple trim on is a trim: DropItem then fits the curves to the
            // new range and gives the step the text for trimming.
            drag.dragTrim = tools.rippleTrim && hit.hitClipPart != HitPart::Body;
            break;
        case HitKind::TrackRow:
            // Without leave to drag tracks the kind stays None, and the press selects the row.
            if (tools.allowTrackDrag) drag.dragKind = DragKind::Tracks;
            break;
        case HitKind::WeightKey:
            drag.dragKind = DragKind::WeightKeys;
            break;
        case HitKind::TimeWarpPoint:
            drag.dragKind = DragKind::TimeWarpPoints;
            break;
        default:
            drag.dragKind = DragKind::TransitionPoint;
    }
}

// A new key, which the same drag moves on.
void MixerMain::PressWeightCurve() {
    BeginDragStep(false);
    AddWeightKeyAtPoint(*hit.Curve(), drag.pressPoint, PlaceOfHitCurve());
    hit.hitMixer->SetDirty(false);
    // The key has just been made under the cursor, so a second hit test finds it and the rest can
    // treat it like a key that was pressed. If something else is found, the key stays but is not
    // dragged.
    TrackPaneHitTest(drag.pressPoint);
    drag.pressSelected = true;
    if (hit.hitKind == HitKind::WeightKey) {
        SelectHitItem(SelectAlone);
        SnapshotForDrag();
        drag.dragKind = DragKind::WeightKeys;
    }
    InvalidateTrackPane();
}

// The new point is an undo step of its own, its drag another one.
void MixerMain::PressTimeWarpLine() {
    MXclip& clip = *hit.hitClip;
    BeginDragStep(false);
    // Points count from the start of the clip, not in scene time. A negative index means that no
    // point was inserted, and the step is then cancelled.
    const int index = clip.timeWarps.InsertAt(drag.pressTime - clip.globstart);
    if (index < 0) {
        CancelDragStep();
        return;
    }
    DeselectAllTimeWarpKeys();
    WarpPoint& point = clip.timeWarps.points[index];
    point.warpSelected = 1;
    // Where both sides of the point lie at the same time, both are selected.
    point.orgSelected = point.org == point.warp;
    hit.hitMixer->SetDirty(true);
    EndDragStep(InsertWarpStep);

    // From here the drag has its own step. Pressing the other button takes back the move, while
    // the inserted point stays and can be undone by itself.
    BeginDragStep(false);
    // The hit is set by hand to the warped side of the new point, so that DragItem and DropItem
    // take it for one that was pressed.
    hit.hitKind = HitKind::TimeWarpPoint;
    hit.hitTimeWarpKey = index;
    hit.hitTimeWarpSide = WarpWarped;
    SnapshotForDrag();
    drag.dragKind = DragKind::TimeWarpPoints;
    drag.dragState = EditDrag;
    InvalidateTrackPane();
}

void MixerMain::OnTrackPaneMiddlePress(POINT point) {
    // The middle button pans with any tool. It opens no undo step, and stores the same starting
    // values that a press with the Pan tool does.
    drag.panning = true;
    drag.pressPoint = drag.currentPoint = point;
    drag.plainClick = false;
    drag.pressVScrollPos = view.vScrollPos;
    drag.pressHScrollPos = view.hScrollPos;
    TrackPaneHitTest(point);
    GetCursorPos(&drag.pressCursor);
    drag.currentCursor = drag.pressCursor;
    SetTrackPaneCursor(false, true);
}

// ---- Move

void MixerMain::OnTrackPaneMove(POINT point, unsigned mouseFlags) {
    drag.currentPoint = point;
    FindDropRow();
    // Without the left button nothing is edited: the move pans with the middle button, or just
    // finds what lies under the cursor and shows the fitting pointer.
    if (!(mouseFlags & MouseLeft)) {
        if (mouseFlags & MouseMiddle) {
            Pan();
        } else {
            TrackPaneHitTest(point);
            SetTrackPaneCursor(false, true);
        }
        return;
    }
    const int dx = point.x - drag.pressPoint.x, dy = point.y - drag.pressPoint.y;
    // This is asked before the tools, so that a splitter drag begun with the Zoom or Pan tool goes
    // on as such.
    if (drag.dragState == EditDrag) {
        DragItem();
    } else if (tools.tool == Tool::Zoom) {
        // The zoom is worked out from the one at the press and the whole way since, not from the
        // last move.
        if (dx != 0) SetZoom(ZoomedBy(drag.pressZoom, dx));
    } else if (tools.tool == Tool::Pan) {
        Pan();
    } else if (drag.dragState == ZoomBand && (std::abs(dx) >= kClickDistance || std::abs(dy) >= kClickDistance)) {
        // Reached once the mouse is 5 pixels away in x or in y. A ZoomRegion press let go before
        // that zooms nothing, as its state is not yet SelectionBand. This call draws nothing, but
        // puts the band's corner back to the press point.
        DrawSelectionBand(false);
        drag.dragState = SelectionBand;
        drag.pressSelected = false;
        SetCursor(LoadCursor(nullptr, IDC_ARROW));
    } else if (drag.dragState == SelectionBand) {
        DrawSelectionBand(true);
    }
    ShowDragStatus();
}

void MixerMain::DragItem() {
    // Measured from the press. The items work from the snapshots taken there, so a drag back to
    // its beginning ends at the old place.
    const int offset = DraggedTime();
    switch (hit.hitKind) {
        case HitKind::Splitter:
            MoveSplitterFeedback(drag.currentPoint.x, false);
            return;
        case HitKind::Clip:
            if (tools.tool == Tool::Select) return;
            if (hit.hitClipPart != HitPart::Body) {
                DragClipEdge(offset);
            } else {
                MoveDraggedClips(offset);
                // A target in another track or row is looked for when the clips have a source
                // track to leave.
                if (drag.dragSource.track) UpdateDragTarget(drag.currentPoint, DragKind::Clips);
            }
            // Once the clips have moved, the release is a drop, even if the mouse has come back to
            // where it was pressed.
            if (offset != 0 || LeavesItsRow()) drag.pressSelected = false;
            break;
        case HitKind::TrackRow:
            if (tools.tool == Tool::Select) return;
            UpdateDragTarget(drag.currentPoint, DragKind::Tracks);
            break;
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
            DragRangeBar(offset);
            AutoScroll(drag.currentPoint);
            break;
        case HitKind::TrackgroupEdge:
            DragTrackgroupHeight();
            break;
        case HitKind::TimeCursor:
            ScrubToX(drag.currentPoint.x);
            return;
        case HitKind::WeightKey:
            DragWeightKeys(offset);
            // The keys change the weight at the current time as well, so that is worked out again
            // with each move.
            UpdateAtTime();
            break;
        case HitKind::TimeWarpPoint:
            DragTimeWarpKeys(offset);
            break;
        case HitKind::TransitionPoint:
            DragTransitionPoint(offset);
            drag.pressSelected = false;
            break;
        default:
            return;
    }
    InvalidateTrackPane();
    SetTrackPaneCursor(true, false);
}

// To another track, or to the other row of a transition track.
bool MixerMain::LeavesItsRow() const {
    const ClipPlace &source = drag.dragSource, &target = drag.dropTarget;
    if (hit.hitClipPart != HitPart::Body || !source.track || !target.track) return false;
    // Clips taken from both rows have no single row to leave, so for them another track is what
    // counts. Clips of one row also leave it by going to the other row of the same track.
    return source.track != target.track || (source.rows != BothRows && source.rows != target.rows);
}

void MixerMain::Pan() {
    RECT pane;
    GetClientRect(windows.trackPane, &pane);
    const int width = pane.right - pane.left;
    // The horizontal position runs from 0 to 500 over the pane. In a pane 999 wide, 100 pixels to
    // the left from position 200 give 100 / 1000 * 500 + 200 = 250.
    const int across = int(double(drag.pressPoint.x - drag.currentPoint.x) / (width + 1) * 500 + drag.pressHScrollPos);
    if (std::clamp(across, 0, 500) != view.hScrollPos) {
        view.hScrollPos = std::clamp(across, 0, 500);
        ApplyHorizontalScroll();
    }
    GetCursorPos(&drag.currentCursor);
    // The vertical way is taken from the cursor on the screen. Its position runs from 0 to 1000
    // over the content: with a height of 2000, 100 pixels upwards add 50. A height of 0 is left
    // out, as it would be divided by.
    const int down = drag.pressCursor.y - drag.currentCursor.y;
    if (down == 0 || view.contentHeight <= 0) return;
    ApplyVerticalScroll(std::clamp(int(double(down) / view.contentHeight * 1000 + drag.pressVScrollPos), 0, 1000));
}

// ---- Release

bool MixerMain::IsBelowDragThreshold() const {
    const int dx = std::abs(drag.currentPoint.x - drag.pressPoint.x);
    const int dy = std::abs(drag.currentPoint.y - drag.pressPoint.y);
    // What counts is the direction in which a thing is dragged: sideways for clips and ranges, up
    // and down for tracks and names. A clip let go 4 pixels further is a click, at 5 it is not.
    // Kinds that are not listed give no click.
    switch (hit.hitKind) {
        case HitKind::Splitter:
        case HitKind::Clip:
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
        case HitKind::TimeWarpPoint:
            return dx < kClickDistance;
        case HitKind::TrackRow:
        case HitKind::TrackgroupEdge:
        case HitKind::MixerName:
        case HitKind::TrackgroupName:
            return dy < kClickDistance;
        case HitKind::WeightKey:
            return dx < kClickDistance || dy < kClickDistance;
        default:
            return false;
    }
}

void MixerMain::OnTrackPaneRelease(POINT point, unsigned mouseFlags) {
    drag.panning = false;
    drag.currentPoint = point;
    // Both flags are cleared as they are read, so that none of them reaches the next press.
    const bool isClick = std::exchange(drag.pressSelected, false) && IsBelowDragThreshold();
    const bool isPlain = std::exchange(drag.plainClick, false);
    if (isClick) {
        // A click with Shift, Ctrl or Alt has done its selecting at the press. A plain one leaves
        // the item under the cursor as the one selected.
        if (isPlain) {
            DeselectEverything();
            SelectHitItem(SelectAlone);
        }
    } else if (drag.dragState == SelectionBand) {
        ReleaseBand(mouseFlags);
    } else if (drag.dragState == EditDrag) {
        DropItem();
    }
    // Closes what is still open: a click, or a drop that returned early because nothing was moved.
    // After ReleaseBand or DropItem has ended the step, this does nothing.
    EndDragStep(ClickText(hit.hitKind));
    ResetDrag();
}

void MixerMain::ReleaseBand(unsigned mouseFlags) {
    // The press with this tool opened no undo step, so there is none to end here.
    if (tools.tool == Tool::ZoomRegion) {
        ZoomToDragRegion();
        return;
    }
    SelectInBand(mouseFlags);
    UpdateBalanceDialog();
    EndDragStep(BandStep);
}

void MixerMain::DropItem() {
    BaseMixer* mixer = hit.hitMixer;
    if (mixer && mixer->IsTavoMixer()) mixer->SetDirty(true);
    const bool copies = drag.dragCopies;
    switch (hit.hitKind) {
        case HitKind::Splitter:
            DropSplitter();
            return;
        case HitKind::Clip:
            // Returning leaves the step open, and OnTrackPaneRelease then ends it as a mere
            // selection.
            if (tools.tool == Tool::Select) return;
            if (drag.dragTrim) {
                hit.hitClip->FitCurvesToRange();
                EndDragStep(TrimClipStep);
            } else if (hit.hitClipPart == HitPart::Body && !DropClips()) {
                // A body that DropClips does not accept takes the whole step back, and the clips
                // with it. Edges don't ask DropClips, as they stay in their row.
                CancelDragStep();
            } else {
                EndDragStep(copies ? CopyClipsStep : MoveClipsStep);
            }
            break;
        case HitKind::TrackRow:
            // Rows that are not dropped between tracks, or could not be moved, leave a step that
            // just holds the selection.
            if (drag.dropKind != DropKind::BetweenTracks || !MoveSelectedTracks()) return;
            EndDragStep(copies ? CopyTracksStep : MoveTracksStep);
            break;
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
            EndDragStep(RangeBarStep);
            break;
        case HitKind::TrackgroupEdge:
            // Comes before the end of the step, so that the tracks it adds are undone together
            // with the height.
            AddTracksByHeight();
            EndDragStep(TrackgroupHeightStep);
            break;
        case HitKind::TimeCursor:
            return;
        case HitKind::WeightKey:
            if (copies) {
                // Selected keys may lie in several mixers, so the copies are placed in all of
                // them, and before the step ends, so that undo takes them away again.
                ForEachMixer([](BaseMixer& own) {
                    ForEachShownCurve(own, [](const ShownCurve& shown) { shown.curve.PlaceCopiesAtPending(); });
                    own.SetDirty(false);
                });
            }
            EndDragStep(copies ? CopyWeightsStep : MoveWeightsStep);
            break;
        case HitKind::TimeWarpPoint:
            EndDragStep(MoveWarpStep);
            break;
        case HitKind::TransitionPoint:
            EndDragStep(TransitionPointStep);
            break;
        default:
            return;
    }
    ShowChangedMixes();
}

// Of the left pane and this one.
void MixerMain::DropSplitter() {
    RECT pane;
    GetClientRect(windows.trackPane, &pane);
    // The way is added to the old width. A left pane of 200 with x at -160 would be 40 wide and
    // gets the 70 that are the least. To the right, x stops 2 pixels before the edge of the track
    // pane.
    const int x = std::min(drag.currentPoint.x, pane.right - pane.left - 2);
    view.leftPaneSized = true;
    view.leftPaneWidth = std::max(view.leftPaneWidth + x, 70);
    UpdateLayout(true);
}

// The other button was pressed: everything is as before the press.
void MixerMain::CancelTrackPaneDrag() {
    // The old state comes back first, so that the updates in ResetDrag work from it and not from
    // the half-finished drag.
    CancelDragStep();
    drag.pressSelected = drag.plainClick = drag.panning = false;
    ResetDrag();
    ShowChangedMixes();
}

void MixerMain::ResetDrag() {
    // The undo step is not touched here: release and cancel have both closed it before they come
    // to this.
    drag.dragKind = DragKind::None;
    drag.dropKind = DropKind::Nowhere;
    drag.dragState = NoDrag;
    drag.dragTrim = drag.dragCopies = false;
    UpdateAtTime();
    UpdateToolbar();
    UpdateTransitionEditors(true);
    InvalidateTrackPane();
    InvalidateSidePanes();
    SetStatus("", "");
}

// ---- The selection band

RECT MixerMain::GetSelectionBand() const {
    return AreaBetween(drag.pressPoint, drag.currentPoint);
}

// Drawn twice the rectangle is gone again.
void MixerMain::DrawSelectionBand(bool moves) {
    const auto draw = [&](POINT corner) {
        const HDC dc = GetDC(windows.trackPane);
        // The pen is made at the first call and kept for the later ones, so it must not be deleted
        // here.
        static const HPEN dots = CreatePen(PS_DOT, 1, RGB(255, 255, 255));
        SetROP2(dc, R2_XORPEN);
        SetBkMode(dc, TRANSPARENT);
        SelectObject(dc, dots);
        SelectObject(dc, GetStockObject(NULL_BRUSH));
        Rectangle(dc, drag.pressPoint.x, drag.pressPoint.y, corner.x, corner.y);
        ReleaseDC(windows.trackPane, dc);
    };
    // On a move the old rectangle is drawn again, which takes it away, and then the new one. This
    // holds as long as bandCorner is where the last one was drawn, so it is set after both.
    // Without moves nothing is drawn, and the band begins at the press point with no size.
    if (moves) {
        draw(drag.bandCorner);
        draw(drag.currentPoint);
    }
    drag.bandCorner = moves ? drag.currentPoint : drag.pressPoint;
}

// ---- The context menu

void MixerMain::OnTrackPaneContextMenu(POINT point) {
    drag.pressPoint = drag.currentPoint = point;
    TrackPaneHitTest(point);
    if (hit.hitKind == HitKind::MixdownBar) {
        mixdownMenuOpen = true;
        const HMENU menu = LoadMenu(resourceLibrary, kMixdownMenu);
        // TrackPopupMenu comes back when the menu is closed, so the loaded menu can be destroyed
        // after it. The menus further down belong to the menu bar and are kept.
        ShowContextMenu(GetSubMenu(menu, 0));
        DestroyMenu(menu);
        return;
    }
    int* selected = nullptr;
    int popup = 0;
    // A hit on a transition has its clip set too, so it is kept out here and gets its own menu
    // below. The clip comes before the track, so that the inner item wins when both are hit.
    if (hit.hitClip && hit.hitKind != HitKind::Transition) {
        popup = ClipMenu;
        selected = &hit.hitClip->selected;
    } else if (hit.hitKind == HitKind::Transition) {
        popup = TransitionMenu;
        selected = &hit.hitClip->transitionSelected;
    } else if (hit.hitTrack) {
        popup = TrackMenu;
        selected = &hit.hitTrack->selected;
    } else if (hit.hitKind == HitKind::TrackgroupRange) {
        popup = TrackgroupMenu;
        selected = &hit.hitTrackgroup->selected;
    } else if (hit.hitKind == HitKind::MixerRange) {
        popup = MixerMenu;
        selected = &hit.hitMixer->selected;
    } else if (IsViewTool(tools.tool)) {
        // On empty ground, a right click with a view tool goes back to the tool that was used
        // before it.
        tools.tool = tools.previousTool;
        UpdateToolbar();
        return;
    } else {
        return;
    }
    // An item that is selected already keeps the others selected with it, so the menu can act on
    // them all. Otherwise the item under the cursor becomes the selection.
    if (!*selected) {
        DeselectAll();
        *selected = 1;
        selectionChanged = true;
        InvalidateTrackPane();
        InvalidateSidePanes();
    }
    UpdateToolbar();
    UpdateBalanceDialog();
    ShowContextMenu(GetSubMenu(windows.menuBar, popup));
}

void MixerMain::ShowContextMenu(HMENU menu) {
    POINT cursor;
    // The menu wants screen coordinates, while the point of the mouse message counts from the
    // pane. Its commands go to the main window, not to this pane.
    GetCursorPos(&cursor);
    TrackPopupMenu(menu, 0, cursor.x, cursor.y, windows.window);
}

}  // namespace kavel
