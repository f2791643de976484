#include "kavel/engine/gait/footstep_times.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

bool IsRange(const FootprintTrack& track, int first, int last) {
    return first >= 0 && last >= 0 && first < track.count && last < track.count;
}

// Keys that were posed freely belong to no footstep, though the other foot's may lie between.
void StayBesideFreeForm(const FootprintTrack& track, int first, int last, int* start, int* end) {
    VisitFreeFormPeriods(track, [&](const FreeFormPeriod& period) {
        const int landing = track.EntryOf(period.next).start;
        if (landing <= track.EntryOf(first).start) *start = std::max(*start, landing);
        if (period.start >= track.EntryOf(last).End()) *end = std::min(*end, period.start);
        return false;
    });
}

// Keys keep their part of the time between two events of the gait, which counts up to a frame behind the next
// one. What lies in the last half frame before that goes along with it, or it would come to lie on the event
// where less time is left.
double PlaceInPeriod(double offset, int former, int now) {
    const int shorter = std::min(former, now), longer = std::max(former, now);
    const double end = shorter - std::min(shorter, kGaitFrame) / 2.0;
    const double ratio = double(longer + kGaitFrame) / (shorter + kGaitFrame);
    const double ratioAtEnd = (longer - end * ratio) / (shorter - end);
    if (now >= former) return offset <= end ? offset * ratio : end * ratio + (offset - end) * ratioAtEnd;
    return offset <= end * ratio ? offset / ratio : end + (offset - end * ratio) / ratioAtEnd;
}

}  // namespace

void GetFootstepRangeTimes(const SkeletonRecord& record, int first, int last, int* start, int* end) {
    const FootprintTrack& track = record.footsteps;
    if (!IsRange(track, first, last)) {
        track.GetTimeRange(start, end);
        return;
    }
    *start = track.EntryOf(first).start;
    if (const int slot = track.sideSlots[first]; slot > 0)
        *start = track.sideLists[track.sides[first]][slot - 1].End();
    else if (first > 0)
        *start = track.EntryOf(first - 1).start;
    const StepList& steps = track.sideLists[track.sides[last]];
    const size_t next = size_t(track.sideSlots[last]) + 1;
    *end = next < steps.size() ? steps[next].start : record.motionEndFrame;
    StayBesideFreeForm(track, first, last, start, end);
}

int GetLatestEnd(const FootprintTrack& track, int first, int last) {
    int end = 0;
    for (int i = first; i <= last; ++i) end = std::max(end, track.EntryOf(i).End());
    return end;
}

void GetFootstepSpanTimes(const SkeletonRecord& record, int first, int last, int* start, int* end) {
    const FootprintTrack& track = record.footsteps;
    *start = 0;
    *end = record.motionEndFrame;
    if (!IsRange(track, first, last)) return;
    *start = track.EntryOf(first).start;
    if (first > 0 && track.sideSlots[first] > 0) *start = std::min(*start, track.EntryOf(first - 1).start);
    *end = GetLatestEnd(track, first, std::min(last + 1, track.count - 1));
}

bool LandsAMomentLater(const FootprintTrack& track, int side) {
    constexpr int kMoment = 4 * kGaitFrame;
    const StepList& steps = track.sideLists[side];
    return !steps.empty() && steps.front().start < track.GetStartTime() + kMoment;
}

// Of feet that landed, or left the ground, at one time the body lands with the first and leaves with the
// last.
int GetTransitionTime(const FootprintTrack& footsteps, int i) {
    const GaitTransition& transition = footsteps.savedTransitions[i];
    const int before = i > 0 ? footsteps.savedTransitions[i - 1].support : 0;
    int time = kGoneTransition;
    for (int side = 0; side < 2; ++side) {
        const bool wasDown = before >> side & 1, isDown = transition.support >> side & 1;
        const bool goesAlong = wasDown != isDown && wasDown == (transition.liftOff != 0);
        if (side != transition.eventSide && !goesAlong) continue;
        const StepList& steps = footsteps.sideLists[side];
        const int slot = side == 1 ? transition.slot1 : transition.slot0;
        if (slot < 0 || slot >= int(steps.size())) continue;
        const int own = transition.liftOff ? steps[slot].End() : steps[slot].start;
        time = time == kGoneTransition ? own : transition.liftOff ? std::max(time, own) : std::min(time, own);
    }
    return time;
}

