// The gait: one time line of both feet, made from the side lists.
#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/body/body_segments.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/rig/footprint_track.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int kLastTransitionFrames = 200;

constexpr int SideBit(int side) {
    return 1 << side;
}

// The step that a side is on, or waits for, while time goes on.
struct SideSweep {
    const StepEntry* Current() const { return slot < int(steps->size()) ? &(*steps)[slot] : nullptr; }
    void LeaveFinishedSteps(int time) {
        while (Current() && Current()->End() <= time) ++slot;
    }
    bool IsDown(int time) const { return Current() && time >= Current()->start && time < Current()->End(); }
    // After the last step that one stays.
    int LastSlot() const { return std::clamp(slot, 0, std::max(int(steps->size()) - 1, 0)); }

    const StepList* steps;
    int slot = 0;
};

std::vector<GaitTransition> BuildTransitions(const StepList sideLists[2], int startTime) {
    std::vector<GaitTransition> transitions;
    SideSweep sweeps[2] = {{&sideLists[0]}, {&sideLists[1]}};
    const int frame = GetTicksPerFrame();
    int previousSupport = -1;
    for (int time = startTime - frame;;) {
        for (SideSweep& sweep : sweeps) sweep.LeaveFinishedSteps(time);
        int eventTimes[2] = {0, 0};
        bool found = false;
        int next = 0;
        for (int side = 0; side < 2; ++side) {
            const StepEntry* entry = sweeps[side].Current();
            if (!entry) continue;
            eventTimes[side] = entry->start > time ? entry->start : entry->End();
            next = found ? std::min(next, eventTimes[side]) : eventTimes[side];
            found = true;
        }
        if (!found) break;

        GaitTransition transition;
        // Of two events at one time a touch-down counts, since most keys lie there, and else that of side 1.
        bool touchesDown = false;
        for (int side = 0; side < 2; ++side) {
            if (!sweeps[side].Current() || eventTimes[side] != next) continue;
            const bool liftOff = next == sweeps[side].Current()->End();
            if (liftOff && touchesDown) continue;
            touchesDown = !liftOff;
            transition.eventSide = side;
            transition.liftOff = liftOff;
        }
        for (int side = 0; side < 2; ++side)
            if (sweeps[side].IsDown(next)) transition.support |= SideBit(side);
        time = next;
        if (transition.support == previousSupport) continue;
        previousSupport = transition.support;
        transition.time = time;
        transition.slot0 = sweeps[0].LastSlot();
        transition.slot1 = sweeps[1].LastSlot();
        transitions.push_back(transition);
    }
    // Keys keep their part of a transition. So the frame behind it is the same one at every rate.
    for (size_t i = 0; i < transitions.size(); ++i)
        transitions[i].length = i + 1 < transitions.size()
                                    ? transitions[i + 1].time - transitions[i].time + kGaitFrame
                                    : kLastTransitionFrames * kGaitFrame;
    return transitions;
}

// Running and jumping: both feet leave the ground, but not at the end of the footsteps.
void MarkFlights(std::vector<GaitTransition>& transitions) {
    const int count = int(transitions.size());
    const auto isMarked = [&](int i) { return transitions[i].flightMark != 0; };
    for (int i = 2; i <= count - 2; ++i)
        if (transitions[i].support == 0)
            for (int k = i - 1; k <= i + 1; ++k) transitions[k].flightMark = 1;
    if (count <= 4) return;
    // Short gaps between flights belong to them, unless the feet take a step there.
    const auto isStep = [&](int i) {
        const int before = transitions[i - 1].support, after = transitions[i + 1].support;
        return transitions[i].support == (SideBit(0) | SideBit(1)) &&
               before + after == transitions[i].support;
    };
    for (int i = 2; i < count - 2; ++i)
        if (!isStep(i - 1) && !isStep(i) && !isStep(i + 1) &&
            ((isMarked(i - 1) && isMarked(i + 1)) || (isMarked(i - 2) && isMarked(i + 2))))
            transitions[i].flightMark = 1;
}

int PhaseAtTransition(int side, int before, int after) {
    const bool wasDown = before & SideBit(side);
    if (after & SideBit(side)) return wasDown ? OnGround : TouchDown;
    return wasDown ? LiftOff : InAir;
}

