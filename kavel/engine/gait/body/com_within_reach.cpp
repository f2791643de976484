#include "kavel/engine/gait/body/com_within_reach.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <vector>

#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr size_t kEvent = 2;  // segments: itself and what goes on until the next one

// Whether both feet stay where they are from an event on.
bool ComesToRest(const FootprintTrack& track, size_t segment) {
    for (size_t i = segment; i <= segment + kEvent; ++i)
        if (StandsStill(track, int(i))) return true;
    return std::all_of(track.segments.begin() + segment, track.segments.end(),
                       [](const StepSegment& s) { return s.phase0 < InAir && s.phase1 < InAir; });
}

// Whether a flight ended just now, or begins soon.
bool IsBesideFlight(const FootprintTrack& track, size_t event) {
    const size_t first = std::max(event, kEvent) - kEvent;
    const size_t last = std::min(event + 2 * kEvent, track.segments.size() - 1);
    return std::any_of(&track.segments[first], &track.segments[last] + 1,
                       [](const StepSegment& s) { return s.flightMark != 0; });
}

// How much higher the foot lands than the other one stands.
float GetRiseOfLanding(const FootprintTrack& track, const StepSegment& segment) {
    if (track.sideLists[0].empty() || track.sideLists[1].empty()) return 0;
    const float rise = track.positions[track.sideLists[0][segment.slot0].step].y -
                       track.positions[track.sideLists[1][segment.slot1].step].y;
    return segment.phase0 == TouchDown ? rise : -rise;
}

// Whether no foot comes down any more once one has left.
bool EndsOnOtherFoot(const FootprintTrack& track, size_t event) {
    const StepSegment& segment = track.segments[event];
    return (segment.phase0 == LiftOff || segment.phase1 == LiftOff) &&
           std::none_of(track.segments.begin() + long(event), track.segments.end(),
                        [](const StepSegment& s) { return s.phase0 == TouchDown || s.phase1 == TouchDown; });
}

// How far the body may be from a foot that stands at an event, in leg lengths. Who walks keeps near the foot
// that lands: however long both stand then, he would go down for a far one. A higher one is nearer to the
// hip. For a flight he goes no deeper than in a lunge. Where his feet are too far from
// their middle for both legs he goes as usual, and in the end he comes over the one that stands.
float GetFarthest(const SkeletonRecord& record, size_t event, float feetFromMiddle) {
    constexpr float kHip = 0.87f, kLeaving = 0.65f, kLunge = 0.7f, kLeap = 0.75f, kOutOfReach = 0.95f;
    const FootprintTrack& track = record.footsteps;
    const StepSegment& segment = track.segments[event];
    if (EndsOnOtherFoot(track, event)) return kOutOfReach;
    const bool comesToRest = ComesToRest(track, event);
    if (feetFromMiddle > kOutOfReach && !comesToRest) return INFINITY;
    if (IsBesideFlight(track, event)) return segment.flightMark || comesToRest ? kLeap : kLunge;
    if (segment.phase0 == LiftOff || segment.phase1 == LiftOff) return kLeaving;
    const float rise = GetRiseOfLanding(track, segment) / GetLegLength(record);
    const float hip = kHip - std::clamp(rise, 0.0f, kHip);
    return std::min(std::sqrt(1 - hip * hip), kOutOfReach);
}

// Where the body has to be for its legs to reach the feet that stand at an event: towards the middle between
// them, as far as needed.
Point WithinReach(const SkeletonRecord& record, size_t event, const Point& position) {
    constexpr float kOnItsWay = 0.06f;  // in leg lengths
    const SupportingFeet feet(record.footsteps, record.footsteps.segments[event]);
    if (feet.count == 0) return position;
    const Vec side = feet.count == 2 ? Level(feet.apart) * 0.5f : Vec();  // from the middle to each foot
    const Vec away = Level(position - feet.place);
    const float apart = float(Length(side)), length = GetLegLength(record);
    const float farthest = GetFarthest(record, event, apart / length);
    const float reach = std::max(farthest * length, apart + kOnItsWay * length);
    // Along the way from the middle, until the farther foot is that far away.
    const float square = float(Dot(away, away)), along = std::abs(float(Dot(side, away)));
    if (square + 2 * along + apart * apart <= reach * reach) return position;
    const float part = (std::sqrt(along * along + square * (reach * reach - apart * apart)) - along) / square;
    Point within = position;
    for (int axis : {0, 2}) within[axis] = feet.place[axis] + part * away[axis];
    return within;
}

