#include "kavel/engine/gait/legs/swinging_foot_lift.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <vector>

#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/gait/legs/stairs_under_swing.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/body_on_legs.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {

namespace {

constexpr int kSwingSamples = 40;  // between two keys, at most
constexpr int kRoom = 4 * kGaitFrame;
constexpr float kSwingClearance = 0.05f;     // in leg lengths, of a foot that would touch the ground
constexpr float kOverEdge = 0.3f;            // of that, over the edge of a stair
constexpr int kLiftedWith = 4 * kGaitFrame;  // keys so close to a lifted one are lifted with it
constexpr int kNearby = 3 * kGaitFrame;      // a key that close needs no other beside it

// The height of a footstep's plane, which a slope tilts, below or above a point.
float HeightOfFootstepAt(const FootprintTrack& track, int footstep, const Point& point) {
    constexpr float kSteepest = 0.2f;
    const Vec up = GetFootstepMatrix(track, footstep).y;
    const Point& place = track.positions[footstep];
    if (up.y < kSteepest) return place.y;
    return place.y - (up.x * (point.x - place.x) + up.z * (point.z - place.z)) / up.y;
}

// How high a point of the foot is over a footstep, at the lowest; a negative height is below it.
template <typename HeightOfGround>
float HeightOfFootOver(LimbRecord& leg, const HeightOfGround& groundAt) {
    float lowest = INFINITY;
    const auto look = [&](int solePivot, int digit, bool onDigit) {
        const int links = onDigit ? leg.hand.digits[digit].linkCount : 0;
        const Point point = GetFootPivotPosition(leg, solePivot, digit, links, onDigit);
        lowest = std::min(lowest, point.y - groundAt(point));
    };
    for (int corner = 1; corner <= 6; ++corner) look(corner, 0, false);
    for (int digit = 0; digit < leg.hand.digitCount; ++digit) look(0, digit, true);
    return lowest;
}

// How far a swinging foot is below the lower of the footsteps around it. Before its first one it may come
// from a stair that is as much below the other foot's; behind its last one it comes beside that. One without
// footsteps goes beside those of the other foot.
float DepthOfFoot(SkeletonRecord& record, int side, int time) {
    LimbRecord& leg = record.legs[side];
    EvaluateBodyOnLegs(record, time, 1);
    const FootprintTrack& track = record.footsteps;
    const StepList& steps = track.sideLists[side];
    int start = 0, end = 0, previous = 0, next = 0;
    track.GetSurroundingSteps(steps.empty() ? 1 - side : side, time, &start, &end, &previous, &next);
    const bool comesFromNowhere = !steps.empty() && time < steps.front().start;
    const int other = std::max(track.GetFootstepIndexAt(1 - side, time), 0);
    if (comesFromNowhere) previous = other;
    if (!steps.empty() && time > steps.back().End()) next = other;
    return -HeightOfFootOver(leg, [&](const Point& point) {
        const float a = HeightOfFootstepAt(track, previous, point),
                    b = HeightOfFootstepAt(track, next, point);
        return std::min(comesFromNowhere ? 2 * a - b : a, b);
    });
}

// The same over the stairs that it climbs, which only footsteps tell of.
float DepthInStairs(SkeletonRecord& record, int side, int time) {
    const StairsUnderSwing stairs(record, side, time);
    const float depth = DepthOfFoot(record, side, time);
    // In the last moment before it stands it may touch the edge: from above that it would fall.
    constexpr int kLastMoment = 5 * kGaitFrame / 4;  // a frame of a film
    const bool comesDown = record.footsteps.GetPhaseAt(side, time + kLastMoment) < InAir;
    if (!stairs.Exist() || (comesDown && !stairs.LeadUp())) return depth;
    return -HeightOfFootOver(record.legs[side], [&](const Point& point) { return stairs.HeightAt(point); });
}

// How deep the foot stands in the footsteps beside a time, as recorded feet may.
float DepthOfStandingFoot(SkeletonRecord& record, int side, int time) {
    if (record.footsteps.sideLists[side].empty()) return 0;
    int start = 0, end = 0, previous = 0, next = 0;
    record.footsteps.GetSurroundingSteps(side, time, &start, &end, &previous, &next);
    const float lifted = DepthOfFoot(record, side, record.footsteps.EntryOf(previous).End());
    const float landed = DepthOfFoot(record, side, record.footsteps.EntryOf(next).start);
    return std::max({lifted, landed, 0.0f});
}

// The leg as it is at a time, with nothing that holds its foot.
void PoseFreeLeg(SkeletonRecord& record, LimbRecord& leg, int time) {
    EvaluateBodyOnLegs(record, time, 1);
    leg.current.footstepPhase = InAir;
    FreeLimbKey(leg.current);
}

}  // namespace

