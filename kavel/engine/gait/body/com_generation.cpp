#include "kavel/engine/gait/body/com_generation.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/body/com_within_reach.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

namespace {

constexpr float kPelvisTilt = 0.05f;    // at single support, towards the leg in the air
constexpr float kHipAhead = 0.01f;      // of the hip before the foot, in leg lengths
constexpr float kStraightest = 0.995f;  // a leg over a flat foot, in its length
constexpr float kAhead = 0.1f;          // of a foot before its hip, in leg lengths
constexpr int kHorizontalLead = 160;    // ticks

// Who comes down on a leg far ahead does so on a bent knee: from a straight one he would drop in a frame.
// Near by the foot rolls over its heel, which makes up for more than the bend. In leg lengths.
float LongestLandingLeg(float away) {
    constexpr float kNear = 0.46f, kFar = 0.58f, kRolling = 1.02f, kBent = 0.97f;
    const float share = std::clamp((away - kNear) / (kFar - kNear), 0.0f, 1.0f);
    return kRolling + (kBent - kRolling) * share;
}

bool IsSingleSupport(const int phases[2]) {
    return (phases[0] == OnGround && phases[1] == InAir) || (phases[0] == InAir && phases[1] == OnGround);
}

// On a slope the ankle isn't above the middle of its footstep.
Vec GetLeanOnSlope(const SkeletonRecord& record, int side, int time) {
    const FootprintTrack& track = record.footsteps;
    if (track.makesMotion || track.sideLists[side].empty() || track.GetPhaseAt(side, time) >= InAir)
        return {};
    const Vec up = GetFootstepMatrix(track, track.GetFootstepIndexAt(side, time)).y;
    return (up - Vec{0, 1, 0}) * record.legs[side].hand.size[AnkleHeight];
}

bool BothInAir(const StepSegment& segment) {
    return segment.phase0 == InAir && segment.phase1 == InAir;
}

void PlaceComBetweenFeet(SkeletonRecord& record) {
    record.comMatrix.origin = Lerp(record.legs[0].current.ikTarget, record.legs[1].current.ikTarget, 0.5f);
}

// The hip stands over the foot, so the centre is half a pelvis further inside.
void PlaceComOverFoot(SkeletonRecord& record, int side) {
    Matrix& com = record.comMatrix;
    const Point& foot = record.legs[side].current.ikTarget;
    const float inward = side == 0 ? -record.pelvisDims[CentreToHip] : record.pelvisDims[CentreToHip];
    const float ahead = kHipAhead * GetLegLength(record);
    for (int i = 0; i < 3; ++i) com[12 + i] = foot[i] + com[i] * ahead + com[8 + i] * inward;
}

void TiltPelvis(SkeletonRecord& record, float angle) {
    record.pelvisCurrent.rotation = QuatFromTwoAngles(angle, 0);
}

void InsertPelvisKey(SkeletonRecord& record, int time) {
    record.pelvisKeys.InsertKeyAtTime(record.pelvisCurrent, time);
}

// The body upright, facing as the turn record's heading says.
void TurnComToHeading(SkeletonRecord& record) {
    SetTurn(record.comMatrix, EulerToMatrix(record.turnCurrent.eulers[BodyHeading], 0, 0));
    record.turnCurrent.rotation = MatrixToQuat(record.comMatrix);
}

}  // namespace