// Keys where one foot stands, and the other one comes down or leaves. Tells which way these went, by time.
std::map<int, Vec> PlaceWithinReach(SkeletonRecord& record) {
    constexpr float kNoticeable = 0.02f;  // in leg lengths
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    HorizontalKeyList& path = record.horizontalKeys;
    std::map<int, Vec> moved;
    for (size_t i = 1; i + 1 < segments.size(); ++i) {
        const StepSegment& segment = segments[i];
        const auto [phase, later] = std::minmax(segment.phase0, segment.phase1);
        if (phase == later || later == InAir) continue;
        const int time = segment.time;
        const Point position = GetHorizontalPositionAtTime(path, time);
        const Point within = WithinReach(record, i, position);
        const bool isOutOfReach = Distance(position, within) > kNoticeable * GetLegLength(record);
        if (!isOutOfReach && !IsBesideFlight(record.footsteps, i)) continue;
        if (!path.track->HasKeyAtTime(time)) {
            record.horizontalCurrent.supportState = LiftOff;
            path.InsertKeyAtTime(record.horizontalCurrent, time);
        }
        path.records.Edit(path.track->FindKeyAtOrBeforeTime(time)).position = within;
        if (isOutOfReach) moved[time] = within - position;
    }
    return moved;
}

// The keys beside moved ones go along, the less the farther away they are: up to where the body stands, is
// posed or was placed.
void GoAlongBeside(SkeletonRecord& record, const std::map<int, Vec>& moved,
                   const std::map<int, Vec>& placed) {
    constexpr int kBeside = 4;
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    HorizontalKeyList& path = record.horizontalKeys;
    const SharedList<Key>& keys = path.track->keys;
    const int end = int(path.records.size()) - 1;
    const auto eventsAt = [&](int k) {
        const auto found = std::ranges::equal_range(segments, keys[k].time, {}, &StepSegment::time);
        return std::views::iota(found.begin() - segments.begin(), found.end() - segments.begin());
    };
    const auto stays = [&](int k) {
        return std::ranges::any_of(eventsAt(k),
                                   [&](auto i) { return StandsStill(record.footsteps, int(i)); });
    };
    const auto goAlong = [&](int key, int farthest, const Vec& way) {
        const int step = farthest < key ? -1 : 1;
        for (int k = key + step; k != farthest; k += step) {
            const float part =
                float(keys[k].time - keys[farthest].time) / float(keys[key].time - keys[farthest].time);
            Point position = path.records[k].position + way * part;
            for (const auto i : eventsAt(k)) position = WithinReach(record, i, position);
            path.records.Edit(k).position = position;
        }
    };
    for (const auto& [time, way] : moved) {
        const int key = path.track->FindKeyAtOrBeforeTime(time);
        const auto goesOn = [&](int k) { return k == key || !(placed.contains(keys[k].time) || stays(k)); };
        int first = key, last = key;
        while (first > std::max(key - kBeside, 0) && goesOn(first) && !IsPosedBehind(record, first - 1))
            --first;
        while (last < std::min(key + kBeside, end) && goesOn(last) && !IsPosedBehind(record, last)) ++last;
        if (first < key) goAlong(key, first, way);
        if (last > key) goAlong(key, last, way);
    }
}

}  // namespace

SupportingFeet::SupportingFeet(const FootprintTrack& track, const StepSegment& segment) {
    for (int side = 0; side < 2; ++side) {
        if ((side == 0 ? segment.phase0 : segment.phase1) >= InAir) continue;
        const int footstep = track.sideLists[side][side == 0 ? segment.slot0 : segment.slot1].step;
        apart = track.positions[footstep] - place;
        place += track.positions[footstep];
        ahead += Vec{std::cos(track.headings[footstep]), 0, -std::sin(track.headings[footstep])};
        ++count;
    }
    if (count == 2) place *= 0.5f;
    ahead = Unit(ahead);
}

void InsertComKeysWithinReach(SkeletonRecord& record) {
    constexpr int kMostTimes = 4;  // what goes along may leave the reach of another foot
    std::map<int, Vec> placed;
    for (int i = 0; i < kMostTimes; ++i) {
        const std::map<int, Vec> moved = PlaceWithinReach(record);
        if (moved.empty()) break;
        placed.insert(moved.begin(), moved.end());
        GoAlongBeside(record, moved, placed);
    }
}

}  // namespace kavel
