// What the user sees while the mouse is over the mixer's track pane: the cursor, and the times of what is dragged.
#include "kavel/mixer/drag_feedback.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/mixer_window.h"
#include "kavel/mixer/picking.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Picks the cursor for what lies under the mouse and writes the time and the change of a running
// drag to the status line. Both read the hit and drag state in MixerMain and change nothing in it.
// SetTrackPaneCursor asks CursorOf, which leaves items that can be selected to CursorOfItem.
// ShowDragStatus compares current times with those saved before the drag, so it needs the
// snapshots to be taken first.
enum CursorId {
    SplitterCursor = 491,
    ZoomCursor = 492,
    RangeBodyCursor = 505,
    RangeStartCursor = 506,
    RangeEndCursor = 507,
    MixerCursor = 512,
    MixerDropCursor = 513,
    TrackgroupCursor = 514,
    TrackgroupDropCursor = 515,
    HeightCursor = 516,
    TrackCursor = 517,
    TrackDropCursor = 518,
    ClipCursor = 520,
    ClipDropCursor = 521,
    ClipNoDropCursor = 522,
    OtherClipCursor = 524,
    ClipEdgeCursor = 527,
    TimeCursorCursor = 528,
    AddKeyCursor = 530,
    KeyTimeCursor = 533,
    KeyCursor = 534,
    KeyValueCursor = 535,
    PanCursor = 586,
    RegionCursor = 591
};
// The sign tells the sources apart: negative numbers are cursors of the host, positive ones are
// resources of this library, and zero leaves the present cursor alone.
constexpr int kOverItem = -6, kOverNothing = -7, kUnchanged = 0;  // the host's own, by their number

// isSelected means more than its name says: CursorOf also passes true for an unselected item if
// editTool is set, and false for a selected one that the current tool can't drag.
int CursorOfItem(const MixerMain& editor, bool isSelected) {
    const EditorHit& hit = editor.hit;
    const DropKind drop = editor.drag.dropKind;
    const EditorTools& tools = editor.tools;
    switch (hit.hitKind) {
        case HitKind::Clip:
            // With any tool but Select, an edge shows its cursor even on a clip that isn't
            // selected.
            if (hit.hitClipPart != HitPart::Body)
                return isSelected || tools.tool != Tool::Select ? ClipEdgeCursor : kUnchanged;
            if (!isSelected) return OtherClipCursor;
            // Without a source track the plain clip cursor is shown. With one, the drop kind
            // decides whether the clips may land here.
            if (!editor.drag.dragSource.track) return ClipCursor;
            return drop == DropKind::Clips ? ClipDropCursor : ClipNoDropCursor;
        case HitKind::TrackRow:
            if (!isSelected || !tools.allowTrackDrag) return kOverItem;
            return drop == DropKind::BetweenTracks ? TrackDropCursor : TrackCursor;
        case HitKind::MixerName:
            if (!isSelected) return kOverItem;
            return drop == DropKind::BetweenMixers ? MixerDropCursor : MixerCursor;
        case HitKind::TrackgroupName:
            if (!isSelected) return kOverItem;
            return drop == DropKind::BetweenTrackgroups ? TrackgroupDropCursor : TrackgroupCursor;
        default:  // a weight key
            if (!isSelected) return kOverItem;
            // The two flags give the cursor: both KeyCursor, time alone KeyTimeCursor, value alone
            // KeyValueCursor, and neither leaves it unchanged.
            if (tools.weightKeyMovesTime) return tools.weightKeyMovesValue ? KeyCursor : KeyTimeCursor;
            return tools.weightKeyMovesValue ? KeyValueCursor : kUnchanged;
    }
}

int CursorOf(const MixerMain& editor, bool editTool, bool live) {
    const EditorHit& hit = editor.hit;
    const Tool tool = editor.tools.tool;
    // The view tools take precedence over whatever is hit, except the splitter, which keeps its
    // own cursor with every tool.
    if (live && hit.hitKind != HitKind::Splitter) {
        if (tool == Tool::Zoom) return ZoomCursor;
        if (tool == Tool::ZoomRegion) return RegionCursor;
        if (tool == Tool::Pan) return PanCursor;
    }
    if (editor.drag.panning) return PanCursor;
    switch (hit.hitKind) {
        case HitKind::Splitter:
            return SplitterCursor;
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
            return hit.hitRangePart == HitPart::Start ? RangeStartCursor
                   : hit.hitRangePart == HitPart::End ? RangeEndCursor
                                                      : RangeBodyCursor;
        case HitKind::TrackgroupEdge:
            return HeightCursor;
        case HitKind::TimeCursor:
            return TimeCursorCursor;
        case HitKind::WeightCurve:
        case HitKind::TimeWarpLine:
            return AddKeyCursor;
        case HitKind::TimeWarpPoint:
        case HitKind::TransitionPoint:
            return KeyValueCursor;
        case HitKind::Transition:
            return kOverItem;
        case HitKind::Clip:
        case HitKind::TrackRow:
        case HitKind::MixerName:
        case HitKind::TrackgroupName:
        case HitKind::WeightKey: {
            // SelectionMark may give null, so it is tested before it is read.
            const int* mark = hit.SelectionMark();
            // With the Select tool only weight keys count as draggable. An unselected clip body
            // under the Edit tool gets ClipCursor if editTool is set and no drag source exists,
            // but OtherClipCursor if it isn't set.
            const bool mayDrag = tool != Tool::Select || hit.hitKind == HitKind::WeightKey;
            return CursorOfItem(editor, mayDrag && (editTool || (mark && *mark)));
        }
        default:
            return kOverNothing;
    }
}

}  // namespace

