#include "kavel/engine/clips/held_feet.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numeric>
#include <utility>

#include "kavel/engine/clips/leg_reach.h"
#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/clips/transition_feet.h"
#include "kavel/engine/clips/transition_search.h"
#include "kavel/engine/clips/whole_motion.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// A transition and the time behind it are gone through in frames of their own, about as long as a gait's:
// feet go the same way at every frame rate of the scene.
struct TransitionFrames {
    explicit TransitionFrames(const TransitionFeet& feet) : start(feet.start) {
        const int ticks = std::max(feet.end - feet.start, 0);
        count = (ticks + kGaitFrame / 2) / kGaitFrame;
        if (count > 0) length = double(ticks) / count;
    }
    int TimeOf(int k) const { return start + int(std::lround(k * length)); }
    // The way of the clips in one of the scene's frames becomes that in one of these.
    BlendedClips Lengthen(BlendedClips clips) const {
        for (ClipMoment* clip : {&clips.from, &clips.to})
            clip->before =
                clip->time - int(std::lround((clip->time - clip->before) * length / GetTicksPerFrame()));
        return clips;
    }
    // How far a foot that stands may go in one.
    float ThresholdFor(SkeletonRecord& record) const {
        return GetStandingFootThreshold(record) * float(length / GetTicksPerFrame());
    }

    int start, count;
    double length = kGaitFrame;  // ticks
};

struct FeetPlaces {
    Point places[2];
    Point legs[2];  // from the hip to the ankle
};

Point GetLegVector(SkeletonRecord& record, LimbRecord& leg) {
    Point vector = leg.current.endPosition;
    vector.w = 0;
    UpdateLegWorldBase(record, leg);
    return leg.baseWorld * vector;
}

std::vector<FeetPlaces> PoseFeet(SkeletonRecord& record, const TransitionFrames& frames,
                                 const std::function<void(int)>& pose) {
    std::vector<FeetPlaces> feet(frames.count + 1);
    for (int k = 0; k <= frames.count; ++k) {
        pose(frames.TimeOf(k));
        RunForwardKinematics(record, true);
        for (int foot = 0; foot < 2; ++foot) {
            LimbRecord& leg = record.legs[foot];
            feet[k].places[foot] = GetFootPivotPosition(leg, 0, 0, 0, true);
            feet[k].legs[foot] = GetLegVector(record, leg);
        }
    }
    return feet;
}

// ---- How far feet slide

constexpr int kAround = 8;  // frames: a foot that rolls was or will be down within these

// From 1, where a foot is as low as it gets around that time, to 0.
float GetContact(float height, float lowest, float leg) {
    constexpr float kLifted = 0.035f;  // of a leg: a foot is still down that rolls over its toes
    return std::max(1 - (height - lowest) / (kLifted * leg), 0.0f);
}

float GetContact(const std::vector<FeetPlaces>& feet, int foot, int k, float leg) {
    const int last = int(feet.size()) - 1;
    float lowest = feet[k].places[foot].y;
    for (int i = std::max(k - kAround, 0); i <= std::min(k + kAround, last); ++i)
        lowest = std::min(lowest, feet[i].places[foot].y);
    return GetContact(feet[k].places[foot].y, lowest, leg);
}

// What the feet do by themselves in the frame before: one that stands still rolls a little.
struct FeetWays {
    Point ways[2];
    float rest[2];   // from 1, where a foot stands still, to 0
    bool stands[2];  // neither is it lifted straight up
};

FeetWays GetFeetWays(ClipFeet& clipFeet, const ClipMoment& moment, float threshold) {
    const Point(&before)[2] = clipFeet.At(*moment.clip, moment.before).feet;
    const auto& [now, areUp] = clipFeet.At(*moment.clip, moment.time);
    FeetWays feet;
    for (int foot = 0; foot < 2; ++foot) {
        Point& way = feet.ways[foot];
        way = now[foot] - before[foot];
        feet.stands[foot] = !areUp[foot] && Length(way) <= threshold;
        const float up = std::exchange(way.y, 0);
        way.w = 0;
        LayOnPath(moment, way);
        feet.rest[foot] = areUp[foot] ? 0 : std::max(1 - float(Length(way)) / threshold, 0.0f);
        way.y = up;
    }
    if (moment.before != moment.time) return feet;
    // In a clip that is held none moves: those stand that are down.
    const float leg = ComputeLegLengths(*moment.clip);
    float lowest[2] = {now[0].y, now[1].y};
    for (int away = -kAround; away <= kAround; ++away) {
        const ClipFeet::Places& around = clipFeet.At(*moment.clip, moment.time + away * kGaitFrame);
        for (int foot = 0; foot < 2; ++foot) lowest[foot] = std::min(lowest[foot], around.feet[foot].y);
    }
    for (int foot = 0; foot < 2; ++foot) {
        feet.rest[foot] = areUp[foot] ? 0 : GetContact(now[foot].y, lowest[foot], leg);
        feet.stands[foot] = feet.rest[foot] > 0;
    }
    return feet;
}

