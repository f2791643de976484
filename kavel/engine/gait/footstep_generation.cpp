/*
 * Turns a record's footsteps into keys for the body, legs, arms, spine and head.
 * GenerateFootstepAnimation drives it: the body's keys come first, from its own list of segments,
 * then GenerateSegmentKeys evaluates them at each segment that needs a key and poses both legs
 * beneath. RecomputeFootstepMotion then shapes the swings and adapts the result to the footsteps.
 * The helpers hand the pose on through the record itself: comMatrix, turnCurrent, verticalCurrent
 * and the current key of each leg are scratch space, so a helper relies on what was loaded just
 * before it. Most of them take the index of a segment and read whichever list footsteps.segments
 * holds at that moment.
 */
#include "kavel/engine/gait/footstep_generation.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "kavel/engine/gait/body/body_key_lists.h"
#include "kavel/engine/gait/body/body_segments.h"
#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/gait/body/com_within_reach.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/legs/feet_on_footsteps.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/swinging_foot_lift.h"
#include "kavel/engine/gait/settled_motion.h"
#include "kavel/engine/gait/upper_body_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

namespace {

constexpr float kWideStance = 6;   // in pelvis widths: a leg must stretch to reach its footstep
constexpr float kKneeTurn = 0.6f;  // how far the knee turns with the foot
constexpr float kCarriedKnee = 1.75f;
constexpr float kStanding = 0.99f;  // of the greatest height over both feet

int PhaseOf(const StepSegment& segment, int side) {
    return side == 0 ? segment.phase0 : segment.phase1;
}

// The slot is an index into sideLists[side], not the number of a footstep; the entry found there
// holds that number in its step member.
int SlotOf(const StepSegment& segment, int side) {
    return side == 0 ? segment.slot0 : segment.slot1;
}

bool HasEdge(const StepSegment& segment) {  // a touch-down or lift-off
    return segment.phase0 == TouchDown || segment.phase0 == LiftOff || segment.phase1 == TouchDown ||
           segment.phase1 == LiftOff;
}

// Keys lie on whole frames. A leg posed for the half frame between two events would slide afterwards. Between
// events they lie on those of 30 a second where they can: the body goes the same way at other rates.
void PlaceOnFrames(std::vector<StepSegment>& segments) {
    // Works in place from front to back: the segment before has its final time already, the one
    // behind still its old one.
    for (size_t i = 0; i < segments.size(); ++i) {
        int& time = segments[i].time;
        const int rounded = (time + kGaitFrame / 2) / kGaitFrame * kGaitFrame;
        // Strictly between its neighbours, so the coarser rounding can't put a key on or past one
        // of them. With a gait frame of G, a time of 2.4 G goes to 2 G and 2.5 G to 3 G. First and
        // last segments and events only go to the nearest frame of the scene.
        const bool isBetween = !HasEdge(segments[i]) && i > 0 && i + 1 < segments.size() &&
                               segments[i - 1].time < rounded && rounded < segments[i + 1].time;
        time = RoundToFrame(isBetween ? rounded : time);
    }
}

// The hip is derived from comMatrix and goes stale when that changes. PoseBodyOverFeet needs it
// for the lean, before the height is settled, so PoseLeg has to place it again.
void PlaceLegBase(SkeletonRecord& record, LimbRecord& leg) {
    leg.baseWorld = record.comMatrix * leg.baseInBody;
}

// Heading and lean of the feet, and the height of the body over them.
void PoseBodyOverFeet(SkeletonRecord& record, int k, const int current[2]) {
    const StepSegment& segment = record.footsteps.segments[k];
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        HandFootPose& foot = leg.current.pose;
        leg.current.footstepPhase = record.legStates[side] = PhaseOf(segment, side);
        PlaceLegBase(record, leg);
        // Foot angles count against the headings of footsteps, hence the sign; PoseLeg turns it
        // back. A side without footsteps has -1 here and keeps the angle it had.
        if (current[side] >= 0) foot.angles[0] = -record.footsteps.headings[current[side]];
        foot.angles[1] = ComputeTransitionLean(record, k, side, leg.current.ikTarget, leg.baseWorld.origin,
                                               segment.flightMark);
        foot.angles[2] = 0;
        SetHandFootPoseFromMatrix(leg, record.comMatrix);
    }
    const ComSupport support = ComputeSupportComHeight(record, segment.phase0, segment.phase1, segment.time);
    // A figure that stands still gets 99 where the support allowed 100, so its knees aren't
    // locked.
    if (StandsStill(record.footsteps, k)) record.comMatrix.origin.y *= kStanding;
    // With a value of 10 in pelvisDims[CentreToHip] the feet must be more than 60 apart. The fit
    // is also left out where no leg gives support or no horizontal key lies at this very time.
    const double stance = Distance(record.legs[0].current.ikTarget, record.legs[1].current.ikTarget);
    if (support.leg >= 0 && stance > kWideStance * record.pelvisDims[CentreToHip] &&
        record.horizontalKeys.track->HasKeyAtTime(segment.time))
        FitLegReachAtTransition(record, support.leg, segment.time, support.filter);
}

