// Footsteps come, go and change places.
#include <algorithm>
#include <climits>
#include <utility>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footprint_track.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// The bit arrays are written through Set and Clear, so a copied or swapped state has to pass
// through this choice.
void AssignBit(BitArray& bits, int i, bool on) {
    on ? bits.Set(i) : bits.Clear(i);
}

void SwapBits(BitArray& bits, int a, int b) {
    const bool wasSet = bits.Test(a);
    AssignBit(bits, a, bits.Test(b));
    AssignBit(bits, b, wasSet);
}

// Gives a footstep another index; those between move up.
void MoveFootstep(FootprintTrack& track, int from, int to) {
    // Neighbours are swapped all the way, so those passed shift by one against the move: from 5 to
    // 2 turns 2, 3, 4 into 3, 4, 5.
    const int step = from < to ? 1 : -1;
    const auto move = [&](auto& array) {
        for (int i = from; i != to; i += step) std::swap(array[i], array[i + step]);
    };
    move(track.positions);
    move(track.headings);
    move(track.supportHeadings);
    move(track.freeFormStart);
    move(track.freeFormEnd);
    move(track.matrices);
    for (BitArray* bits : {&track.startSelected, &track.endSelected, &track.activeSteps, &track.keyedSteps,
                           &track.freeFormSteps})
        for (int i = from; i != to; i += step) SwapBits(*bits, i, i + step);
    // The entries keep their places in the lists; only the footstep numbers in them follow the
    // move.
    for (StepList& steps : track.sideLists)
        for (StepEntry& entry : steps)
            if (entry.step == from)
                entry.step = to;
            else if (entry.step >= std::min(from, to) && entry.step <= std::max(from, to))
                entry.step -= step;
    // sides and sideSlots weren't moved above. They are derived from the lists here, even when
    // from equals to, which InsertStep relies on when it appends.
    track.RebuildSideIndex();
}

// The last footstep of a side before an index; -1: none.
int LastStepBefore(const FootprintTrack& track, int index, int side) {
    int i = std::min(index, track.count) - 1;
    while (i >= 0 && track.sides[i] != side) --i;
    return i;
}

// As they are before an edit.
std::vector<Interval> FindFreeFormPeriods(FootprintTrack& track) {
    track.StoreFreeFormPeriods();
    return track.GetStoredFreeFormPeriods();
}

// This only appends to the side list, so callers go through the footsteps in rising order and call
// RebuildSideIndex afterwards. activeSteps is left to them: ExtractRange copies it, SpliceRange
// sets it.
void CopyFootstep(const FootprintTrack& from, int i, FootprintTrack& to, int k, int timeOffset) {
    LayFootstepAs(to, k, from, i);
    to.supportHeadings[k] = from.supportHeadings[i];
    AssignBit(to.freeFormSteps, k, from.freeFormSteps.Test(i));
    const StepEntry& entry = from.EntryOf(i);
    to.sideLists[int(from.sides[i])].push_back({entry.start + timeOffset, entry.duration, k});
}

}  // namespace

bool FootprintTrack::InsertStep(int index, int side, int start, int duration, const Point& position,
                                float heading) {
    if (index < 0 || index > count || side < 0 || side > 1) return false;
    const int before = LastStepBefore(*this, index, side);
    // The slot right behind this side's last step before index, found while sideSlots still fits
    // the lists.
    const int slot = before < 0 ? 0 : sideSlots[before] + 1;
    const int last = count;
    // Taken before anything changes, because KeepFreeFormPeriods compares them with the periods
    // that exist afterwards.
    const std::vector<Interval> freePeriods = FindFreeFormPeriods(*this);
    SetCount(count + 1);
    positions[last] = position;
    headings[last] = heading;
    sideLists[side].insert(sideLists[side].begin() + slot, {start, duration, last});
    MoveFootstep(*this, last, index);
    KeepFreeFormPeriods(freePeriods);
    // The user sets down a foot in a fall, but runs or jumps from one new footstep to the next.
    for (int i = 0; i < count; ++i) {
        int from, to, next;
        // Concerns the gaps before and behind the new footstep, and just those with no active
        // footstep at either end.
        const bool isNew = !activeSteps.Test(i) && GetFreeFormPeriod(i, &from, &to, &next) &&
                           !activeSteps.Test(next) && (i == index || next == index);
        if (isNew) freeFormSteps.Clear(i);
    }
    StoreFreeFormPeriods();
    return true;
}

