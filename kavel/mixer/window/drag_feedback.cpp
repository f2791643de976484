// What the user sees while the mouse is over the mixer's track pane: the cursor, and the times of what is
// dragged.
#include "kavel/mixer/window/drag_feedback.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Cursors are passed around as one number. Negative ones are the host's and are negated before
// use, positive ones are resources of this library, and zero leaves the cursor as it is.
constexpr int kOverItem = -6, kOverNothing = -7, kUnchanged = 0;  // the host's own, by their number

// Here isSelected says more than its name: CursorOf passes whether the item can be dragged with
// the present tool, which may be false for a selected item.
int CursorOfItem(const MixerMain& editor, bool isSelected) {
    const EditorHit& hit = editor.hit;
    const DropKind drop = editor.drag.dropKind;
    const EditorTools& tools = editor.tools;
    switch (hit.hitKind) {
        case HitKind::Clip:
            // At an edge the Select tool leaves the cursor alone unless the clip can be dragged.
            if (hit.hitClipPart != HitPart::Body)
                return isSelected || tools.tool != Tool::Select ? cursor::ClipEdge : kUnchanged;
            if (!isSelected) return cursor::OtherClip;
            // Without a source track no clip is under way yet, so there is no drop to judge.
            if (!editor.drag.dragSource.track) return cursor::Clip;
            return drop == DropKind::Clips ? cursor::ClipDrop : cursor::ClipNoDrop;
        case HitKind::TrackRow:
            if (!isSelected || !tools.allowTrackDrag) return kOverItem;
            return drop == DropKind::BetweenTracks ? cursor::TrackDrop : cursor::Track;
        case HitKind::MixerName:
            if (!isSelected) return kOverItem;
            return drop == DropKind::BetweenMixers ? cursor::MixerDrop : cursor::Mixer;
        case HitKind::TrackgroupName:
            if (!isSelected) return kOverItem;
            return drop == DropKind::BetweenTrackgroups ? cursor::TrackgroupDrop : cursor::Trackgroup;
        default:  // a weight key
            if (!isSelected) return kOverItem;
            // The two settings tell along which axes a key may move. If it may move along neither,
            // the cursor stays.
            if (tools.weightKeyMovesTime) return tools.weightKeyMovesValue ? cursor::Key : cursor::KeyTime;
            return tools.weightKeyMovesValue ? cursor::KeyValue : kUnchanged;
    }
}

int CursorOf(const MixerMain& editor, bool editTool, bool live) {
    const EditorHit& hit = editor.hit;
    const Tool tool = editor.tools.tool;
    // The view tools go before what lies under the mouse, except for the splitter, which keeps its
    // own cursor. Without live they are passed over, but a pan that is under way still shows
    // below.
    if (live && hit.hitKind != HitKind::Splitter) {
        if (tool == Tool::Zoom) return cursor::Zoom;
        if (tool == Tool::ZoomRegion) return cursor::Region;
        if (tool == Tool::Pan) return cursor::Pan;
    }
    if (editor.drag.panning) return cursor::Pan;
    switch (hit.hitKind) {
        case HitKind::Splitter: return cursor::Splitter;
        case HitKind::MixerRange:
        case HitKind::TrackgroupRange:
            return hit.hitRangePart == HitPart::Start ? cursor::RangeStart
                   : hit.hitRangePart == HitPart::End ? cursor::RangeEnd
                                                      : cursor::RangeBody;
        case HitKind::TrackgroupEdge: return cursor::Height;
        case HitKind::TimeCursor: return cursor::TimeCursor;
        case HitKind::WeightCurve:
        case HitKind::TimeWarpLine: return cursor::AddKey;
        case HitKind::TimeWarpPoint:
        case HitKind::TransitionPoint: return cursor::KeyValue;
        case HitKind::Transition: return kOverItem;
        case HitKind::Clip:
        case HitKind::TrackRow:
        case HitKind::MixerName:
        case HitKind::TrackgroupName:
        case HitKind::WeightKey: {
            const int* mark = hit.SelectionMark();
            // With the Select tool only weight keys count as draggable; the other tools also take
            // clips, rows and names. On top of that the item has to be selected, unless editTool
            // is set. Some items may have no mark, hence the test of the pointer.
            const bool mayDrag = tool != Tool::Select || hit.hitKind == HitKind::WeightKey;
            return CursorOfItem(editor, mayDrag && (editTool || (mark && *mark)));
        }
        default: return kOverNothing;
    }
}

}  // namespace