ComSupport ComputeSupportComHeight(SkeletonRecord& record, int phase0, int phase1, int time) {
    ComSupport support;
    support.ground = record.footsteps.makesMotion
                         ? 0
                         : GetLowerFootstepHeightAt(record.footsteps, time, GetLegLength(record));
    const float ground = support.ground;

    // How high the body can be over each footstep, and how far the foot is from under its hip. A tilted
    // pelvis carries one hip higher than the body's centre, the other lower.
    EvaluatePelvisKeys(record, time);
    float highest[2], flat[2], stretch[2];  // flat: the highest over a foot that lies flat
    float standing = INFINITY;
    bool isAhead[2];
    support.bentHeight = INFINITY;
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        Point& footstep = leg.current.ikTarget;
        record.footsteps.GetStepPositionAt(footstep, side, time);
        if (record.footsteps.makesMotion) footstep.y = 0;
        const Vec foot = footstep + GetLeanOnSlope(record, side, time);
        leg.baseWorld = record.comMatrix * leg.baseInBody;
        const Point& hip = leg.baseWorld.origin;
        const float reach = (leg.hand.size[AnkleHeight] + leg.totalLength) * LegReach(leg.hasExtraLink);
        const float away = std::hypot(hip.x - foot.x, hip.z - foot.z);
        const float hipRise = hip.y - record.comMatrix.origin.y;
        highest[side] = reach > away ? std::sqrt(reach * reach - away * away) + foot.y - hipRise : 0;
        stretch[side] = std::min(away / reach, 1.0f);
        const Vec toFoot = {foot.x - hip.x, 0, foot.z - hip.z};
        isAhead[side] = Dot(toFoot, record.comMatrix.x) > kAhead * leg.totalLength;
        const auto overFlatFoot = [&](float length) {
            const float rise = std::sqrt(std::max(length * length - away * away, 0.0f));
            return foot.y + leg.hand.size[AnkleHeight] + rise - hipRise;
        };
        flat[side] = overFlatFoot(kStraightest * leg.totalLength);
        standing = std::min(standing, overFlatFoot(leg.totalLength * LegReach(leg.hasExtraLink)));
        if ((side == 0 ? phase0 : phase1) == TouchDown)
            support.bentHeight =
                std::min(support.bentHeight,
                         overFlatFoot(leg.totalLength * LongestLandingLeg(away / leg.totalLength)));
    }
    const float low = std::min(highest[0], highest[1]);
    const float high = std::max(highest[0], highest[1]);

    float& height = record.comMatrix.origin.y;
    const float legLength = GetLegLength(record);
    const float ankle = record.legs[1].hand.size[AnkleHeight];
    const auto over = [&](float top, float part) { return ground + part * (top - ground); };
    const auto isPair = [&](int a, int b) { return phase0 == a && phase1 == b; };

    if (phase0 == InAir && phase1 == InAir) {
        height = ground + legLength;
    } else if (phase1 == InAir) {
        height = over(highest[0], 0.99f);
    } else if (phase0 == InAir) {
        height = over(highest[1], 0.99f);
    } else if (isPair(TouchDown, TouchDown)) {
        height = over(low, 0.99f);
    } else if (phase0 == phase1) {
        height = phase0 == OnGround ? std::min(low, standing) : low;
    } else {
        // Both feet are down, in different phases: the one that is further in its step carries the body.
        support.leg = phase0 > phase1 ? 0 : 1;
        if (phase0 != LiftOff && phase1 != LiftOff) {
            support.filter = 0.99f;
            height = over(low, 0.996f) + 0.25f * ankle * stretch[1 - support.leg];
            // Up stairs the leg behind bends while the other foot lands: straight, it would snap and buckle.
            const float rise =
                record.legs[1 - support.leg].current.ikTarget.y - record.legs[support.leg].current.ikTarget.y;
            constexpr float kLevel = 0.01f, kBend = 0.3f;  // in leg lengths, and of the stair
            support.bentHeight = std::min(support.bentHeight, height + kLevel * legLength - kBend * rise);
        } else if (phase0 == TouchDown || phase1 == TouchDown) {
            support.filter = 0.93f;
            height = low + 0.25f * ankle;
        } else {
            support.filter = 0.93f;
            height = over(low, 0.992f) + ankle * stretch[support.leg];
            height = std::min(height, flat[1 - support.leg]);  // only the foot that rolls lets the body rise
        }
        height = std::min(height, high);
    }
    // Who walks backwards leaves the ground with the heel, over which the ankle doesn't rise.
    for (int side = 0; side < 2; ++side)
        if (isAhead[side] && (side == 0 ? phase0 : phase1) == LiftOff) height = std::min(height, flat[side]);
    height = std::max(height, ground + kLowestBody * legLength);
    support.bentHeight = std::max(support.bentHeight, ground + kLowestBody * legLength);
    return support;
}