bool FootprintTrack::DeleteStep(int index) {
    if (index < 0 || index >= count) return false;
    const int last = count - 1;
    const std::vector<Interval> freePeriods = FindFreeFormPeriods(*this);
    // At the end the footstep can be cut off by SetCount. The move also renews sides and
    // sideSlots, which find its entry next.
    MoveFootstep(*this, index, last);
    StepList& steps = sideLists[int(sides[last])];
    steps.erase(steps.begin() + sideSlots[last]);
    SetCount(last);
    // Entries behind the erased one have moved up a slot. The lists must add up to count by now,
    // or the index is left as it was.
    RebuildSideIndex();
    KeepFreeFormPeriods(freePeriods);
    return true;
}

// Finds the touchdown time of a new footstep from the last step of each foot before index; -1 if
// there is neither. With adjust it also changes durations of existing steps, so it is more than a
// query.
int FootprintTrack::ComputeNewStepStart(int index, int side, int gait, int airDuration, int groundDuration,
                                        int doubleSupport, bool adjust, bool noPairing) {
    const int steps[2] = {LastStepBefore(*this, index, 0), LastStepBefore(*this, index, 1)};
    if (steps[0] < 0 && steps[1] < 0) return -1;
    StepEntry* const own = steps[side] < 0 ? nullptr : &EntryOf(steps[side]);
    StepEntry* const other = steps[1 - side] < 0 ? nullptr : &EntryOf(steps[1 - side]);
    // Of two that end together the left one counts.
    const bool ownIsLatest =
        !other || (own && (side == 1 ? own->End() >= other->End() : own->End() > other->End()));
    const bool isAppended = index >= count;
    StepEntry& latest = ownIsLatest ? *own : *other;
    int end = latest.End();
    // A recording may end just as a foot has landed. That stands as long as in the new gait. From a jump both
    // have landed, and leave together.
    const bool hasJumped = own && other && own->start == other->start;
    if (isAppended && gait != Walking && activeSteps.Test(latest.step) && !hasJumped)
        end = std::max(end, latest.start + groundDuration);
    // The test for Jumping below compares other->duration with groundDuration and may already see
    // this stretched value.
    if (adjust) latest.duration = end - latest.start;

    switch (gait) {
        case Walking: {
            // A foot swings while the other stands, less the overlap at both ends: 2400 on the
            // ground with a double support of 480 leaves 1440.
            const int swing = groundDuration - 2 * doubleSupport;
            if (!ownIsLatest) {
                // Behind a motion that ends in mid-stride, as recordings do, this foot still has to swing.
                const int shortest = own && activeSteps.Test(steps[side]) ? swing * 3 / 4 : 1;
                // If the other ends at 4800 with an overlap of 480, this foot lands at 4320. With
                // a swing of 1440 and an active last step it must have ended by 3240, otherwise
                // its own end decides below.
                const int start = other->End() - doubleSupport;
                if (!own || start >= own->End() + shortest) return start;
            }
            // The other one stands meanwhile, also where it has its motion already, unless that goes on.
            const bool mayAdjust = other && (isAppended || !activeSteps.Test(steps[1 - side])) &&
                                   (!ownIsLatest || own->start <= other->start);
            // Lets the other foot stand until doubleSupport and a frame after the new touchdown.
            // With own ending at 1000, 2400 on the ground, an overlap of 480 and frames of 160,
            // the new step starts at 2440 and the other ends at 3080.
            if (adjust && mayAdjust)
                other->duration =
                    std::max(own->End() + groundDuration + GetTicksPerFrame() - other->start - doubleSupport,
                             2 * GetTicksPerFrame());
            // own exists here: without it the other foot was the latest and the branch above has
            // returned.
            return own->End() + swing;
        }
        case Running: return end + airDuration;
        case Jumping: {
            if (ownIsLatest) return end + airDuration;
            // The other foot has landed already. This one lands with it if it was off the ground
            // by about then and the other stands exactly as long as asked; if not, it begins the
            // next jump.
            const bool isFree =
                !own || (other->start > own->End() - GetTicksPerFrame() && other->duration == groundDuration);
            return isFree && !noPairing ? other->start : end + airDuration;
        }
        default: return 0;
    }
}

// The entries keep their places and times and exchange just their footstep numbers. As sides and
// sideSlots are exchanged too, no RebuildSideIndex is needed.
void FootprintTrack::SwapFootsteps(int a, int b) {
    std::swap(EntryOf(a).step, EntryOf(b).step);
    std::swap(positions[a], positions[b]);
    std::swap(headings[a], headings[b]);
    std::swap(supportHeadings[a], supportHeadings[b]);
    std::swap(sides[a], sides[b]);
    std::swap(sideSlots[a], sideSlots[b]);
    std::swap(matrices[a], matrices[b]);
    for (BitArray* bits : {&startSelected, &endSelected, &activeSteps, &keyedSteps}) SwapBits(*bits, a, b);
}

