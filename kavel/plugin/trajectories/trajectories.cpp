// Which frames of the paths are out of date, and their new points.
#include <algorithm>
#include <cstdint>
#include <memory>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Room beyond the last frame, so that a range that grows by a frame or two doesn't resize the
// paths each time.
constexpr int SPARE_FRAMES = 10;

// Tips of digits and chains, in the order of their dummy nodes.
constexpr int TIP_PARTS[kDummyParts] = {part::RightFingers, part::LeftFingers, part::LeftToes,
                                        part::RightToes,    part::Tail,        part::Head,
                                        part::Pony1,        part::Pony2};

// The row of a part in TrajectoryStore::ends, for example 4 for the tail, or -1 for a part without
// a tip. ComputeFrame fills the same rows by counting on from part::FirstDummy, so the two orders
// must agree.
int TipRow(int part) {
    const auto* place = std::find(std::begin(TIP_PARTS), std::end(TIP_PARTS), part);
    return place == std::end(TIP_PARTS) ? -1 : int(place - TIP_PARTS);
}

// The vertical and turn tracks have no path of their own: drawing looks up the horizontal one for
// them.
constexpr bool HasPath(int part) {
    return part != part::Vertical && part != part::Turn && part != part::Footprints;
}

bool IsLimbEnd(KavMaster& master, int part, int link) {
    return IsLimbPartId(part) && link == GetPartLinkCount(master, part) - 1;
}

// Where a hand or foot is, or the point that it is held at, and how far each counts.
void StoreLimbEnd(KavMaster& master, Trajectory& path, int frame, int part, INode& node) {
    constexpr Point3 FREE(75.f / 255, 175.f / 255, 1), HELD(226.f / 255, 229.f / 255, 0);
    SkeletonRecord& record = *master.records.record;
    const LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    const int t = frame * GetTicksPerFrame();

    // The plain values go in first, so that each early return below leaves a complete frame
    // behind.
    path.points[frame] = node.WorldMatrix(t).Translation();
    path.colours[frame] = TRAJECTORY_COLOUR;
    path.held[frame] = 0;
    if (limb.keys.records.empty() || IsDrivenByMotionFlow(master)) return;  // its own keys don't show

    KeySegment segment;
    if (!GetLimbKeySegment(record, part, t, &segment)) return;
    const LimbKeyRecord &first = limb.keys.records[segment.first],
                        &second = limb.keys.records[segment.second];
    // Records and track keys run in parallel: one index serves both.
    const int from = limb.keys.track->keys[segment.first].time,
              to = limb.keys.track->keys[segment.second].time;
    const auto colourOf = [&](const LimbKeyRecord& key) {
        // A blend of 0 gives the plain path colour, a blend of 1 the full colour of the key's
        // kind, and values between mix the two.
        const Point3& kind = key.ikSpace == kObjectSpace ? HELD : FREE;
        return TRAJECTORY_COLOUR * (1 - key.ikBlend) + kind * key.ikBlend;
    };
    // The share of the second key. With keys at 100 and 300, time 150 gives 0.25, so three
    // quarters of the colour come from the first. When both keys lie at one time the share is 1,
    // which avoids a division by zero.
    const float part2 = to > from ? std::clamp(float(t - from) / float(to - from), 0.f, 1.f) : 1;
    path.colours[frame] = colourOf(first) * (1 - part2) + colourOf(second) * part2;

    const auto isHeld = [](const LimbKeyRecord& key) {
        return key.ikSpace == kObjectSpace && key.ikBlend >= 1;
    };
    // Between two keys the point counts as held only if both hold it. Exactly on the first key,
    // that key alone decides.
    if (!isHeld(first) || !(isHeld(second) || t == from)) return;
    Point target, pivot;
    if (!EvaluateLimbTargetAtTime(record, limb, t, target, pivot)) return;
    const Vec place = AffineTransformPoint(target, limb.limbMatrix);
    path.points[frame] = ToHostPoint(place);
    // Without an IK object the target lies in the space of the rig.
    if (!HasLimbIKObjectMatrix(limb)) path.points[frame] = path.points[frame] * master.placement.rigFrame;
    path.held[frame] = 1;
}

