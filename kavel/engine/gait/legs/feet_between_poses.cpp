#include "kavel/engine/gait/legs/feet_between_poses.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <vector>

#include "kavel/engine/gait/body/walks_in_air.h"
#include "kavel/engine/gait/legs/foot_depth.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/moved_feet.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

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
        const float height = GetDepthUnderFootsteps(record, side, time) - allowed;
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
                                        : std::max(GetTicksPerFrame(), (to - from) / kMostSamples);
        const float visible = (LeadsToPose() ? 0.02f : 0.05f) * leg.totalLength;
        const float depthBefore = std::max(GetDepthUnderFootsteps(record, side, from), 0.0f);
        const float depthBehind = std::max(GetDepthUnderFootsteps(record, side, to), 0.0f);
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

}  // namespace kavel
