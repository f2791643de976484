#include "kavel/engine/editing/walks_over_gaps.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <map>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/legs/feet_between_poses.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/moved_feet.h"
#include "kavel/engine/gait/legs/swinging_foot_lift.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"

namespace kavel {
namespace {

// Calls visit with each key between two times.
template <typename Visit>
void ForEachKeyBetween(const KeyTrack& track, int start, int end, const Visit& visit) {
    const int next = track.FindKeyAtOrAfterTime(end);
    for (int k = track.FindKeyAfterTime(start); k < next; ++k) visit(k);
}

Vec OnGround(const Vec& place) {
    return {place.x, 0, place.z};
}

int Middle(int start, int end) {
    return start + (end - start) / 2;
}

const Matrix& GetBody(SkeletonRecord& record, int time) {
    EvaluatePosture(record, time, 1);
    return record.comMatrix;
}

// One foot is on its way before the other one leaves the ground, too.
int GetLiftOff(const FootprintTrack& footsteps, int side, int before) {
    int liftOff = footsteps.GetStartTime();
    for (const StepEntry& step : footsteps.sideLists[side])
        if (step.start < before) liftOff = step.End();
    return liftOff;
}

// The other foot may still be on its way when one has landed. Where only one of their footsteps was moved
// that is between two places which don't go together.
int GetLanding(const FootprintTrack& footsteps, int side, int landing, int firstMoved, int lastMoved) {
    for (const StepEntry& step : footsteps.sideLists[side])
        if (step.start >= landing)
            return firstMoved <= step.step && step.step <= lastMoved ? step.start : landing;
    return landing;
}

// Of a key: where it holds the ankle, or that is by itself.
Vec GetFoot(SkeletonRecord& record, int side, int k) {
    const LimbKeyList& keys = record.legs[side].keys;
    if (IsHeld(keys.records[k])) return OnGround(keys.records[k].ikTarget);
    EvaluatePosture(record, keys.track->keys[k].time, 1);
    RunForwardKinematics(record, true);
    return OnGround(record.legs[side].hand.worldMatrix.origin);
}

// What lies ahead or behind on one way does so on another one, by as much of it. Who went farther than that
// led, and came back, goes no farther on a longer one.
class OtherWay {
  public:
    OtherWay(const Vec& former, const Vec& now, double farthest, float legLength) {
        const double was = Length(former), is = Length(now), onTheSpot = kOnTheSpot * legLength;
        const double went = std::max(was, std::min(farthest, is));
        scale = std::hypot(is, onTheSpot) / std::hypot(went, onTheSpot);
        if (std::max(was, is) == 0) return;
        ahead = aheadNow = was > is ? former * (1 / was) : now * (1 / is);
        // From one foot to the other leads a short way, too, wherever they go.
        if (std::min(was, is) < kLeadsOn * legLength || farthest > was) return;
        ahead = former * (1 / was);
        aheadNow = now * (1 / is);
    }
    Vec operator()(const Vec& beside) const {
        const double along = Dot(beside, ahead), aside = beside.x * ahead.z - beside.z * ahead.x;
        return aheadNow * (along * scale) + Vec{aheadNow.z, 0, -aheadNow.x} * aside;
    }

  private:
    // In leg lengths: so short no way gets, and nobody turns for one.
    static constexpr double kOnTheSpot = 0.1, kLeadsOn = 0.4;

