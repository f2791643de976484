/*
 * Sets feet down on their footsteps. For a foot, the point of its footstep and its offset from
 * there are worked out by one of three modes: finding a contact anew, rolling on from the last
 * one, or looking it up among samples. One path adds both up and solves the leg to reach that
 * target, another only updates the contacts of both feet. Sampling uses the latter to walk through
 * all segments and fill the lists that SampledContact reads, so it has to run before that mode
 * finds anything in them.
 */
#include "kavel/engine/gait/legs/feet_on_footsteps.h"

#include <algorithm>

#include "kavel/engine/gait/legs/foot_contact_search.h"
#include "kavel/engine/keys/foot_contact.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/limbs/hand_foot_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_keys.h"

namespace kavel {

void PlaceFootOnFootstep(LimbRecord& leg, const FootprintTrack& track, int time, int phase, int side,
                         int mode, FootContact& contact, int& contactFlag, Point& point, Point& offset) {
    track.GetStepPositionAt(point, side, time);
    if (track.makesMotion) point.y = 0;
    // A contact can't roll on from before the foot came down, so at a touchdown, or at time 0, it
    // is searched for anew. The cleared flag tells SampleLegsOverTransitions to store it.
    if (mode == RollingContact && (phase == TouchDown || time == 0)) {
        mode = FindContact;
        contactFlag = 0;
    }
    if (mode == FindContact) {
        Point contactOffset;
        FindFootContactPoint(leg, offset, contactOffset, contact, time);
        contact.position += point;
        return;
    }
    // Without samples the contact that the caller passed in is tracked instead.
    if (mode == SampledContact && !leg.hand.contactSamples.empty()) {
        leg.hand.contact = FootContactAtTime(leg.hand.contactSamples, time);
        contact = leg.hand.contact;
    }
    contactFlag = TrackFootContactPoint(leg, contact, time);
    offset = leg.hand.worldMatrix.origin - point;
    offset.w = 1;
}

void TiltFootToFootstep(const FootprintTrack& track, int time, int side, LimbRecord& leg,
                        const Matrix& comMatrix, Point& offset) {
    Matrix heading, tilt;
    GetFootstepHeadingAndTilt(track, track.GetFootstepIndexAt(side, time), heading, tilt);
    Matrix inverse = InverseRigid(heading);
    // The tilt is applied in the footstep's own heading: turned out of it, tilted, and turned
    // back. Without a tilt this is the identity and the offset stays as it was.
    const Matrix turn = (heading * tilt) * inverse;
    offset = turn * offset;

    inverse = InverseRigid(comMatrix);
    // The foot is tilted first and only then taken into the space of the body. The other way round
    // the tilt would turn about the body's axes.
    leg.current.pose.rotation = MatrixMultiplyQuat(turn, leg.current.pose.orientation);
    leg.current.pose.rotation = MatrixMultiplyQuat(inverse, leg.current.pose.rotation);
}

Point PlaceLegOnFootstep(SkeletonRecord& record, int side, int time, int mode, FootContact& contact,
                         int& contactFlag) {
    Point target;
    LimbRecord& leg = record.legs[side];
    const FootprintTrack& track = record.footsteps;
    if (track.sideLists[side].empty()) {  // the leg stays as it is
        target = leg.baseWorld * leg.current.endPosition;
        return target;
    }
    Point point, offset;
    PlaceFootOnFootstep(leg, track, time, record.legStates[side], side, mode, contact, contactFlag, point,
                        offset);
    // This changes the offset, so it has to come before the target is added up.
    if (mode == SampledContact) TiltFootToFootstep(track, time, side, leg, record.comMatrix, offset);
    target = point + offset;
    target.w = 1;
    // The solver takes the end position in the space of the leg's base, while the target is in
    // world space.
    const Matrix inverse = InverseRigid(leg.baseWorld);
    leg.current.endPosition = inverse * target;
    SolveLimbIK(leg);
    return target;
}

void PlaceLegsOnFootstepsAt(SkeletonRecord& record, int time, int mode) {
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        const FootprintTrack& track = record.footsteps;
        if (leg.keys.records.empty() || track.sideLists[side].empty()) continue;
        EvaluateHandOrFootAtTime(record, leg.keys, time, leg.current, false, leg.hasExtraLink);
        const int phase = track.GetPhaseAt(side, time);
        // A swinging foot has no footstep to touch, so its contact and flag stay as they were.
        if (phase >= InAir) continue;
        Point point, offset;
        PlaceFootOnFootstep(leg, track, time, phase, side, mode, leg.hand.contact, leg.hand.contactFlag,
                            point, offset);
    }
}

void SampleLegsOverTransitions(SkeletonRecord& record, int from) {
    UpdateVerticalKeyMarks(record.verticalKeys);
    MakeRotationsContinuous(record);
    // Old samples go first. The search at the given time only provides a contact to roll on from,
    // and setting the flags to 1 keeps that one from being stored.
    for (LimbRecord& leg : record.legs) leg.hand.contactSamples.clear();
    PlaceLegsOnFootstepsAt(record, from, FindContact);
    for (LimbRecord& leg : record.legs) leg.hand.contactFlag = 1;

    const std::vector<StepSegment>& segments = record.footsteps.segments;
    for (size_t i = 0; i + 1 < segments.size(); ++i) {
        const int end = segments[i + 1].time;
        // About ten steps a segment, but never less than a tick: 95 ticks give steps of 9, and 5
        // ticks steps of 1, as 0 would never end the loop.
        const int step = std::max((end - segments[i].time) / 10, 1);
        for (int time = segments[i].time; time < end; time += step) {
            PlaceLegsOnFootstepsAt(record, time, RollingContact);
            for (int side = 0; side < 2; ++side) {
                HandFootRecord& foot = record.legs[side].hand;
                if (foot.contactFlag) continue;
                foot.contact.time = time;
                int footstep = 0, support = 0;
                // Only the footstep written into the contact is kept, the other two results are
                // dropped.
                record.footsteps.FindSegmentAt(time, side, &foot.contact.footstep, &footstep, &support);
                InsertFootContact(foot.contactSamples, foot.contact);
                // Set back, or the same contact would be stored again at the next step if the foot
                // is in the air by then.
                foot.contactFlag = 1;
            }
        }
    }
}

}  // namespace kavel