void MoveSwingingFoot(SkeletonRecord& record, int side, int key, const Vec& way) {
    LimbRecord& leg = record.legs[side];
    LimbKeyList& list = leg.keys;
    if (IsHeldByIKObject(leg, list.records[key])) return;
    const int time = list.track->keys[key].time;
    const bool wasHeld = IsHeld(list.records[key]);
    PoseFreeLeg(record, leg, time);
    if (wasHeld) {  // by a point on the ground. From now on its place is the ankle's.
        list.records.Edit(key) = leg.current;
        StoreLegKeyOnFootsteps(record, side, key);
        PoseFreeLeg(record, leg, time);
    }
    const LegTurns turns = GetLegTurns(leg);
    Point moved = {way.x, way.y, way.z, 0};
    const Matrix inverse = InverseRigid(leg.baseWorld);
    moved = inverse * moved;
    leg.current.endPosition += moved;
    SolveLegIK(leg, turns);
    list.records.Edit(key) = leg.current;
    UpdateLegKeyWorldFromBody(record, side, key);
    LimbKeyRecord& lifted = list.records.Edit(key);
    lifted.firstPivot = GetKeyedPlace(lifted, record.footsteps, side, leg.totalLength, time);
}

namespace {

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
    const int time = RoundToFrame(from + int(float(to - from) * kPart)), frame = KavGetTicksPerFrame();
    const StairsUnderSwing stairs(record, side, time);
    if (!stairs.LeadUp() || time < from + 2 * frame || leg.keys.track->HasKeyAtTime(time)) return;

