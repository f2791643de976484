#include "kavel/engine/editing/renewal/merged_leg_keys.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

#include "kavel/engine/editing/renewal/merged_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/limb_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// A recorded foot goes on as it did up to where it lands, while it comes from the same footstep to the same
// one. To another one it swings anew from where it left the ground. With fewer keys it may have none at these
// two moments, and gets new ones.
struct NewRangeOfLeg {
    bool Contains(int time) const {
        const KeyTrack& track = *former.track;
        const int before = track.FindKeyAtOrBeforeTime(time);
        const bool isRecorded =
            before >= 0 && IsNobodys(track.keys[before]) && time <= track.GetLastKeyTime();
        if (!isRecorded) return range.Contains(time);
        const int moment = time - track.HasKeyAtTime(time);  // a key belongs to the way that ends with it
        const auto way = GetWay(range.footsteps, moment);
        return way != GetWay(formerSteps, moment) && moment >= std::min(way.first, range.range.start) &&
               !range.footsteps.IsInFreeFormPeriod(time);
    }

    std::pair<int, int> GetWay(const FootprintTrack& footsteps, int time) const {
        int lifted = 0, landed = 0, from = 0, to = 0;
        footsteps.GetSurroundingSteps(side, time, &lifted, &landed, &from, &to);
        return {lifted, landed};
    }

    const LimbKeyList& former;
    const NewRange& range;
    const FootprintTrack& formerSteps;
    int side;
};

// Somebody may tap with a foot that stands, or lift it.
void KeepPosesOnFootsteps(LimbKeyList& out, const LimbKeyList& former, const NewRange& range) {
    for (int i = 0; i < int(former.records.size()); ++i) {
        const int time = former.track->keys[i].time;
        if (former.track->keys[i].posedBy != PosedBy::Animator ||
            former.records[i].footstepPhase != OnGround || !range.Contains(time))
            continue;
        const int before = out.track->FindKeyAtOrBeforeTime(time);
        const auto stands = [&](int k) {
            return k >= 0 && k < int(out.records.size()) && out.records[k].footstepPhase < InAir;
        };
        if (!stands(before) || out.records[before].footstepPhase == LiftOff || !stands(before + 1)) continue;
        // A new key right beside it would put the foot down at once. Where it comes down or leaves then,
        // there is no time for the pose.
        bool hasTime = true;
        std::vector<int> beside;
        for (int k = out.track->FindKeyAtOrAfterTime(time - kLeadOver + 1); k < int(out.records.size());
             ++k) {
            const int other = out.track->keys[k].time;
            if (other >= time + kLeadOver) break;
            if (!stands(k) || (other != time && former.track->HasKeyAtTime(other))) continue;
            hasTime &= out.records[k].footstepPhase == OnGround;
            beside.push_back(k);
        }
        if (!hasTime) continue;
        for (auto k = beside.rbegin(); k != beside.rend(); ++k) out.DeleteKey(*k);
        InsertKeyOf(out, former, i);
    }
}

// It comes down, or leaves, as it was posed to.
void KeepPosesAtStepEnds(LimbKeyList& out, const LimbKeyList& former, const NewRange& range) {
    for (int i = 0; i < int(former.records.size()); ++i) {
        const Key& key = former.track->keys[i];
        const int phase = former.records[i].footstepPhase;
        if (key.posedBy != PosedBy::Animator || (phase != TouchDown && phase != LiftOff) ||
            !range.Contains(key.time) || !out.track->HasKeyAtTime(key.time))
            continue;
        const int same = out.track->FindKeyAtOrBeforeTime(key.time);
        if (out.records[same].footstepPhase != phase) continue;
        out.DeleteKey(same);
        InsertKeyOf(out, former, i);
    }
}

// On its way a foot may kick, or step over something. Where it leaves its footstep at another time now, or
// comes to another one, it needs a moment to come there. However far that is: it goes along with the body.
void KeepPosesInAir(LimbKeyList& out, const LimbKeyList& former, const NewRange& range, int side) {
    const StepList& steps = range.footsteps.sideLists[side];
    const SharedList<Key>& keys = former.track->keys;
    const auto nextStep = [&](int k) {
        return std::ranges::find_if(steps, [&](const StepEntry& step) { return step.start > keys[k].time; });
    };
    const auto hasTime = [&](int k, int time) { return std::abs(time - keys[k].time) >= kBeside; };
    const auto isKept = [&](int k) {
        if (keys[k].posedBy != PosedBy::Animator || former.records[k].footstepPhase != InAir ||
            !range.Contains(keys[k].time) || StandsOrLeavesAt(steps, keys[k].time))
            return false;
        const auto next = nextStep(k);
        return (next == steps.begin() || hasTime(k, next[-1].End())) &&
               (next == steps.end() || hasTime(k, next->start));
    };
    for (int first = 0; first < int(keys.size()); ++first) {
        if (!isKept(first)) continue;
        int last = first;  // the way from one of his keys to the next is the animator's, too
        for (int k = first + 1; k < int(keys.size()) && k <= last + 2; ++k)
            if (isKept(k) && nextStep(k) == nextStep(first)) last = k;
        const int end = out.track->GetLastKeyTime();
        for (int i = int(out.records.size()) - 1; i >= 0; --i) {
            const int time = out.track->keys[i].time;
            // It still goes on from his last pose to where it ends.
            if (time == end && 2 * (end - keys[last].time) >= GetTicksPerFrame()) continue;
            if (out.records[i].footstepPhase == InAir && out.track->keys[i].posedBy != PosedBy::Animator &&
                keys[first].time - kLeadOver < time && time < keys[last].time + kLeadOver)
                out.DeleteKey(i);
        }
        for (int k = first; k <= last; ++k)
            if (!out.track->HasKeyAtTime(keys[k].time)) InsertKeyOf(out, former, k);
        first = last;
    }
}

}  // namespace

void MergeLegKeys(LimbKeyList& out, const LimbKeyList& former, const LimbKeyList& regenerated,
                  const NewRange& range, const FootprintTrack& formerSteps, int side) {
    MergeKeys(out, former, regenerated, NewRangeOfLeg{former, range, formerSteps, side});
    if (former.records.empty()) return;
    KeepPosesOnFootsteps(out, former, range);
    KeepPosesAtStepEnds(out, former, range);
    KeepPosesInAir(out, former, range, side);
}

}  // namespace kavel