std::vector<StepSegment> BuildSegments(const std::vector<GaitTransition>& transitions) {
    std::vector<StepSegment> segments;
    int before = 0;
    for (const GaitTransition& transition : transitions) {
        const int support = transition.support;
        StepSegment segment;
        segment.time = transition.time;
        segment.flightMark = transition.flightMark;
        segment.slot0 = transition.slot0;
        segment.slot1 = transition.slot1;
        segment.length = transition.length;
        segment.support = support;
        segment.phase0 = PhaseAtTransition(0, before, support);
        segment.phase1 = PhaseAtTransition(1, before, support);
        segments.push_back(segment);
        const int length = transition.length - kGaitFrame;
        int middle = length / 2;
        // Over feet that stand long the body is still from this time on, until as long before they go.
        const bool lands = segment.phase0 == TouchDown && segment.phase1 == TouchDown;
        const int swaying = (lands ? 20 : 10) * kGaitFrame;
        const bool standsStill = support == (SideBit(0) | SideBit(1)) && middle > swaying;
        if (standsStill) {
            middle = swaying;
            segment.flightMark = 0;
        }
        segment.phase0 = support & SideBit(0) ? OnGround : InAir;
        segment.phase1 = support & SideBit(1) ? OnGround : InAir;
        segment.time = transition.time + middle;
        segments.push_back(segment);
        if (standsStill) {
            segment.time = transition.time + length - swaying;
            segments.push_back(segment);
        }
        before = support;
    }
    // Nothing happens any more after the last footstep.
    if (!segments.empty()) segments.pop_back();
    return segments;
}

// A foot that lands or is lifted a moment before the other one does so with it.
std::vector<GaitTransition> JoinJumps(const FootprintTrack& track, float legLength) {
    constexpr int kBothFeet = SideBit(0) | SideBit(1), kMoment = 4 * kGaitFrame;
    constexpr float kBeside = 0.4f;  // in leg lengths: one that lands farther ahead takes a step
    constexpr float kAside = 0.5f;   // who jumps may stand with the feet wide apart
    std::vector<GaitTransition> transitions = track.transitions;
    const auto areBeside = [&](const GaitTransition& transition) {
        const int a = track.sideLists[0][transition.slot0].step,
                  b = track.sideLists[1][transition.slot1].step;
        const Point &from = track.positions[b], &to = track.positions[a];
        const float x = to.x - from.x, z = to.z - from.z;
        const float c = std::cos(track.headings[a]), s = std::sin(track.headings[a]);
        return std::hypot(x * c - z * s, kAside * (x * s + z * c)) < kBeside * legLength;
    };
    // Nobody goes back for a foot that leaves a moment after the next one: he flies off from that.
    const auto standsBehind = [&](const GaitTransition& transition) {
        const int right = track.sideLists[0][transition.slot0].start,
                  left = track.sideLists[1][transition.slot1].start;
        return transition.support == SideBit(0) ? right < left : left < right;
    };
    for (size_t i = transitions.size(); i-- > 1;) {
        if (i + 2 >= transitions.size()) continue;
        GaitTransition &one = transitions[i], &next = transitions[i + 1];
        const int before = transitions[i - 1].support;
        const bool lands = before == 0 && next.support == kBothFeet;
        const bool takesOff = before == kBothFeet && next.support == 0;
        if (next.time - one.time >= kMoment || (!lands && !takesOff)) continue;
        if (!areBeside(one)) {
            if (!takesOff || !standsBehind(one)) continue;
            one.support ^= kBothFeet;
            next.slot0 = one.slot0;
            next.slot1 = one.slot1;
            continue;
        }
        if (lands) {
            one.support = kBothFeet;
            one.length += next.length - kGaitFrame;
            transitions.erase(transitions.begin() + long(i) + 1);
        } else {
            next.slot0 = one.slot0;
            next.slot1 = one.slot1;
            transitions[i - 1].length += one.length - kGaitFrame;
            transitions.erase(transitions.begin() + long(i));
        }
    }
    return transitions;
}

