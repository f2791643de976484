/*
 * Makes and reshapes leg keys so that the feet roll over their footsteps and swing between them.
 * One group of functions works out the leg's posture at a single step transition. Another inserts
 * keys in a swing or after a landing and shapes them, and a third goes through existing keys to
 * renew headings, world targets, toes or knees. Most build a pose in leg.current, after moving the
 * body to the key's time, and then store it. The phases LiftOff, InAir and TouchDown steer it all:
 * a swing is shaped between a LiftOff and a TouchDown, so these must be right first.
 */
#include "kavel/engine/gait/legs/leg_generation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/swinging_foot_lift.h"
#include "kavel/engine/keys/foot_contact.h"
#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/ground_geometry.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

namespace {

// A blend of two keys in the leg's current posture, with the toes straight.
void BlendLegKeys(LimbRecord& leg, int from, int to, float f) {
    BlendLimbKeys(leg, from, to, f);
    InterpolatePoseKeys(leg.keys, f, from, to, leg.current.pose);
}

// How far the heel rises, as a negative angle, so that the leg reaches the ground in front of it.
float ComputeFootLift(SkeletonRecord& record, int side, int time) {
    LimbRecord& leg = record.legs[side];
    FootContact contact;
    int contactFlag = 0;
    const Point target = PlaceLegOnFootstep(record, side, time, FindContact, contact, contactFlag);
    // While the hip is no farther from the ankle's place than the leg reaches, the foot can stay
    // flat.
    if (Distance(target, leg.baseWorld.origin) <= record.verticalCurrent.reach[side])
        return 0;  // with a bent knee

    const Point& down =
        leg.hand.worldMatrix.x;  // the foot's first axis runs to the sole, the second to the toes
    Vec toes = Unit(leg.hand.worldMatrix.y);
    const Point& footstep = leg.current.ikTarget;
    const Vec fromFootstep = contact.position - footstep;
    // How far the contact lies from the footstep along the foot. The sign is dropped, so the pivot
    // below is put on the side of the toes.
    const float ahead = float(std::abs(Dot(fromFootstep, toes)));
    Vec pivot;
    for (int i = 0; i < 3; ++i) pivot[i] = footstep[i] + ahead * toes[i];

    float lift = 0, height = 0;
    SolveCircleReach(leg.baseWorld.origin, pivot, toes, ahead, record.verticalCurrent.reach[side], &lift,
                     &height);
    const Vec ankle = target - pivot;
    // The ankle stands at an angle over the pivot even in a flat foot, and that part is no lift.
    // With the ankle 1 above and 2 behind, it is 0.46, so a solved angle of 0.76 leaves a lift of
    // 0.3.
    lift -= float(SafeAtan2(float(std::abs(Dot(ankle, down))), float(std::abs(Dot(ankle, toes)))));
    return -std::max(lift, 0.0f);
}

// Whether the foot goes from one footstep to the next with no key between.
bool IsSwingWithoutKeys(const LimbKeyList& list, int key) {
    return key + 1 < int(list.records.size()) && list.records[key].footstepPhase == LiftOff &&
           list.records[key + 1].footstepPhase == TouchDown;
}

// Keys that were planted or moved may leave none in the air between two footsteps. The foot leaves the first
// one at its last key there, and comes down on the next one. Else it would go over to that without being
// lifted.
void StandUntilPutDown(LimbRecord& leg) {
    constexpr float kElsewhere = 0.35f;  // in leg lengths: farther than a foot rolls
    LimbKeyList& list = leg.keys;
    // Two frames are the least between lift-off and landing that leave room for a key.
    const int shortest = 2 * GetTicksPerFrame(), count = int(list.records.size());
    // Changes a key only if it has the former phase, so that keys with another phase stay as they
    // are.
    const auto takePhase = [&list](int k, int former, int phase) {
        if (list.records[k].footstepPhase == former) list.records.Edit(k).footstepPhase = phase;
    };
    const auto standsOn = [&](int k) {  // from one key to the next
        const LimbKeyRecord &key = list.records[k], &next = list.records[k + 1];
        return IsHeld(key) && IsHeld(next) &&
               Distance(key.firstPivot, next.firstPivot) < kElsewhere * leg.totalLength;
    };
    // A single key from elsewhere goes to the footstep on which it is now.
    const auto leavesFootstep = [&](int k) {
        // True for the last key at the old place. If the pivots of keys 3 to 6 lie at 0, 0, 1 and
        // 1 leg lengths, that is key 4, provided that key 5 is joined or a TouchDown. A next key
        // that is neither slides, and that is no step.
        const LimbKeyRecord& next = list.records[k + 1];
        const bool slides = next.footstepPhase != TouchDown && !next.ikJoinedPivot;
        return k + 2 < count && list.records[k].footstepPhase != TouchDown && !slides && standsOn(k - 1) &&
               !standsOn(k) && standsOn(k + 1);
    };
    // A key that was planted in the middle of a swing: the foot is held there, so it is from here
    // that it leaves.
    const auto isPlantedInSwing = [&list](int k) {
        return list.records[k].footstepPhase == InAir && IsHeld(list.records[k]) &&
               list.records[k - 1].footstepPhase == LiftOff && list.records[k + 1].footstepPhase == TouchDown;
    };
    for (int k = 1; k + 1 < count; ++k) {
        if (!leavesFootstep(k) && !isPlantedInSwing(k)) continue;
        if (list.track->keys[k + 1].time - list.track->keys[k].time < shortest) continue;
        // A short step that lost its keys is none that the foot stands through.
        const auto staysFrom = [&](int i) { return standsOn(i) && !IsSwingWithoutKeys(list, i); };
        // Key k becomes the lift-off, so earlier ones on the same stand turn into OnGround.
        // Otherwise one stand would have two. The first key of the list keeps its phase.
        for (int former = k - 1; former > 0 && staysFrom(former); --former)
            takePhase(former, LiftOff, OnGround);
        // Likewise for landings: k + 1 becomes the one where the foot comes down, and those after
        // it on the same stand are plain ground keys.
        for (int later = k + 2; later < count && staysFrom(later - 1); ++later)
            takePhase(later, TouchDown, OnGround);
        // Set after both loops, because IsSwingWithoutKeys reads these phases. A short step from k
        // + 1 would no longer be seen once k + 1 is a TouchDown.
        list.records.Edit(k).footstepPhase = LiftOff;
        list.records.Edit(k + 1).footstepPhase = TouchDown;
    }
}

// New keys are collected first and inserted after the loop, so that the index k stays right while
// the list is read. A swing counts as within from and to if its middle is.
void InsertMidSwingKeys(LimbRecord& leg, int from, int to) {
    LimbKeyList& list = leg.keys;
    std::vector<LimbKeyRecord> added;
    std::vector<int> times;
    const auto time = [&](int k) { return list.track->keys[k].time; };
    for (int k = 0; k + 1 < int(list.records.size()); ++k) {
        if (!IsSwingWithoutKeys(list, k)) continue;
        const int start = time(k), end = time(k + 1);
        const int middle = RoundToFrame((start + end) / 2);
        if (middle < from || middle > to) continue;
        const bool gait = list.records[k].gait || list.records[k + 1].gait;

        const auto insertAt = [&](float f, int t) {
            BlendLegKeys(leg, k, k + 1, f);
            leg.current.gait = gait;
            leg.current.footstepPhase = InAir;
            ResetLimbDigits(leg);
            FreeLimbKey(leg.current);
            added.push_back(leg.current);
            times.push_back(t);
        };
        // The fraction comes from the rounded time, not from a plain half, so that the blend fits
        // the frame on which the key lands.
        insertAt(float(middle - start) / float(end - start), middle);
        // Without gait a second key prepares the landing. In a swing of 12 gait frames it stands
        // at 9 but is blended at 1 - 1/12, about 0.92 and not 0.75, so the foot is almost at its
        // landing pose early.
        if (!gait && end - middle >= 6 * kGaitFrame)
            insertAt(1 - float(kGaitFrame) / float(end - start), RoundToFrame(end - 3 * kGaitFrame));
    }
    list.InsertKeysAtTimes(added, times);
    // Looked up by time, since the insertion has shifted the indexes.
    for (int t : times)
        list.track->keys.Set(list.track->FindKeyAtOrBeforeTime(t), &Key::posedBy, PosedBy::Gait);
}

// Footsteps that are retimed next take a new key along, between the lift-off before it and the next landing.
void TakePlaceInSwing(KeyTrack& track, int i, int liftOff, const Interval& swing) {
    // If the lift-off belongs to no footstep there is none to follow, and the new key keeps its
    // own timing.
    if (track.keys[liftOff].footstepPeriodKind != OnFootstep) return;
    Key& key = track.keys.Edit(i);
    key.footstepPeriodKind = AfterFootstep;
    key.footstepIndex = track.keys[liftOff].footstepIndex;
    key.footstepPeriodStart = swing.Start();
    key.footstepPeriodLength = swing.End() - swing.Start();
    // In a swing from 100 to 200 a key at 150 gets 0.5.
    key.footstepFraction = float(key.time - swing.Start()) / float(key.footstepPeriodLength);
}

// A foot that swings closely past the other one goes round it, not through it, unless it crosses over far.
void PassBesideOtherFoot(const SkeletonRecord& record, LimbRecord& leg, int time) {
    // The side is told by address, so leg must be the record's own and not a copy.
    const int side = &leg == &record.legs[1], other = 1 - side;
    const FootprintTrack& track = record.footsteps;
    // The test for an empty list comes first, as the other foot's phase and footstep are looked up
    // after it. A foot in the air is not in the way.
    if (track.sideLists[other].empty() || track.GetPhaseAt(other, time) >= InAir) return;
    const Vec outwards = record.comMatrix.z * (side == 0 ? 1 : -1);
    const Matrix base = record.comMatrix * leg.baseInBody;
    const Point ankle = base * leg.current.endPosition;
    const Vec apart = ankle - track.positions[track.GetFootstepIndexAt(other, time)];
    constexpr float kRoom = 1.5f;  // in the foot's width
    const float room = kRoom * leg.hand.size[FrontWidth], away = float(Dot(apart, outwards));
    // With a width of 10 the room is 15. A foot 5 outwards of the other footstep misses 10 and is
    // pushed out to 15. One at -20 has crossed over far and is left there.
    const float missing = away > -room ? room - away : 0;
    if (missing > 0) leg.current.endPosition = InverseRigid(base) * Point(ankle + outwards * missing);
}

// Half a turn goes either way round. The foot goes along with the body.
void TurnWithBody(const Matrix& body, const LimbKeyRecord& from, const LimbKeyRecord& to, float f,
                  HandFootPose& foot) {
    const float bodyHeading = -float(SafeAtan2(body.x.z, body.x.x));
    // A foot within a quarter turn of the body's heading already goes round the right way.
    if (std::abs(ShortestAngleBetween(-foot.angles[0], bodyHeading)) <= kHalfPi) return;
    const float turn = ShortestAngleBetween(to.pose.angles[0], from.pose.angles[0]);
    // Takes the other way round: at f = 0.5 this is half a turn, while at 0 and 1 it is none or a
    // whole one, so both ends of the swing still match.
    if (std::abs(turn) > 0.99f * kPi) foot.angles[0] -= std::copysign(kTwoPi * f, turn);
}

// A foot that swings is lifted, the more the faster.
void ShapeSwingKey(SkeletonRecord& record, LimbRecord& leg, int k) {
    const float legLength = GetLegLength(record);
    LimbKeyList& list = leg.keys;
    LimbKeyRecord& key = list.records.Edit(k);
    if (key.footstepPhase != InAir) return;
    int a = 0, b = 0;
    FindSwingKeyRange(list, k, &a, &b);
    // FindSwingKeyRange also stops at the ends of the list, so a and b need not be a lift-off and
    // a landing. Without both there is no swing to shape.
    if (list.records[a].footstepPhase != LiftOff || list.records[b].footstepPhase != TouchDown) return;
    AssignLimbKeyBody(leg.current, key);

    const int start = list.track->keys[a].time, time = list.track->keys[k].time;
    const float duration = float(list.track->keys[b].time - start);
    float f = float(time - start) / duration;
    // Without gait the place on the way isn't taken from the time. In a swing of 12 gait frames a
    // key at 6 goes from 0.5 to 0.6, and one at 9 from 0.75 to about 0.92, the same blend that
    // InsertMidSwingKeys gives its second key.
    if (!key.gait) f = f > 0.6f ? 1 - kGaitFrame / duration : 0.6f;
    BlendLegKeys(leg, a, b, f);
    EvaluateComTracks(record, time);

    // A faster and longer swing lifts the foot higher.
    const float speed = float(GetHorizontalSpeed(record.horizontalKeys, start));
    // At most 0.5, and nothing for a body at rest. A swing of 15 gait frames at a speed of a tenth
    // of the leg's length gives 0.5 * 0.4 = 0.2. The speed is that at lift-off, so all keys of one
    // swing agree on it.
    const float lift = std::min(duration / (30 * kGaitFrame), 1.0f) * std::min(speed * 4 / legLength, 0.5f);
    // A short one can't lift it as high.
    const float share = std::min(duration / (8 * kGaitFrame), 1.0f);
    // The leg's first axis points down, so taking away from it raises the foot.
    float& down = leg.current.endPosition.x;
    if (list.records[a].gait) {
        down -= leg.totalLength * lift;
        // A negative angle raises the heel, as in ComputeFootLift.
        leg.current.pose.angles[1] -= 2 * lift;
        TurnWithBody(record.comMatrix, list.records[a], list.records[b], f, leg.current.pose);
        SetHandFootPoseFromMatrix(leg, record.comMatrix);
    } else {
        // Together with the next line this makes up to 0.2 of the leg's length. The full share is
        // reached at 8 gait frames; a swing of 4 gets half.
        if (key.gait) down -= leg.totalLength * 0.15f * share;
        if (f <= 0.8f) down -= leg.totalLength * 0.05f * share;
    }
    // Near the landing the foot must keep to its own footstep, so it is no longer pushed aside.
    if (f <= 0.8f) PassBesideOtherFoot(record, leg, time);
    // Solved after the last change to the ankle's place, so that the joints follow the lift and
    // the push.
    SolveLimbIK(leg);
    ResetLimbDigits(leg);
    key = leg.current;
}

}  // namespace