float GetComHeightFraction(SkeletonRecord& record, int time) {
    const float height = record.comMatrix.origin.y;
    const ComSupport support =
        ComputeSupportComHeight(record, record.legStates[0], record.legStates[1], time);
    const float supported = record.comMatrix.origin.y - support.ground;
    record.comMatrix.origin.y = height;
    return supported > 0 ? (height - support.ground) / supported : 1;
}

bool StandsStill(const FootprintTrack& track, int segment) {
    const auto standsOnBoth = [&track](int i) {
        return i >= 0 && i < int(track.segments.size()) && track.segments[i].phase0 == OnGround &&
               track.segments[i].phase1 == OnGround;
    };
    const bool isAtEnd = segment == int(track.segments.size()) - 2 && !track.segments[segment].flightMark;
    return standsOnBoth(segment) && (standsOnBoth(segment - 1) || standsOnBoth(segment + 1) || isAtEnd);
}

void PlaceComOverSupport(SkeletonRecord& record, int mode, const int phases[2]) {
    if (mode != 0 && mode != 1) return;
    // In a walk the leg in the air decides; in a flight stretch the other one must stand.
    if (phases[0] == InAir && (mode == 0 || phases[1] < InAir)) {
        PlaceComOverFoot(record, 1);
        TiltPelvis(record, -kPelvisTilt);
    } else if (phases[1] == InAir && phases[0] < InAir) {
        PlaceComOverFoot(record, 0);
        TiltPelvis(record, kPelvisTilt);
    } else {
        PlaceComBetweenFeet(record);
    }
    record.horizontalCurrent.supportState = mode == 0 ? -1 : 1;
}

void InsertComKeysAtTransition(SkeletonRecord& record, int segment, int mode, const int phases[2],
                               bool append, int segmentCount, int time) {
    record.pelvisCurrent.euler = {};
    const bool atEnd = segment == 0 || segment == segmentCount - 1;
    const bool bothStand = phases[0] == OnGround && phases[1] == OnGround;
    if (mode != 0 && mode != 1) return;
    if (!atEnd && !IsSingleSupport(phases) && !(mode == 1 && bothStand) &&
        !StandsStill(record.footsteps, segment))
        return;

    PlaceComOverSupport(record, mode, phases);
    TiltPelvis(record, phases[0] == InAir ? -kPelvisTilt : kPelvisTilt);
    InsertPelvisKey(record, time);

    HorizontalKeyRecord& horizontal = record.horizontalCurrent;
    std::copy_n(phases, 2, horizontal.legStates);
    horizontal.balanceFactor = record.dynamicsType ? 0 : 1;
    horizontal.position = record.comMatrix.origin;
    record.turnCurrent.support = horizontal.supportState;
    TurnComToHeading(record);
    if (append || !adaptLocks[AdaptLockHorizontal]) record.horizontalKeys.InsertKeyAtTime(horizontal, time);
    if (append || !adaptLocks[AdaptLockTurn]) record.turnKeys.InsertKeyAtTime(record.turnCurrent, time);
}

// How far from its place over the feet the body leaves the ground or comes down. Feet that stand far apart
// both have to reach it. Between two steps of a run it flies no faster than runners do, however briefly: it
// is no nearer than that on the way to the feet on the other side of the flight. Nor does it stop: who walks
// on, and leaves the ground for a moment, is far ahead of his feet already.
struct DistanceFromSupport {
    float nearest, farthest;
    Vec way;  // to the other feet
};