// How far feet have to go back in a frame, since the blend took them along.
struct FrameSlide {
    float rest[2] = {0, 0};  // how still they stand in both clips
    float down[2] = {0, 0};  // from 1, on the ground of the blend, to 0
    float held[2] = {0, 0};  // how much they stand there
    Point due[2];
    Point legs[2];     // from the hip to the ankle
    float weight = 0;  // of the second clip
};

// A clip that shows the same as in the frame before is held, though the body keeps its speed. It may have
// ended between them.
void StopHeldClip(const ClipMoment& before, ClipMoment& now) {
    if (now.clip == before.clip && now.time >= before.time) now.before = std::max(now.before, before.time);
}

std::vector<FrameSlide> MeasureSlides(SkeletonRecord& record, const std::vector<FeetPlaces>& feet,
                                      const TransitionFrames& frames,
                                      const std::function<BlendedClips(int)>& clipsAt, ClipFeet& clipFeet) {
    const float threshold = frames.ThresholdFor(record), leg = ComputeLegLengths(record);
    std::vector<FrameSlide> slides(frames.count + 1);
    BlendedClips before = frames.Lengthen(clipsAt(frames.start));
    for (int k = 1; k <= frames.count; ++k) {
        BlendedClips clips = frames.Lengthen(clipsAt(frames.TimeOf(k)));
        StopHeldClip(before.from, clips.from);
        StopHeldClip(before.to, clips.to);
        clips.weight = std::max(before.weight, clips.weight);  // behind the transition it may be 0
        const FeetWays to = GetFeetWays(clipFeet, clips.to, threshold);
        // The first clip may be gone: a held one follows alone.
        const FeetWays from = before.weight >= 1 ? to : GetFeetWays(clipFeet, clips.from, threshold);
        before = clips;
        FrameSlide& slide = slides[k];
        slide.weight = clips.weight;
        for (int foot = 0; foot < 2; ++foot) {
            slide.legs[foot] = feet[k].legs[foot];
            const Point &fromWay = from.ways[foot], &toWay = to.ways[foot];
            Point gone = feet[k].places[foot] - feet[k - 1].places[foot];
            gone.w = 0;
            slide.rest[foot] = std::min(from.rest[foot], to.rest[foot]);
            const float left = from.rest[foot] * (1 - clips.weight), entered = to.rest[foot] * clips.weight,
                        stands = left + entered;
            slide.down[foot] = GetContact(feet, foot, k, leg);
            if (stands <= 0) continue;
            // One that is on its way to where the second clip has it must get there.
            const float isDown = std::max(std::min(4 * left, 1.0f), std::clamp(5 * entered - 2, 0.0f, 1.0f));
            slide.held[foot] = std::max(2 * stands - 1, isDown * slide.down[foot]);
            slide.due[foot] = Lerp(fromWay, toWay, entered / stands) - gone;
            if (slide.rest[foot] <= 0) slide.due[foot].y = 0;
        }
    }
    return slides;
}

// ---- What the body follows