bool IsFacingTravelAfter(const SkeletonRecord& record, int time) {
    const HorizontalKeyList& list = record.horizontalKeys;
    if (list.records.empty()) return true;
    // Behind the last key the last one still counts. Without keys, above, the body is taken to
    // face the way it goes.
    const int next = std::min(list.track->FindKeyAfterTime(time), int(list.records.size()) - 1);
    return list.records[next].facing != 0;
}

float ComputeTransitionLean(const SkeletonRecord& record, int segment, int side, const Vec& a, const Vec& b,
                            int mode) {
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    if (segment >= int(segments.size())) return 0;
    Vec direction = a - b;
    direction.y = 0;
    // The height is left out, so this is the angle of a leg's length against the way forwards: 30
    // ahead with a leg of 100 gives 0.29.
    float lean = float(SafeAtan2(float(Dot(direction, record.comMatrix.x)), record.legs[side].totalLength));

    const StepSegment& s = segments[segment];
    const int phase = side == 0 ? s.phase0 : s.phase1;
    const int otherPhase = side == 0 ? s.phase1 : s.phase0;
    const bool walking = mode == 0;
    // Modes other than 0 and 1 keep the plain angle and get just the correction for long feet.
    if (walking || mode == 1) switch (phase) {
            case LiftOff:
                lean *= walking ? 1 : 0.85f;
                // It rolls over its toes, also where the body isn't ahead of it yet.
                if (IsFacingTravelAfter(record, s.time)) lean = std::min(lean, 0.0f);
                break;
            // Who walks backwards comes down with half as much lean again. Mode 1 doesn't ask for
            // the direction.
            case TouchDown: lean *= !walking ? 0.8f : IsFacingTravelAfter(record, s.time) ? 1 : 1.5f; break;
            // In the air the lean is a fixed angle, whatever a and b are.
            case InAir: lean = walking ? -0.3f : -0.65f; break;
            // A fifth is left on the ground, so 0.5 becomes 0.1. Walking on this foot alone with
            // less than 0.2 gives 0, which lays it flat.
            case OnGround: lean *= walking && std::abs(lean) < 0.2f && otherPhase == InAir ? 0 : 0.2f; break;
        }

    // Long feet lean less.
    const float f = 0.25f * GetLegLength(record) / record.legs[0].hand.size[FrontLength];
    // With a leg of 100 and a front length of 50, f is 0.5 and a quarter of the lean is left. From
    // f = 1 on it is unchanged.
    return f < 1 ? lean * f * f : lean;
}