void SetTrackPaneCursor(MixerMain& editor, bool editTool, bool live) {
    if (!editor.windows.window) return;
    // The wait cursor goes before anything else while the editor is busy.
    if (editor.busy) {
        SetCursor(LoadCursor(nullptr, IDC_WAIT));
        return;
    }
    const int cursor = CursorOf(editor, editTool, live);
    if (cursor == kUnchanged) return;
    // The sign picks the source: -6 becomes the host's cursor 6.
    SetCursor(cursor < 0 ? GetCOREInterface()->HostCursor(-cursor) : LoadCursor(resourceLibrary, cursor));
}

void ShowDragStatus(MixerMain& editor) {
    // The first text is where the dragged thing is now, the second how far it has come since the
    // snapshot.
    const auto show = [&](int time, int change) {
        SetStatus(editor, LoadResourceText(text::DraggedTo, TimeToString(time)).c_str(),
                  LoadResourceText(text::DraggedBy, TimeToString(change)).c_str());
    };
    // Outside an edit drag both texts are emptied, so that no old times stay behind.
    if (editor.drag.dragState != EditDrag) {
        SetStatus(editor, "", "");
        return;
    }
    // Keys and points count from the start of their clip. In global display that start is added: a
    // key at 300 in a clip that starts at 1000 shows 1300. The change is a difference and needs no
    // origin. Where no clip was hit, the origin stays 0.
    const int origin = mixerOptions.showGlobal && editor.hit.hitClip ? editor.hit.hitClip->globstart : 0;
    const auto ofScene = [&](int global, int local) { return mixerOptions.showGlobal ? global : local; };
    switch (editor.hit.hitKind) {
        case HitKind::Clip: {
            MXclip& clip = *editor.hit.hitClip;
            const ClipSnapshot& saved = clip.snapshot;
            // Only a drag at the end shows the end. The start edge and the body both show the
            // start, as a moved clip is placed by it.
            if (editor.hit.hitClipPart == HitPart::End) {
                show(ofScene(clip.globend, clip.LocalToScaledLocal(clip.trimend)),
                     clip.globend - saved.globend);
            } else {
                // While a copy is dragged the clip itself stays put, so the start comes from the
                // snapshot's copyStart.
                const int start = editor.drag.dragCopies ? saved.copyStart : clip.globstart;
                show(ofScene(start, clip.LocalToScaledLocal(clip.trimstart)), start - saved.globstart);
            }
            return;
        }
        // The time is read back from the host, and no change is shown for it.
        case HitKind::TimeCursor:
            SetStatus(editor,
                      LoadResourceText(text::DraggedTo, TimeToString(GetCOREInterface()->GetTime())).c_str(),
                      "");
            return;
        case HitKind::WeightKey: {
            const WeightKey& key = editor.hit.Curve()->keys[editor.hit.hitWeightKey];
            // A copying drag moves the pending time and leaves the key where it is.
            const int time = editor.drag.dragCopies ? key.pendingTime : key.time;
            show(time + origin, time - key.savedTime);
            return;
        }
        case HitKind::TimeWarpPoint: {
            // The marker names the members for the time and its saved value, so the same lines
            // serve both sides of a warp.
            const TimeWarp::Marker& marker =
                editor.hit.hitTimeWarpSide == WarpOrg ? TimeWarp::kOrg : TimeWarp::kWarp;
            const WarpPoint& point = editor.hit.hitClip->timeWarps.points[editor.hit.hitTimeWarpKey];
            show(point.*marker.time + origin, point.*marker.time - point.*marker.saved);
            return;
        }
        case HitKind::TransitionPoint: {
            const MXclip& clip = *editor.hit.hitClip;
            // A transition has an end in each of its two clips: in the clip it leads into, the
            // point where it is over, otherwise the point where the clip begins to go over. Both
            // are relative to the clip's start, hence the origin.
            const bool into = editor.hit.hitTransitionEnd == IntoClip;
            const int time = into ? clip.prevTransOutpt : clip.transInpt;
            show(time + origin, time - (into ? clip.snapshot.prevTransOutpt : clip.snapshot.transInpt));
            return;
        }
        default: SetStatus(editor, "", "");
    }
}

}  // namespace kavel