// The leg from the hip to its footstep.
void PoseLeg(SkeletonRecord& record, int k, int side) {
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    const StepSegment& segment = segments[k];
    LimbRecord& leg = record.legs[side];
    HandFootPose& foot = leg.current.pose;
    PlaceLegBase(record, leg);
    // Body and foot 20 apart in heading turn the knee by 12. The sign is swapped for the second
    // leg, since the two are mirrored.
    const float twist = ShortestAngleBetween(-foot.angles[0], record.turnCurrent.eulers[BodyHeading]);
    SolveLimbIKFromUpPole(leg, (side == 0 ? twist : -twist) * kKneeTurn);

    // At the ends of a step the sole stays square to the leg; a foot that stands lies flat. Where the motion
    // begins and ends it does so from heel to toe.
    const int phase = PhaseOf(segment, side);
    // Two segments on, or the last one near the end: this shows whether a foot that stands while
    // the other doesn't will soon stop standing, in which case its sole is already set square to
    // the leg.
    const StepSegment& ahead = segments[std::min(k + 2, int(segments.size()) - 1)];
    if (k == 0 || k == int(segments.size()) - 1) foot.angles[1] = 0;
    if (phase == TouchDown || phase == LiftOff ||
        (phase == OnGround && !segment.flightMark && PhaseOf(ahead, side) != OnGround &&
         PhaseOf(segment, 1 - side) != OnGround))
        foot.angles[2] = GetDirectionAngleInFrame(leg.current.ikTarget, leg.baseWorld.origin, foot.angles[0],
                                                  foot.angles[1]);
    // The angles have changed since PoseBodyOverFeet set the foot, so its pose must be set anew
    // before the leg is placed on the footstep.
    SetHandFootPoseFromMatrix(leg, record.comMatrix);
    FootContact contact;
    int contactFlag = 0;
    PlaceLegOnFootstep(record, side, segment.time, FindContact, contact, contactFlag);

    // InsertVerticalKey stores these values, so both legs must be posed before it runs for the
    // segment.
    VerticalKeyRecord& vertical = record.verticalCurrent;
    vertical.phase[side] = phase;
    vertical.reach[side] = float(Length(leg.current.endPosition));
}

// Stores the height that PoseBodyOverFeet left in comMatrix, along with the phase and reach of
// both legs.
void InsertVerticalKey(SkeletonRecord& record, int k) {
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    const StepSegment& segment = segments[k];
    VerticalKeyRecord& vertical = record.verticalCurrent;
    vertical.comHeight = vertical.height = record.comMatrix.origin.y;
    vertical.ballisticTension = 0.5f;
    vertical.dynamicsBlend = record.dynamicsType == 0 ? 1 : 0;
    VerticalKeyList& keys = record.verticalKeys;
    // Several segments can share a time. An event replaces the key that is there, while a segment
    // without one leaves it alone, so the pose of a touch-down or lift-off isn't lost to a plain
    // one.
    if (!keys.track->HasKeyAtTime(segment.time))
        keys.InsertKeyAtTime(vertical, segment.time);
    else if (HasEdge(segment))
        keys.records.Edit(keys.track->FindKeyAtOrBeforeTime(segment.time)) = vertical;
}

