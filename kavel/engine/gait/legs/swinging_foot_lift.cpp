#include "kavel/engine/gait/legs/swinging_foot_lift.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/legs/feet_between_poses.h"
#include "kavel/engine/gait/legs/foot_depth.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/gait/legs/moved_feet.h"
#include "kavel/engine/gait/legs/stairs_under_swing.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

namespace {

constexpr int kSwingSamples = 40;  // between two keys, at most
constexpr int kRoom = 4 * kGaitFrame;
constexpr float kSwingClearance = 0.05f;     // in leg lengths, of a foot that would touch the ground
constexpr float kOverEdge = 0.3f;            // of that, over the edge of a stair
constexpr int kLiftedWith = 4 * kGaitFrame;  // keys so close to a lifted one are lifted with it
constexpr int kNearby = 3 * kGaitFrame;      // a key that close needs no other beside it

void LiftKey(SkeletonRecord& record, int side, int key, float height) {
    MoveSwingingFoot(record, side, key, {0, height, 0});
}

// Who climbs stairs lifts a foot before it goes ahead over the next tread, and on over the one behind that.
void LiftFootBeforeTreads(SkeletonRecord& record, int side, int from, int to) {
    constexpr float kPart = 1.0f / 3;   // of the swing, until it is up
    constexpr float kAbove = 2.0f / 3;  // until it is above the last tread
    constexpr float kBeyond = 0.13f;    // its edge by then, of what a stride is longer than the leg
    LimbRecord& leg = record.legs[side];
    const SharedList<Key>& keys = leg.keys.track->keys;
    const int time = RoundToFrame(from + int(float(to - from) * kPart)), frame = GetTicksPerFrame();
    const StairsUnderSwing stairs(record, side, time);
    if (!stairs.LeadUp() || time < from + 2 * frame || leg.keys.track->HasKeyAtTime(time)) return;

    float farthest = 0;  // beyond the edge of the first tread
    const auto wayUp = [&](int t) {
        PoseFreeLeg(record, leg, t);
        farthest = -INFINITY;
        const float lowest = GetHeightOfFootOver(leg, [&](const Point& point) {
            farthest = std::max(farthest, stairs.WayBeyondFirst(point));
            return 0.0f;
        });
        const float part = float(t - time) / (float(to - from) * (kAbove - kPart));
        return stairs.HeightOver(std::min(part, 1.0f)) + kSwingClearance * leg.totalLength - lowest;
    };
    const float up = wayUp(time);
    if (up <= 0) return;
    const float back = std::max(farthest - kBeyond * (stairs.Stride() - leg.totalLength), 0.0f);
    leg.keys.InsertKeyAtTime(leg.current, time);
    const int first = leg.keys.track->FindKeyAtOrBeforeTime(time);
    leg.keys.track->keys.Edit(first).posedBy = PosedBy::Gait;
    StoreLegKeyBetweenOthers(record, side, first);
    const auto move = [&](int k, float height, float share) {  // it catches up evenly
        Vec way = stairs.Ahead() * (-back * share * share);
        way.y = std::max(height, 0.0f);
        MoveSwingingFoot(record, side, k, way);
    };
    move(first, up, 1);
    for (int k = first + 1; k < int(keys.size()) && keys[k].time < to; ++k)
        move(k, wayUp(keys[k].time), float(to - keys[k].time) / float(to - time));
}

// Who goes down a stair has the foot beyond its edge before it comes down: from high above the edge it would
// fall. Tells whether it goes further ahead for that now, as far as its footstep lies ahead.
bool GoOverEdge(SkeletonRecord& record, int side, int key) {
    constexpr float kUntilThere = 0.5f;                  // of the swing
    constexpr float kClose = 0.01f, kStretched = 0.97f;  // in leg lengths
    LimbRecord& leg = record.legs[side];
    const int time = leg.keys.track->keys[key].time;
    int from = 0, to = 0, previous = 0, next = 0;
    record.footsteps.GetSurroundingSteps(side, time, &from, &to, &previous, &next);
    const StairsUnderSwing stairs(record, side, time);
    if (!stairs.Exist() || stairs.LeadUp() || float(time - from) < float(to - from) * kUntilThere)
        return false;
    // Over the edge of a second stair it goes with its last key. With one right before that it would dash
    // there and wait for that, and the knee would straighten within a frame.
    const LimbKeyList& list = leg.keys;
    if (stairs.AreSeveral() && key + 1 < int(list.records.size()) &&
        list.records[key + 1].footstepPhase == InAir && list.track->keys[key + 1].time - time < kNearby)
        return false;
    PoseFreeLeg(record, leg, time);
    float way = 0;
    GetHeightOfFootOver(leg, [&](const Point& point) {
        way = std::max(way, stairs.WayToLowerGround(point));
        return 0.0f;
    });
    const Vec toFootstep = record.footsteps.positions[next] - leg.hand.worldMatrix.origin;
    const float close = kClose * leg.totalLength;
    if (way <= 0 || way > float(Dot(toFootstep, stairs.Ahead())) + close) return false;
    const Vec ahead = stairs.Ahead() * (way + close);
    const Point place = leg.hand.worldMatrix.origin + ahead;
    if (Distance(place, leg.baseWorld.origin) > kStretched * leg.totalLength) return false;
    MoveSwingingFoot(record, side, key, ahead);
    // From keys just before it the foot would dash there: they go along, but not past it.
    constexpr int kGoneWith = 6 * kGaitFrame;
    for (int k = key - 1; k > 0 && leg.keys.records[k].footstepPhase == InAir; --k) {
        const int before = leg.keys.track->keys[k].time;
        const float share = 1 - float(time - before) / float(kGoneWith);
        if (share <= 0) break;
        PoseFreeLeg(record, leg, before);
        const float behind = float(Dot(place - leg.hand.worldMatrix.origin, stairs.Ahead()));
        MoveSwingingFoot(record, side, k, stairs.Ahead() * (share * std::clamp(behind, 0.0f, way + close)));
    }
    return true;
}

// Lifts the foot where it is deepest below the ground between two times: with a key near by, or with one of
// its own where such a one didn't help. Tells whether it had to.
bool LiftSwingingFoot(SkeletonRecord& record, int side, int from, int to, Swings swings, bool byKeyNearBy,
                      const Interval& edited) {
    LimbRecord& leg = record.legs[side];
    LimbKeyList& list = leg.keys;
    const int frame = GetTicksPerFrame();
    const bool isNew = swings == Swings::New;
    // The scene may be played at a higher rate some day.
    const int finest = isNew ? frame : std::min(frame, kGaitFrame);
    const int step = std::max((to - from) / kSwingSamples / finest * finest, finest);
    const float clearance = kSwingClearance * leg.totalLength;
    int deepest = -1;
    float depth = (isNew ? 0.1f : 0.2f) * clearance;
    const auto look = [&](int time) {
        if (record.footsteps.GetPhaseAt(side, time) < InAir) return;
        if (!isNew && record.footsteps.IsInFreeFormPeriod(time)) return;  // it may sit, or dive
        // Whoever moves footsteps may have posed or recorded the foot over other stairs.
        float below =
            isNew ? GetDepthOfSwingingFoot(record, side, time) : GetDepthUnderFootsteps(record, side, time);
        if (below > depth && !isNew) below -= GetDepthOfStandingFoot(record, side, time);
        if (below <= depth) return;
        depth = below;
        deepest = time;
    };
    if (from == list.track->GetFirstKeyTime()) look(from);
    for (int time = from; time < to;) look(time = std::min(time + step, to));
    if (deepest < 0) return false;

    const int before = list.track->FindKeyAtOrBeforeTime(deepest);
    const int after = list.track->HasKeyAtTime(deepest) ? before : before + 1;
    int nearest = -1, distance = byKeyNearBy ? kNearby : frame - 1;
    constexpr float kDucks = 0.1f;  // in leg lengths: no gait has its feet so low
    const bool isApart =
        isNew && (depth > kDucks * leg.totalLength || StairsUnderSwing(record, side, deepest).Exist());
    for (int k = std::min(after, int(list.records.size()) - 1); k >= before; --k) {
        const int away = std::abs(list.track->keys[k].time - deepest);
        if (list.records[k].footstepPhase < InAir || away > distance) continue;
        // Above an edge already, or beside the moment in which the body ducks, it would rise by as much as
        // the foot is too low there.
        if (isApart && away >= std::max(frame, kGaitFrame) &&
            GetDepthOfSwingingFoot(record, side, list.track->keys[k].time) < depth / 2)
            continue;
        nearest = k;
        distance = away;
    }
    if (nearest >= 0)
        deepest = list.track->keys[nearest].time;
    else if (to - from <= frame)
        return false;  // there is no frame between
    else
        deepest = std::clamp(RoundToFrame(deepest), from + frame, std::max(to - frame, from + frame));
    const bool hasKey = list.track->HasKeyAtTime(deepest);
    // Beside a footstep a key would turn the foot within a frame, for what nobody sees.
    const float visible = (isNew ? 0.015f : 0.03f) * leg.totalLength;
    const auto isBesideStand = [&](int k, int away) {
        return list.records[k].footstepPhase < InAir && away <= std::max(frame, kGaitFrame);
    };
    if (!hasKey && depth < visible && after < int(list.records.size()) &&
        (isBesideStand(before, deepest - from) || isBesideStand(after, to - deepest)))
        return false;
    if (!hasKey) {
        PoseFreeLeg(record, leg, deepest);
        list.InsertKeyAtTime(leg.current, deepest);
    }
    const int key = list.track->FindKeyAtOrBeforeTime(deepest);
    if (!hasKey) {
        list.track->keys.Edit(key).posedBy = PosedBy::Gait;
        StoreLegKeyBetweenOthers(record, side, key);
    }

    constexpr float kFalls = 0.09f;  // in leg lengths, from above the edge
    if (isNew && depth > kFalls * leg.totalLength && GoOverEdge(record, side, key)) return true;

    // Just before and after a step it has no time to rise further.
    const float room = float(std::min(deepest - from, to - deepest)) / float(kRoom);
    const bool isOverEdge = isNew && StairsUnderSwing(record, side, deepest).Exist();
    const float height =
        depth + clearance * std::clamp(room, isNew ? 0.5f : 0.3f, 1.0f) * (isOverEdge ? kOverEdge : 1);
    LiftKey(record, side, key, height);
    if (isNew && !isOverEdge) return true;
    // And those beside it, or the knee would fold and stretch within a few frames: over an edge a foot is
    // lifted far. Beside the edit they are lifted already, and would rise with each one.
    for (int way : {-1, 1})
        for (int k = key + way; k > 0 && k + 1 < int(list.records.size()); k += way) {
            const int time = list.track->keys[k].time;
            const float away = float(std::abs(time - deepest)) / float(kLiftedWith);
            if (list.records[k].footstepPhase != InAir || away >= 1 || !edited.InInterval(time)) break;
            LiftKey(record, side, k, height * (1 - away * away));
        }
    return true;
}

// Between all keys beside a time: one at its edge was adapted, too. To what an object holds, and from there,
// the foot goes as it was keyed: wherever the object is at the moment, the ground isn't meant.
void LiftFootBetweenKeys(SkeletonRecord& record, int side, const Interval& edited, Swings swings) {
    constexpr int kMostLifts = 3;  // between two keys
    const LimbRecord& leg = record.legs[side];
    const LimbKeyList& list = leg.keys;
    for (int k = int(list.records.size()) - 1; k >= 0; --k) {
        const bool isLast = k + 1 == int(list.records.size());  // the leg goes with the body from there on
        const int from = list.track->keys[k].time;
        const int to = isLast ? record.footsteps.GetEndTime() : list.track->keys[k + 1].time;
        if (to < edited.Start() || from > edited.End() || to <= from) continue;
        if (IsHeldByIKObject(leg, list.records[k]) || (!isLast && IsHeldByIKObject(leg, list.records[k + 1])))
            continue;
        for (int lifts = 0;
             lifts < kMostLifts && LiftSwingingFoot(record, side, from, to, swings, lifts == 0, edited);)
            ++lifts;
    }
}

// New keys, too, follow footsteps that are retimed, also those that are made anew where others were. Tells
// whether there are keys at other times.
template <typename Lift>
bool LiftAndRecordTiming(SkeletonRecord& record, const Lift& lift) {
    const auto getTimes = [&record] {
        std::array<std::vector<int>, 2> times;
        for (int side = 0; side < 2; ++side)
            for (const Key& key : record.legs[side].keys.track->keys) times[side].push_back(key.time);
        return times;
    };
    const std::array<std::vector<int>, 2> before = getTimes();
    const LegsOnTheirHips legs(record);
    if (record.footsteps.count > 0) lift();
    RecordLegKeyTiming(record);
    return getTimes() != before;
}

}  // namespace