// Measures the direction from b to a in a frame that is turned by heading and lean. Along the
// frame's first axis the result is 0, along its third a quarter turn to the negative side.
float GetDirectionAngleInFrame(const Vec& a, const Vec& b, float heading, float lean) {
    HandFootPose pose;
    pose.angles = {heading, lean, 0};
    UpdateQuatFromAngles(pose);
    const Matrix frame = QuatToMatrix(pose.orientation);
    const Matrix inverse = InverseRigid(frame);
    Point direction = a - b;
    direction.w = 0;
    direction = Unit(direction);
    direction = inverse * direction;
    return -float(SafeAtan2(direction.z, direction.x));
}

// Needs a valid segment and an ikTarget that is already set: a foot in the air goes halfway from
// there to point. In modes 0 and 1 it is then put at height 0. On the ground just the phase is
// taken over.
void SetLegStateFromTransition(SkeletonRecord& record, int segment, int side, const Point& point, int mode) {
    const StepSegment& s = record.footsteps.segments[segment];
    LimbKeyRecord& current = record.legs[side].current;
    current.footstepPhase = side == 0 ? s.phase0 : s.phase1;
    if (current.footstepPhase != InAir) return;
    current.ikTarget = Lerp(current.ikTarget, point, 0.5f);
    if (mode == 0 || mode == 1) current.ikTarget.y = 0;
}

