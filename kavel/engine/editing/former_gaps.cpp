/*
 * Brings the body's path keys back over its footsteps after an edit has closed or shortened a gap
 * between them. The constructor notes, from the motion as it was, where free-form periods began
 * and which keys were posed, each by its place in the gait. After the edit FindClosed compares the
 * saved gait transitions with the present footsteps, and ReturnToWay gives the chosen keys their
 * noted pose or sets them straight beside the path. ReturnAround skips that comparison and takes
 * the keys near a given interval.
 */
#include "kavel/engine/editing/former_gaps.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/interval.h"

namespace kavel {
namespace {

// Over a gap that got shorter, but is still one, whoever went on as he did may have to dash to the next
// footstep.
bool IsInHaste(SkeletonRecord& record, int gap) {
    // The pace of the path alone is set against that pace with what the body gains ahead of the
    // path between two keys. A way of 100 in 10 ticks makes 10 a tick; gaining 5 on it makes 10.5,
    // which is above 10.3, so he is in haste.
    constexpr double kFaster = 1.03;
    const HorizontalKeyList& path = record.horizontalKeys;
    const SharedList<Key>& keys = path.track->keys;
    UpdateFootstepMotionInScratch(record);
    const auto getAhead = [&](int k) {
        return std::cos(path.records[k].polarAngle) * path.records[k].polarDistance * GetLegLength(record);
    };
    double fastest = 0, fastestOfGait = 0;
    for (int k = 0; k + 1 < int(keys.size()); ++k) {
        if (keys[k].footstepIndex > gap + 1 || keys[k + 1].footstepIndex < gap) continue;
        const double way = Length(Level(GetPlaceOverFootsteps(record, keys[k + 1].time) -
                                        GetPlaceOverFootsteps(record, keys[k].time)));
        // Two keys at the same time would divide by zero.
        const int ticks = std::max(keys[k + 1].time - keys[k].time, 1);
        fastest = std::max(fastest, (way + getAhead(k + 1) - getAhead(k)) / ticks);
        fastestOfGait = std::max(fastestOfGait, way / ticks);
    }
    return fastest > kFaster * fastestOfGait;
}

}  // namespace

FormerGaps::FormerGaps(const SkeletonRecord& record) {
    for (const LimbRecord& leg : record.legs)
        for (const Key& key : leg.keys.track->keys)
            if (key.footstepPeriodKind == InFreeFormPeriod) starts.insert(key.footstepPeriodStart);
    HorizontalKeyList path;
    path.Assign(record.horizontalKeys);
    // The poses are noted as this call leaves them, so a copy of the list goes through it and the
    // record stays as it is.
    TakePosesAlongPath(path);
    for (int k = 0; k < int(path.records.size()); ++k)
        if (const Key& key = path.track->keys[k]; IsOwn(key, [&] { return IsRecorded(*path.track, k); }))
            poses[{key.footstepIndex, key.footstepFraction}] = path.records[k];
}

void FormerGaps::ReturnToFootsteps(SkeletonRecord& record) const {
    const std::set<int> closed = FindClosed(record);
    if (closed.empty()) return;
    const SharedList<Key>& keys = record.horizontalKeys.track->keys;
    const auto wasOverGap = [&](int k) {
        return k >= 0 && k < int(keys.size()) && closed.contains(keys[k].footstepIndex);
    };
    // With footstep indexes 2, 3, 3, 4 and gap 3 closed all four keys return, but just the middle
    // two lose what they had aside. The test checks its index because k - 1 and k + 1 reach past
    // both ends of the list.
    ReturnToWay(
        record, [&](int k) { return wasOverGap(k - 1) || wasOverGap(k) || wasOverGap(k + 1); }, wasOverGap);
}

void FormerGaps::ReturnAround(SkeletonRecord& record, const Interval& gap) const {
    constexpr int kAround = 30 * kGaitFrame;
    const SharedList<Key>& keys = record.horizontalKeys.track->keys;
    const auto isAround = [&](int k) {
        return gap.Start() - kAround < keys[k].time && keys[k].time < gap.End() + kAround;
    };
    // With one test for both, a key in this window that has no noted pose ends on the path itself.
    ReturnToWay(record, isAround, isAround);
}

std::set<int> FormerGaps::FindClosed(SkeletonRecord& record) const {
    constexpr int kLongestJump = 21 * kGaitFrame;
    const FootprintTrack& footsteps = record.footsteps;
    std::set<int> closed;
    const std::vector<GaitTransition>& former = footsteps.savedTransitions;
    // The slots come from the saved transitions but are looked up in the present step lists. That
    // is how a gap's former length can be held against its present one.
    const auto stepOf = [&](const GaitTransition& transition) -> const StepEntry* {
        const StepList& steps = footsteps.sideLists[transition.eventSide];
        const int slot = transition.eventSide ? transition.slot1 : transition.slot0;
        return slot >= 0 && slot < int(steps.size()) ? &steps[slot] : nullptr;
    };
    for (int i = 0; i < int(former.size()); ++i) {
        if (former[i].support != 0) continue;
        const StepEntry* const left = stepOf(former[i]);
        if (!left) continue;
        // Behind the footstep that it led to lies another one.
        const StepEntry* const reached = i + 1 < int(former.size()) ? stepOf(former[i + 1]) : nullptr;
        const int start = left->End(), end = reached ? reached->start : INT_MAX;
        // A gap that ended the motion counts as 0 long. That makes it a jump below, so it is
        // looked at only if a free-form period began with it.
        const int was = i + 1 < int(former.size()) ? former[i + 1].time - former[i].time : 0;
        // A gap of 40 gait frames that has 15 left is no jump, as 15 isn't more than half of 40.
        // With 25 left it is one, and then matters only if something was posed freely from its
        // start.
        const bool wasJump = was < kLongestJump || end - start > was / 2;
        if (wasJump && !starts.contains(former[i].time)) continue;
        const bool isOpen = VisitFreeFormPeriods(footsteps, [=](const FreeFormPeriod& period) {
            return start <= period.start && period.start < end;
        });
        // The test for haste updates the scratch motion, which is why the record can't be const
        // here.
        if (!isOpen || (end - start < was && IsInHaste(record, i))) closed.insert(i);
    }
    return closed;
}

void FormerGaps::ReturnToWay(SkeletonRecord& record, const std::function<bool(int)>& returns,
                             const std::function<bool(int)>& losesAside) const {
    HorizontalKeyList& path = record.horizontalKeys;
    const SharedList<Key>& keys = path.track->keys;
    const int count = int(path.records.size());
    int from = INT_MAX, to = 0;
    for (int k = 0; k < count; ++k) {
        if (!returns(k)) continue;
        HorizontalKeyRecord& key = path.records.Edit(k);
        // The place has to match exactly, fraction included, so a pose is found only while its key
        // has kept its place in the gait.
        const auto pose = poses.find({keys[k].footstepIndex, keys[k].footstepFraction});
        if (pose != poses.end()) {
            key.polarAngle = pose->second.polarAngle;
            key.polarDistance = pose->second.polarDistance;
        } else {
            // What lay ahead or behind goes, and what lay to the side may stay: 30 degrees at
            // distance 2 leave 1 aside, so the key gets 90 degrees at distance 1. The other side
            // gives minus 90 degrees, as the distance carries no sign.
            const float aside = losesAside(k) ? 0 : std::sin(key.polarAngle) * key.polarDistance;
            key.polarAngle = std::copysign(kPi / 2, aside);
            key.polarDistance = std::abs(aside);
        }
        from = std::min(from, keys[k].time);
        to = keys[k].time;
    }
    // The keys beside a pose may have come nearer to it.
    for (int k = 1; k + 1 < count; ++k) {
        if (keys[k].posedBy != PosedBy::Animator || keys[k].time < from || keys[k].time > to) continue;
        // Both spans stop a tick short of the pose, so the animator's own key lies outside them.
        JoinBesidePath(path, keys[k - 1].time, keys[k].time - 1);
        JoinBesidePath(path, keys[k].time + 1, keys[k + 1].time);
    }
    // If no key returned, the range is still INT_MAX to 0 and nothing is joined.
    if (from <= to) JoinBesidePoses(path, record.footsteps, from, to);
}

}  // namespace kavel
