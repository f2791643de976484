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

enum class Legs { Relaxed, Stretched };

// How far the body may be from a foot that stands at an event, in leg lengths. Who walks keeps near the foot
// that lands: however long both stand then, he would go down for a far one. A higher one is nearer to the
// hip. For a smoother way, or a flight, he goes no deeper than in a lunge. Where his feet are too far from
// their middle for both legs he goes as usual, and in the end he comes over the one that stands.
float GetFarthest(const SkeletonRecord& record, size_t event, Legs legs, float feetFromMiddle) {
    constexpr float kHip = 0.87f, kLeaving = 0.65f, kLunge = 0.7f, kLeap = 0.75f, kOutOfReach = 0.95f;
    const FootprintTrack& track = record.footsteps;
    const StepSegment& segment = track.segments[event];
    if (legs == Legs::Relaxed && EndsOnOtherFoot(track, event)) return kOutOfReach;
    const bool comesToRest = ComesToRest(track, event);
    if (feetFromMiddle > kOutOfReach && !comesToRest) return INFINITY;
    if (legs == Legs::Stretched || IsBesideFlight(track, event))
        return segment.flightMark || comesToRest ? kLeap : kLunge;
    if (segment.phase0 == LiftOff || segment.phase1 == LiftOff) return kLeaving;
    const float rise = GetRiseOfLanding(track, segment) / GetLegLength(record);
    const float hip = kHip - std::clamp(rise, 0.0f, kHip);
    return std::min(std::sqrt(1 - hip * hip), kOutOfReach);
}

// Where the body has to be for its legs to reach the feet that stand at an event: towards the middle between
// them, as far as needed.
Point WithinReach(const SkeletonRecord& record, size_t event, const Point& position,
                  Legs legs = Legs::Relaxed) {
    constexpr float kOnItsWay = 0.06f;  // in leg lengths
    const SupportingFeet feet(record.footsteps, record.footsteps.segments[event]);
    if (feet.count == 0) return position;
    const Vec side = feet.count == 2 ? Level(feet.apart) * 0.5f : Vec();  // from the middle to each foot
    const Vec away = Level(position - feet.place);
    const float apart = float(Length(side)), length = GetLegLength(record);
    const float farthest = GetFarthest(record, event, legs, apart / length);
    const float reach = std::max(farthest * length, apart + kOnItsWay * length);
    // Along the way from the middle, until the farther foot is that far away.
    const float square = float(Dot(away, away)), along = std::abs(float(Dot(side, away)));
    if (square + 2 * along + apart * apart <= reach * reach) return position;
    const float part = (std::sqrt(along * along + square * (reach * reach - apart * apart)) - along) / square;
    Point within = position;
    for (int axis : {0, 2}) within[axis] = feet.place[axis] + part * away[axis];
    return within;
}