// Makes room for the frames up to lastFrame, which ComputeFrame then writes without checking the
// index. Points are only ever added: for a last frame of 100 a path gets at least 111.
void EnsureTrajectoryCapacity(KavMaster& rig, int lastFrame) {
    TrajectoryStore& store = GetTrajectoryStore();
    // ComputeFrame indexes these by the rig's own extras, so there must be at least as many.
    if (store.xtras.size() < rig.nodes.xtras.size()) store.xtras.resize(rig.nodes.xtras.size());
    const size_t frames = lastFrame + 1 + SPARE_FRAMES;
    const auto ensure = [frames](Trajectory& path, bool isLimbEnd) {
        if (path.points.size() < frames) path.points.resize(frames);
        path.colours.resize(isLimbEnd ? path.points.size() : 0);
        path.held.resize(isLimbEnd ? path.points.size() : 0);
    };
    ForEachLink(rig, [&](int part, int link) {
        if (!HasPath(part)) return;
        for (bool atEnd : {false, true}) {
            if (Trajectory* path = GetTrajectory(rig, part, link, atEnd))
                ensure(*path, IsLimbEnd(rig, part, link));
        }
    });
}

// Reads where the nodes are at one frame and stores it in their paths. EnsureTrajectoryCapacity
// must have run for a last frame no smaller than this one.
void ComputeFrame(KavMaster& rig, int frame) {
    const int t = frame * GetTicksPerFrame();
    // A path that was given no room stays empty, and a missing node leaves its point as it was.
    const auto store = [&](Trajectory& path, INode* node) {
        if (node && !path.points.empty()) path.points[frame] = node->WorldMatrix(t).Translation();
    };
    ForEachLink(rig, [&](int part, int link) {
        INode* node = rig.GetNode(part, link);
        Trajectory* path = HasPath(part) ? GetTrajectory(rig, part, link, false) : nullptr;
        if (!path || !node) return;
        if (IsLimbEnd(rig, part, link)) {
            StoreLimbEnd(rig, *path, frame, part, *node);
        } else {
            store(*path, node);
        }
    });
    // The tips have no link of their own in ForEachLink's walk here, so their points come from the
    // dummy nodes.
    for (int row = 0; row < kDummyParts; ++row) {
        for (int i = 0; i < kMaxSmallLinks; ++i)
            store(GetTrajectoryStore().ends[row][i], GetDummyNode(rig, part::FirstDummy + row, i));
    }
    for (size_t i = 0; i < rig.nodes.xtras.size(); ++i)
        store(GetTrajectoryStore().xtras[i].end, rig.nodes.xtras[i].baseNode);
}

}  // namespace

// Gives the first and last frame, both included, from the motion flow, the mixer or the keys, in
// that order of precedence. A mixer that plays a mixdown counts as keys.
void GetTrajectoryFrameRange(KavMaster& rig, int& first, int& last) {
    Interval range(0, 0);
    if (IsDrivenByMotionFlow(rig)) {
        range = Interval(rig.sources.moflow->GetStartFrame(), rig.sources.moflow->GetEndFrame());
    } else if (rig.modes.mixerMode && !rig.sources.mixer->IsPlayingMixdown()) {
        rig.sources.mixer->ComputeInterval(range, true);
    } else {
        // The range starts empty and grows to span the keys or footsteps of all layers. A layer
        // without any adds nothing, and if none has any, only frame 0 remains.
        range.SetEmpty();
        for (const SkeletonRecord* layer = rig.records.record; layer; layer = layer->layerBelow) {
            int start = 0, end = 0;
            if (layer->freeForm) {
                GetKeyRange(*layer, &start, &end);
                if (start >= 0 || end >= 0) range += Interval(start, end);
            } else if (layer->footsteps.GetTimeRange(&start, &end)) {
                range += Interval(start, end);
            }
        }
        if (range.IsEmpty()) range = Interval(0, 0);
    }
    // Frames index the points, so neither end may be negative, and last is never below first. At
    // 160 ticks a frame, times from -200 to 1000 give frames 0 to 6.
    first = std::max(range.Start() / GetTicksPerFrame(), 0);
    last = std::max(range.End() / GetTicksPerFrame(), first);
}

Trajectory* GetTrajectory(KavMaster& rig, int part, int link, bool atEnd) {
    return FindTrajectory(rig, GetTrajectoryStore(), part, link, atEnd);
}