// Swaps neighbours until a pass changes nothing. Without all, a pair needs a selected footstep to
// be swapped. Equal starts must not be swapped, or two feet that land together would change places
// forever.
void FootprintTrack::SortByStartTime(bool all) {
    const auto startOf = [this](int i) { return EntryOf(i).start; };
    for (bool swapped = true; swapped;) {
        swapped = false;
        for (int i = 0; i < count; ++i) {
            if (!all && !IsSelected(i)) continue;
            const int start = startOf(i);
            if (i > 0 && startOf(i - 1) > start) {
                SwapFootsteps(i - 1, i);
                swapped = true;
            }
            if (i + 1 < count && start > startOf(i + 1)) {
                SwapFootsteps(i, i + 1);
                swapped = true;
            }
        }
    }
}

// The copy counts its times from the start of the first footstep, while starts and ends stay in
// the time of this track. An empty range gives an empty copy and zeros.
void FootprintTrack::ExtractRange(FootprintTrack& destination, int first, int last, int starts[2],
                                  int ends[2]) const {
    destination.Clear();
    first = std::max(first, 0);
    last = std::min(last, count - 1);
    if (first > last) {
        for (int side = 0; side < 2; ++side) starts[side] = ends[side] = 0;
        return;
    }

    const int startTime = EntryOf(first).start;
    // A foot's stretch includes the swing behind its step: if its next step starts at 2000, it
    // ends at 1999.
    const auto endBehind = [this](int i) {
        const StepList& steps = sideLists[int(sides[i])];
        const size_t next = size_t(sideSlots[i]) + 1;
        return next < steps.size() ? steps[next].start - 1 : GetEndTime();
    };
    for (int side = 0; side < 2; ++side) {
        int begin = first;
        while (begin < count && sides[begin] != side) ++begin;
        starts[side] = begin < count ? EntryOf(begin).start : startTime;
        // This may find a step before first. A foot with no step up to last takes its end from the
        // other foot's.
        const int end = LastStepBefore(*this, last + 1, side);
        ends[side] = endBehind(end < 0 ? last : end);
    }

    destination.SetCount(last - first + 1);
    for (int i = first; i <= last; ++i) {
        CopyFootstep(*this, i, destination, i - first, -startTime);
        AssignBit(destination.activeSteps, i - first, activeSteps.Test(i));
    }
    destination.RebuildSideIndex();
    destination.StoreFreeFormPeriods();
}

bool FootprintTrack::SpliceRange(const FootprintTrack& base, int index, FootprintTrack& result,
                                 int starts[2]) const {
    if (index < 0 || index >= base.count) return false;
    result.CopyFrom(base);
    const int startTime = base.EntryOf(index).start;
    size_t kept[2];
    for (int side = 0; side < 2; ++side) {
        const int before = LastStepBefore(base, index, side);
        kept[side] = before < 0 ? 0 : base.sideSlots[before] + 1;
        result.sideLists[side].resize(kept[side]);
    }
    // Shrinking first drops the values of the replaced footsteps. Otherwise their freeFormEnd
    // would survive, and MoveFreeFormFlags would move marks by periods that are gone.
    result.SetCount(index);
    result.SetCount(index + count);
    for (int i = 0; i < count; ++i) {
        CopyFootstep(*this, i, result, index + i, startTime);
        result.activeSteps.Set(index + i);
    }
    result.RebuildSideIndex();

    // Both feet came down together: the new footsteps replace both.
    const int other = 1 - base.sides[index];
    const StepList& steps = result.sideLists[other];
    result.StoreFreeFormPeriods();
    // kept goes down with the deletion, since it is also the slot of the first new step, read for
    // starts below.
    if (kept[other] > 0 && steps[kept[other] - 1].start == startTime)
        result.DeleteStep(steps[--kept[other]].step);
    if (result.HasTouchingSteps()) return false;
    for (int side = 0; side < 2; ++side)
        starts[side] =
            kept[side] < result.sideLists[side].size() ? result.sideLists[side][kept[side]].start : startTime;
    return true;
}

void FootprintTrack::SnapTimes() {
    const int frame = GetTicksPerFrame();
    for (StepList& steps : sideLists) {
        int lastEnd = -frame, lastEndBefore = -frame;
        for (StepEntry& step : steps) {
            const int start = step.start, end = step.End();
            step.start = RoundToFrame(start);
            // Steps that were apart stay a frame apart: behind an end at 480, a start rounded to
            // 480 becomes 640 with frames of 160. Steps that touched before aren't parted.
            if (start > lastEndBefore) step.start = std::max(step.start, lastEnd + frame);
            step.duration = RoundToFrame(end) - step.start;
            // In that example an end at 800 would leave 160, so a step that was longer than a
            // frame gets 320.
            if (end - start > frame) step.duration = std::max(step.duration, 2 * frame);
            lastEnd = step.End();
            lastEndBefore = end;
        }
    }
}

}  // namespace kavel
