// What the feet do at a time, and the periods in free form between footsteps.
#include <algorithm>
#include <array>
#include <climits>
#include <ranges>
#include <utility>

#include "kavel/engine/rig/footprint_track.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Needs the list sorted by start. A step that begins exactly at this time counts as started.
int CountStartedSteps(const StepList& steps, int time) {
    const auto next = std::partition_point(steps.begin(), steps.end(),
                                           [time](const StepEntry& entry) { return entry.start <= time; });
    return int(next - steps.begin());
}

// The last step that began by then, or the first of all.
const StepEntry& StepAt(const StepList& steps, int time) {
    return steps[std::max(CountStartedSteps(steps, time) - 1, 0)];
}

}  // namespace

int FootprintTrack::GetPhaseAt(int side, int time) const {
    const StepList& steps = sideLists[side];
    // Before the first step StepAt would return that step, so this case has to be settled first.
    if (steps.empty() || time < steps.front().start) return InAir;
    const StepEntry& entry = StepAt(steps, time);
    // A step from 100 to 300 gives TouchDown at 100, OnGround at 200, LiftOff at 300 and InAir at
    // 301.
    if (time == entry.start) return TouchDown;
    if (time == entry.End()) return LiftOff;
    return time < entry.End() ? OnGround : InAir;
}

int FootprintTrack::GetFootstepIndexAt(int side, int time) const {
    return sideLists[side].empty() ? -1 : StepAt(sideLists[side], time).step;
}

void FootprintTrack::GetSurroundingSteps(int side, int time, int* previousEnd, int* nextStart,
                                         int* previousStep, int* nextStep) const {
    const StepList& steps = sideLists[side];
    if (steps.empty()) return;
    // The first step that starts after the time. With steps 0 to 300 and 500 to 800, time 350
    // yields 300 and 500. Before the first step both neighbours are that step.
    const int next = CountStartedSteps(steps, time);
    // Once the last step has begun there is no next one: both times are its start and both steps
    // are itself. Without any steps the outputs stay untouched.
    if (next == int(steps.size())) {
        *previousEnd = *nextStart = steps.back().start;
        *previousStep = *nextStep = steps.back().step;
        return;
    }
    const StepEntry& previous = steps[std::max(next - 1, 0)];
    *previousEnd = previous.End();
    *nextStart = steps[next].start;
    *previousStep = previous.step;
    *nextStep = steps[next].step;
}

void FootprintTrack::GetStepQuad(int side, int time, int* s0, int* s1, int* s2, int* s3) const {
    const StepList& steps = sideLists[side];
    if (steps.empty()) return;
    const int last = int(steps.size()) - 1;
    // Held to the last slot, so steps repeat at the ends instead of running out. With three steps,
    // the slots are 0, 1, 2, 2 from the start of the second on, and they stay so during the third.
    const int next = std::min(CountStartedSteps(steps, time), last);
    *s0 = steps[std::max(next - 2, 0)].step;
    *s1 = steps[std::max(next - 1, 0)].step;
    *s2 = steps[next].step;
    *s3 = steps[std::min(next + 1, last)].step;
}

void FootprintTrack::GetStepPositionAt(Point& out, int side, int time) const {
    if (sideLists[side].empty()) return;
    out = positions[StepAt(sideLists[side], time).step];
}

float FootprintTrack::GetHeadingAt(int side, int time) const {
    // A foot without steps borrows the heading of the other one. The sign is opposite to the
    // stored headings.
    const StepList& steps = sideLists[sideLists[side].empty() ? 1 - side : side];
    return steps.empty() ? 0 : -headings[StepAt(steps, time).step];
}