static DistanceFromSupport GetDistanceFromSupport(const SkeletonRecord& record, const SupportingFeet& feet,
                                                  const SupportingFeet& acrossFlight, int flight,
                                                  const Point* takeOff) {
    constexpr float kFastest = 0.15f, kSlowest = 0.06f;  // in leg lengths a frame
    constexpr float kLongest = 0.65f;                    // in leg lengths
    const Vec stride = Level(acrossFlight.place - feet.place);
    if (feet.count == 2) {
        const float stance = std::hypot(feet.apart.x, feet.apart.z) - 2 * record.pelvisDims[CentreToHip];
        return {0, std::clamp(record.halfLegLength - stance / 2, 0.0f, record.halfLegLength), {}};
    }
    const float legLength = GetLegLength(record);
    const float frames = float(flight) / float(kGaitFrame);
    const Vec way = Unit(stride);
    float needed = (float(Length(stride)) - kFastest * legLength * frames) / 2;
    if (takeOff) {
        const float left = float(Dot(Level(*takeOff - feet.place), way));
        needed = std::min(needed, left - kSlowest * legLength * frames);
    }
    needed = std::clamp(needed, 0.0f, kLongest * legLength);
    return {needed, std::max(needed, record.halfLegLength), way};
}

// Before a flight of a few frames the path runs on ahead of the feet that still stand, and where it turns
// sharply it leads past them. Legs reach less far aside than ahead.
static void KeepNearFeet(const SkeletonRecord& record, const SupportingFeet& feet,
                         const DistanceFromSupport& distance, Point& position) {
    const Vec& ahead = feet.ahead;
    const Vec aside = {ahead.z, 0, -ahead.x};
    Vec offset = Level(position - feet.place);
    const float x = std::clamp(float(Dot(offset, ahead)), -distance.farthest, distance.farthest);
    const float z = std::clamp(float(Dot(offset, aside)), -record.quarterLegLength, record.quarterLegLength);
    offset = ahead * x + aside * z;
    const float onTheWay = float(Dot(offset, distance.way));
    if (0 < onTheWay && onTheWay < distance.nearest) offset += distance.way * (distance.nearest - onTheWay);
    position.x = feet.place.x + offset.x;
    position.z = feet.place.z + offset.z;
}

bool IsPosedBehind(const SkeletonRecord& record, int key) {
    const SharedList<Key>& keys = record.horizontalKeys.track->keys;
    if (key < 0 || key + 1 >= int(keys.size())) return false;
    return VisitFreeFormPeriods(record.footsteps, [&](const FreeFormPeriod& period) {
        return period.start < keys[key + 1].time && keys[key].time <= period.end;
    });
}

// Beside a period in free form the body goes on as on its own side of it, wherever it is on the other one:
// slower, since it comes to rest or sets off, and straight ahead.
static Point GoOnBesideFreeForm(const SkeletonRecord& record, int key, int time, const Vec& ahead) {
    const HorizontalKeyList& path = record.horizontalKeys;
    constexpr float kSlower = 0.5f;
    const int from = path.track->keys[key].time < time ? key - 1 : key + 1;
    const Point& position = path.records[key].position;
    if (from < 0 || from >= int(path.records.size()) || IsPosedBehind(record, std::min(from, key)))
        return position;
    const int beside = path.track->keys[key].time;
    const float beyond = float(time - beside) / float(beside - path.track->keys[from].time);
    const Vec way = Level(position - path.records[from].position) * (kSlower * beyond);
    return position + ahead * Dot(way, ahead);
}