    double scale;
    Vec ahead{1, 0, 0}, aheadNow{1, 0, 0};
};

// A way turns with the body.
Vec Turned(const Matrix& turn, const Vec& way) {
    const Point turned = turn * Point{way.x, way.y, way.z, 0};
    return {turned.x, turned.y, turned.z};
}

}  // namespace

WalksOverGaps::WalksOverGaps(SkeletonRecord& record, int firstMoved, int lastMoved) {
    VisitFreeFormPeriods(record.footsteps, [&](const FreeFormPeriod& period) {
        const bool isLast = period.next <= period.footstep || period.next >= record.footsteps.count;
        if (isLast || lastMoved < period.footstep || !GoesOnAsInGait(record, period.start, period.end))
            return false;
        const bool sits = !WalksInAir(record, period.start, period.end);
        const int landing = period.end + KavGetTicksPerFrame();
        Walk walk = {period.footstep, period.next, period.start, landing, {landing, landing}, sits, {}, {}};
        for (int side = 0; side < 2 && firstMoved <= period.next; ++side)
            walk.landings[side] = GetLanding(record.footsteps, side, landing, firstMoved, lastMoved);
        walk.way = Turned(InverseRigid(GetBody(record, Middle(walk.start, walk.end))), GetWay(record, walk));
        for (int side = 0; side < 2; ++side) {
            const LimbKeyList& leg = record.legs[side].keys;
            const int liftOff = GetLiftOff(record.footsteps, side, walk.end);
            ForEachKeyBetween(*leg.track, liftOff, walk.landings[side], [&](int k) {
                const int time = leg.track->keys[k].time;
                const Vec place = GetFoot(record, side, k);
                walk.feet[side][time] = {place, InverseRigid(GetBody(record, time)) * Point(place)};
            });
        }
        walks.push_back(walk);
        return false;
    });
}

// By the keys of the feet, which come to their footsteps' new places later. A jump leads from or to both.
Vec WalksOverGaps::GetWay(const SkeletonRecord& record, const Walk& walk) {
    const FootprintTrack& footsteps = record.footsteps;
    const auto placeOf = [&](int footstep, const auto& timeOf) {
        const int time = timeOf(footsteps.EntryOf(footstep));
        Vec sum;
        int count = 0;
        for (int i = 0; i < footsteps.count; ++i) {
            const int own = timeOf(footsteps.EntryOf(i));
            const LimbKeyList& keys = record.legs[int(footsteps.sides[i])].keys;
            const int k = keys.track->FindKeyAtOrBeforeTime(own);
            if (std::abs(own - time) > kGaitFrame || k < 0 || k >= int(keys.records.size())) continue;
            sum += OnGround(keys.records[k].firstPivot);
            ++count;
        }
        return sum * (1.0f / float(std::max(count, 1)));
    };
    return placeOf(walk.next, [](const StepEntry& step) { return step.start; }) -
           placeOf(walk.footstep, [](const StepEntry& step) { return step.End(); });
}

// Feet that followed the body got further keys where they would have gone through the ground.
void WalksOverGaps::DropLiftsOnFormerWay(SkeletonRecord& record, const Walk& walk) {
    for (int side = 0; side < 2; ++side) {
        LimbKeyList& leg = record.legs[side].keys;
        const int first = leg.track->FindKeyAfterTime(GetLiftOff(record.footsteps, side, walk.end));
        for (int k = leg.track->FindKeyAtOrAfterTime(walk.end) - 1; k >= first; --k)
            if (!IsHeld(leg.records[k]) && !walk.feet[side].contains(leg.track->keys[k].time))
                leg.DeleteKey(k);
    }
}

// Since the key before.
bool WalksOverGaps::StoodStill(const FootKeys& feet, FootKeys::const_iterator foot, float legLength) {
    constexpr double kStill = 0.03;  // leg lengths in a thirtieth of a second
    if (foot == feet.begin()) return false;
    const auto before = std::prev(foot);
    const double frames = double(foot->first - before->first) / kGaitFrame;
    return Distance(foot->second.place, before->second.place) < kStill * legLength * frames;
}

void WalksOverGaps::GoToFootsteps(SkeletonRecord& record) const {
    constexpr float kNear = 1e-3f, kSeat = 0.5f;  // in leg lengths
    constexpr float kSetsOff = 10 * kGaitFrame;
    const float legLength = GetLegLength(record);
    for (const Walk& walk : walks) LowerFeetOverGaps(record, walk.start, std::ranges::max(walk.landings));
    for (const Walk& walk : walks) DropLiftsOnFormerWay(record, walk);
    for (const Walk& walk : walks) {
        const Vec former = OnGround(Turned(GetBody(record, Middle(walk.start, walk.end)), walk.way));
        const Vec now = GetWay(record, walk);
        HorizontalKeyList& path = record.horizontalKeys;
        const auto besideFootsteps = [&](int k) {
            return OnGround(path.records[k].position) -
                   OnGround(GetPlaceOverFootsteps(record, path.track->keys[k].time));
        };
        double farthest = 0;
        ForEachKeyBetween(*path.track, walk.start, walk.end,
                          [&](int k) { farthest = std::max(farthest, Length(besideFootsteps(k))); });
        // Who sits goes no farther for a longer way, and only comes back from where footsteps that are gone
        // had left him.
        if (walk.sits && (Length(now) > Length(former) || farthest < kSeat * legLength)) continue;
        const OtherWay onWay(former, now, farthest, legLength);
        // Before anything moves: the body is still as far beside its footsteps as it was.
        std::array<std::map<int, Vec>, 2> feet;
        for (int side = 0; side < 2; ++side)
            for (const auto& [time, foot] : walk.feet[side]) {
                const Vec onFootsteps = OnGround(GetPlaceOverFootsteps(record, time));
                const Vec place = OnGround(GetBody(record, time) * foot.besideBody);
                feet[side][time] = onFootsteps + onWay(place - onFootsteps);
            }
        // It is on its way before its foot leaves the ground, and goes on when the next one has come down.
        // Beside these two it comes from where it was, and goes on there.
        const int start = record.footsteps.EntryOf(walk.footstep).start,
                  end = record.footsteps.EntryOf(walk.next).End();
        const auto moveBody = [&](int k) {
            const int time = path.track->keys[k].time;
            const float isOnWay = std::min({float(time - start) / float(std::max(walk.start - start, 1)),
                                            float(end - time) / float(std::max(end - walk.end, 1)), 1.0f});
            const Vec beside = besideFootsteps(k);
            Point& position = path.records.Edit(k).position;
            const Vec place = OnGround(position) + (onWay(beside) - beside) * isOnWay;
            position.x = place.x;
            position.z = place.z;
        };
        ForEachKeyBetween(*path.track, start, end, moveBody);
        StoreHorizontalKeyPolars(path, record.scratch->horizontalKeys, legLength, record.scratch->turnKeys);
        RecomputePartTangents(record, part::Horizontal, false);
        if (!adaptLocks[AdaptLockVertical])
            ReapplyVerticalKeyHeights(record, start, end, HeightOf::LegLengthsWithinReach);
        for (int side = 0; side < 2; ++side) {
            if (record.footsteps.sideLists[side].empty()) continue;  // the foot goes along with the body
            LimbRecord& leg = record.legs[side];
            const int liftOff = GetLiftOff(record.footsteps, side, walk.end);
            // A foot on the ground stays where it came down, and sets off from there, wherever the body went.
            Vec standing, strayed;
            bool stood = false;
            int last = liftOff;
            ForEachKeyBetween(*leg.keys.track, liftOff, walk.end, [&](int k) {
                const auto foot = walk.feet[side].find(leg.keys.track->keys[k].time);
                if (foot == walk.feet[side].end()) return;
                const int time = foot->first;
                const Vec former = foot->second.place, way = feet[side][time] - former;
                const float away = std::min(float(time - last) / kSetsOff, 1.0f);
                const bool isHeld = IsHeld(leg.keys.records[k]);
                const bool stands = isHeld || (stood && StoodStill(walk.feet[side], foot, legLength));
                Vec moved = way + strayed * (1 - away);
                if (stands) {
                    if (!stood) standing = moved;
                    moved = standing;
                    strayed = standing - way;
                    last = time;
                }
                stood = stands;
                if (IsHeldByIKObject(leg, leg.keys.records[k])) return;
                // Near the footstep that it leaves its key takes it along with that.
                const bool leavesFootstep = last == liftOff && away < 1;
                if (leavesFootstep) AdaptLegKeyToFootsteps(record, side, k);
                const Vec missing = (former + moved - GetFoot(record, side, k)) * (leavesFootstep ? away : 1);
                if (Length(missing) < kNear * legLength) return;
                if (isHeld) {
                    GetBody(record, leg.keys.track->keys[k].time);
                    RunForwardKinematics(record, true);
                    LimbKeyRecord& key = leg.keys.records.Edit(k);
                    key.firstPivot += missing;
                    key.endPosition +=
                        Turned(InverseRigid(leg.baseWorld), missing);  // it stands beside the body
                    StoreEditedLimbKey(record, leg, k);
                    AdaptLegKeyToFootsteps(record, side, k);
                } else {
                    MoveSwingingFoot(record, side, k, missing);
                    StoreEditedLimbKey(record, leg, k);
                }
            });
            // It goes on from there to its own footstep.
            const int lastKey = leg.keys.track->FindKeyAtOrAfterTime(walk.end) - 1,
                      landing = walk.landings[side];
            const auto foot = lastKey < 0 ? walk.feet[side].end()
                                          : walk.feet[side].find(leg.keys.track->keys[lastKey].time);
            if (foot == walk.feet[side].end()) continue;
            int from = foot->first;
            strayed =
                GetFoot(record, side, lastKey) - OnGround(GetBody(record, from) * foot->second.besideBody);
            ForEachKeyBetween(*leg.keys.track, walk.end - 1, landing, [&](int k) {
                if (IsHeld(leg.keys.records[k])) return;
                const int time = leg.keys.track->keys[k].time;
                const auto foot = walk.feet[side].find(time);
                stood &= foot != walk.feet[side].end() && StoodStill(walk.feet[side], foot, legLength);
                if (stood) {
                    strayed = foot->second.place + standing - GetFoot(record, side, k);
                    from = time;
                }
                MoveSwingingFoot(record, side, k, strayed * (float(landing - time) / float(landing - from)));
                StoreEditedLimbKey(record, leg, k);
            });
        }
    }
    for (const Walk& walk : walks)
        LiftSwingingFeet(record, walk.start, std::ranges::max(walk.landings), Swings::Edited);
}

}  // namespace kavel
