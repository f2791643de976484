#include "kavel/engine/gait/footstep_slopes.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// A foot on its footstep in one frame: what is up from its sole, and where that touches the ground.
struct Sole {
    Vec up;
    Point place;
    float roll = INFINITY;  // since the frame before, or until the next one: what is less
    float lift = 0;         // over where it is lowest, in ankle heights: on its toes the sole is higher
    float bend = 0;         // of the toes, from the sole
    std::vector<Point> outline;
};
using Stance = std::vector<Sole>;  // frame by frame

float GetBendOfToes(LimbRecord& leg) {
    const Point ball = SolePivot(leg, 5);
    float bend = 0;
    for (int toe = 0; toe < leg.hand.digitCount; ++toe) {
        const Point tip = GetFootPivotPosition(leg, 0, toe, leg.hand.digits[toe].linkCount, true);
        const Vec along = InverseRigid(leg.hand.worldMatrix) * tip - ball;
        bend = std::max(bend, std::abs(float(SafeAtan2(along.x, along.y))));
    }
    return bend;
}

std::vector<Point> GetOutline(LimbRecord& leg) {
    constexpr int kSolePivots = 6;
    std::vector<Point> outline;
    for (int pivot = 1; pivot <= kSolePivots; ++pivot)
        outline.push_back(GetFootPivotPosition(leg, pivot, 0, 0, false));
    for (int toe = 0; toe < leg.hand.digitCount; ++toe)
        outline.push_back(GetFootPivotPosition(leg, 0, toe, leg.hand.digits[toe].linkCount, true));
    return outline;
}

Stance SampleStance(const FootprintTrack& track, int footstep, SkeletonRecord& motion) {
    const StepEntry& step = track.EntryOf(footstep);
    LimbRecord& leg = motion.legs[track.sides[footstep]];
    const Matrix& foot = leg.hand.worldMatrix;
    Stance stance;
    for (int time = step.start; time <= step.End(); time += GetTicksPerFrame()) {
        EvaluatePosture(motion, time);
        RunForwardKinematics(motion, true);
        if (foot.x.y < 0)
            stance.push_back({.up = foot.x * -1.0f,
                              .place = foot * Point{leg.hand.size[AnkleHeight], 0, 0, 1},
                              .bend = GetBendOfToes(leg),
                              .outline = GetOutline(leg)});
    }
    float lowest = INFINITY;
    for (const Sole& sole : stance) lowest = std::min(lowest, sole.place.y);
    for (size_t i = 0; i < stance.size(); ++i) {
        stance[i].lift = (stance[i].place.y - lowest) / leg.hand.size[AnkleHeight];
        for (size_t beside : {i - 1, i + 1})
            if (beside < stance.size())
                stance[i].roll = std::min(stance[i].roll, float(Distance(stance[i].up, stance[beside].up)));
    }
    return stance;
}

constexpr float kSteepestSlope = 0.7f;  // cosine

// Where a foot lies flat on a slope, and how far it is from that.
struct Slope {
    bool exists = false;
    Sole sole;
    float off = INFINITY;
};

// Of the frames of a stance, the one that is nearest to a slope by that measure, and in which the foot rolls
// least. One that stands on its toes may fit a slope that leads aside as well, or one that nobody could stand
// on. On stairs a foot lies level.
template <typename Measure>
Slope FindFlatSole(const Stance& stance, const Measure& offSlope) {
    constexpr float kFlat = 0.15f, kLifted = 0.2f;
    Slope found;
    float offLevel = INFINITY, least = INFINITY;
    for (const Sole& sole : stance) {
        const float lifted = kLifted * sole.lift;
        offLevel = std::min(offLevel, std::hypot(sole.up.x, sole.up.z) + sole.roll + lifted);
        const float off = offSlope(sole.up) + sole.roll;
        if (off + lifted >= least || sole.up.y < kSteepestSlope) continue;
        least = off + lifted;
        found = {.sole = sole, .off = off};
    }
    found.exists = found.off < std::min(offLevel, kFlat);
    return found;
}

// To higher and lower footsteps near by, each of length 1 on the ground.
std::vector<Vec> FindSlopingWays(const FootprintTrack& track, int footstep, float legLength) {
    constexpr float kLevel = 0.03f;                       // rise, in parts of the way
    constexpr float kLowest = 0.0075f, kShortest = 0.2f;  // rise and way, in leg lengths
    std::vector<Vec> ways;
    for (int i = std::max(footstep - 2, 0); i <= std::min(footstep + 2, track.count - 1); ++i) {
        const Vec way = track.positions[i] - track.positions[footstep];
        const float length = std::hypot(way.x, way.z);
        if (length >= kShortest * legLength &&
            std::abs(way.y) >= std::max(kLevel * length, kLowest * legLength))
            ways.push_back(way * (1 / length));
    }
    return ways;
}

// In the plane that leads to the footsteps around it.
Slope FindSlopeAlong(const std::vector<Vec>& ways, const Stance& stance) {
    return FindFlatSole(stance, [&ways](const Vec& up) {
        float off = INFINITY;
        for (const Vec& way : ways)
            off = std::min(off, std::abs(-(up.x * way.x + up.z * way.z) / up.y - way.y));
        return off;
    });
}