std::vector<int> GetTransitionTimes(const FootprintTrack& footsteps) {
    std::vector<int> times, present;
    for (int i = 0; i < int(footsteps.savedTransitions.size()); ++i) {
        times.push_back(GetTransitionTime(footsteps, i));
        if (times.back() != kGoneTransition) present.push_back(times.back());
    }
    std::ranges::sort(present);
    auto next = present.begin();
    for (int& time : times)
        if (time != kGoneTransition) time = *next++;
    return times;
}

namespace {

struct FootEvent {
    int time;
    bool isLiftOff;
};

// Each landing and lift-off of a foot, as it was and as it is.
struct FootEvents {
    explicit FootEvents(const FootprintTrack& track);
    std::vector<FootEvent> former, now;
};

FootEvents::FootEvents(const FootprintTrack& track) {
    int before = 0;
    for (const GaitTransition& transition : track.savedTransitions) {
        for (int side = 0; side < 2; ++side) {
            const bool wasDown = before >> side & 1, isDown = transition.support >> side & 1;
            const StepList& steps = track.sideLists[side];
            const int slot = side == 1 ? transition.slot1 : transition.slot0;
            if (wasDown == isDown || slot < 0 || slot >= int(steps.size())) continue;
            former.push_back({transition.time, wasDown});
            now.push_back({wasDown ? steps[slot].End() : steps[slot].start, wasDown});
        }
        before = transition.support;
    }
}

}  // namespace

RetimedFootsteps::RetimedFootsteps(const FootprintTrack& track) {
    auto [former, now] = FootEvents(track);
    // Where feet changed their order, the first of them takes the first time.
    const auto place = [](const FootEvent& event) { return std::pair(event.time, event.isLiftOff); };
    std::ranges::sort(former, {}, place);
    std::ranges::sort(now, {}, place);

    // All of this is the same for the way back: it leads to where the keys were.
    constexpr int kMoment = 2 * kGaitFrame, kMuchLess = 3;
    constexpr int kStep = 10 * kGaitFrame;  // a gap as long has keys of its own
    const int last = int(former.size()) - 1;
    std::vector<bool> stays(former.size(), true);
    for (int i = 0; i < last; ++i) {
        const int was = former[i + 1].time - former[i].time, is = now[i + 1].time - now[i].time;
        const auto [shorter, longer] = std::minmax(was, is);
        if (shorter > 0 && (shorter >= kMoment || kMuchLess * shorter > longer || longer > kStep)) continue;
        // The body lands with the first foot, and leaves the ground with the last one.
        const auto& apart = was > is ? former : now;
        const auto& together = was > is ? now : former;
        const bool bothLeave = together[i].isLiftOff && together[i + 1].isLiftOff;
        const bool bothLand = !together[i].isLiftOff && !together[i + 1].isLiftOff;
        const bool isNextOne = bothLeave  ? apart[i + 1].isLiftOff
                               : bothLand ? apart[i].isLiftOff && !apart[i + 1].isLiftOff
                                          : apart[i].isLiftOff && apart[i + 1].isLiftOff;
        stays[isNextOne || i + 1 == last ? i : i + 1] = false;
    }
    for (int i = 0; i <= last; ++i) {
        if (!stays[i]) continue;
        const Event event{former[i].time, now[i].time};
        if (events.empty() || (event.former > events.back().former && event.now > events.back().now))
            events.push_back(event);
    }
}

int RetimedFootsteps::TimeOf(double formerTime) const {
    const auto next =
        std::ranges::find_if(events, [=](const Event& event) { return event.former > formerTime; });
    if (next == events.begin() || next == events.end()) {
        const int moved = events.empty()         ? 0
                          : next == events.end() ? events.back().now - events.back().former
                                                 : next->now - next->former;
        return int(formerTime + kRoundingError) + moved;
    }
    const Event& last = *std::prev(next);
    const int was = next->former - last.former, is = next->now - last.now;
    const double former = formerTime - last.former, offset = PlaceInPeriod(former, was, is);
    const int time = last.now + int(offset + kRoundingError);
    // A key that comes back to its frame may miss that by rounding.
    const int frame = RoundToFrame(time), formerFrame = RoundToFrame(int(formerTime + 0.5));
    const double rounding = 1 + PlaceInPeriod(former + 1, was, is) - offset;
    const bool isBack =
        was != is && std::abs(formerFrame - formerTime) > 0.5 && std::abs(frame - time) <= rounding;
    return isBack ? frame : time;
}

}  // namespace kavel