void InsertAirborneComKeys(SkeletonRecord& record, int from, int to) {
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    HorizontalKeyList& horizontalKeys = record.horizontalKeys;
    TurnKeyList& turnKeys = record.turnKeys;
    if (horizontalKeys.records.empty() || turnKeys.records.empty()) return;
    const int frame = GetTicksPerFrame();

    for (size_t i = 1; i + 1 < segments.size(); ++i) {
        const StepSegment& segment = segments[i];
        const int time = segment.time;
        if (time < from || time > to) continue;
        const bool takeOff =
            (segment.phase0 == LiftOff || segment.phase1 == LiftOff) && BothInAir(segments[i + 1]);
        const bool landing =
            (segment.phase0 == TouchDown || segment.phase1 == TouchDown) && BothInAir(segments[i - 1]);
        if (!takeOff && !landing) continue;

        const int support = takeOff ? LiftOff : TouchDown;
        if (horizontalKeys.track->HasKeyAtTime(time)) {  // of a stand that lasts no longer: it is needed
            const int key = horizontalKeys.track->FindKeyAtOrBeforeTime(time);
            horizontalKeys.records.Edit(key).supportState = support;
            continue;
        }
        const auto keyBeside = [&](const KeyTrack& track) {
            const int key = takeOff ? track.FindKeyAtOrBeforeTime(time) : track.FindKeyAtOrAfterTime(time);
            return std::min(key, track.GetNumKeys() - 1);
        };
        record.horizontalCurrent.supportState = record.turnCurrent.support = support;
        record.comMatrix = Matrix();
        std::fill_n(record.turnCurrent.eulers, 3, 0.0f);
        const SupportingFeet feet(record.footsteps, segment);
        const StepSegment& across =
            segments[takeOff ? std::min(i + 2, segments.size() - 1) : std::max<size_t>(i, 2) - 2];
        const int flight = std::abs(across.time - time);
        const bool isKnown = landing && horizontalKeys.track->HasKeyAtTime(across.time);
        const int left = horizontalKeys.track->FindKeyAtOrBeforeTime(across.time);
        const DistanceFromSupport distance =
            GetDistanceFromSupport(record, feet, SupportingFeet(record.footsteps, across), flight,
                                   isKnown ? &horizontalKeys.records[left].position : nullptr);
        const int beside = keyBeside(*horizontalKeys.track);
        if (record.footsteps.IsInFreeFormPeriod(time + (takeOff ? frame : -frame)))
            record.comMatrix.origin = GoOnBesideFreeForm(record, beside, time, feet.ahead);
        else if (landing && flight < kShortestFlight)  // it would leap ahead to cut a corner
            record.comMatrix.origin = GetHorizontalPositionAtTime(horizontalKeys, time);
        else
            PointOnPathNearKey(horizontalKeys, beside, time, support, distance.farthest,
                               record.comMatrix.origin);
        InterpolateTurnHeading(turnKeys, keyBeside(*turnKeys.track), time, support,
                               &record.turnCurrent.eulers[BodyHeading]);
        KeepNearFeet(record, feet, distance, record.comMatrix.origin);
        record.horizontalCurrent.position = record.comMatrix.origin;
        if (!adaptLocks[AdaptLockHorizontal]) horizontalKeys.InsertKeyAtTime(record.horizontalCurrent, time);
        // Who lay until then has got up.
        const bool wasPosed = record.footsteps.IsInFreeFormPeriod(time - frame);
        if (!(takeOff || wasPosed) || adaptLocks[AdaptLockTurn]) continue;
        TurnComToHeading(record);
        turnKeys.InsertKeyAtTime(record.turnCurrent, time);
        if (wasPosed || record.footsteps.IsInFreeFormPeriod(time + frame)) {
            record.pelvisCurrent.euler = {};
            InsertPelvisKey(record, time);
        }
    }
}

void RemoveNeedlessKeysBesideFlights(SkeletonRecord& record) {
    constexpr int kMoment = 3 * kGaitFrame;
    constexpr int kOverFoot = -1;
    HorizontalKeyList& path = record.horizontalKeys;
    const SharedList<Key>& keys = path.track->keys;
    const auto isBesideFlight = [&](int k, int beside) {
        const int support = path.records[beside].supportState;
        return (support == TouchDown || support == LiftOff) &&
               std::abs(keys[beside].time - keys[k].time) <= kMoment;
    };
    for (int k = int(path.records.size()) - 3; k > 0; --k)
        if (path.records[k].supportState == kOverFoot &&
            (isBesideFlight(k, k - 1) || isBesideFlight(k, k + 1)) && !IsPosedBehind(record, k - 1) &&
            !IsPosedBehind(record, k))
            path.DeleteKey(k);
}

