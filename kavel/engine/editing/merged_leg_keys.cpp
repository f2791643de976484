#include "kavel/engine/editing/merged_leg_keys.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "kavel/engine/editing/merged_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// The keys of a leg from a lift-off to the next touch-down, and when it swings.
struct Swing {
    Swing(const LimbKeyList& list, int key) : first(key), last(key) {
        const auto isInAir = [&](int k) { return list.records[k].footstepPhase == InAir; };
        const int count = int(list.records.size());
        while (first > 0 && isInAir(first - 1)) --first;
        while (last + 1 < count && isInAir(last + 1)) ++last;
        start = list.track->keys[std::max(first - 1, 0)].time;
        end = list.track->keys[std::min(last + 1, count - 1)].time;
    }
    bool IsRecorded(const LimbKeyList& list) const {
        return std::any_of(list.track->keys.begin() + first, list.track->keys.begin() + last + 1, IsNobodys);
    }

    int first, last;
    int start, end;
};

// A foot that is held until a moment before a footstep, as the animator posed it, leaves the ground behind
// that. The footsteps alone know of no such swing: it keeps its keys, or the foot would be held on.
void KeepWayFromPosedFoot(LimbKeyList& out, const LimbKeyList& former, const NewRange& range) {
    for (int next = int(out.records.size()) - 1; next > 0; --next) {
        const int held = out.track->keys[next - 1].time, landing = out.track->keys[next].time;
        if (out.records[next].footstepPhase != TouchDown || out.records[next - 1].ikBlend == 0 ||
            !range.footsteps.IsInFreeFormPeriod(held))
            continue;
        const int first = former.track->FindKeyAfterTime(held);
        int i = first;
        for (; i < int(former.records.size()) && former.records[i].footstepPhase == InAir; ++i) {
            if (former.track->keys[i].time >= landing) break;
            InsertKeyOf(out, former, i);
        }
        // It now comes down before the only one.
        const int middle = RoundToFrame((held + landing) / 2);
        if (i == first && i < int(former.records.size()) && former.records[i].footstepPhase == InAir &&
            held < middle && middle < landing) {
            out.InsertKey(former.records[i], next, middle);
            out.track->keys.Set(next, &Key::posedBy, former.track->keys[i].posedBy);
        }
    }
}

// A recorded leg that leaves the ground and comes down when it did swings as it did, with all keys.
void KeepUnchangedSwings(LimbKeyList& out, const LimbKeyList& former, const NewRange& range) {
    for (int k = 0; k < int(former.records.size()); ++k) {
        if (former.records[k].footstepPhase != InAir) continue;
        const Swing swing(former, k);
        k = swing.last;
        if (!swing.IsRecorded(former)) continue;
        const int next = out.track->FindKeyAfterTime(swing.start);
        if (next >= int(out.records.size()) || out.records[next].footstepPhase != InAir) continue;
        const Swing now(out, next);
        if (now.start != swing.start || now.end != swing.end) continue;
        for (int i = now.last; i >= now.first; --i)
            if (range.Contains(out.track->keys[i].time)) out.DeleteKey(i);
        for (int i = swing.first; i <= swing.last; ++i)
            if (range.Contains(former.track->keys[i].time)) InsertKeyOf(out, former, i);
    }
}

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
            if (time == end && 2 * (end - keys[last].time) >= KavGetTicksPerFrame()) continue;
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
                  const NewRange& range, int side) {
    MergeKeys(out, former, regenerated, range);
    if (former.records.empty()) return;
    KeepWayFromPosedFoot(out, former, range);
    KeepUnchangedSwings(out, former, range);
    KeepPosesOnFootsteps(out, former, range);
    KeepPosesAtStepEnds(out, former, range);
    KeepPosesInAir(out, former, range, side);
}

void BeginAsNew(LimbKeyList& out, const LimbRecord& regenerated, const FootprintTrack& footsteps, int side) {
    if (footsteps.sideLists[side].empty() || out.records.empty()) return;
    const int landing = footsteps.sideLists[side].front().start;
    if (out.track->keys[0].time < landing) return;
    for (int i = 0;
         i < int(regenerated.keys.records.size()) && regenerated.keys.track->keys[i].time < landing; ++i)
        InsertKeyOf(out, regenerated.keys, i);
}

}  // namespace kavel