// The result points into the store, so it is good only until the store is cleared or its extras
// are resized. With atEnd the search may go on to the next link or to another part, and calls
// itself for that.
Trajectory* FindTrajectory(KavMaster& master, TrajectoryStore& store, int part, int link, bool atEnd) {
    if (part == part::Footprints || !master.GetNode(part, link)) return nullptr;
    const int xtra = XtraIdToIndex(part);
    if (IsXtraId(part) && xtra >= static_cast<int>(store.xtras.size()))
        store.xtras.resize(master.nodes.xtras.size());
    // The last link of a limb has no joint behind it with a path of its own, so atEnd makes no
    // difference there.
    if (atEnd && !IsLimbEnd(master, part, link)) {
        // Digits are numbered through, with this many links each. With three, link 4 is the middle
        // of the second digit and leads on to link 5, while link 5 ends its digit, since 6 % 3 is
        // 0, and gets tip 5 / 3 = 1. If node 5 is missing, link 4 gets that tip too.
        const int links = GetPartLinkCount(master, part);
        // A short thumb lacks the last of its digit's links.
        if (links > 0 && (link + 1) % links != 0 && master.GetNode(part, link + 1))
            return FindTrajectory(master, store, part, link + 1, false);
        if (IsXtraId(part)) return &store.xtras[xtra].end;
        if (const int row = TipRow(part); row >= 0)
            return &store.ends[row][IsDigitPartId(part) ? link / links : 0];
        // The spine ends where the neck begins, and the neck where the head begins. A part that
        // finds no end in these steps falls back on its own path.
        if (part == part::Spine) return FindTrajectory(master, store, part::Neck, 0, false);
        if (part == part::Neck) return FindTrajectory(master, store, part::Head, 0, false);
    }
    if (IsXtraId(part)) return &store.xtras[xtra].links[link];
    return IsStandardPartId(part) ? &store.parts[part][link] : nullptr;
}

// Recomputes only the frames whose motion changed or that are new to the range. True means that
// the store belongs to this rig, not that anything was computed.
bool UpdateTrajectories(KavMaster& rig) {
    TrajectoryStore& store = GetTrajectoryStore();
    const SkeletonRecord* record = rig.records.record;
    if (!displayOptions.trajectoriesShown || !record || record->figureMode || rig.life.beingCreated)
        return store.filledFor == &rig;
    // While a node is dragged the path waits.
    if (rig.edits.dragActive && record->evaluatedAtTime && store.filledFor == &rig) return true;
    // Clearing puts lastFrame back to -1, below firstFrame. Both tests further down then succeed
    // and together mark all time as changed.
    if (store.filledFor != &rig) {
        store.Clear();
        store.filledFor = &rig;
        store.watch = std::make_unique<MotionWatch>(rig);
    }

    const int ticks = GetTicksPerFrame();
    int first = 0, last = 0;
    GetTrajectoryFrameRange(rig, first, last);
    ChangedTimes changed = store.watch->FindChanges();
    // Frames outside the stored range were never kept up to date. If it grows from 10..50 to 5..60
    // at 160 ticks, all up to 1600 and all from 8000 is due.
    if (first < store.firstFrame || store.lastFrame < store.firstFrame)
        MergeChangedInterval(changed, {EarliestTime, store.firstFrame * ticks});
    if (last > store.lastFrame) MergeChangedInterval(changed, {store.lastFrame * ticks, LatestTime});
    // A narrower range is stored as well, though its points stay. Should it widen again, the
    // frames left out meanwhile are computed anew.
    store.firstFrame = first;
    store.lastFrame = last;
    if (changed.empty()) return true;

    const WaitCursor wait;
    const MotionByKeys motion(rig);
    EnsureTrajectoryCapacity(rig, last);
    for (const Interval& stretch : changed) {
        // The start is rounded up and the end down, so that only frames inside the stretch count:
        // at 160 ticks, 100 to 500 gives frames 1 to 3. A stretch may reach to the ends of time,
        // where adding to the start could overflow an int, hence the 64 bits.
        const int64_t from = std::max<int64_t>(first, (int64_t(stretch.Start()) + ticks - 1) / ticks),
                      to = std::min<int64_t>(last, stretch.End() / ticks);
        for (int64_t frame = from; frame <= to; ++frame) ComputeFrame(rig, int(frame));
    }
    return true;
}

}  // namespace kavel