// Where a foot is lifted within a moment its heel is on the way up already: a key that has it flat would make
// it jerk up from there.
bool IsAboutToLeave(const SkeletonRecord& record, const StepSegment& segment, int side) {
    // In gait frames, for a step from 0 to 10: at 9 only 1 is left and 9 have passed, so the foot
    // is about to leave; at 8 it isn't yet. In a step from 0 to 3 it isn't at 2 either, as no more
    // than 2 have passed, and so a very short step keeps its key.
    constexpr int kMoment = 2 * kGaitFrame;
    const StepEntry& step = record.footsteps.sideLists[side][SlotOf(segment, side)];
    return step.End() - segment.time < kMoment && segment.time - step.start > kMoment;
}

// Stores the pose that PoseLeg left in the leg's current key, or the default pose for a foot in
// the air at either end of the motion. Some segments get no key on purpose.
void InsertLegKey(SkeletonRecord& record, int k, int side) {
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    const StepSegment& segment = segments[k];
    LimbRecord& leg = record.legs[side];
    LimbKeyRecord& current = leg.current;
    const int phase = PhaseOf(segment, side);
    if (phase == InAir) {
        // In the air only the first and last segments get a key here. GenerateSegmentKeys calls
        // InsertMidSwingLegKeys for the swings once all segments are done.
        if (k != 0 && k != int(segments.size()) - 1) return;
        if (k == 0 && LandsAMomentLater(record.footsteps, side)) return;
        SetDefaultLegPose(leg);
        if (record.footsteps.sideLists[side].empty()) {  // it is carried all the time
            // Only the knee's angle is set, so forward kinematics must bring the rest of the leg
            // after it before the foot's rotation is reset.
            current.joint[ElbowOrKnee] = kCarriedKnee;
            LimbForwardKinematics(leg);
        }
        ResetFootRelativeRotation(leg);
    } else if (phase == OnGround &&
               (PhaseOf(segment, 1 - side) == LiftOff || IsAboutToLeave(record, segment, side))) {
        return;
    }
    current.gait = segment.flightMark;
    current.footstepPhase = phase;
    FreeLimbKey(current);
    leg.keys.InsertKeyAtTime(current, segment.time);
}

// At the start the second foot may come down a moment after the first, and leave the ground first at the end.
// The body doesn't go over to the other foot and back for that.
bool StandsOnOneFootForMoment(const std::vector<GaitTransition>& transitions, bool atEnd) {
    // In gait frames: one foot at 0 and both at 2 make a moment of 2, which is below 4. At the end
    // the last transition closes the motion: both at 90, one foot at 97 and the end at 100 make 3.
    // Support is a bit for each foot, so 3 means both.
    constexpr int kBothFeet = 3, kMoment = 4 * kGaitFrame;
    const int count = int(transitions.size());
    if (count < 4) return false;
    const GaitTransition& both = transitions[atEnd ? count - 3 : 1];
    const GaitTransition& one = transitions[atEnd ? count - 2 : 0];
    const int time = atEnd ? transitions[count - 1].time - one.time : both.time - one.time;
    return both.support == kBothFeet && one.support != kBothFeet && time < kMoment;
}