// A foot that stands in both clips would slide. The body takes that back, evenly over the transition, for the
// foot that stands first, or that slides less where both do so at once. In each frame; empty: not at all.
std::vector<Point> FollowPlantedFoot(const std::vector<FeetPlaces>& feet, int focus,
                                     const TransitionFrames& frames,
                                     const std::function<BlendedClips(int)>& clipsAt, ClipFeet& clipFeet) {
    constexpr int kAtOnce = 3;  // frames: after a jump both feet land as one
    int from[2] = {0, 0}, until[2] = {0, 0};
    for (int k = 1; k <= frames.count; ++k) {
        const BlendedClips now = clipsAt(frames.TimeOf(k));
        if (now.weight <= 0 || now.weight >= 1) continue;
        const std::array<bool, 2> stands = GetPlantedFeet(clipFeet, clipsAt(frames.TimeOf(k - 1)), now);
        for (int foot = 0; foot < 2; ++foot) {
            if (!stands[foot] || (from[foot] > 0 && until[foot] < k - 1)) continue;
            if (from[foot] == 0) from[foot] = k;
            until[foot] = k;
        }
    }
    const bool right = from[0] > 0 && focus != LeftFootPlantsFirst,
               left = from[1] > 0 && focus != RightFootPlantsFirst;
    if (focus == NoFootPlants || (!right && !left)) return {};
    const auto slideOf = [&](int foot) {
        Point way = feet[from[foot]].places[foot] - feet[until[foot]].places[foot];
        way.y = way.w = 0;
        return way;
    };
    int foot = right ? 0 : 1;
    if (right && left) {
        const bool atOnce = focus == BothFeetPlant || std::max(from[0], from[1]) <= kAtOnce;
        foot = atOnce ? Length(slideOf(1)) <= Length(slideOf(0)) : from[1] <= from[0];
    }
    std::vector<Point> body;
    for (int k = 0; k <= frames.count; ++k) body.push_back(slideOf(foot) * (float(k) / frames.count));
    return body;
}

// ---- When a foot may leave its place

// How much it may do so in each frame from the transition on.
struct Freedom {
    std::vector<float> frames;
    float needed = 0;    // to get to its place
    bool flies = false;  // in the transition, for as long as that takes
    int step = 0;        // when it may take one in the transition, where it has no other time in the air
    std::vector<float> lifts;  // for that step
    float Sum() const { return std::accumulate(frames.begin(), frames.end(), 0.0f); }
    // It gets going and comes to a stand little by little.
    void AddWave(float from, float to, float height) {
        frames.resize(std::max(frames.size(), std::size_t(std::ceil(to))));
        for (std::size_t k = std::size_t(from); k < frames.size(); ++k) {
            const float at = (k - from + 0.5f) / (to - from);
            if (at <= 0 || at >= 1) continue;
            const float wave = std::sin(kPi * at);
            frames[k] += height * wave * wave;
        }
    }
};

// When a foot may take a step, in frames of the transition.
struct StepTime {
    float from = 0, until = INFINITY;
    int latest = INT_MAX;  // it begins
};

// Where the clips leave it no time in the air, a foot is let go in the next flight behind the transition.
// When there is none soon, or it can't wait for that, it takes a step: in its part of the time that there is
// for it.
Freedom FindFreedom(SkeletonRecord& record, const std::vector<FrameSlide>& slides,
                    const TransitionFrames& frames, int next, int foot,
                    const std::function<BlendedClips(int)>& clipsAt, ClipFeet& clipFeet, bool waits,
                    StepTime time) {
    constexpr int kFlight = 5;     // frames in the air that take a foot to its place
    constexpr int kSoon = 40;      // frames behind the transition: a foot waits no longer for its flight
    constexpr int kLongest = 20;   // frames: who takes off would stretch his legs only as he lands
    constexpr int kBriefest = 4;   // one that rolls on its toes or turns on them isn't lifted
    constexpr float kLate = 0.2f;  // once the second clip has taken over: it would skid there
    const float threshold = frames.ThresholdFor(record);
    const int count = int(slides.size());
    Freedom freedom;
    constexpr float kSetOut = 0.4f;  // more in each frame: one that is in the air as it begins would leap
    const auto isFree = [&](int k) {
        return std::min(1 - slides[std::clamp(k, 1, count - 1)].held[foot], float(k + 1) * kSetOut);
    };
    freedom.frames.push_back(0);
    for (int k = 1; k < count; ++k)
        freedom.frames.push_back(isFree(k) *
                                 std::min(isFree(k - 1), isFree(k + 1)));  // it has to get going first
    const bool mustStep = time.latest < INT_MAX;
    const float lacking = mustStep ? 1 : std::max(1 - freedom.Sum() / kFlight, 0.0f);
    // It had better get there before the second clip takes it on.
    for (int k = 1; k < count; ++k) freedom.frames[k] *= std::lerp(1.0f, kLate, slides[k].weight);
    freedom.flies = lacking <= 0;
    if (freedom.flies) return freedom;
    const auto isInAir = [&](int k) {
        ClipMoment now = frames.Lengthen(clipsAt(frames.TimeOf(k))).to;
        StopHeldClip(clipsAt(frames.TimeOf(k - 1)).to, now);
        return GetFeetWays(clipFeet, now, threshold).rest[foot] < 0.3f;
    };
    const int last =
        waits ? int((next - frames.start - 1) / frames.length) : 0;  // then the next clip comes in
    int lifted = count, landed = count;
    const auto flies = [&] { return landed - lifted >= kBriefest; };
    for (int k = count; k <= last && k - count < kSoon && !flies(); k = landed + 1) {
        lifted = landed = k;
        while (landed <= last && landed - lifted < kLongest && isInAir(landed)) ++landed;
    }
    if (!flies()) {
        const int latest = std::max(count - 2 * kFlight, 1);
        int step = 1;  // it has time as long as it stands in both clips
        while (step < latest && slides[step].rest[foot] > 0) ++step;
        freedom.step = std::min(step, time.latest);
        const std::vector<float> before = freedom.frames;
        freedom.AddWave(std::max(float(freedom.step), time.from), std::min(float(count), time.until),
                        lacking);
        for (int k = 0; k < count; ++k) freedom.lifts.push_back(freedom.frames[k] - before[k]);
        freedom.frames.resize(std::size_t(count) + 1);
    } else {
        const float late =
            std::lerp(kLate, 1.0f, lacking) * lacking;  // the less time it had, the more goes on there
        freedom.AddWave(lifted, landed, late);
        freedom.needed = late * kFlight / 2;  // the next transition may begin before
    }
    return freedom;
}