void SetTrackPaneCursor(MixerMain& editor, bool editTool, bool live) {
    if (!editor.windows.window) return;
    // Busy comes before everything else, so no tool or item can replace the wait cursor.
    if (editor.busy) {
        SetCursor(LoadCursor(nullptr, IDC_WAIT));
        return;
    }
    const int cursor = CursorOf(editor, editTool, live);
    if (cursor == kUnchanged) return;
    // For example, -6 asks the host for its cursor 6, while 505 is loaded from the resources.
    SetCursor(cursor < 0 ? GetCOREInterface()->HostCursor(-cursor) : LoadCursor(resourceLibrary, cursor));
}

void ShowDragStatus(MixerMain& editor) {
    constexpr int kTime = 40270, kChange = 40271;
    const auto show = [&](int time, int change) {
        SetStatus(editor, LoadResourceText(kTime, TimeToString(time)).c_str(),
                  LoadResourceText(kChange, TimeToString(change)).c_str());
    };
    // Outside an edit drag both texts are cleared, so that no times stay behind from the last one.
    if (editor.drag.dragState != EditDrag) {
        SetStatus(editor, "", "");
        return;
    }
    // Keys and points hold times that count from the clip's start. With globstart 100, a key at 40
    // is shown as 140 in global mode and as 40 otherwise. Without a hit clip nothing is added.
    const int origin = mixerOptions.showGlobal && editor.hit.hitClip ? editor.hit.hitClip->globstart : 0;
    const auto ofScene = [&](int global, int local) { return mixerOptions.showGlobal ? global : local; };
    switch (editor.hit.hitKind) {
        case HitKind::Clip: {
            MXclip& clip = *editor.hit.hitClip;
            const ClipSnapshot& saved = clip.snapshot;
            if (editor.hit.hitClipPart == HitPart::End) {
                // Covers the start edge and the body alike, since moving a clip is reported by its
                // start.
                show(ofScene(clip.globend, clip.LocalToScaledLocal(clip.trimend)), clip.globend - saved.globend);
            } else {
                // When copying, the time shown is that of the copy, kept in the snapshot. The
                // change still counts from the old start: 100 moved to 130 shows 30.
                const int start = editor.drag.dragCopies ? saved.copyStart : clip.globstart;
                show(ofScene(start, clip.LocalToScaledLocal(clip.trimstart)), start - saved.globstart);
            }
            return;
        }
        case HitKind::TimeCursor:
            SetStatus(editor, LoadResourceText(kTime, TimeToString(GetCOREInterface()->GetTime())).c_str(),
                      "");
            return;
        case HitKind::WeightKey: {
            const WeightKey& key = editor.hit.Curve()->keys[editor.hit.hitWeightKey];
            // A copying drag keeps the new place in pendingTime, apart from the key's own time.
            // The change leaves out origin, as an offset is the same in either mode.
            const int time = editor.drag.dragCopies ? key.pendingTime : key.time;
            show(time + origin, time - key.savedTime);
            return;
        }
        case HitKind::TimeWarpPoint: {
            // The marker holds pointers to members, so one piece of code reads the current and the
            // saved time of whichever side of the warp was hit.
            const TimeWarp::Marker& marker =
                editor.hit.hitTimeWarpSide == WarpOrg ? TimeWarp::kOrg : TimeWarp::kWarp;
            const WarpPoint& point = editor.hit.hitClip->timeWarps.points[editor.hit.hitTimeWarpKey];
            show(point.*marker.time + origin, point.*marker.time - point.*marker.saved);
            return;
        }
        case HitKind::TransitionPoint: {
            const MXclip& clip = *editor.hit.hitClip;
            // One clip carries both points: prevTransOutpt for the transition that enters it,
            // transInpt for the other. The saved value must be taken from the same side.
            const bool into = editor.hit.hitTransitionEnd == IntoClip;
            const int time = into ? clip.prevTransOutpt : clip.transInpt;
            show(time + origin, time - (into ? clip.snapshot.prevTransOutpt : clip.snapshot.transInpt));
            return;
        }
        default:
            SetStatus(editor, "", "");
    }
}

}  // namespace kavel