// Legs push the body only so hard. Where its way beside a flight, or to feet within reach, asks for more it
// sets off earlier and comes less far, as long as the legs reach.
void GoNoHarder(SkeletonRecord& record, const std::map<int, Vec>& moved) {
    constexpr float kHardest = 0.011f, kNoticeable = 0.001f;  // in leg lengths and frames of a gait
    constexpr float kMostUneven = 5;
    constexpr int kMostTimes = 30;
    constexpr long kBeside = 4;  // segments
    constexpr int kKeysBeside = 2;
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    HorizontalKeyList& path = record.horizontalKeys;
    const SharedList<Key>& keys = path.track->keys;
    const float length = GetLegLength(record);
    struct FreeKey {
        int key;
        std::vector<size_t> events;  // at its time
    };
    std::vector<FreeKey> freeKeys;
    for (int k = 1; k + 1 < int(path.records.size()); ++k) {
        if (IsPosedBehind(record, k - 1) || IsPosedBehind(record, k)) continue;
        const auto at = std::ranges::equal_range(segments, keys[k].time, {}, &StepSegment::time);
        const auto first = at.begin() - std::min(kBeside, long(at.begin() - segments.begin()));
        const auto last = at.end() + std::min(kBeside, long(segments.end() - at.end()));
        const int firstKey = std::max(k - kKeysBeside, 0),
                  lastKey = std::min(k + kKeysBeside, int(keys.size()) - 1);
        if (std::none_of(first, last, [](const StepSegment& s) { return s.flightMark != 0; }) &&
            moved.lower_bound(keys[firstKey].time) == moved.upper_bound(keys[lastKey].time))
            continue;
        FreeKey free{k, {}};
        for (auto event = at.begin(); event != at.end(); ++event)
            free.events.push_back(event - segments.begin());
        const auto stands = [&](size_t event) { return StandsStill(record.footsteps, int(event)); };
        if (std::ranges::none_of(free.events, stands)) freeKeys.push_back(free);
    }
    bool isEven = false;
    for (int i = 0; i < kMostTimes && !isEven; ++i) {
        isEven = true;
        for (const auto& [k, events] : freeKeys) {
            const float before = float(keys[k].time - keys[k - 1].time) / float(kGaitFrame);
            const float behind = float(keys[k + 1].time - keys[k].time) / float(kGaitFrame);
            const Point position = path.records[k].position;
            const Vec velocity = Level(position - path.records[k - 1].position) * (1 / before);
            const Vec next = Level(path.records[k + 1].position - position) * (1 / behind);
            const float duration = std::min((before + behind) / 2, kMostUneven * std::min(before, behind));
            const Vec push = (next - velocity) * (1 / duration);
            const float hard = float(Length(push)) / (kHardest * length);
            if (hard <= 1) continue;
            Point easier =
                position + push * ((1 - 1 / hard) * duration * before * behind / (before + behind));
            for (const size_t event : events) easier = WithinReach(record, event, easier, Legs::Stretched);
            path.records.Edit(k).position = easier;
            if (Distance(easier, position) > kNoticeable * length) isEven = false;
        }
    }
}

// From a key to the next one.
Vec GetVelocity(const HorizontalKeyList& path, int key) {
    const int ticks = path.track->keys[key + 1].time - path.track->keys[key].time;
    return Level(path.records[key + 1].position - path.records[key].position) *
           (1 / float(std::max(ticks, 1)));
}

// Keys a moment apart, of which one lies over a foot and one on the way there, would jerk the body from one
// place to the other: it goes on between them as it does around them, as far as the legs reach.
void GoEvenlyBetweenCloseKeys(SkeletonRecord& record) {
    constexpr int kClose = 3 * kGaitFrame;
    constexpr double kNoticeable = 0.1;
    constexpr int kTimes = 4;  // they may lie in rows
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    HorizontalKeyList& path = record.horizontalKeys;
    const SharedList<Key>& keys = path.track->keys;
    std::vector<int> close;  // to the next one
    for (int k = 1; k + 2 < int(path.records.size()); ++k)
        if (keys[k + 1].time - keys[k].time <= kClose) close.push_back(k);
    const auto move = [&](int k, const Vec& way) {
        Point position = path.records[k].position + way;
        const auto at = std::ranges::equal_range(segments, keys[k].time, {}, &StepSegment::time);
        for (auto event = at.begin(); event != at.end(); ++event)
            position = WithinReach(record, event - segments.begin(), position);
        path.records.Edit(k).position = position;
    };
    for (int i = 0; i < kTimes; ++i)
        for (const int k : close) {
            const Vec velocity = (GetVelocity(path, k - 1) + GetVelocity(path, k + 1)) * 0.5f;
            const Vec way = velocity * float(keys[k + 1].time - keys[k].time);
            const Vec change = (way - Level(path.records[k + 1].position - path.records[k].position)) * 0.5f;
            if (2 * Length(change) <= kNoticeable * Length(way)) continue;
            move(k, change * -1);
            move(k + 1, change);
        }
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
    GoNoHarder(record, placed);
    GoEvenlyBetweenCloseKeys(record);
}

}  // namespace kavel
