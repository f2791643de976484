// The paths of selected nodes in the viewports, with a mark at each frame and each key.
#include <algorithm>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "kavel/plugin/trajectories/trajectory_drawing.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

constexpr Point3 WHITE(1, 1, 1), RED(1, 0, 0);
// By how the key holds the hand or foot: free, sliding, planted, in body space.
constexpr Point3 KEY_COLOURS[] = {
    TRAJECTORY_COLOUR, {226.f / 255, 229.f / 255, 0}, {1, 128.f / 255, 0}, {75.f / 255, 175.f / 255, 1}};

void SetColour(GraphicsWindow& window, const Point3& colour) {
    window.SetLineColour(colour.x, colour.y, colour.z);
}

// The body's three tracks move one node, whose path is stored under the horizontal part.
int PathPart(int part) {
    return IsBodyTrackPartId(part) ? part::Horizontal : part;
}

// Both ends are included. The default has last below first, which stands for no frames and makes
// the loops over it run zero times.
struct FrameWindow {
    int first = 0, last = -1;
};

bool ArePathsShown(const KavMaster& master) {
    const SkeletonRecord* record = master.records.record;
    return displayOptions.trajectoriesShown && GetMotionPanel().panelInterface && record &&
           !record->figureMode && !master.life.beingCreated;
}

FrameWindow ShownFrames(KavMaster& master, const Trajectory* path) {
    if (!path || !ArePathsShown(master)) return {};
    FrameWindow frames;
    GetTrajectoryFrameRange(master, frames.first, frames.last);
    // AfterTraj reaches back from the current frame and BeforeTraj ahead: at frame 50, with 10 and
    // 20, frames 40 to 70 remain.
    if (!displayOptions.ShowWholeTraj) {
        const int now = GetCOREInterface()->GetTime() / GetTicksPerFrame();
        frames.first = std::max(frames.first, now - displayOptions.AfterTraj);
        frames.last = std::min(frames.last, now + displayOptions.BeforeTraj);
    }
    // The range just asked for may be wider than what is stored, for instance during a drag, when
    // the update waits. Drawing doesn't check its indices, so the window is cut to frames that
    // have been computed and have a point.
    const TrajectoryStore& known = GetTrajectoryStore();
    frames.first = std::max(frames.first, known.firstFrame);
    frames.last = std::min({frames.last, known.lastFrame, static_cast<int>(path->points.size()) - 1});
    return frames;
}

// The lines come first and the marks over them. The frames must lie within the path, as
// ShownFrames sees to.
void DrawPath(GraphicsWindow& window, const Trajectory& path, FrameWindow frames) {
    const bool isLimbEnd = !path.colours.empty();
    SetColour(window, TRAJECTORY_COLOUR);
    // Stops one short of the last frame, because each line also reads the point after its own.
    for (int frame = frames.first; frame < frames.last; ++frame) {
        if (isLimbEnd) {
            // Joining the two would draw a leap that the hand or foot doesn't make, so the path
            // has a gap here.
            if (path.held[frame] != path.held[frame + 1]) continue;  // the point itself is another
            SetColour(window, path.colours[frame]);
        }
        window.Polyline(2, &path.points[frame], nullptr, 0);
    }
    SetColour(window, WHITE);
    for (int frame = frames.first; frame <= frames.last; ++frame) {
        window.Marker(path.points[frame], GraphicsWindow::PLUS_SIGN);
    }
}