// How far a foot has to go back in a frame while it stands.
Point GetWayBack(const std::vector<FrameSlide>& slides, const std::vector<Point>& body, int foot,
                 std::size_t k) {
    return k < slides.size() ? (slides[k].due[foot] - body[k]) * slides[k].held[foot] : Point{0, 0, 0, 0};
}

Point GetWholeWayBack(const std::vector<FrameSlide>& slides, const std::vector<Point>& body, int foot) {
    Point whole = {0, 0, 0, 0};
    for (std::size_t k = 1; k < slides.size(); ++k) whole += GetWayBack(slides, body, foot, k);
    whole.y = 0;
    return whole;
}

// Feet step one after the other, or both would be in the air. The one that goes farther gets more time, and
// the second is lifted as the first comes down. steps: when they could; ways: how far they go.
std::array<StepTime, 2> TakeTurns(const std::array<int, 2>& steps, const std::array<float, 2>& ways,
                                  int end) {
    constexpr float kShortest = 8;     // frames: in fewer there is no time for turns
    constexpr float kOverlap = 0.12f;  // of the time: one foot is lifted as the other comes down
    constexpr float kLeast = 0.3f;     // of the time, for the foot with the shorter way
    const int first = steps[0] <= steps[1] ? 0 : 1;
    const float start = float(steps[first]), time = end - start;
    std::array<StepTime, 2> turns;
    if (time < kShortest) return turns;
    const float own = std::sqrt(ways[first]), other = std::sqrt(ways[1 - first]);
    const float share = own + other > 0 ? std::clamp(own / (own + other), kLeast, 1 - kLeast) : 0.5f;
    turns[first].until = start + (share + kOverlap) * time;
    turns[1 - first].from = start + (share - kOverlap) * time;
    return turns;
}

// ---- How legs hold their feet