void FitLegReachAtTransition(SkeletonRecord& record, int side, int time, float scale) {
    LimbRecord& leg = record.legs[side];
    // Comes from the body's present matrix, so the caller must have placed the body for this time.
    // ComputeFootLift reads both this and the reach set below.
    leg.baseWorld = record.comMatrix * leg.baseInBody;
    record.verticalCurrent.reach[side] = leg.totalLength * scale * LegReach(leg.hasExtraLink);
    // Who goes backwards rolls over the heel of the foot ahead instead.
    if (Dot(leg.current.ikTarget - leg.baseWorld.origin, record.comMatrix.x) <= 0)
        leg.current.pose.angles[1] = ComputeFootLift(record, side, time);
}

void InsertMidSwingLegKeys(SkeletonRecord& record, int from, int to) {
    for (LimbRecord& leg : record.legs) InsertMidSwingKeys(leg, from, to);
}

// Adds the key at which a foot that has come down lies flat. The first and the last key are left
// out, as the phases on both sides are needed.
void InsertLegKeysAfterTouchDown(SkeletonRecord& record, int from, int to) {
    const int frame = GetTicksPerFrame();
    for (LimbRecord& leg : record.legs) {
        LimbKeyList& list = leg.keys;
        std::vector<LimbKeyRecord> added;
        std::vector<int> times;
        for (int k = 1; k < int(list.records.size()) - 1; ++k) {
            const LimbKeyRecord& key = list.records[k];
            const int nextPhase = list.records[k + 1].footstepPhase;
            if (key.footstepPhase != TouchDown) continue;
            const bool flight = key.gait != 0;
            // After a flight the key before must be a lift-off or in the air. In a walk the key
            // after must still be on the ground, else there is no stand to lie flat in.
            if (flight ? list.records[k - 1].footstepPhase < LiftOff
                       : nextPhase != OnGround && nextPhase != LiftOff)
                continue;
            const int time = list.track->keys[k].time, next = list.track->keys[k + 1].time;
            // Two frames at least between the keys also keep the bounds of the clamp below in
            // order, with a frame free on either side.
            if (next < from || next > to || next - time < std::max((flight ? 2 : 5) * kGaitFrame, 2 * frame))
                continue;
            // Also a step of two or three frames goes over from the heel to the toes.
            const int rolling = (!flight ? 3 : next - time < 4 * kGaitFrame ? 1 : 2) * kGaitFrame;
            const int flat = std::clamp(RoundToFrame(time + rolling), time + frame, next - frame);
            // Who walks backwards rolls on evenly. After a flight, or before one, the foot would hover
            // between toes and heel.
            if (!flight && nextPhase == OnGround && k < int(list.records.size()) - 3 &&
                !IsFacingTravelDirection(record.horizontalKeys, record.turnKeys, GetLegLength(record), time))
                continue;

            EvaluateLegsAndComHeight(record, flat, FootHold::AsKeyed);
            // Without pitch and roll just the heading is left, so the sole lies level.
            leg.current.pose.angles[1] = leg.current.pose.angles[2] = 0;
            SetHandFootPoseFromMatrix(leg, record.comMatrix);
            ResetLimbDigits(leg);
            FreeLimbKey(leg.current);
            added.push_back(leg.current);
            times.push_back(flat);
        }
        // Inserted after the loop, since key and k refer to the list as it was.
        list.InsertKeysAtTimes(added, times);
    }
}