// Marks the keys of one track on the path of its node. The part names the track, which for the
// body can differ from the part that holds the path. The frames must lie within the path.
void DrawKeyMarkers(KavMaster& rig, int part, int link, int firstFrame, int lastFrame, ViewExp* view,
                    bool hitTest, bool* hit) {
    const KeyTrack* track = rig.records.record ? GetPartKeyTrack(*rig.records.record, part) : nullptr;
    const Trajectory* path = GetTrajectory(rig, PathPart(part), link, !displayOptions.BoneBase);
    if (!track || !path) return;
    const bool isLimbEnd = IsLimbPartId(part) && link == GetPartLinkCount(rig, part) - 1;
    GraphicsWindow& window = *view->Graphics();
    for (int i = 0; i < track->GetNumKeys(); ++i) {
        const Key& key = track->keys[i];
        const int frame = key.time / GetTicksPerFrame();
        // Division rounds towards zero, so at 160 ticks a key at -80 would land on frame 0. That
        // is why the time is tested as well as the frame.
        if (key.time < 0 || frame < firstFrame || frame > lastFrame) continue;
        // With separate tracks the links of a part share one list of keys, and only those that
        // count for this link are marked.
        if (track->separateTracks && !track->IsKeyInLinkTracks(i, GetLinkTrackMask(rig, part, link)))
            continue;

        SetColour(window, TRAJECTORY_COLOUR);
        // The clamp keeps the index within the four colours.
        if (isLimbEnd) SetColour(window, KEY_COLOURS[std::clamp(key.ikKind, 0, 3)]);
        if (IsBodyTrackPartId(part) && key.selected) SetColour(window, RED);
        // Cleared before each mark, so that WasHit below speaks of this key alone.
        if (hitTest) window.ClearHit();
        window.Marker(path->points[frame], GraphicsWindow::PIVOT_MARK);
        if (!hitTest || !window.WasHit()) continue;
        // The key's index goes into the log, so that whoever reads the hit can tell which key it
        // was.
        view->LogHit(rig.GetNode(part, link), window.HitDistance(), i, nullptr);
        if (hit) *hit = true;
    }
}

}  // namespace

// Returns 1 when there were frames to show and 0 otherwise. In a hit test only the key marks take
// part, not the line.
int DrawTrajectory(KavMaster& rig, int part, int link, int t, ViewExp* view, unsigned flags, bool hitTest,
                   bool* hit, INode* node) {
    part = PathPart(part);
    if (!ArePathsShown(rig)) return 0;
    // This comes before the path is fetched, since an update may clear the store and leave earlier
    // pointers dangling.
    if (!UpdateTrajectories(rig)) return 0;
    const Trajectory* path = GetTrajectory(rig, part, link, !displayOptions.BoneBase);
    const FrameWindow frames = ShownFrames(rig, path);
    if (frames.last < frames.first) return 0;

    GraphicsWindow& window = *view->Graphics();
    // The points are already in world space, so no node transform may apply.
    window.SetTransform(Matrix3());
    if (!hitTest) DrawPath(window, *path, frames);
    if (part != part::Horizontal) {
        DrawKeyMarkers(rig, part, link, frames.first, frames.last, view, hitTest, hit);
        return 1;
    }
    // The tracks chosen for the body share one path. Where their keys fall on the same frame, the
    // later call draws over the earlier.
    const int mask = comTrackSelection.trackMask;
    if (mask & COMHorizontal)
        DrawKeyMarkers(rig, part::Horizontal, link, frames.first, frames.last, view, hitTest, hit);
    if (mask & COMVertical)
        DrawKeyMarkers(rig, part::Vertical, link, frames.first, frames.last, view, hitTest, hit);
    if (mask & COMTurn) DrawKeyMarkers(rig, part::Turn, link, frames.first, frames.last, view, hitTest, hit);
    return 1;
}

// Takes the same frames as the drawing does, so that the box covers the line. Without a path
// ShownFrames gives no frames, and the null pointer is never read.
void AddTrajectoryToBox(KavMaster& rig, int part, int link, Box3& box) {
    if (!ArePathsShown(rig) || !UpdateTrajectories(rig)) return;
    const Trajectory* path = GetTrajectory(rig, PathPart(part), link, !displayOptions.BoneBase);
    const FrameWindow frames = ShownFrames(rig, path);
    for (int frame = frames.first; frame <= frames.last; ++frame) box += path->points[frame];
}

}  // namespace kavel