float FootprintTrack::GetGroundHeightAt(int time) const {
    if (count == 0) return 0;
    if (time < 0) return positions[0].y;
    // Takes the lower index of the two feet's first unfinished steps, so in the air it is the
    // footstep to come. If all have ended, the last one remains.
    int i = count - 1;  // the first footstep that hasn't ended
    std::array<const StepEntry*, 2> next = {};
    for (int side = 0; side < 2; ++side) {
        const StepList& steps = sideLists[side];
        const auto found = std::partition_point(
            steps.begin(), steps.end(), [time](const StepEntry& entry) { return entry.End() <= time; });
        if (found == steps.end()) continue;
        next[side] = &*found;
        i = std::min(i, found->step);
    }
    // While the lists are edited a footstep may be in neither of them.
    const bool isOnNext = i + 1 < count && std::ranges::any_of(next, [i, time](const StepEntry* entry) {
                              return entry && entry->step == i + 1 && entry->start <= time;
                          });
    // Where steps overlap, the later one counts as soon as it has begun: if footstep 0 ends at 300
    // and footstep 1 starts at 250, time 260 already gives the height of footstep 1.
    return positions[isOnNext ? i + 1 : i].y;
}

int FootprintTrack::FindOppositeStep(int footstep) const {
    const int side = sides[footstep];
    // Later footsteps are preferred, and the search turns back only when none of the other side
    // follows; -1 means that just one side has footsteps.
    for (int i = footstep; i < count; ++i)
        if (sides[i] != side) return i;
    for (int i = footstep - 1; i >= 0; --i)
        if (sides[i] != side) return i;
    return -1;
}

bool FootprintTrack::GetFreeFormPeriod(int footstep, int* start, int* end, int* next) const {
    // Nothing follows the last footstep, so it can't have a period behind it.
    if (footstep < 0 || footstep >= count - 1) return false;
    const StepEntry& entry = EntryOf(footstep);
    *start = entry.End();
    if (entry.duration < 1) return false;

    const int opposite = FindOppositeStep(footstep);
    int support;
    if (opposite >= 0 &&
        FindSupportAt(sideLists[int(sides[opposite])], sideSlots[opposite], *start, &support))
        return false;
    const StepList& steps = sideLists[int(sides[footstep])];
    const size_t following = size_t(sideSlots[footstep]) + 1;
    // The same foot is down again by then, so there is no gap. Outputs may be partly written when
    // false is returned.
    if (following < steps.size() && steps[following].start <= *start) return false;

    // The period lasts until a frame before the next touchdown: an end at 1000 and a next start at
    // 1800 give 1000 to 1640 with frames of 160.
    for (int i = footstep; i < count; ++i)
        if (EntryOf(i).start > *start) {
            *end = EntryOf(i).start - GetTicksPerFrame();
            *next = i;
            return true;
        }
    return false;
}

bool FootprintTrack::IsInFreeFormPeriod(int time) const {
    if (allFreeForm) return true;
    return VisitFreeFormPeriods(*this, [time](const FreeFormPeriod& period) {
        // Covers the last frame up to the touchdown too, but neither the lift-off nor the
        // touchdown itself: for 1000 to 1640 that is 1001 to 1799.
        return time > period.start && time < period.end + GetTicksPerFrame();
    });
}

bool FootprintTrack::FindFreeFormPeriodAt(int time, int* start, int* end, int* footstep, int* next) const {
    return VisitFreeFormPeriods(*this, [&](const FreeFormPeriod& period) {
        // Narrower than IsInFreeFormPeriod: the last frame before the touchdown is not included.
        if (time <= period.start || time > period.end) return false;
        *start = period.start;
        *end = period.end;
        *footstep = period.footstep;
        *next = period.next;
        return true;
    });
}

bool FootprintTrack::IsInFreeFormStep(int time) const {
    if (!freeFormSteps.AnySet()) return false;
    // This concerns the time on the ground of marked footsteps, with both ends included, and not
    // the gaps behind them.
    for (int i = 0; i < count; ++i)
        if (freeFormSteps.Test(i) && time >= EntryOf(i).start && time <= EntryOf(i).End()) return true;
    return false;
}