// What it has to go back while it stands, it goes on in the air. Where it isn't there it is lifted. On its
// way the clips take it along: held at the same time, it would be thrown forward to make up for that.
LegHold HoldFoot(const std::vector<FrameSlide>& slides, const std::vector<Point>& body, int foot,
                 const Freedom& freedom, float leg) {
    constexpr float kLift = 3;          // for its speed
    constexpr float kSteepest = 0.03f;  // of a leg: else it jerks in a short transition
    constexpr float kStair = 0.05f;     // of a leg: less is no stair
    const auto wayBack = [&](std::size_t k) {
        return GetWayBack(slides, body, foot, k) * std::max(1 - freedom.frames[k], 0.0f);
    };
    Point way = {0, 0, 0, 0}, whole = way;
    for (std::size_t k = 1; k < slides.size(); ++k) whole += wayBack(k);
    // On stairs it lands as high as the second clip has it: else it would rise while it stands.
    const bool climbs = freedom.flies && std::abs(whole.y) > kStair * leg;
    if (!climbs) whole.y = 0;
    const float flight = std::max(freedom.Sum(), freedom.needed);
    const auto heightOf = [&](std::size_t k) {
        return freedom.lifts.empty() ? freedom.frames[k] * slides[k].held[foot]
                                     : freedom.lifts[k] * slides[k].down[foot];
    };
    float rise = 0;
    for (std::size_t k = 1; k < slides.size(); ++k)
        rise = std::max(rise, std::abs(heightOf(k) - heightOf(k - 1)));
    float lift = kLift * float(Length(GetWholeWayBack(slides, body, foot))) / flight;
    if (lift * rise > kSteepest * leg) lift = kSteepest * leg / rise;
    float flown = 0;
    LegHold hold = {{}, {}};
    for (std::size_t k = 0; k < freedom.frames.size(); ++k) {
        if (k > 0) way += wayBack(k);
        if (!climbs) way.y = 0;
        flown += freedom.frames[k];
        hold.own.push_back(way - whole * (flown / flight));
        if (k < slides.size()) hold.own.back().y += lift * heightOf(k);
        hold.left.push_back(1 - flown / flight);
    }
    return hold;
}

// From hip to ankle, for as long as the leg adds to its foot's way: also behind the transition, until the
// foot is lifted.
std::vector<Point> GetLegVectors(SkeletonRecord& record, const std::vector<FrameSlide>& slides, int foot,
                                 const LegHold& hold, const TransitionFrames& frames,
                                 const std::function<void(int)>& pose) {
    constexpr float kShort = 0.05f;  // of a leg: less is not worth a posture
    std::vector<Point> legs;
    for (std::size_t k = 0; k < hold.own.size(); ++k) {
        if (k < slides.size()) {
            legs.push_back(slides[k].legs[foot]);
            continue;
        }
        if (Length(hold.own[k]) < kShort * record.legs[foot].totalLength) break;
        pose(frames.TimeOf(int(k)));
        legs.push_back(GetLegVector(record, record.legs[foot]));
    }
    return legs;
}

}  // namespace

const ClipFeet::Places& ClipFeet::At(SkeletonRecord& clip, int time) {
    const auto [place, isNew] = known.try_emplace({&clip, time});
    Places& places = place->second;
    if (!isNew) return places;
    GetFootPivotPositions(clip, time, places.feet);
    for (int foot = 0; foot < 2; ++foot) places.areUp[foot] = IsOverBody(clip, places.feet[foot]);
    return places;
}

std::array<bool, 2> GetPlantedFeet(ClipFeet& clipFeet, const BlendedClips& before, BlendedClips now) {
    const TransitionFrames frames({});  // a foot that comes down is still moving in a long one of the scene's
    StopHeldClip(before.from, now.from);
    now = frames.Lengthen(now);
    const float threshold = frames.ThresholdFor(*now.from.clip);
    const FeetWays from = GetFeetWays(clipFeet, now.from, threshold),
                   to = GetFeetWays(clipFeet, now.to, threshold);
    return {from.stands[0] && to.stands[0], from.stands[1] && to.stands[1]};
}

constexpr int kShortest = 2 * kGaitFrame;  // else the clips are cut together