// Lift-off and landing keys aren't changed here, and each key between is blended from those two,
// so the keys of a swing don't build on each other.
void ShapeSwingLegKeys(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs)
        for (int k = 0; k < int(leg.keys.records.size()); ++k) ShapeSwingKey(record, leg, k);
}

// stays is a part of the leg's length: steps shorter than that get no key in the air. The phases
// of both legs are settled first, because the search for lost swings relies on them.
void RenewLostSwings(SkeletonRecord& record, float stays) {
    for (LimbRecord& leg : record.legs) StandUntilPutDown(leg);
    const FootprintTrack& track = record.footsteps;
    for (int side = 0; side < 2; ++side) {
        if (track.sideLists[side].empty()) continue;
        LimbRecord& leg = record.legs[side];
        const auto time = [&leg](int k) { return leg.keys.track->keys[k].time; };
        const std::vector<StepEntry>& steps = track.sideLists[side];
        // The next footstep is the one that the foot swings to, also if it now comes down there earlier.
        const auto wayFrom = [&](int k) {
            // sideSlots gives the place of a footstep in its side's own list, so one more is the
            // next footstep of the same foot.
            const int left = track.GetFootstepIndexAt(side, time(k)), next = track.sideSlots[left] + 1;
            int reached = track.GetFootstepIndexAt(side, time(k + 1));
            if (reached == left && next < int(steps.size())) reached = steps[next].step;
            return Distance(track.positions[left], track.positions[reached]);
        };
        // Goes backwards, so that inserted keys don't shift those still to be looked at.
        for (int k = int(leg.keys.records.size()) - 2; k >= 0; --k) {
            const int start = time(k), end = time(k + 1);
            if (!IsSwingWithoutKeys(leg.keys, k) || wayFrom(k) < stays * leg.totalLength) continue;
            InsertMidSwingKeys(leg, start, end);
            // Runs over the new keys and ends at the landing, which has moved up behind them. If
            // none was inserted it ends at once.
            for (int i = k + 1; time(i) < end; ++i) {
                ShapeSwingKey(record, leg, i);
                // Stored after shaping, so that the lifted foot is what gets related to the
                // footsteps.
                StoreLegKeyOnFootsteps(record, side, i);
                TakePlaceInSwing(*leg.keys.track, i, k, {start, end});
            }
            if (stays == 0) LiftNewSwing(record, side, start, end);
        }
    }
}