void FootprintTrack::StoreFreeFormPeriods() {
    // Must come first, since it compares the periods stored last time, which are wiped next, with
    // the present ones.
    MoveFreeFormFlags();
    std::ranges::fill(freeFormStart, 0);
    std::ranges::fill(freeFormEnd, 0);
    VisitFreeFormPeriods(*this, [this](const FreeFormPeriod& period) {
        // Stored at the footstep just before the touchdown, which needn't be the one that lifted
        // last. An end above zero marks a stored period.
        freeFormStart[period.next - 1] = period.start;
        freeFormEnd[period.next - 1] = period.end;
        return false;
    });
}

std::vector<Interval> FootprintTrack::GetStoredFreeFormPeriods() const {
    std::vector<Interval> periods;
    for (int i = 0; i < count; ++i)
        if (freeFormEnd[i] > 0) periods.emplace_back(freeFormStart[i], freeFormEnd[i]);
    return periods;
}

// Sets all marks anew: a footstep is marked if the period behind it shares at least one tick with
// a former one. Both arguments of the comparison include their ends.
void FootprintTrack::KeepFreeFormPeriods(const std::vector<Interval>& former) {
    const auto wasFree = [&former](int start, int end) {
        return std::ranges::any_of(former, [start, end](const Interval& period) {
            return period.Start() <= end && start <= period.End();
        });
    };
    for (int i = 0; i < count; ++i) {
        int start, end, next;
        const bool isFree =
            !former.empty() && GetFreeFormPeriod(i, &start, &end, &next) && wasFree(start, end);
        isFree ? freeFormSteps.Set(i) : freeFormSteps.Clear(i);
    }
    // With these at zero, MoveFreeFormFlags finds nothing to move and the marks just set survive.
    std::ranges::fill(freeFormEnd, 0);  // the stored ones are of other footsteps
    StoreFreeFormPeriods();
}

// Whichever foot is the last to leave the ground, and whenever that is, a period lies between the same two
// footsteps. Where one of them came to its other side, it is still there for most of its time.
void FootprintTrack::MoveFreeFormFlags() {
    int first = 0;  // of the footsteps that came down since the period before
    for (int last = 0; last < count; ++last) {
        if (freeFormEnd[last] <= 0) continue;
        // Advances first even if this period is skipped below, so that each stored period looks
        // only at its own footsteps.
        const int from = std::exchange(first, last + 1);
        const auto isMarked = [this](int i) { return freeFormSteps.Test(i); };
        const auto before = std::views::iota(from, last + 1);
        if (std::ranges::none_of(before, isMarked)) continue;

        const Interval was(freeFormStart[last], freeFormEnd[last]);
        // A period before the same touchdown wins outright. Another must overlap the former one
        // and be longer than half of it: for 1000 to 1800, longer than 400.
        int found = -1, longest = (was.End() - was.Start()) / 2;
        std::vector<int> starts(count, -1);  // of the period behind each footstep
        for (int i = 0; i < count; ++i) {
            int start, end, next;
            if (!GetFreeFormPeriod(i, &start, &end, &next)) continue;
            starts[i] = start;
            const bool isThere = start <= was.End() && was.Start() <= end;
            const int length = next == last + 1 ? INT_MAX : isThere ? end - start : 0;
            if (length > longest) found = i, longest = length;
        }
        // Marks that don't lead to the period found are dropped; if none was found, all of these
        // are.
        for (int i : before)
            if (found < 0 || starts[i] != starts[found]) freeFormSteps.Clear(i);
        if (found < 0) continue;  // there is no time for it any more
        // Both feet may leave the ground together: one mark is enough.
        const auto isMarkedThere = [&](int i) { return isMarked(i) && starts[i] == starts[found]; };
        // If the footstep that now leads to the period had no mark, it gets one here, and the
        // period stays free.
        if (std::ranges::none_of(std::views::iota(0, count), isMarkedThere)) freeFormSteps.Set(found);
    }
}

}  // namespace kavel
