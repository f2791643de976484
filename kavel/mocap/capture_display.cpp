/*
 * Draws a capture's markers, its converted figure and the paths of its joints, or grows a bounding
 * box by them. Marker functions read positions straight from the converted capture, while the
 * figure is posed in one shared work record that each new pose overwrites. BuildCaptureJointCache
 * runs through the whole motion once and stores the joint places in a static cache. The trajectory
 * functions only read that cache, so it has to be built before they can show a path.
 */
#include "kavel/mocap/capture_display.h"

#include <algorithm>
#include <memory>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/figure/display_options.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/motionflow/posture_drawing.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

// ---- Markers.

class MarkerDrawing {
  public:
    // Integer division holds a marker until the next frame begins: with 160 ticks per frame, t =
    // 400 gives frame 2. When a box is given, the window's transform and colours are left alone.
    MarkerDrawing(const Capture& capture, int t, ViewExp& view, Box3* box)
        : frame(t / capture.ticksPerFrame), view(view), window(*view.Graphics()), box(box) {
        if (box) return;
        window.SetTransform(Matrix3());
        window.SetLineColour(1, 0, 0);
        window.SetTextColour(0.5f, 0, 0.5f);
    }

    void Draw(const CaptureTrack& marker) const {
        // Tracks may be shorter than the motion; a marker without a position at this frame is
        // skipped.
        if (frame < 0 || frame >= int(marker.positions.size())) return;
        const Point3& p = marker.positions[frame];
        // Turns the capture's y-up axes into the scene's z-up ones: (1, 2, 3) becomes (1, -3, 2).
        const Point3 place(p.x, -p.z, p.y);
        if (box) {
            constexpr float PIXELS = 100;
            // Makes the box grow with the view's scale, so that it covers a similar area on screen
            // at each zoom. A scale of 8 and a width of 799 give 8 * 100 / 800 = 1. The added 1
            // avoids dividing by a width of zero.
            const float half = view.ScreenScale(place) * PIXELS / float(window.Width() + 1);
            *box += Box3(place - Point3(half, half, half), place + Point3(half, half, half));
        } else {
            window.Marker(place, GraphicsWindow::PLUS_SIGN);
            window.Text(place, marker.name.c_str());
        }
    }

  private:
    const int frame;
    ViewExp& view;
    GraphicsWindow& window;
    Box3* const box;
};

const Capture* ShownMarkers() {
    const MocapImport& import = GetMocapImport();
    return import.hasMarkerData ? import.converted.get() : nullptr;
}

// ---- Paths.

struct CaptureJointCache {
    TrajectoryStore paths;
    // Weak, so that the cache doesn't keep an old capture alive, and a new capture at the same
    // address isn't taken for the old one.
    std::weak_ptr<const Capture> capture;  // that it was built for
    // An empty range, so nothing is drawn before the first build.
    int firstFrame = 0, lastFrame = -1;
};

CaptureJointCache& GetCaptureJointCache() {
    static CaptureJointCache cache;
    return cache;
}

int CountLinks(const SkeletonRecord& record, int part) {
    return std::min(CountAllLinks(record, part), kMaxLinks);
}

void StorePlace(Trajectory& path, const SkeletonRecord& record, int part, int link, int frame) {
    Matrix3 transform;
    GetLinkTransform(record, part, link, transform);
    // Points are indexed by the absolute frame, so a motion that starts at frame 10 leaves ten
    // unused points in front. The box gets only stored points. Frames must come in rising order,
    // because a lower one would cut off the later points.
    path.points.resize(size_t(frame) + 1);
    path.points[frame] = transform.Translation();
    path.box += path.points[frame];
}

void StoreFrame(TrajectoryStore& paths, const SkeletonRecord& record, int frame) {
    constexpr int TIP_ROWS = 8, TIPS = 10;
    for (int part = 0; part < part::StandardCount; ++part)
        for (int link = 0; link < CountLinks(record, part); ++link)
            StorePlace(paths.parts[part][link], record, part, link, frame);
    for (int row = 0; row < TIP_ROWS; ++row)
        for (int tip = 0; tip < TIPS; ++tip)
            StorePlace(paths.ends[row][tip], record, part::FirstDummy + row, tip, frame);
}

int PathPart(int part) {
    // Body track parts have no path of their own here and share that of the horizontal track.
    return IsBodyTrackPartId(part) ? part::Horizontal : part;
}

// ---- The figure.

const SkeletonRecord& PoseCaptureFigure(int t) {
    // The result refers to the shared record and holds this pose only until the next call. The
    // posture has to be evaluated before kinematics can place the links.
    SkeletonRecord& figure = GetWorkRecord(WorkRecord::MotionCapture);
    EvaluatePosture(figure, t);
    RunForwardKinematics(figure, true);
    return figure;
}

}  // namespace

int DrawCaptureFigure(int t, ViewExp& view) {
    if (!GetMocapImport().hasCaptureData) return 0;
    GraphicsWindow& window = *view.Graphics();
    constexpr Point3 RED(1, 0, 0);
    window.SetLineColour(RED.x, RED.y, RED.z);
    window.SetTransform(Matrix3());
    Box3 unused;
    DrawPosture(PoseCaptureFigure(t), &window, unused, Matrix3(), RED);
    return 1;
}