FootSlide MeasureFootSlide(SkeletonRecord& record, const TransitionFeet& feet, int next,
                           const std::function<void(int)>& pose,
                           const std::function<BlendedClips(int)>& clipsAt, ClipFeet& clipFeet) {
    const TransitionFrames frames(feet);
    const std::vector<FeetPlaces> places = PoseFeet(record, frames, pose);
    const std::vector<FrameSlide> slides = MeasureSlides(record, places, frames, clipsAt, clipFeet);
    std::vector<Point> steps(slides.size());
    FootSlide slide;
    slide.frame = frames.length;
    slide.body = FollowPlantedFoot(places, feet.focus, frames, clipsAt, clipFeet);
    for (std::size_t k = 1; k < slide.body.size(); ++k) steps[k] = slide.body[k] - slide.body[k - 1];
    if (frames.count == 0 || feet.end - feet.start < kShortest) return slide;
    // Returns when it takes a step, or 0: as late as it can be done without being dragged along.
    const auto hold = [&](int foot, StepTime time) {
        const float length = record.legs[foot].totalLength;
        int step = 0;
        double drag = INFINITY;
        std::vector<Point> legs;
        const auto attempt = [&](bool waits) {
            const Freedom freedom =
                FindFreedom(record, slides, frames, next, foot, clipsAt, clipFeet, waits, time);
            LegHold found = HoldFoot(slides, steps, foot, freedom, length);
            std::vector<Point> itsLegs = GetLegVectors(record, slides, foot, found, frames, pose);
            const double itsDrag = MeasureDrag(itsLegs, length, found.own);
            if (itsDrag < drag) {
                drag = itsDrag;
                step = freedom.step;
                legs = std::move(itsLegs);
                slide.legs[foot] = std::move(found);
            }
            return freedom.step;
        };
        attempt(true);
        if (drag > 0) {  // it can't wait
            drag = INFINITY;
            time.latest = attempt(false);
            if (time.latest == 0) time.latest = int(slides.size());
        }
        while (drag > 0 && --time.latest > 0) attempt(false);
        std::vector<float> held;
        for (const FrameSlide& at : slides) held.push_back(at.held[foot]);
        KeepWithinReach(legs, length, held, slide.legs[foot].own);
        return step;
    };
    const std::array<int, 2> begins = {hold(0, {}), hold(1, {})};
    if (begins[0] == 0 || begins[1] == 0) return slide;
    const auto wayOf = [&](int foot) { return float(Length(GetWholeWayBack(slides, steps, foot))); };
    const std::array<StepTime, 2> turns = TakeTurns(begins, {wayOf(0), wayOf(1)}, frames.count + 1);
    for (int foot = 0; foot < 2; ++foot) hold(foot, turns[foot]);
    return slide;
}

void HeldFeet::Add(const std::vector<FlowPathSample>& path, const FootSlide& slide, float begin, float end,
                   float heading) {
    const auto at = [&](float frame) {
        Ways ways;
        for (int foot = 0; foot < 2; ++foot) {
            const auto& [own, left] = slide.legs[foot];
            const std::size_t final = own.size() - 1;
            const float k =
                std::clamp((frame - begin) * float(GetTicksPerFrame() / slide.frame), 0.0f, float(final));
            const std::size_t i = std::size_t(k), next = std::min(i + 1, final);
            Point way = Lerp(own[i], own[next], k - i);
            TurnWay(heading, way);
            ways.feet[foot] = way + last.feet[foot] * std::lerp(left[i], left[next], k - i);
        }
        return ways;
    };
    const std::size_t until = std::min(path.size(), std::size_t(std::max(std::ceil(end), 0.0f)));
    const std::size_t from = std::min(frames.size(), std::size_t(std::max(std::ceil(begin), 0.0f)));
    frames.resize(until);
    for (std::size_t i = from; i < until; ++i) {
        const Matrix toBody = InverseRigid(QuatToMatrix(path[i].rotation));
        const Ways ways = at(float(i));
        for (int foot = 0; foot < 2; ++foot) frames[i].feet[foot] = toBody * ways.feet[foot];
    }
    last = at(end);
}

void HeldFeet::Trim(const std::vector<FlowPathSample>& path, int count) {
    frames.resize(std::min(frames.size(), std::size_t(std::max(count, 0))));
    last = Ways();
    if (frames.empty()) return;
    const Matrix toPath = QuatToMatrix(path[frames.size() - 1].rotation);
    for (int foot = 0; foot < 2; ++foot) last.feet[foot] = toPath * frames.back().feet[foot];
}

void HeldFeet::Hold(int leg, int time, SkeletonRecord& record) const {
    if (frames.empty()) return;
    const int foot = leg == part::RightLeg ? 0 : 1, final = int(frames.size()) - 1;
    const float frame = std::clamp(float(time) / GetTicksPerFrame(), 0.0f, float(final));
    const int i = int(frame);
    Point way = Lerp(frames[i].feet[foot], frames[std::min(i + 1, final)].feet[foot], frame - i);
    way.w = 0;
    way = record.comMatrix * way;
    if (Length(way) > 0) MoveFoot(way, *GetLimbRecordOfPart(record, leg), record);
}

}  // namespace kavel
