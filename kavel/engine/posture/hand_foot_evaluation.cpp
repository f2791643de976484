/*
 * Works out the pose of a hand or foot between keys. Surroundings finds the four keys around a
 * time, and rotation, orientation, lean and digits are drawn from it, with a fresh lookup for each
 * digit when tracks are separate. Hands follow TCB curves; a foot's curve is also shaped by the
 * contact phases of its keys, and toes ease between the two inner keys alone.
 * EvaluateHandFootPoseAtTime first eases the three angles and then calls EvaluateHandOrFootAtTime,
 * which may write over them.
 */
#include "kavel/engine/posture/hand_foot_evaluation.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/hand_foot_pose.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The poses of the keys around a time.
struct Surroundings {
    // The list must have records. The pointers lead into them, so this is good only while the list
    // stays unchanged.
    Surroundings(const LimbKeyList& list, int time, int linkTrack)
        : track(list.track.get()),
          linkTrack(linkTrack),
          segment(track->GetLinkTrackSegment(time, linkTrack)),
          shape(*track, linkTrack, segment) {
        const int indices[4] = {segment.previous, segment.first, segment.second, segment.following};
        for (int i = 0; i < 4; ++i) keys[i] = &list.records[indices[i]];
    }

    // The curve of a rotation that get finds in a key.
    template <typename Get>
    void Interpolate(Get get, float out[4]) const {
        InterpolateTCBQuat(shape, get(*keys[0]), get(*keys[1]), get(*keys[2]), get(*keys[3]), out);
    }

    // The same of a foot, whose contacts shape the curve.
    template <typename Get>
    void InterpolateFoot(Get get, float out[4]) const {
        const float* const q[4] = {get(*keys[0]), get(*keys[1]), get(*keys[2]), get(*keys[3])};
        const int phases[4] = {keys[0]->footstepPhase, keys[1]->footstepPhase, keys[2]->footstepPhase,
                               keys[3]->footstepPhase};
        InterpolateLimbKeyQuat(*track, q, linkTrack, segment, phases, out);
    }

    // Keep this order of members: they are initialised as declared, segment is found through
    // track, and shape is made from segment.
    const KeyTrack* track;
    int linkTrack;
    KeySegment segment;
    SegmentShape shape;
    const LimbKeyRecord* keys[4];
};

// Hand or foot.
struct HandOrFootLink {
    // The ids of the left side serve both sides. The end of an arm, or of a leg with the extra
    // link, is link 3; otherwise it is link 2.
    HandOrFootLink(const SkeletonRecord& record, bool isArm, bool hasHorseLink)
        : part(isArm ? part::LeftArm : part::LeftLeg),
          link(isArm || hasHorseLink ? 3 : 2),
          linkTrack(GetLinkTrackIndex(record, part, link, false)) {}
    int part;
    int link;
    int linkTrack;
};

// A foot that leans on its toes or heel keeps to the lean of its keys while it is on the ground.
void InterpolateLean(const Surroundings& around, float* lean) {
    constexpr float kNoticeable = 0.1f;
    const auto leanOf = [&around](int i) { return around.keys[i]->pose.angles[1]; };
    const auto isInAir = [](const LimbKeyRecord* key) { return key->footstepPhase == InAir; };
    // Nothing is written unless one of the two inner keys leans by more than 0.1, nor when any of
    // the four is in the air. Inner leans of 0.05 and 0.3 pass the first test, but one key in the
    // air still leaves *lean as the caller had it.
    if (std::max(std::abs(leanOf(1)), std::abs(leanOf(2))) <= kNoticeable) return;
    if (std::any_of(around.keys, around.keys + 4, isInAir)) return;
    *lean = InterpolateTCB(*around.track, leanOf(0), leanOf(1), leanOf(2), leanOf(3), around.linkTrack,
                           around.segment);
}

// The surroundings come as a copy because they are replaced for each finger when tracks are
// separate. With 3 links to a finger, finger 2 begins at link 6.
void EvaluateFingers(const SkeletonRecord& record, const LimbKeyList& list, int time, Surroundings around,
                     HandFootPose& out) {
    constexpr int kFingers = part::LeftFingers;
    const int links = std::min(GetLinkCount(record, kFingers), kMaxDigitLinks);
    const int fingers = std::min(record.arms[1].hand.digitCount, kMaxDigits);
    for (int d = 0; d < fingers && links > 0; ++d) {
        if (list.track->separateTracks)
            around = Surroundings(list, time, GetLinkTrackIndex(record, kFingers, links * d, false));
        for (int l = 0; l < links; ++l) {
            const auto linkOf = [d, l](const LimbKeyRecord& key) -> const DigitRecord::Link& {
                return key.pose.digits[d].links[l];
            };
            DigitRecord::Link& link = out.digits[d].links[l];
            if (list.digitEulerMode) {
                InterpolateEulerKeysBezier(*around.track, linkOf(*around.keys[1]).angles,
                                           linkOf(*around.keys[2]).angles, list.digitEulerOrder,
                                           GetCombinedLinkIndex(record, kFingers, links * d + l),
                                           around.segment, link.rotation, link.angles);
                // derivedRotation is not written in this mode; out keeps what it had.
                continue;
            }
            around.Interpolate([&](const LimbKeyRecord& key) { return linkOf(key).rotation.value; },
                               link.rotation);
            around.Interpolate([&](const LimbKeyRecord& key) { return linkOf(key).derivedRotation.value; },
                               link.derivedRotation);
        }
    }
}

