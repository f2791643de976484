#include "kavel/engine/gait/footstep_times.h"

#include <algorithm>

#include "kavel/engine/gait/leg_key_timing.h"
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

// A landing or a lift-off of a foot.
struct FootEvent {
    int time;
    bool isLiftOff;
};

// Which of two neighbours stays when no time is left between them. The body lands with the first foot and
// leaves the ground with the last one.
bool StaysBefore(const FootEvent& one, const FootEvent& next) {
    return !(one.isLiftOff && next.isLiftOff);
}

}  // namespace

RetimedFootsteps::RetimedFootsteps(const FootprintTrack& track) {
    std::vector<FootEvent> former, now;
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
    std::ranges::stable_sort(now, {}, &FootEvent::time);
    const int count = int(former.size());
    std::vector<bool> stays(count, true);
    constexpr int kShort = 2 * kGaitFrame;
    for (int i = 0; i + 1 < count; ++i) {
        const int was = former[i + 1].time - former[i].time, is = now[i + 1].time - now[i].time;
        if (std::min(was, is) > 0 && (std::min(was, is) >= kShort || 3 * std::min(was, is) >= std::max(was, is)))
            continue;
        const std::vector<FootEvent>& apart = was > is ? former : now;
        stays[StaysBefore(apart[i], apart[i + 1]) ? i + 1 : i] = false;
    }
    for (int i = 0; i < count; ++i) {
        if (!stays[i]) continue;
        const Event event{former[i].time, now[i].time};
        if (events.empty() || (event.former > events.back().former && event.now > events.back().now))
            events.push_back(event);
    }
}

int RetimedFootsteps::TimeOf(double formerTime) const {
    if (events.empty()) return int(formerTime + kRoundingError);
    const auto next = std::ranges::find_if(events, [=](const Event& e) { return e.former > formerTime; });
    if (next == events.begin()) return int(formerTime) + next->now - next->former;
    const auto last = std::prev(next);
    if (next == events.end()) return int(formerTime) + last->now - last->former;
    const double part = (formerTime - last->former) / (next->former - last->former);
    return last->now + int(part * (next->now - last->now) + 0.5);
}

void SnapFootstepTimes(FootprintTrack& track) {
    const int frame = GetTicksPerFrame();
    for (StepList& steps : track.sideLists) {
        int lastEnd = -frame, lastEndBefore = -frame;
        for (StepEntry& step : steps) {
            const int start = step.start, end = step.End();
            step.start = RoundToFrame(start);
            if (start > lastEndBefore) step.start = std::max(step.start, lastEnd + frame);
            step.duration = RoundToFrame(end) - step.start;
            if (end - start > frame) step.duration = std::max(step.duration, 2 * frame);
            lastEnd = step.End();
            lastEndBefore = end;
        }
    }
}

}  // namespace kavel