// Who walks comes down for long strides, and goes upright again when they become shorter. Where he leaves the
// ground for a moment, only his leg has him lower before than behind it: he rises evenly, and isn't thrown
// up.
void WalkUprightWherePossible(SkeletonRecord& record) {
    constexpr float kCrouched = 0.9f, kUpright = 0.95f;  // of the leg's length
    // Both limits scale with this reach. Where it is 1, a fraction of 0.85 is raised to 0.95,
    // while 0.92 stays as it is.
    const float bend = LegReach(record.legs[0].hasExtraLink);
    VerticalKeyList& heights = record.verticalKeys;
    for (int k = 0; k < int(heights.records.size()); ++k)
        if (!IsInFlight(heights, k) && heights.records[k].legFraction < kCrouched * bend)
            heights.records.Edit(k).legFraction = kUpright * bend;
    // Runs after the loop above, so the landing key it compares with is upright already. The first
    // key in the air is only ever raised to the landing's fraction, not lowered.
    for (const AirbornePeriod& flight : FindAirbornePeriods(record)) {
        if (flight.landingTime - flight.liftOffTime >= kShortestFlight) continue;
        float& wanted = heights.records.Edit(flight.firstAirKey).legFraction;
        wanted = std::max(wanted, heights.records[flight.landingKey].legFraction);
    }
}

// Who jumps pushes off and lands with his whole body, also where one foot leaves the ground or comes down a
// moment later. With a key for each of them he wouldn't bend his knees.
class BodyEvents {
  public:
    // Keeps a list of its own, because footsteps.segments holds those of the feet when this is
    // built. Its times go through the same rounding, as Contain compares them exactly.
    explicit BodyEvents(const SkeletonRecord& record)
        : ofBody(GetSegmentsOfBody(record.footsteps, GetLegLength(record))) {
        PlaceOnFrames(ofBody);
    }
    // The search relies on the list being in order of time. A segment without a touch-down or
    // lift-off always passes; an event passes only if the body has one at the same time too.
    bool Contain(const StepSegment& event) const {
        const auto sameTime = std::ranges::equal_range(ofBody, event.time, {}, &StepSegment::time);
        return !HasEdge(event) || std::ranges::any_of(sameTime, HasEdge);
    }

  private:
    std::vector<StepSegment> ofBody;
};

// On their footsteps, as they are shown. Only a foot that leaves before the end stays keyed to where it goes
// with time enough: how far it comes changes with the footsteps.
void StoreNewLegKeys(SkeletonRecord& record) {
    struct Place {
        Point onFootsteps, fromHip;
    };
    std::array<Place, 2> ends;
    // Null for a leg without keys, for one that is never set down, and for one that doesn't end in
    // the air. Only the remaining case needs its last key saved.
    const auto getEnd = [&record](int side) -> LimbKeyRecord* {
        LimbKeyList& keys = record.legs[side].keys;
        const bool isAway = !keys.records.empty() && !record.footsteps.sideLists[side].empty() &&
                            keys.records.back().footstepPhase == InAir;
        return isAway ? &keys.records.Edit(keys.records.size() - 1) : nullptr;
    };
    // Must come before UpdateLegKeysFromFootsteps, which works on the whole motion; the places are
    // put back into the last keys behind it.
    for (int side = 0; side < 2; ++side)
        if (const LimbKeyRecord* end = getEnd(side)) ends[side] = {end->footstepPoint, end->keyedPosition};
    UpdateLegKeysFromFootsteps(record, 0, record.motionEndFrame);
    for (int side = 0; side < 2; ++side)
        if (LimbKeyRecord* end = getEnd(side)) {
            end->footstepPoint = ends[side].onFootsteps;
            end->keyedPosition = ends[side].fromHip;
        }
}

}  // namespace

// The leg that carries the body is nearly straight at the body's highest keys. On stairs the curve would run
// past them, and the leg would have to snap straight.
static void FlattenSummits(VerticalKeyList& list) {
    constexpr float kFlat = 50;  // tension
    constexpr float kSameHeight = 1.0001f;
    for (size_t k = 1; k + 1 < list.records.size(); ++k) {
        const VerticalKeyRecord& key = list.records[k];
        // The margin lets keys of nearly equal height count as one plateau: beside a key at 100, a
        // neighbour at 100.005 doesn't stop it from being a summit, one at 100.02 does. First and
        // last keys have only one neighbour and are left out.
        const float highest = key.comHeight * kSameHeight;
        if (IsInFlight(list, int(k)) || list.records[k - 1].comHeight > highest ||
            list.records[k + 1].comHeight > highest)
            continue;
        list.track->keys.Edit(k).tcb.tension = kFlat;
    }
}