bool LiesLevel(const Stance& stance) {
    constexpr float kLevel = 0.03f;
    return std::ranges::any_of(
        stance, [](const Sole& sole) { return std::hypot(sole.up.x, sole.up.z) + sole.roll < kLevel; });
}

constexpr float kStill = 0.02f, kStraight = 0.05f;  // of directions, and of toes: at rest
constexpr float kInPlace = 0.1f;                    // in leg lengths: one footstep and the next

// How many ticks a foot lies as in one of its frames, with its toes in line.
int GetRest(const Stance& stance, const Sole& place) {
    const auto rests = std::ranges::count_if(stance, [&place](const Sole& sole) {
        return sole.bend < kStraight && Distance(sole.up, place.up) < kStill;
    });
    return int(rests) * GetTicksPerFrame();
}

// Who stands there may have come from nowhere else: the foot rests with its toes in line. On its heel it is
// still for a moment, too, before it rolls on.
Slope FindSlopeAtRest(const Stance& stance) {
    constexpr int kMoment = 2 * kGaitFrame;
    if (LiesLevel(stance)) return {};
    const Sole* resting = nullptr;
    for (const Sole& sole : stance) {
        if (sole.bend < kStraight && sole.roll < (resting ? resting->roll : kStill) &&
            GetRest(stance, sole) >= kMoment)
            resting = &sole;
    }
    if (!resting) return {};
    return FindFlatSole(stance, [resting](const Vec& up) { return float(Distance(up, resting->up)); });
}

// Whether a foot lies still there, with its toes in line, for most of its stand.
bool RestsOn(const Slope& slope, const Stance& stance) {
    constexpr int kLong = 8 * kGaitFrame;  // a runner's foot only rolls
    const int rest = slope.exists ? GetRest(stance, slope.sole) : 0;
    return 2 * rest > int(stance.size()) * GetTicksPerFrame() && rest > kLong;
}

// The slope of a footstep, by its own foot and those of the footsteps around it. One foot alone only rolls,
// also when it is back in its place later, unless it rests there.
Slope FindSlopeAmong(const FootprintTrack& track, const std::vector<Slope>& slopes, const Stance& stance,
                     int footstep, float legLength) {
    constexpr float kNear = 0.005f;  // of directions
    const auto isSameStand = [&](int k) {
        return track.sides[k] == track.sides[footstep] &&
               Distance(track.positions[k], track.positions[footstep]) < kInPlace * legLength;
    };
    const Slope& own = slopes[footstep];
    Slope nearest;
    int sloping = own.exists;
    for (int k = std::max(footstep - 2, 0); k <= std::min(footstep + 2, int(slopes.size()) - 1); ++k) {
        if (k == footstep || !slopes[k].exists) continue;
        sloping += !isSameStand(k);
        const Slope other =
            FindFlatSole(stance, [&](const Vec& up) { return float(Distance(up, slopes[k].sole.up)); });
        if (other.exists && other.off < nearest.off) nearest = other;
    }
    if (sloping < 2 && !RestsOn(own, stance)) return {};
    return nearest.off < own.off + kNear || !own.exists ? nearest : own;
}

// Where ground with that slope touches a foot at its deepest, and at its highest, while it stands there: how
// high it is at the origin.
struct HeightsOfGround {
    float deepest = INFINITY, highest = -INFINITY;
};

HeightsOfGround GetHeightsOfGround(const Stance& stance, const Vec& up) {
    HeightsOfGround heights;
    for (const Sole& sole : stance) {
        float lowest = INFINITY;
        for (const Point& point : sole.outline) lowest = std::min(lowest, float(Dot(point, up)) / up.y);
        heights.deepest = std::min(heights.deepest, lowest);
        heights.highest = std::max(heights.highest, lowest);
    }
    return heights;
}

// How far a foot rises off ground with that slope, or sinks into it, while it stands there.
float GetWayOffGround(const Stance& stance, const Vec& up) {
    const HeightsOfGround heights = GetHeightsOfGround(stance, up);
    return heights.highest - heights.deepest;
}

bool IsVisiblyOff(const Stance& stance, const Vec& up, float legLength) {
    constexpr float kVisible = 0.02f;  // in leg lengths
    return GetWayOffGround(stance, up) > kVisible * legLength;
}

// A foot that rolls touches the ground all the while, first with its heel and then with its toes: that tells
// a single slope where level ground would be off the foot.
Slope FindSlopeUnderRoll(const Stance& stance, float legLength) {
    constexpr float kTouches = 0.01f;  // in leg lengths
    Slope found;
    if (!IsVisiblyOff(stance, {0, 1, 0}, legLength)) return found;
    for (const Sole& sole : stance) {
        const float off = sole.up.y < kSteepestSlope ? INFINITY : GetWayOffGround(stance, sole.up);
        if (off < std::min(kTouches * legLength, found.off))
            found = {.exists = true, .sole = sole, .off = off};
    }
    return found;
}