    float farthest = 0;  // beyond the edge of the first tread
    const auto wayUp = [&](int t) {
        PoseFreeLeg(record, leg, t);
        farthest = -INFINITY;
        const float lowest = HeightOfFootOver(leg, [&](const Point& point) {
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
    HeightOfFootOver(leg, [&](const Point& point) {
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
    const int frame = KavGetTicksPerFrame();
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
        float below = isNew ? DepthInStairs(record, side, time) : DepthOfFoot(record, side, time);
        if (below > depth && !isNew) below -= DepthOfStandingFoot(record, side, time);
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
            DepthInStairs(record, side, list.track->keys[k].time) < depth / 2)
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

// In leg lengths. A foot farther than that from where it was keyed is lifted.
constexpr float kAsKeyed = 0.002f;

// Whoever sits, lies or dives between footsteps has his feet where he posed them. From a footstep to the
// first pose, from one to the next, and back to a footstep they go over the ground, no deeper than at both
// ends. What lifts them is made anew with each edit, since keys there go along with the poses, not with
// footsteps.
class WayBetweenPoses {
  public:
    WayBetweenPoses(SkeletonRecord& record, int side, int firstKey)
        : record(record), leg(record.legs[side]), list(leg.keys), side(side), first(firstKey) {
        for (last = first + 1; last < int(list.records.size()) && !IsEnd(last);) ++last;
    }
    int End() const { return last; }
    // At a footstep beside it alone nothing changed for it.
    bool IsWithin(const Interval& edited) const {
        return last < int(list.records.size()) && IsOverGround() &&
               VisitFreeFormPeriods(record.footsteps, [&](const FreeFormPeriod& period) {
                   return std::max({TimeOf(first), period.start, edited.Start()}) <
                          std::min({TimeOf(last), period.end, edited.End()});
               });
    }
    bool IsLifted(const std::vector<int>& lifted) const {
        for (int k = first + 1; k < last; ++k)
            if (OnlyLifts(k) || std::ranges::find(lifted, TimeOf(k)) != lifted.end()) return true;
        return false;
    }
    void GoOverGround() {
        DeleteLifts();
        InsertKeysOverGround();
    }
    void GoAsKeyed() {
        DeleteLifts();
        for (int k = first + 1; k < last; ++k)
            if (IsFree(TimeOf(k)) && !IsHeld(list.records[k])) AdaptLegKeyToFootsteps(record, side, k);
    }

  private:
    int TimeOf(int key) const { return list.track->keys[key].time; }
    void DeleteLifts() {
        for (int k = last - 1; k > first; --k) {
            if (!OnlyLifts(k)) continue;
            list.DeleteKey(k);
            --last;
        }
    }
    bool LeadsToPose() const {
        return list.records[first].footstepPhase == InAir || list.records[last].footstepPhase == InAir;
    }
    // Who kneels has his feet where he planted them. Without a pose of the leg nobody knows where the foot of
    // somebody who dives should go.
    bool IsOverGround() const {
        if (LeadsToPose()) return !(IsHeld(list.records[first]) && IsHeld(list.records[last]));
        return GoesOnAsInGait(record, TimeOf(first), TimeOf(last));
    }
    bool IsFree(int time) const { return record.footsteps.IsInFreeFormPeriod(time); }
    bool IsEnd(int key) const {
        const LimbKeyRecord& pose = list.records[key];
        const int time = TimeOf(key);
        if (pose.footstepPhase < InAir) return true;
        const PosedBy posedBy = list.track->keys[key].posedBy;
        if (posedBy == PosedBy::Gait || !IsFree(time)) return false;
        if (posedBy == PosedBy::Animator || IsHeld(pose)) return true;
        // One that came there with the end of a footstep that is gone is no pose.
        constexpr float kSunk = 0.05f;  // in leg lengths, since it was keyed
        const Point keyed = GetKeyedPlace(pose, record.footsteps, side, leg.totalLength, time);
        return keyed.y - pose.ikTarget.y < kSunk * leg.totalLength;
    }
    // Without the key the foot would stand where the one before holds it, and leap to the next one.
    bool LetsGo(int key) const {
        const LimbKeyRecord& next = list.records[key + 1];
        return IsHeld(list.records[key - 1]) && IsHeld(next) && next.ikJoinedPivot;
    }
    // Keyed for nothing but to be lifted there.
    bool OnlyLifts(int key) const {
        if (list.track->keys[key].posedBy != PosedBy::Gait || !IsFree(TimeOf(key))) return false;
        if (IsHeld(list.records[key]) || LetsGo(key)) return false;
        const Point &from = list.records[key - 1].keyedPosition, &to = list.records[key + 1].keyedPosition;
        const Vec way = to - from, own = list.records[key].keyedPosition - from;
        const double part = std::clamp(Dot(own, way) / std::max(Dot(way, way), 1e-9), 0.0, 1.0);
        return Distance(own, way * float(part)) < kAsKeyed;
    }
    // How much too low the foot is at a time, as far as the leg can lift it.
    float MissingHeight(int time, float depthBefore, float depthBehind) {
        constexpr float kMostFolded = 0.3f, kAboveHip = 0.1f;  // in leg lengths
        if (!IsFree(time)) return 0;
        // It may come down to the deeper one as it likes.
        const float part = float(time - TimeOf(first)) / float(TimeOf(last) - TimeOf(first));
        const float toHigher = depthBefore < depthBehind ? 1 - part : part;
        const float allowed = std::lerp(std::max(depthBefore, depthBehind),
                                        std::min(depthBefore, depthBehind), toHigher * toHigher);
        const float height = DepthOfFoot(record, side, time) - allowed;
        if (height <= 0) return 0;
        // Who dives has his hip down there, too. No knee bends so far that the foot comes up to it.
        const Point lifted = leg.hand.worldMatrix.origin + Vec{0, height, 0};
        const bool reaches = Distance(lifted, leg.baseWorld.origin) >= kMostFolded * leg.totalLength &&
                             lifted.y <= leg.baseWorld.origin.y + kAboveHip * leg.totalLength;
        return reaches ? height : 0;
    }
    // Where the foot would be deepest without them, and again where it still would be with these.
    void InsertKeysOverGround() {
        constexpr int kMost = 8, kMostSamples = 120;
        constexpr float kClearance = 0.01f;  // in leg lengths
        const int from = TimeOf(first), to = TimeOf(last);
        // Between the many keys of a gait the body may duck. Beside a pose the foot would turn in a moment.
        const int apart = LeadsToPose() ? std::max(RoundToFrame(6 * kGaitFrame), (to - from) / kMost)
                                        : std::max(KavGetTicksPerFrame(), (to - from) / kMostSamples);
        const float visible = (LeadsToPose() ? 0.02f : 0.05f) * leg.totalLength;
        const float depthBefore = std::max(DepthOfFoot(record, side, from), 0.0f);
        const float depthBehind = std::max(DepthOfFoot(record, side, to), 0.0f);
        std::map<int, float> missing, lifts;
        for (int k = first; k < last; ++k) {
            const int gap = TimeOf(k + 1) - TimeOf(k), parts = gap / apart;
            for (int i = 1; i < parts; ++i) {
                const int time = RoundToFrame(TimeOf(k) + gap * i / parts);
                missing[time] = MissingHeight(time, depthBefore, depthBehind);
            }
            const float height = k > first ? MissingHeight(TimeOf(k), depthBefore, depthBehind) : 0;
            lifts[TimeOf(k)] = height > visible ? height + kClearance * leg.totalLength : 0;
        }
        lifts[to] = 0;
        std::vector<int> times;
        while (int(times.size()) < kMost) {
            int deepest = -1;
            float most = visible;
            for (const auto& [time, height] : missing) {
                const auto after = lifts.lower_bound(time), before = std::prev(after);
                const float part = float(time - before->first) / float(after->first - before->first);
                const float lacks = height - std::lerp(before->second, after->second, part);
                if (lacks <= most) continue;
                most = lacks;
                deepest = time;
            }
            if (deepest < 0) break;
            lifts[deepest] = missing[deepest] + kClearance * leg.totalLength;
            times.push_back(deepest);
        }
        std::ranges::sort(times);
        std::vector<LimbKeyRecord> added;
        for (const int time : times) {
            PoseFreeLeg(record, leg, time);
            added.push_back(leg.current);
        }
        for (std::size_t i = 0; i < times.size(); ++i, ++last) {
            list.InsertKeyAtTime(added[i], times[i]);
            const int key = list.track->FindKeyAtOrBeforeTime(times[i]);
            list.track->keys.Edit(key).posedBy = PosedBy::Gait;
            StoreLegKeyBetweenOthers(record, side, key);
        }
        for (int k = first + 1; k < last; ++k)
            if (const float height = lifts[TimeOf(k)]; height > 0)
                MoveSwingingFoot(record, side, k, {0, height, 0});
    }

    SkeletonRecord& record;
    LimbRecord& leg;
    LimbKeyList& list;
    const int side, first;
    int last;
};

void LiftFeetBetweenPoses(SkeletonRecord& record, int side, const Interval& adapted, const Interval& edited,
                          const LiftedFeet& lifted) {
    if (!record.footsteps.freeFormSteps.AnySet()) return;
    for (int k = 0; k < int(record.legs[side].keys.records.size());) {
        WayBetweenPoses way(record, side, k);
        if (way.IsWithin(edited) || (way.IsWithin(adapted) && way.IsLifted(lifted.times[side])))
            way.GoOverGround();
        k = way.End();
    }
}

// Legs that begin where the figure has them, as long as this lives, and not where extra tracks move that.
class LegsOnTheirHips {
  public:
    explicit LegsOnTheirHips(SkeletonRecord& record)
        : record(record), offsets{record.legs[0].legOffset, record.legs[1].legOffset} {
        for (LimbRecord& leg : record.legs) leg.legOffset = Vec();
    }
    ~LegsOnTheirHips() {
        for (int side = 0; side < 2; ++side) record.legs[side].legOffset = offsets[side];
    }
    LegsOnTheirHips(const LegsOnTheirHips&) = delete;
    LegsOnTheirHips& operator=(const LegsOnTheirHips&) = delete;

  private:
    SkeletonRecord& record;
    const Point offsets[2];
};

// Whoever moves footsteps one by one has feet far apart until the last one is in its place. The swing is made
// anew by then, but beside a fall what lifts a foot would stay.
bool SwingsOutOfReach(const SkeletonRecord& record, int side, int time) {
    constexpr float kFarthest = 2;  // in leg lengths from one foot to the other: no lunge
    const FootprintTrack& track = record.footsteps;
    if (track.sideLists[side].empty()) return false;
    int start = 0, end = 0, previous = 0, next = 0;
    track.GetSurroundingSteps(side, time, &start, &end, &previous, &next);
    const bool isBesideFall = VisitFreeFormPeriods(track, [&](const FreeFormPeriod& period) {
        return period.start <= track.EntryOf(next).End() && track.EntryOf(previous).start <= period.end;
    });
    if (!isBesideFall) return false;
    const auto isOutOfReach = [&](int footstep) {
        const StepEntry& own = track.EntryOf(footstep);
        return std::ranges::any_of(track.sideLists[1 - side], [&](const StepEntry& other) {
            return own.start < other.End() && other.start < own.End() &&
                   Distance(track.positions[footstep], track.positions[other.step]) >
                       kFarthest * record.legs[side].totalLength;
        });
    };
    return isOutOfReach(previous) || isOutOfReach(next);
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
        if (swings == Swings::Edited && SwingsOutOfReach(record, side, from)) continue;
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

LiftedFeet::LiftedFeet(const SkeletonRecord& record) {
    if (!record.footsteps.freeFormSteps.AnySet()) return;
    for (int side = 0; side < 2; ++side) {
        const LimbRecord& leg = record.legs[side];
        for (int k = 0; k < int(leg.keys.records.size()); ++k) {
            const LimbKeyRecord& key = leg.keys.records[k];
            const int time = leg.keys.track->keys[k].time;
            if (key.footstepPhase == InAir && !IsHeld(key) && key.keyedPosition != Point() &&
                Distance(key.endPosition * (1 / leg.totalLength), key.keyedPosition) > kAsKeyed &&
                record.footsteps.IsInFreeFormPeriod(time))
                times[side].push_back(time);
        }
    }
}

float GetHeightOfShortLeg(SkeletonRecord& record, int side, int time) {
    constexpr float kStretched = 0.999f;  // of the leg's length
    LimbRecord& leg = record.legs[side];
    const FootprintTrack& track = record.footsteps;
    if (track.GetPhaseAt(side, time) >= InAir) return 0;
    EvaluateBodyOnLegs(record, time, 1);
    if (Length(leg.current.endPosition) < kStretched * leg.totalLength) return 0;
    const int footstep = track.GetFootstepIndexAt(side, time);
    return HeightOfFootOver(leg, [&](const Point& p) { return HeightOfFootstepAt(track, footstep, p); });
}

float GetDepthOfSwingingFoot(SkeletonRecord& record, int side, int time) {
    return DepthInStairs(record, side, time);
}

bool GoesThroughStairs(SkeletonRecord& record, int side, int liftOff, int touchDown) {
    constexpr float kPlainly = 0.02f;  // in leg lengths
    for (int time = liftOff; time < touchDown; time += KavGetTicksPerFrame())
        if (StairsUnderSwing(record, side, time).Exist() &&
            DepthInStairs(record, side, time) > kPlainly * record.legs[side].totalLength)
            return true;
    return false;
}

bool LiftSwingingFeet(SkeletonRecord& record, int start, int end, Swings swings) {
    return LiftSwingingFeet(record, start, end, swings, {start, end}, {});
}

bool LiftSwingingFeet(SkeletonRecord& record, int start, int end, Swings swings, const Interval& edited,
                      const LiftedFeet& lifted) {
    return LiftAndRecordTiming(record, [&] {
        for (int side = 0; side < 2; ++side) {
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

void LowerFeetOverGaps(SkeletonRecord& record, int from, int to) {
    if (!record.footsteps.freeFormSteps.AnySet()) return;
    const LegsOnTheirHips legs(record);
    for (int side = 0; side < 2; ++side)
        for (int k = 0; k < int(record.legs[side].keys.records.size());) {
            WayBetweenPoses way(record, side, k);
            if (way.IsWithin({from, to})) way.GoAsKeyed();
            k = way.End();
        }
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