// Makes the whole motion anew from the footsteps. The order matters: times and headings are
// settled before the segments are built, body keys exist before legs are posed under them, and the
// leg keys are fitted to the footsteps before swings are shaped from them.
void GenerateFootstepAnimation(SkeletonRecord& record) {
    // Lives until the function returns, so the locks stay suspended through the last evaluation as
    // well.
    const SuspendedAdaptLocks unlocked;
    FootprintTrack& track = record.footsteps;
    track.SnapTimes();
    if (track.count > 0) record.motionStartFrame = track.GetStartTime();
    track.timeBase = GetTicksPerFrame();
    track.StoreEndTime(record);
    const int end = record.motionEndFrame;

    // This flag and renewsHorseLink hold only while the keys are being made. Both are cleared
    // before RecomputeFootstepMotion, which also serves motions that exist already.
    track.makesMotion = true;
    for (LimbRecord& leg : record.legs) leg.renewsHorseLink = true;
    track.UnwrapHeadings();
    track.Rebuild();
    // Has to precede GenerateSegmentKeys, which evaluates these keys to know where the body is at
    // each segment.
    GenerateComKeysFromSegments(record);
    ComputeLegLengths(record);
    for (LimbRecord& leg : record.legs) {
        ResetLimbDigits(leg);
        CopyDigitsToAllKeys(leg.keys, leg.current);
    }
    for (VerticalKeyRecord& key : record.verticalKeys.records.EditAll()) key.heightFraction = 1;
    GenerateSegmentKeys(record, 0, end);

    RemoveRedundantVerticalKeys(record);
    SnapKeyTimesToFrames(record);
    UpdatePlantedFootHeadings(record, 0, end);
    CurlToesForLowFeet(record);
    SampleLegsOverTransitions(record, record.motionStartFrame);

    MakeRotationsContinuous(record);
    FlipLegKeysToKneeDirection(record, DoLegKeysBendBack(record));
    StoreVerticalKeyHeights(record);
    FlattenSummits(record.verticalKeys);
    FitLegKeysToFootsteps(record, false, true, false);
    UpdateLegKeysFromFootsteps(record, 0, end);
    track.makesMotion = false;
    for (LimbRecord& leg : record.legs) leg.renewsHorseLink = false;

    ReapplyVerticalKeyHeights(record, 0, end, HeightOf::LegLengths);
    RecomputeFootstepMotion(record, true, 0, end);
    WalkUprightWherePossible(record);
    // Nobody has raised the body yet: it goes as high as its legs support it.
    for (VerticalKeyRecord& key : record.verticalKeys.records.EditAll())
        key.heightFraction = std::min(key.heightFraction, 1.0f);
    // Marks the keys as the gait's own. It comes after the passes that may still add or replace
    // keys.
    const auto mark = [](auto& list) {
        for (Key& key : list.track->keys.EditAll()) key.posedBy = PosedBy::Gait;
    };
    ForEachGaitKeyList(record, mark);
    for (LimbRecord& leg : record.legs) mark(leg.keys);
    EvaluatePosture(record, 0, FootHold::AsKeyed);
    // Every footstep starts out active and without the mark for keyed feet. AdaptMotionToFootsteps
    // has called UpdateActiveFootsteps by now, so this has the last word.
    for (int i = 0; i < track.count; ++i) {
        track.activeSteps.Set(i);
        track.keyedSteps.Clear(i);
    }
}

