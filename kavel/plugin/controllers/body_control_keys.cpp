// The keys of the centre of mass in the viewports: points on its path that the user selects and moves.
#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/figure/rig_drawing.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"

namespace kavel {
namespace {

// The action may change the values of a key but must not add or remove keys, because the index
// runs along the same array.
template <typename Action>
void ForEachSelectedKey(const KeyTrack& track, Action action) {
    for (int i = 0; i < track.GetNumKeys(); ++i) {
        if (track.keys[i].selected) action(i, track.keys[i]);
    }
}

}  // namespace

// The gate for selecting and moving keys as points: the hit methods stop when it gives null.
// control is tested before it is dereferenced, and the turn is ruled out because its keys have no
// place on the path.
KeyTrack* KavBodyControl::PointTrack() const {
    const KavSlaveControl* control = SingleTrack();
    const bool mayEdit =
        control && control != turn && MayEditKeys(*control) && !IsDrivenByMotionFlow(*master);
    return mayEdit ? GetPartKeyTrack(*master->records.record, control->part) : nullptr;
}

// On the path of the centre of mass; false where there is none.
bool KavBodyControl::GetKeyPoint(int time, Point3& point) {
    const Trajectory* path = GetTrajectory(*master, part::Horizontal, 0, false);
    // The path has one point for each frame, and the division drops what goes beyond a whole
    // frame: at 160 ticks per frame, time 400 gives frame 2. Negative times need their own test,
    // because -100 / 160 is 0 and would pass for the first frame.
    const int frame = time / GetTicksPerFrame();
    if (!path || time < 0 || frame >= static_cast<int>(path->points.size())) return false;
    point = path->points[frame];
    return true;
}

int KavBodyControl::Display(int t, INode* node, ViewExp* view, unsigned flags) {
    if (!master || !master->GetNode(part::Horizontal, 0)) return 0;
    // Drawn before the return statement on purpose: if both calls stood in one || expression, a
    // nonzero result from the first would keep the second from drawing.
    const int extras = DrawNodeExtras(*master, part::Horizontal, 0, t, node, view, flags, false, nullptr);
    return DrawNodeMarkers(*master, part::Horizontal, 0, t, view, flags) || extras;
}

void KavBodyControl::GetWorldBoundBox(int t, INode* node, ViewExp* view, Box3& box) {
    if (master && master->GetNode(part::Horizontal, 0) && horizontal)
        horizontal->GetWorldBoundBox(t, node, view, box);
}

int KavBodyControl::HitTest(int t, INode* node, int type, int crossing, unsigned flags, IPoint2* point,
                            ViewExp* view) {
    // Without editable points nothing can be hit, for instance while several tracks are chosen.
    if (!master || !view || !PointTrack()) return 0;
    constexpr int REACH = 4;
    GraphicsWindow& window = *view->Graphics();
    HitRegion region;
    MakeHitRegion(region, type, crossing, REACH, point);
    // Kept so that they can be put back after the test. Otherwise the window would go on picking
    // instead of painting.
    const int limits = window.RenderLimits();
    window.SetHitRegion(&region);
    window.SetRenderLimits((limits | GraphicsWindow::LIMIT_PICK) & ~GraphicsWindow::LIMIT_PAINT);
    window.ClearHit();
    bool isHit = false;
    // The hit test is the same drawing as in Display, run with picking on and painting off, and it
    // reports through isHit.
    DrawNodeExtras(*master, part::Horizontal, 0, t, node, view, flags, true, &isHit);
    window.SetRenderLimits(limits);
    return isHit;
}

void KavBodyControl::SelectHits(HitRecord* hits, bool select, bool all, bool invert) {
    KeyTrack* track = PointTrack();
    if (!track) return;
    // Comes before the first key is changed, so that what it saves is the old selection.
    SingleTrack()->PutKeySelSave();
    // Without all, only the first record counts: the loop ends after it even if its index is out
    // of range and was skipped.
    for (const HitRecord* hit = hits; hit; hit = all ? hit->next : nullptr) {
        if (hit->info < 0 || hit->info >= track->GetNumKeys()) continue;
        // invert wins over select: a selected key is then cleared, even when select is true.
        track->SetKeySelected(hit->info, invert ? !track->keys[hit->info].selected : select);
    }
    TellChanged(this);
}

void KavBodyControl::ChangeKeySelection(KeySelectionChange change) {
    if (!master || !master->records.record || IsDrivenByMotionFlow(*master) || !comTrackSelection.trackMask)
        return;
    for (KavSlaveControl* control : ActiveTracks()) {
        KeyTrack* track = GetPartKeyTrack(*master->records.record, control->part);
        if (!track) continue;
        control->PutKeySelSave();
        for (int i = 0; i < track->GetNumKeys(); ++i) {
            // None gives false for each key and All gives true. With Invert, an unselected key
            // gets true through isInverted, and a selected one gets false because neither side
            // holds.
            const bool isInverted = change == KeySelectionChange::Invert && !track->keys[i].selected;
            track->SetKeySelected(i, change == KeySelectionChange::All || isInverted);
        }
    }
    TellChanged(this);
}

void KavBodyControl::ClearHits(int) {
    ChangeKeySelection(KeySelectionChange::None);
}

void KavBodyControl::SelectAllHits(int) {
    ChangeKeySelection(KeySelectionChange::All);
}

void KavBodyControl::InvertHits(int) {
    ChangeKeySelection(KeySelectionChange::Invert);
}

int KavBodyControl::HitIndex(HitRecord* hit) {
    return hit ? hit->info : 0;
}

void KavBodyControl::HitTransforms(HitTransformCallback* callback, int, INode*) {
    const KeyTrack* track = PointTrack();
    // The points are read from the trajectory, so it has to be up to date before GetKeyPoint is
    // called.
    if (!track || !UpdateTrajectories(*master)) return;
    ForEachSelectedKey(*track, [&](int i, const Key& key) {
        Point3 point;
        // Keys off the path are left out, but i remains the index in the track, so the numbers
        // that the callback gets can have gaps.
        if (GetKeyPoint(key.time, point)) callback->Transform(TranslationMatrix(point), i);
    });
}

void KavBodyControl::HitCentres(HitCentreCallback* callback, int, INode*) {
    const KeyTrack* track = PointTrack();
    if (!track || !UpdateTrajectories(*master)) return;
    Point3 point;
    if (callback->Type() != 1) {
        ForEachSelectedKey(*track, [&](int i, const Key& key) {
            if (GetKeyPoint(key.time, point)) callback->Centre(point, i);
        });
        return;
    }
    // Type 1 gets one common centre, reported under index 0: points at x 2 and 6 give 4. Keys off
    // the path count neither in the sum nor in the number. If none lies on it, nothing is
    // reported, which also avoids a division by zero.
    Point3 sum;
    int count = 0;
    for (const Key& key : track->keys) {
        if (!GetKeyPoint(key.time, point)) continue;
        sum += point;
        ++count;
    }
    if (count > 0) callback->Centre(sum * (1.0f / count), 0);
}

// The undo record has the keys too: each step of a drag starts from where they were.
void KavBodyControl::MoveHits(int, Matrix3&, Matrix3& axis, Point3& move, bool) {
    KeyTrack* track = PointTrack();
    if (!track) return;
    // The move arrives in the tool's axes. It is turned into world directions by axis, and then
    // into the frame of the rig, in which the keys are stored.
    const Point3 delta = TransformVector(TransformVector(move, axis), master->placement.rigFrameInverse);
    SkeletonRecord& record = *master->records.record;
    const bool isVertical = SingleTrack() == vertical;
    // Has to come before the first Edit, so that the record holds the old positions.
    SaveUndo(*master, 0);
    bool isMoved = false;
    ForEachSelectedKey(*track, [&](int i, const Key&) {
        // Each track takes only its own share of the move. A delta of (3, 5, 7) raises a vertical
        // key by 7; a horizontal key gets 3 added to x and 5 taken off z, because the stored z
        // runs against the y of the rig's frame.
        if (isVertical) {
            record.verticalKeys.records.Edit(i).comHeight += delta.z;
        } else {
            Point& position = record.horizontalKeys.records.Edit(i).position;
            position = {position.x + delta.x, 0, position.z - delta.y, 1};
        }
        NoteChangedValue(record, SingleTrack()->part, i);
        isMoved = true;
    });
    // With no key selected there is nothing to refit and nobody to tell.
    if (!isMoved) return;
    // This is a pass of its own because a tangent depends on neighbouring keys too. Computed
    // within the first loop, it could be based on a neighbour that had not been moved yet.
    ForEachSelectedKey(*track, [&](int i, const Key&) {
        RecomputeLinkKeyTangentsAtTime(record, SingleTrack()->part, LinkTrackBit(0), i, false);
    });
    // The refit is only marked as pending here. The pose is forgotten before dependents are told,
    // so that they don't get the old one when they ask again.
    master->edits.comRefitPending = 1;
    ForgetPose(*master);
    TellChanged(this);
}

}  // namespace kavel