// Whether a foot lies level on a footstep, or another one near by in its place.
bool IsGroundLevel(const FootprintTrack& track, const std::vector<Stance>& stances, int footstep,
                   float legLength) {
    for (int k = std::max(footstep - 2, 0); k <= std::min(footstep + 2, track.count - 1); ++k)
        if (Distance(track.positions[k], track.positions[footstep]) < kInPlace * legLength &&
            LiesLevel(stances[k]))
            return true;
    return false;
}

// The ground under a foot that rolls for as long as it stands is that of a footstep in its place, or the one
// that leads on from a footstep before it to one behind it. It lies where the foot touches it: that may be a
// little beside the other's.
Slope FindSlopeOfGround(const FootprintTrack& track, const Stance& stance, const std::vector<Slope>& slopes,
                        const std::vector<bool>& isTilted, int footstep, float legLength) {
    constexpr float kInPlane = 0.06f;  // in leg lengths
    constexpr float kAlike = 0.05f;
    const Point& place = track.positions[footstep];
    const auto slopeOf = [&](int k) {
        Slope slope;
        if (k < 0 || k >= track.count || !isTilted[k]) return slope;
        const Vec up = slopes[k].sole.up, way = place - track.positions[k];
        const float ofOther = track.positions[k].y - (up.x * way.x + up.z * way.z) / up.y;
        if (std::abs(ofOther - place.y) > kInPlane * legLength) return slope;
        slope.exists = true;
        slope.off = std::hypot(way.x, way.z);
        slope.sole.up = up;
        slope.sole.place = place;
        slope.sole.place.y =
            GetHeightsOfGround(stance, up).deepest - (up.x * place.x + up.z * place.z) / up.y;
        return slope;
    };
    const auto nearest = [&](int way) {
        const Slope next = slopeOf(footstep + way), afterNext = slopeOf(footstep + 2 * way);
        return afterNext.off < next.off ? afterNext : next;
    };
    const Slope before = nearest(-1), after = nearest(1);
    const Slope& found = before.off < after.off ? before : after;
    const bool leadsOn = before.exists && after.exists && Distance(before.sole.up, after.sole.up) < kAlike;
    return found.off < kInPlace * legLength || leadsOn ? found : Slope();
}

// Where all feet lie level in the middle of their footsteps, and none leads up or down, there is no slope.
bool AreAllLevel(const FootprintTrack& track, const std::vector<std::vector<Vec>>& ways,
                 SkeletonRecord& motion) {
    constexpr float kLevel = 0.03f;
    if (std::ranges::any_of(ways, [](const std::vector<Vec>& found) { return !found.empty(); })) return false;
    for (int i = 0; i < track.count; ++i) {
        const StepEntry& step = track.EntryOf(i);
        EvaluatePosture(motion, RoundToFrame(step.start + step.duration / 2));
        RunForwardKinematics(motion, true);
        const Vec& down = motion.legs[track.sides[i]].hand.worldMatrix.x;
        if (std::hypot(down.x, down.z) > kLevel) return false;
    }
    return true;
}

}  // namespace

void TiltFootstepsToFeet(FootprintTrack& track, SkeletonRecord& motion) {
    std::vector<std::vector<Vec>> ways;
    for (int i = 0; i < track.count; ++i) ways.push_back(FindSlopingWays(track, i, GetLegLength(motion)));
    if (AreAllLevel(track, ways, motion)) return;
    std::vector<Stance> stances;
    std::vector<Slope> slopes;
    for (int i = 0; i < track.count; ++i) {
        stances.push_back(SampleStance(track, i, motion));
        // The way to a footstep near by, which may have been moved aside, can be steeper than the ground.
        const Slope resting = FindSlopeAtRest(stances[i]), along = FindSlopeAlong(ways[i], stances[i]);
        slopes.push_back(along.exists && !RestsOn(resting, stances[i]) ? along : resting);
    }
    std::vector<bool> isTilted(track.count);
    for (bool goesOn = true; goesOn;) {
        goesOn = false;
        const std::vector<Slope> known = slopes;
        for (int i = 0; i < track.count; ++i) {
            if (isTilted[i]) continue;
            Slope slope = FindSlopeAmong(track, known, stances[i], i, GetLegLength(motion));
            // One that came down on its heel or its toes before a fall may rest nowhere else.
            if (slope.exists && IsVisiblyOff(stances[i], slope.sole.up, GetLegLength(motion)) &&
                !IsVisiblyOff(stances[i], {0, 1, 0}, GetLegLength(motion)))
                slope = {};
            if (!slope.exists && !IsGroundLevel(track, stances, i, GetLegLength(motion)))
                slope = FindSlopeOfGround(track, stances[i], slopes, isTilted, i, GetLegLength(motion));
            if (!slope.exists || IsVisiblyOff(stances[i], slope.sole.up, GetLegLength(motion))) {
                const Slope rolled = FindSlopeUnderRoll(stances[i], GetLegLength(motion));
                if (rolled.exists) slope = rolled;
            }
            if (!slope.exists) continue;
            isTilted[i] = goesOn = true;
            slopes[i] = slope;
            track.positions[i] = slope.sole.place;
            TiltFootstep(track, i, slope.sole.up);
        }
    }
}

}  // namespace kavel