// With whole false only the heights of the vertical keys from one time to the other are renewed,
// and the motion is settled there. With whole true the legs are adapted and their swings made over
// the entire motion, whatever the range; only the final adaptation keeps to it.
void RecomputeFootstepMotion(SkeletonRecord& record, bool whole, int from, int to) {
    const OnOwnFigure own(record);
    const SolvedLegs legs(record);
    if (!whole) {
        // Without vertical keys there is no range of keys to look up, but the motion still has to
        // be settled.
        if (!record.verticalKeys.records.empty()) {
            int first = 0, last = 0;
            record.verticalKeys.track->GetKeyRangeForTimes(from, to, &first, &last);
            UpdateVerticalKeyHeights(record, first, last);
        }
        return SettleFootstepMotion(record, from, to);
    }
    // Swings are shaped and lifted from leg keys that already fit their footsteps, and
    // StoreNewLegKeys keeps the outcome, so these four calls can't change places.
    AdaptLegKeysToFootsteps(record, 0, record.motionEndFrame);
    ShapeSwingLegKeys(record);
    LiftSwingingFeet(record, 0, record.motionEndFrame, Swings::New);
    StoreNewLegKeys(record);
    if (record.tailExists) GenerateTailSwayKeys(record);
    AdaptMotionToFootsteps(record, from, to);
}

// Fits existing keys to the footsteps without making new swings. Rotations are made continuous
// twice, since adapting the leg keys in between can bring in new jumps.
void AdaptMotionToFootsteps(SkeletonRecord& record, int from, int to) {
    MakeRotationsContinuous(record);
    AdaptLegKeysToFootsteps(record, from, to);
    for (LimbRecord& leg : record.legs) UpdateLimbKeyTypes(leg.keys);
    RecordKeyFootstepPhases(record);
    MakeRotationsContinuous(record);
    UpdateActiveFootsteps(record);
    EvaluatePosture(record, 0, FootHold::AsKeyed);
}

void GenerateComKeysFromSegments(SkeletonRecord& record) {
    std::vector<StepSegment>& segments = record.footsteps.segments;
    // The helpers below find their segment by index in the record, so the body's list takes the
    // place of the feet's until the end of this function. A return in between would leave the
    // wrong list behind.
    std::vector<StepSegment> ofFeet =
        std::exchange(segments, GetSegmentsOfBody(record.footsteps, GetLegLength(record)));
    const int count = int(segments.size());
    // Of two events at one time only the second places the body.
    std::vector<bool> placesBody(count, true);
    // Of three events at one time the first two are dropped and the third places the body.
    // Segments that share a time without any event are all kept.
    for (int k = 0; k + 1 < count; ++k)
        if (segments[k + 1].time == segments[k].time && (HasEdge(segments[k]) || HasEdge(segments[k + 1])))
            placesBody[k] = false;
    const bool startsOnBoth = StandsOnOneFootForMoment(record.footsteps.transitions, false);
    const bool endsOnBoth = StandsOnOneFootForMoment(record.footsteps.transitions, true);
    if (startsOnBoth) placesBody[1] = false;
    if (endsOnBoth) placesBody[count - 2] = false;
    PlaceOnFrames(segments);
    PlaceOnFrames(ofFeet);
    ComputeSupportHeadings(record);
    record.halfLegLength = GetLegLength(record) * 0.5f;
    record.quarterLegLength = record.halfLegLength * 0.5f;
    for (int k = 0; k < count; ++k) {
        const StepSegment& segment = segments[k];
        int current[2], next[2];
        Point nextPositions[2];
        // Loaded even for a segment that doesn't place the body: with both feet in the air
        // SetSegmentHeading keeps the heading of the segment before, so leaving one out would hand
        // on an older heading.
        LoadSegmentStepPositions(record, k, current, next, nextPositions);
        SetSegmentHeading(record, k, current);
        if (!placesBody[k]) continue;
        int phases[2] = {segment.phase0, segment.phase1};
        // The segment next to this end was dropped above. In its place this one takes both feet as
        // standing on their footsteps, so the body begins or ends between them.
        if ((k == 0 && startsOnBoth) || (k == count - 1 && endsOnBoth))
            for (int side = 0; side < 2; ++side) {
                phases[side] = OnGround;
                record.legs[side].current.ikTarget = record.footsteps.positions[current[side]];
            }
        InsertComKeysAtTransition(record, k, segment.flightMark, phases, true, count, segment.time);
        record.turnKeys.EnforceQuatContinuity();
    }

    HorizontalKeyList& horizontal = record.horizontalKeys;
    // Counted anew at each call, because keys are added and removed in between. With fewer than
    // three keys it is negative and the loop below doesn't run.
    const auto lastInner = [&] { return int(horizontal.records.size()) - 3; };
    ShiftHorizontalKeysAhead(record);
    // The keys on both sides of a period in free form stay.
    for (int first = 1, k = 0; k <= lastInner(); ++k) {
        // Smooths one run of keys at a time. With ten keys the last inner one is 7; if a period in
        // free form lies behind key 4, keys 1 to 3 are smoothed, 4 and 5 stay, and 6 to 7 form the
        // next run.
        const bool isPosed = IsPosedBehind(record, k);
        if (!isPosed && k < lastInner()) continue;
        SmoothHorizontalPath(horizontal, record.quarterLegLength, first, isPosed ? k - 1 : k);
        first = k + 2;
    }
    // Only now, so the keys for flights are not drawn into the smoothing of the path.
    InsertAirborneComKeys(record, 0, record.motionEndFrame);
    RemoveReplaceableHorizontalKeys(horizontal, record.turnKeys, 1, lastInner(), record.footsteps);
    RemoveNeedlessKeysBesideFlights(record);
    FaceWhereFeetStand(record);
    InsertComKeysWithinReach(record);
    record.turnKeys.EnforceQuatContinuity();
    UpdateHorizontalKeyFacing(horizontal, record.turnKeys, GetLegLength(record));
    ComputeTurnLeanKeys(horizontal, record.turnKeys, GetLegLength(record));
    // The feet's segments come back with their times on frames, as GenerateSegmentKeys needs them.
    segments = ofFeet;
}