bool LiftSwingingFeet(SkeletonRecord& record, int start, int end, Swings swings) {
    return LiftSwingingFeet(record, start, end, swings, {start, end}, {});
}

bool LiftSwingingFeet(SkeletonRecord& record, int start, int end, Swings swings, const Interval& edited,
                      const LiftedFeet& lifted) {
    return LiftAndRecordTiming(record, [&] {
        for (int side = 0; side < 2; ++side) {
            if (swings == Swings::Edited && IsLegLocked(side)) continue;
            const LimbKeyList& list = record.legs[side].keys;
            for (int k = int(list.records.size()) - 1; k >= 0 && swings == Swings::New; --k) {
                int first = 0, last = 0;
                if (list.records[k].footstepPhase != LiftOff) continue;
                FindSwingKeyRange(list, k, &first, &last);
                LiftFootBeforeTreads(record, side, list.track->keys[k].time, list.track->keys[last].time);
            }
            LiftFootBetweenKeys(record, side, {start, end}, swings);
            if (swings == Swings::Edited) LiftFeetBetweenPoses(record, side, {start, end}, edited, lifted);
        }
    });
}

void LiftNewSwing(SkeletonRecord& record, int side, int liftOff, int touchDown) {
    LiftAndRecordTiming(record, [&] {
        LiftFootBeforeTreads(record, side, liftOff, touchDown);
        LiftFootBetweenKeys(record, side, {liftOff + 1, touchDown - 1}, Swings::New);
        // It stays as high when its footsteps move on.
        const SharedList<Key>& keys = record.legs[side].keys.track->keys;
        for (int k = 0; k < int(keys.size()); ++k)
            if (keys[k].time > liftOff && keys[k].time < touchDown) StoreLegKeyOnFootsteps(record, side, k);
    });
}

}  // namespace kavel