void EvaluateToes(const SkeletonRecord& record, const LimbKeyList& list, int time, Surroundings around,
                  HandFootPose& out) {
    constexpr int kToes = part::LeftToes;
    const int links = GetLinkCount(record, kToes);
    const int toes = std::min(record.legs[0].hand.digitCount, kMaxDigits);
    float t = 0;
    double bendShare = 0;
    for (int d = 0; d < toes; ++d) {
        if (list.track->separateTracks)
            around = Surroundings(list, time, GetLinkTrackIndex(record, kToes, links * d, false));
        if (d == 0 || list.track->separateTracks) {
            t = float(SineEaseLerp(0, 1, around.segment.fraction));
            // Eased a second time, so the bends set off and settle more gently than the turn of
            // the first link. With shared tracks both shares are found once, at the first toe, and
            // serve the rest.
            bendShare = SineEaseLerp(0, 1, t);
        }
        const DigitRecord &from = around.keys[1]->pose.digits[d], &to = around.keys[2]->pose.digits[d];
        DigitRecord& toe = out.digits[d];
        SlerpAligned(t, from.links[0].rotation, to.links[0].rotation, toe.links[0].rotation);
        SlerpAligned(t, from.links[0].derivedRotation, to.links[0].derivedRotation,
                     toe.links[0].derivedRotation);
        for (int l : {1, 2}) {
            const double bend = from.GetBendAngle(l);
            toe.SetBendAngle(l, float(bend + (to.GetBendAngle(l) - bend) * bendShare));
        }
    }
}

}  // namespace

void InterpolateLimbKeyQuat(const KeyTrack& track, const float* const rotations[4], int linkTrack,
                            const KeySegment& segment, const int footstepPhases[4], float out[4]) {
    // Contact overrides what is keyed. In the usual TCB form a continuity of -1 lets each side of
    // the key follow its own chord, so a foot held between two equal keys does not swing past
    // them; a bias of 1 at lift-off makes the tangents follow the way in. The other factors stay
    // as keyed, and only the phases of the two inner keys count.
    const auto factorsOf = [&](int previous, int key, int next, int phase) {
        TCBFactors factors = track.GetTCBFactors(previous, key, next, linkTrack);
        if (phase == TouchDown || phase == OnGround) factors.continuity = -1;
        if (phase == LiftOff) factors.bias = 1;
        return factors;
    };
    const SegmentShape shape(factorsOf(segment.previous, segment.first, segment.second, footstepPhases[1]),
                             factorsOf(segment.first, segment.second, segment.following, footstepPhases[2]),
                             segment.fraction);
    FollowRotationCurve(shape, rotations[0], rotations[1], rotations[2], rotations[3], out);
}

void EvaluateHandOrFootAtTime(const SkeletonRecord& record, const LimbKeyList& list, int time,
                              LimbKeyRecord& out, bool isArm, bool hasHorseLink) {
    if (list.records.empty()) return;
    const HandOrFootLink end(record, isArm, hasHorseLink);
    const Surroundings around(list, time, end.linkTrack);
    HandFootPose& pose = out.pose;
    // Euler mode replaces only the curve of the rotation; the orientation below still follows its
    // TCB curve.
    if (list.eulerMode)
        InterpolateEulerKeysBezier(*around.track, around.keys[1]->pose.euler, around.keys[2]->pose.euler,
                                   list.eulerOrder, GetCombinedLinkIndex(record, end.part, end.link),
                                   around.segment, pose.rotation, pose.euler);
    const auto rotationOf = [](const LimbKeyRecord& key) { return key.pose.rotation.value; };
    const auto orientationOf = [](const LimbKeyRecord& key) { return key.pose.orientation.value; };
    if (isArm) {
        if (!list.eulerMode) around.Interpolate(rotationOf, pose.rotation);
        around.Interpolate(orientationOf, pose.orientation);
    } else {
        if (!list.eulerMode) around.InterpolateFoot(rotationOf, pose.rotation);
        around.InterpolateFoot(orientationOf, pose.orientation);
    }
    // Needs the finished rotation, and has to come before the lean, which may replace the middle
    // angle.
    if (!isArm) UpdateAnglesFromQuat(pose);
    InterpolateLean(around, &pose.angles[1]);
    if (isArm)
        EvaluateFingers(record, list, time, around, pose);
    else
        EvaluateToes(record, list, time, around, pose);
}

void EvaluateHandFootPoseAtTime(const SkeletonRecord& record, const LimbKeyList& list, LimbKeyRecord& out,
                                int time, bool isLeg, bool hasHorseLink) {
    if (list.records.empty()) return;
    const Surroundings around(list, time, HandOrFootLink(record, !isLeg, hasHorseLink).linkTrack);
    // The angles go in first because the call below may replace them: for a leg they are taken
    // anew from the rotation. For an arm the eased values stay, save where InterpolateLean writes
    // the middle one.
    for (int i = 0; i < 3; ++i)
        out.pose.angles[i] = CosineEaseLerp(around.segment.fraction, around.keys[1]->pose.angles[i],
                                            around.keys[2]->pose.angles[i]);
    EvaluateHandOrFootAtTime(record, list, time, out, !isLeg, hasHorseLink);
}

}  // namespace kavel