// Arms, spine and head are keyed at all segments first. The second loop then poses body and legs
// together, and only where IsSegmentKeyPoint asks for a key.
void GenerateSegmentKeys(SkeletonRecord& record, int from, int to) {
    const int count = int(record.footsteps.segments.size());
    const BodyEvents events(record);
    UnwrapTurnHeadings(record.turnKeys);
    for (int k = 0; k < count; ++k) {
        InsertArmSwingKeys(record, k);
        InsertSpineAndHeadKeys(record, k);
    }
    for (int k = 0; k < count; ++k) {
        if (!IsSegmentKeyPoint(record, k, from, to)) continue;
        const int time = record.footsteps.segments[k].time;
        record.verticalCurrent.heightFraction = 1;
        int current[2], next[2];
        Point nextPositions[2];
        LoadSegmentStepPositions(record, k, current, next, nextPositions);
        // The footsteps are loaded as targets and the body is placed from its keys before
        // PoseBodyOverFeet finds the height. The legs come last, as they reach from that body to
        // those targets.
        EvaluateComTracks(record, time);
        EvaluatePelvisKeys(record, time);
        PoseBodyOverFeet(record, k, current);
        for (int side = 0; side < 2; ++side) PoseLeg(record, k, side);
        if (events.Contain(record.footsteps.segments[k])) InsertVerticalKey(record, k);
        for (int side = 0; side < 2; ++side) InsertLegKey(record, k, side);
    }
    InsertMidSwingLegKeys(record, from, to);
    InsertLegKeysAfterTouchDown(record, from, to);
    MakeRotationsContinuous(record);
}