// Whether feet leave the ground, come down or stand beside a jump. One of them may do so a moment before the
// other one.
static bool StandsBesideJump(const std::vector<StepSegment>& segments, size_t i) {
    constexpr size_t kOneByOne = 3;  // from the first foot to where both are in the air
    const StepSegment& segment = segments[i];
    const bool stands = segment.phase0 == OnGround && segment.phase1 == OnGround;
    const size_t near = stands ? 2 : kOneByOne;
    const auto first = segments.begin() + long(std::max(i, near) - near);
    const auto last = segments.begin() + long(std::min(i + near + 1, segments.size()));
    return !BothInAir(segment) && std::any_of(first, last, BothInAir);
}

// In the middle of those that are down.
static float HeadingOfFeet(const FootprintTrack& track, const StepSegment& segment) {
    float headings = 0;
    int feet = 0;
    const auto add = [&](int side, int phase, int slot) {
        if (phase >= InAir) return;
        headings += track.headings[track.sideLists[side][slot].step];
        ++feet;
    };
    add(0, segment.phase0, segment.slot0);
    add(1, segment.phase1, segment.slot1);
    return headings / float(feet);
}

void FaceWhereFeetStand(SkeletonRecord& record) {
    constexpr float kStanding = 0.2f, kJumping = 0.5f;  // radians beside the feet
    if (adaptLocks[AdaptLockTurn]) return;
    const FootprintTrack& track = record.footsteps;
    const std::vector<StepSegment>& segments = track.segments;
    TurnKeyList& keys = record.turnKeys;
    // The ends of a stand first: they may make a key between them needless.
    for (const bool stands : {false, true})
        for (size_t i = 0; i < segments.size(); ++i) {
            const StepSegment& segment = segments[i];
            const bool standsOnBoth = segment.phase0 == OnGround && segment.phase1 == OnGround;
            if (standsOnBoth != stands || !StandsBesideJump(segments, i)) continue;
            TurnKeyRecord turn;
            Matrix body;
            const float parameter = float(keys.track->GetEasedKeyParameter(segment.time, true));
            if (track.IsInFreeFormPeriod(segment.time) ||
                !InterpolateRotationListToMatrix(keys, parameter, turn, body))
                continue;
            const float feet = HeadingOfFeet(track, segment);
            const float beside = ShortestAngleBetween(-float(SafeAtan2(body.x.z, body.x.x)), feet);
            if (std::abs(beside) <= (stands ? kStanding : kJumping)) continue;
            record.turnCurrent.eulers[BodyHeading] =
                feet + (stands ? 0 : std::clamp(beside, -kJumping, kJumping));
            record.turnCurrent.support = TouchDown;
            TurnComToHeading(record);
            if (keys.track->HasKeyAtTime(segment.time))
                keys.records.Edit(keys.track->FindKeyAtOrBeforeTime(segment.time)) = record.turnCurrent;
            else
                keys.InsertKeyAtTime(record.turnCurrent, segment.time);
            keys.EnforceQuatContinuity();
        }
}

void ShiftHorizontalKeysAhead(SkeletonRecord& record) {
    HorizontalKeyList& list = record.horizontalKeys;
    const int count = int(list.records.size());
    for (int i = 1; i <= count - 3; ++i) {
        if (IsPosedBehind(record, i)) continue;
        const int lead = i == 1 ? 3 * kHorizontalLead : kHorizontalLead;
        const Point position = GetHorizontalPositionAtTime(list, list.track->keys[i].time + lead);
        list.records.Edit(i).position = position;
    }
}

}  // namespace kavel