void UpdatePlantedFootHeadings(SkeletonRecord& record, int from, int to) {
    if (record.footsteps.count == 0) return;
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        for (size_t k = 0; k < leg.keys.records.size(); ++k) {
            const int time = leg.keys.track->keys[k].time;
            if (time < from || time > to || record.footsteps.GetPhaseAt(side, time) >= InAir ||
                LegKeyHasIKBlend(record, side, time))
                continue;
            // Starts from the key's own pose, so that pitch and roll stay and the footstep gives
            // just the heading.
            leg.current.pose = leg.keys.records[k].pose;
            leg.current.pose.angles[0] = record.footsteps.GetHeadingAt(side, time);
            TurnKeyRecord turn;
            Matrix facing;
            InterpolateRotationListToMatrix(record.turnKeys,
                                            float(record.turnKeys.track->GetEasedKeyParameter(time, true)),
                                            turn, facing);
            // The angles are related to the body's facing at this time, taken from the turn keys
            // and not from the last evaluated posture.
            SetHandFootPoseFromMatrix(leg, facing);
            leg.keys.records.Edit(k).pose = leg.current.pose;
        }
        leg.keys.EnforceLinkQuatContinuity();
    }
}

void UpdateLegKeyWorldTargets(SkeletonRecord& record, int from, int to) {
    for (LimbRecord& leg : record.legs) {
        if (leg.keys.records.empty()) continue;
        int first = 0, last = 0;
        leg.keys.track->GetKeyRangeForTimes(from, to, &first, &last);
        // The range may reach past the last key, so both ends are kept within the list.
        last = std::min(last, int(leg.keys.records.size()) - 1);
        for (int k = std::max(first, 0); k <= last; ++k) {
            LimbKeyRecord& key = leg.keys.records.Edit(k);
            if (IsHeldByIKObject(leg, key)) continue;
            EvaluateLegsAndComHeight(record, leg.keys.track->keys[k].time);
            if (key.footstepPhase >= InAir) {
                // In the air there is no target to renew. The orientation follows the body only if
                // next to nothing of the key is held.
                if (key.ikBlend < 0.002f)
                    key.pose.orientation = MatrixMultiplyQuat(record.comMatrix, key.pose.rotation);
            } else {
                // endPosition is in the leg's space. baseWorld, just evaluated for this key, takes
                // it into the world before the body of the key is written back.
                leg.current.ikTarget = leg.baseWorld * key.endPosition;
                AssignLimbKeyBody(key, leg.current);
            }
        }
        leg.keys.EnforceLinkQuatContinuity();
    }
}