// The first and last segments always count, even outside the range. In a flight only events do.
// Elsewhere one foot on the ground with the other in the air gets a key, but both standing or both
// in the air don't, unless the figure stands still.
bool IsSegmentKeyPoint(const SkeletonRecord& record, int segment, int from, int to) {
    const std::vector<StepSegment>& segments = record.footsteps.segments;
    if (segment == 0 || segment == int(segments.size()) - 1) return true;
    const StepSegment& s = segments[segment];
    if (s.time < from || s.time > to || record.footsteps.IsInFreeFormPeriod(s.time)) return false;
    if (StandsStill(record.footsteps, segment)) return true;
    if (s.flightMark) return HasEdge(s);
    return !(s.phase0 == OnGround && s.phase1 == OnGround) && !(s.phase0 == InAir && s.phase1 == InAir);
}

// Headings of 10 and 30 under both feet give each footstep 20. A footstep spans several segments
// and the last one that has it down decides. The mean needs unwrapped headings: a jump of a full
// turn between two would turn it by half a turn.
void ComputeSupportHeadings(SkeletonRecord& record) {
    FootprintTrack& track = record.footsteps;
    for (const StepSegment& segment : track.segments) {
        int footsteps[2] = {-1, -1};
        for (int side = 0; side < 2; ++side)
            if (PhaseOf(segment, side) < InAir)
                footsteps[side] = track.sideLists[side][SlotOf(segment, side)].step;
        const auto [a, b] = footsteps;
        if (a >= 0 && b >= 0)
            track.supportHeadings[a] = track.supportHeadings[b] =
                (track.headings[a] + track.headings[b]) * 0.5f;
        else if (a >= 0)
            track.supportHeadings[a] = track.headings[a];
        else if (b >= 0)
            track.supportHeadings[b] = track.headings[b];
    }
}

// A side without footsteps gets -1 twice, and its target and next position are left untouched, so
// callers must check the index first. At the last footstep of a side the next one is that same
// footstep.
void LoadSegmentStepPositions(SkeletonRecord& record, int segment, int current[2], int next[2],
                              Point nextPositions[2]) {
    const FootprintTrack& track = record.footsteps;
    const StepSegment& s = track.segments[segment];
    for (int side = 0; side < 2; ++side) {
        current[side] = next[side] = -1;
        const StepList& steps = track.sideLists[side];
        if (steps.empty()) continue;
        const int slot = SlotOf(s, side);
        current[side] = steps[slot].step;
        next[side] = steps[std::min(slot + 1, int(steps.size()) - 1)].step;
        record.legs[side].current.ikTarget = track.positions[current[side]];
        nextPositions[side] = track.positions[next[side]];
        if (PhaseOf(s, side) == InAir)
            SetLegStateFromTransition(record, segment, side, nextPositions[side], s.flightMark);
    }
}

void SetSegmentHeading(SkeletonRecord& record, int segment, const int current[2]) {
    const FootprintTrack& track = record.footsteps;
    const StepSegment& s = track.segments[segment];
    // On one foot the body already turns towards the footsteps around it.
    const auto average = [&](int i) {
        const std::vector<float>& headings = track.supportHeadings;
        // Footsteps with 0, 30 and 60 give the middle one 30. At either end the missing neighbour
        // is replaced by the footstep itself: 0 followed by 30 gives 10.
        return (headings[i] + headings[std::min(i + 1, track.count - 1)] + headings[std::max(i - 1, 0)]) / 3;
    };
    float* angles = record.turnCurrent.eulers;
    const bool down[2] = {s.phase0 < InAir && current[0] >= 0, s.phase1 < InAir && current[1] >= 0};
    if (down[0] && down[1])  // between these two: one that stands on turns towards the next
        angles[1] = (track.headings[current[0]] + track.headings[current[1]]) * 0.5f;
    else if (down[0])
        angles[1] = average(current[0]);
    else if (down[1])
        angles[1] = average(current[1]);
    // Only the heading remains, so the body is upright here; ComputeTurnLeanKeys runs later, once
    // all turn keys exist.
    angles[0] = angles[2] = 0;
    record.turnCurrent.rotation = EulerFieldsToQuat(LoadVec(angles));
    SetTurn(record.comMatrix, QuatToMatrix(record.turnCurrent.rotation));
}

}  // namespace kavel