// At the end the body comes over the foot that stands, however long it does so. Farther behind it would sink
// as that foot lands ahead.
void ComeOverLastFoot(std::vector<StepSegment>& segments) {
    constexpr int kOnItsWay = 10 * kGaitFrame;
    const int count = int(segments.size());
    if (count < 3) return;
    StepSegment& stand = segments[count - 2];
    if (stand.support == SideBit(0) || stand.support == SideBit(1))
        stand.time = std::min(stand.time, segments[count - 3].time + kOnItsWay);
}

struct SegmentAtTime {
    const StepSegment* segment = nullptr;  // the first one not before the time, or the last of all
    int support = 0;                       // at the time itself
    int supportBefore = 0;                 // just before it, for a foot that is leaving the ground
};

SegmentAtTime FindSegment(const std::vector<StepSegment>& segments, int time) {
    if (segments.empty()) return {};
    const auto found = std::partition_point(
        segments.begin(), segments.end(), [time](const StepSegment& segment) { return segment.time < time; });
    if (found == segments.end()) return {&segments.back(), segments.back().support, segments.back().support};
    const int before = found == segments.begin() ? found->support : found[-1].support;
    return {&*found, found->time == time ? found->support : before, before};
}

}  // namespace

void FootprintTrack::Rebuild() {
    if (count == 0) return;
    transitions = BuildTransitions(sideLists, GetStartTime());
    MarkFlights(transitions);
    segments = BuildSegments(transitions);
    // Leg keys may give a foot other steps than it has footsteps, which are then found anew.
    bool haveTimes = true;
    for (int i = 0; i < count; ++i) {
        const StepList& steps = sideLists[int(sides[i])];
        haveTimes &= sideSlots[i] < int(steps.size()) && steps[sideSlots[i]].step == i;
    }
    if (haveTimes) StoreFreeFormPeriods();
}

std::vector<StepSegment> GetSegmentsOfBody(const FootprintTrack& track, float legLength) {
    std::vector<GaitTransition> joined = JoinJumps(track, legLength);
    const auto& support = &GaitTransition::support;
    std::vector<StepSegment> segments = track.segments;
    if (!std::ranges::equal(joined, track.transitions, {}, support, support)) {
        for (GaitTransition& transition : joined) transition.flightMark = 0;
        MarkFlights(joined);
        segments = BuildSegments(joined);
    }
    ComeOverLastFoot(segments);
    return segments;
}

bool FootprintTrack::TransitionsUnchanged() const {
    return std::equal(transitions.begin(), transitions.end(), savedTransitions.begin(),
                      savedTransitions.end(), [](const GaitTransition& a, const GaitTransition& b) {
                          return a.slot0 == b.slot0 && a.slot1 == b.slot1 && a.support == b.support &&
                                 a.flightMark == b.flightMark;
                      });
}

void FootprintTrack::FindSegmentAt(int time, int side, int* slot, int* step, int* support) const {
    const SegmentAtTime found = FindSegment(segments, time);
    if (sideLists[side].empty() || !found.segment) return;
    *slot = side == 0 ? found.segment->slot0 : found.segment->slot1;
    *step = sideLists[side][*slot].step;
    const int phase = side == 0 ? found.segment->phase0 : found.segment->phase1;
    *support = phase == LiftOff ? found.supportBefore : found.support;
}

void FootprintTrack::FindSegmentAtBoth(int time, int slots[2], int steps[2], int* support) const {
    for (int side = 0; side < 2; ++side) FindSegmentAt(time, side, &slots[side], &steps[side], support);
    const SegmentAtTime found = FindSegment(segments, time);
    if (!found.segment) return;
    const bool isLiftOff = found.segment->phase0 == LiftOff || found.segment->phase1 == LiftOff;
    *support = isLiftOff ? found.supportBefore : found.support;
}

void FootprintTrack::RecordKeyTransitions(KeyTrack& track) const {
    if (transitions.empty()) return;
    size_t i = 0;
    for (Key& key : track.keys.EditAll()) {
        while (i + 1 < transitions.size() && transitions[i + 1].time <= key.time) ++i;
        key.footstepFraction = float(key.time - transitions[i].time) / float(transitions[i].length);
        key.footstepIndex = int(i);
    }
}

}  // namespace kavel