void CurlToesForLowFeet(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs)
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) {
            if (key.pose.angles[1] >= 0) continue;
            // The toes bend back by two thirds of what the heel rises: an angle of -0.6 curls them
            // by 0.4.
            CurlDigits(leg, key.pose.angles[1] * -0.6666667f, 0);
            CopyPoseDigits(key.pose, leg.current.pose);
        }
}

void RecomputeLegKeyKneeAngles(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs) {
        // Legs without the extra link keep their knees as they were keyed.
        if (!leg.hasExtraLink) continue;
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) {
            AssignLimbKeyBody(leg.current, key);
            ResetHorseDirection(leg);
            SolveLimbIK(leg);
            AssignLimbKeyBody(key, leg.current);  // its toes stay as they were
        }
    }
}

static bool BendsBack(const LimbKeyRecord& pose) {
    return pose.pole.z < 0;
}

bool DoFiguresKneesBendBack(const SkeletonRecord& record) {
    return BendsBack(record.legs[0].second);
}

bool DoLegKeysBendBack(const SkeletonRecord& record) {
    // Both legs must agree, and a leg without keys makes the answer no. The first key speaks for
    // the whole list.
    return std::ranges::all_of(record.legs, [](const LimbRecord& leg) {
        return !leg.keys.records.empty() && BendsBack(leg.keys.records[0]);
    });
}

void FlipLegKeysToKneeDirection(SkeletonRecord& record, bool bendBack) {
    if (record.legs[0].keys.records.empty() || record.legs[1].keys.records.empty()) return;
    record.kneeDirection = DoFiguresKneesBendBack(record);
    // Compared with the figure's own knees, taken from the first leg, and not with the keys.
    // kneeDirection is renewed even if nothing is flipped.
    if (bendBack == (record.kneeDirection != 0)) return;
    for (LimbRecord& leg : record.legs) {
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) {
            leg.current = key;
            // Half a turn of swivel brings the knee to the other side.
            SolveLimbIKSwivel(leg, kPi);
            key = leg.current;
        }
        leg.keys.EnforceQuatContinuity();
        leg.keys.EnforceLinkQuatContinuity();
    }
}

// With LiftOff at 2 and TouchDown at 5, key 3 gives 2 and 5. Where one is lacking the search stops
// at the end of the list, so callers must check the phases they get.
void FindSwingKeyRange(const LimbKeyList& list, int key, int* first, int* last) {
    const int end = int(list.records.size()) - 1;
    for (*first = key; *first > 0 && list.records[*first].footstepPhase != LiftOff;) --*first;
    for (*last = key; *last < end && list.records[*last].footstepPhase != TouchDown;) ++*last;
}

int FindFootstepStartKey(const LimbKeyList& list, int key) {
    while (key > 0 && list.records[key].footstepPhase != TouchDown) --key;
    // A key that is itself a TouchDown is returned as it is. If none comes before, this is 0,
    // whatever its phase.
    return key;
}

}  // namespace kavel