void GrowBoxByCaptureFigure(int t, Box3& box) {
    if (GetMocapImport().hasCaptureData) DrawPosture(PoseCaptureFigure(t), nullptr, box, Matrix3(), Point3());
}

int DrawKnownMarkers(int part, int link, int t, ViewExp& view, Box3* box) {
    const Capture* capture = ShownMarkers();
    if (!capture) return 0;
    const MarkerDrawing drawing(*capture, t, view, box);
    for (int marker : LinkMarkers(*capture, part, link)) drawing.Draw(capture->Marker(marker));
    return 1;
}

int DrawUnknownMarkers(int t, ViewExp& view, Box3* box) {
    const Capture* capture = ShownMarkers();
    if (!capture) return 0;
    const MarkerDrawing drawing(*capture, t, view, box);
    // These are indices into the tracks, whereas the known and prop markers are ids that go
    // through Marker().
    for (int track : capture->unknownTracks) drawing.Draw(capture->tracks[track]);
    return 1;
}

int DrawPropMarkers(int t, ViewExp& view, Box3* box) {
    const Capture* capture = ShownMarkers();
    if (!capture) return 0;
    const MarkerDrawing drawing(*capture, t, view, box);
    // Relies on the prop ids being consecutive from LPRPT to MPRPB.
    for (int marker = marker::LPRPT; marker <= marker::MPRPB; ++marker) drawing.Draw(capture->Marker(marker));
    return 1;
}

int DrawNodeMarkers(KavMaster& rig, int part, int link, int t, ViewExp* view, unsigned) {
    const MocapImport& import = GetMocapImport();
    if (!IsStandardPartId(part) || rig.modes.motionFlowMode) return 0;
    int drawn = 0;
    const INode* node = rig.GetNode(part, link);
    // A node that doesn't exist counts as not selected.
    const bool isChosen = import.dispKnownMarkersType || (node && node->Selected());
    if (import.dispKnownMarkers && isChosen) drawn = DrawKnownMarkers(part, link, t, *view);
    // Unknown and prop markers belong to no node. Drawing them only with the first neck link keeps
    // them from being repeated for every node. The results may overwrite each other, since the
    // three functions return 0 under the same condition.
    if (part != part::Neck || link != 0) return drawn;
    if (import.dispUnKnownMarkers) drawn = DrawUnknownMarkers(t, *view);
    if (import.dispPropMarkers) drawn = DrawPropMarkers(t, *view);
    return drawn;
}

void BuildCaptureJointCache() {
    const MocapImport& import = GetMocapImport();
    CaptureJointCache& cache = GetCaptureJointCache();
    // The cache is kept while the converted capture is the same object. Without a converted
    // capture the test fails, so two null pointers don't pass for a match and the paths are built
    // anew.
    if (!import.hasCaptureData || (import.converted && cache.capture.lock() == import.converted)) return;
    const SkeletonRecord& display = GetWorkRecord(WorkRecord::MotionCapture);
    cache = {};
    cache.capture = import.converted;
    // Frames become indices, so a start before zero is cut to 0.
    cache.firstFrame = std::max(GetMotionStartTime(display), 0) / GetTicksPerFrame();
    cache.lastFrame = GetMotionEndTime(display) / GetTicksPerFrame();
    for (int frame = cache.firstFrame; frame <= cache.lastFrame; ++frame)
        StoreFrame(cache.paths, PoseCaptureFigure(frame * GetTicksPerFrame()), frame);
}

int DrawCaptureTrajectory(KavMaster& master, int part, int link, ViewExp& view) {
    CaptureJointCache& cache = GetCaptureJointCache();
    if (!GetMocapImport().hasCaptureData) return 0;
    const Trajectory* path =
        FindTrajectory(master, cache.paths, PathPart(part), link, !displayOptions.BoneBase);
    int first = cache.firstFrame, last = cache.lastFrame;
    // AfterTraj reaches back from the current frame and BeforeTraj ahead of it: at frame 50, with
    // 10 and 20, frames 40 to 70 remain, if the cache has them.
    if (!displayOptions.ShowWholeTraj) {
        const int now = GetCOREInterface()->GetTime() / GetTicksPerFrame();
        first = std::max(first, now - displayOptions.AfterTraj);
        last = std::min(last, now + displayOptions.BeforeTraj);
    }
    // A line needs two points, and the last frame must have been stored.
    if (!path || first >= last || last >= int(path->points.size())) return 0;
    GraphicsWindow& window = *view.Graphics();
    window.SetTransform(Matrix3());
    window.SetLineColour(1, 1, 0);
    // Both ends count: frames 40 to 70 are 31 points.
    window.Polyline(last - first + 1, &path->points[first], nullptr, 0);
    return 1;
}

void GrowBoxByCaptureTrajectory(int part, int link, Box3& box) {
    // Part and link index fixed arrays below, so they are checked first.
    if (!GetMocapImport().hasCaptureData || !IsStandardPartId(part) || link < 0 || link >= kMaxLinks) return;
    const Trajectory& path = GetCaptureJointCache().paths.parts[PathPart(part)][link];
    if (!path.points.empty()) box += path.box;
}

}  // namespace kavel
