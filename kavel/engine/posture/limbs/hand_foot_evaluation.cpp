/*
 * Works out the rotations of a hand or foot and its digits at a time. Surroundings finds four
 * keys, two that enclose the time and one beyond on either side, and EvaluateHandOrFoot adds their
 * rotations to a RotationCurves or interpolates Euler angles directly. Fingers join the same
 * curves, while toes are eased between two keys. What the curves yield is read after Finish, so
 * the order of the last steps counts. Rotation and orientation are interpolated each on its own,
 * not one from the other.
 */
#include "kavel/engine/posture/limbs/hand_foot_evaluation.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// A quaternion and its negative are the same turn, hence the absolute value.
bool AreTurnedAlike(const Rotation& a, const Rotation& b) {
    constexpr double kAlike = 1 - 1e-6;  // within a sixth of a degree
    return std::abs(Dot(a, b)) > kAlike;
}

// The poses of the keys around a time.
struct Surroundings {
    // Keeps pointers into the list, which must have keys and stay unchanged as long as this is
    // used.
    Surroundings(const LimbKeyList& list, int time, int linkTrack)
        : track(list.track.get()),
          linkTrack(linkTrack),
          segment(track->GetLinkTrackSegment(time, linkTrack)) {
        const int indices[4] = {segment.previous, segment.first, segment.second, segment.following};
        for (int i = 0; i < 4; ++i) keys[i] = &list.records[indices[i]];
    }

    SegmentShape Shape() const { return {*track, linkTrack, segment}; }

    // A foot on the ground turns without swinging beyond its keys; one that lifts off follows through.
    SegmentShape ShapeOfFoot() const {
        // In the usual TCB form, with the other factors at zero, a continuity of -1 lets each
        // side's tangent follow its own chord, and a bias of 1 takes the tangent from the chord
        // before the key alone.
        const auto factorsOf = [this](int previous, int key, int next, int phase) {
            TCBFactors factors = track->GetTCBFactors(previous, key, next, linkTrack);
            if (phase == TouchDown || phase == OnGround) factors.continuity = -1;
            if (phase == LiftOff) factors.bias = 1;
            return factors;
        };
        return {factorsOf(segment.previous, segment.first, segment.second, keys[1]->footstepPhase),
                factorsOf(segment.first, segment.second, segment.following, keys[2]->footstepPhase),
                segment.fraction};
    }

    // The curve of a rotation that get finds in a key.
    template <typename Get>
    void Add(RotationCurves& curves, const SegmentShape& shape, Get get, Rotation& out) const {
        curves.Add(shape, get(*keys[0]), get(*keys[1]), get(*keys[2]), get(*keys[3]), out);
    }

    // While an IK object holds the limb, orientations are kept in its space: those of keys that it doesn't
    // hold are no part of the curve. Nor does a held limb swing along with the keys around, and one that
    // stands still doesn't rock before it rolls on.
    Surroundings AsHeld() const {
        // Unless both enclosing keys are held nothing changes. Otherwise an outer key that drops
        // out gives way to its inner neighbour: of keys 4, 5, 6, 7 with 4 not held, 5, 5, 6, 7
        // remain, and a limb that stands still gets 5, 5, 6, 6. The segment's numbers go along,
        // because the shape is made from them.
        const auto isHeld = [this](int i) { return keys[i]->ikSpace == kObjectSpace; };
        Surroundings held = *this;
        if (!isHeld(1) || !isHeld(2)) return held;
        const bool isStill =
            IsPlanted() && AreTurnedAlike(keys[1]->pose.orientation, keys[2]->pose.orientation);
        if (isStill || !isHeld(0)) {
            held.keys[0] = keys[1];
            held.segment.previous = segment.first;
        }
        if (isStill || !isHeld(3)) {
            held.keys[3] = keys[2];
            held.segment.following = segment.second;
        }
        return held;
    }

    // The later key tells whether it goes on about the pivot of the one before.
    bool IsPlanted() const {
        return keys[1]->ikSpace == kObjectSpace && keys[2]->ikSpace == kObjectSpace && keys[2]->ikJoinedPivot;
    }

    // Digits keep their pose over most keys.
    bool HasSameDigits(int i, int k) const {
        // Bytes are compared, so 0 and -0 count as different, which merely leads to an easing
        // between equals.
        return std::memcmp(keys[i]->pose.digits, keys[k]->pose.digits, sizeof keys[i]->pose.digits) == 0;
    }

    const KeyTrack* track;
    int linkTrack;
    KeySegment segment;
    const LimbKeyRecord* keys[4];
};

// Hand or foot.
struct HandOrFootLink {
    // The left part's number is used for either side. Hands, and feet of legs with the extra link,
    // are link 3, other feet link 2.
    HandOrFootLink(const SkeletonRecord& record, bool isArm, bool hasHorseLink)
        : part(isArm ? part::LeftArm : part::LeftLeg),
          link(isArm || hasHorseLink ? 3 : 2),
          linkTrack(GetLinkTrackIndex(record, part, link, false)) {}
    // The order matters: members are initialised as declared here, and linkTrack is made from part
    // and link.
    int part;
    int link;
    int linkTrack;
};

// A foot that leans on its toes or heel keeps to the lean of its keys while it is on the ground.
void InterpolateLean(const Surroundings& around, float* lean) {
    // Each early return keeps the lean that the caller has put in. The two enclosing keys decide
    // whether it is noticeable, but any of the four in the air is enough to stop.
    constexpr float kNoticeable = 0.1f;
    const auto leanOf = [&around](int i) { return around.keys[i]->pose.angles[1]; };
    const auto isInAir = [](const LimbKeyRecord* key) { return key->footstepPhase == InAir; };
    if (std::max(std::abs(leanOf(1)), std::abs(leanOf(2))) <= kNoticeable) return;
    if (std::any_of(around.keys, around.keys + 4, isInAir)) return;
    *lean = InterpolateTCB(*around.track, leanOf(0), leanOf(1), leanOf(2), leanOf(3), around.linkTrack,
                           around.segment);
}

// around and shape come by value, since with separate tracks each finger replaces them by its own.
void EvaluateFingers(const SkeletonRecord& record, const LimbKeyList& list, int time, Surroundings around,
                     SegmentShape shape, RotationCurves& curves, HandFootPose& out) {
    constexpr int kFingers = part::LeftFingers;
    const bool isSeparate = list.track->separateTracks;
    const int links = std::min(GetLinkCount(record, kFingers), kMaxDigitLinks);
    const int fingers = std::min(record.arms[1].hand.digitCount, kMaxDigits);
    for (int d = 0; d < fingers && links > 0; ++d) {
        if (isSeparate) {
            // A finger's track is found by its first link: with 3 links each, finger 2 starts at
            // link 6.
            around = Surroundings(list, time, GetLinkTrackIndex(record, kFingers, links * d, false));
            shape = around.Shape();
        }
        for (int l = 0; l < links; ++l) {
            const auto linkOf = [d, l](const LimbKeyRecord& key) -> const DigitRecord::Link& {
                return key.pose.digits[d].links[l];
            };
            const DigitRecord::Link& first = linkOf(*around.keys[1]);
            DigitRecord::Link& link = out.digits[d].links[l];
            link.derivedRotation = first.derivedRotation;  // whoever needs it makes it from the other
            if (list.digitEulerMode) {
                // This way takes the two enclosing keys and writes angles as well as rotation; the
                // curves below are given the rotation alone.
                const auto [angles, rotation] = InterpolateEulerKeysBezier(
                    *around.track, first.angles, linkOf(*around.keys[2]).angles, list.digitEulerOrder,
                    GetCombinedLinkIndex(record, kFingers, links * d + l), around.segment);
                link.angles = angles;
                link.rotation = rotation;
            } else {
                const auto rotationOf = [&](const LimbKeyRecord& key) -> const Rotation& {
                    return linkOf(key).rotation;
                };
                around.Add(curves, shape, rotationOf, link.rotation);
            }
        }
    }
}

// Equal rotations are copied, so a turn that holds still comes out bit for bit.
void EaseRotation(float t, const Rotation& from, const Rotation& to, Rotation& out) {
    if (std::memcmp(from.Floats(), to.Floats(), sizeof from) == 0)
        out = from;
    else
        out = SlerpAligned(from, to, t);
}

// What toes keep in the space of an IK object counts only while it holds the foot.
void EvaluateToes(const SkeletonRecord& record, const LimbKeyList& list, int time, Surroundings around,
                  bool isHeld, HandFootPose& out) {
    constexpr int kToes = part::LeftToes;
    const bool isSeparate = list.track->separateTracks;
    const int links = GetLinkCount(record, kToes);
    const int toes = std::min(record.legs[0].hand.digitCount, kMaxDigits);
    // With a shared track and equal digits t stays 0, and the toes take the pose of the key
    // before.
    const bool isStill = !isSeparate && around.HasSameDigits(1, 2);
    float t = 0;
    double bendShare = 0;
    for (int d = 0; d < toes; ++d) {
        if (isSeparate) around = Surroundings(list, time, GetLinkTrackIndex(record, kToes, links * d, false));
        // On a shared track one share does for all toes. The bends use that share eased once more.
        if (!isStill && (d == 0 || isSeparate)) {
            t = float(SineEaseLerp(0, 1, around.segment.fraction));
            bendShare = SineEaseLerp(0, 1, t);
        }
        const DigitRecord &from = around.keys[1]->pose.digits[d], &to = around.keys[2]->pose.digits[d];
        DigitRecord& toe = out.digits[d];
        DigitRecord::Link& first = toe.links[0];
        EaseRotation(t, from.links[0].rotation, to.links[0].rotation, first.rotation);
        if (isHeld)
            EaseRotation(t, from.links[0].derivedRotation, to.links[0].derivedRotation,
                         first.derivedRotation);
        else
            first.derivedRotation = from.links[0].derivedRotation;
        for (int l : {1, 2}) {
            const double bend = from.GetBendAngle(l);
            toe.SetBendAngle(l, float(bend + (to.GetBendAngle(l) - bend) * bendShare));
        }
    }
}

void EvaluateHandOrFoot(const SkeletonRecord& record, const LimbKeyList& list, int time, LimbKeyRecord& out,
                        const HandOrFootLink& end, bool followsObject, RotationCurves& curves) {
    // The caller may have added other rotations, so the curves are finished even without keys.
    if (list.records.empty()) return curves.Finish();
    const bool isArm = end.part == part::LeftArm;
    const Surroundings around(list, time, end.linkTrack);
    const auto shapeOf = [isArm](const Surroundings& keys) {
        return isArm ? keys.Shape() : keys.ShapeOfFoot();
    };
    const SegmentShape shape = shapeOf(around);
    HandFootPose& pose = out.pose;
    const auto rotationOf = [](const LimbKeyRecord& key) -> const Rotation& { return key.pose.rotation; };
    const auto orientationOf = [](const LimbKeyRecord& key) -> const Rotation& {
        return key.pose.orientation;
    };
    if (list.eulerMode) {
        const auto [angles, rotation] = InterpolateEulerKeysBezier(
            *around.track, around.keys[1]->pose.euler, around.keys[2]->pose.euler, list.eulerOrder,
            GetCombinedLinkIndex(record, end.part, end.link), around.segment);
        pose.euler = angles;
        pose.rotation = rotation;
    } else {
        around.Add(curves, shape, rotationOf, pose.rotation);
    }
    // A leg that follows no object gets its keys trimmed only in a free-form record while the foot
    // is planted. For an arm AsHeld is asked each time, and returns the keys as they are unless
    // both enclosing ones are held.
    if (followsObject || isArm || (record.freeForm && around.IsPlanted())) {
        const Surroundings held = around.AsHeld();
        // Tangents depend on the outer keys, so the shape is made anew once AsHeld has replaced
        // one.
        const bool hasSameKeys = std::equal(held.keys, held.keys + 4, around.keys);
        held.Add(curves, hasSameKeys ? shape : shapeOf(held), orientationOf, pose.orientation);
    } else {
        around.Add(curves, shape, orientationOf, pose.orientation);
    }
    if (isArm) EvaluateFingers(record, list, time, around, shape, curves, pose);
    // Fingers must be added before this. A foot's angles follow from the finished orientation, and
    // the lean comes after them because they would overwrite it.
    curves.Finish();
    if (!isArm) UpdateAnglesFromQuat(pose);
    InterpolateLean(around, &pose.angles[1]);
    // Toes don't go through the curves. Whether they are held is read from out, so its ikSpace
    // must be set before the call.
    if (!isArm) EvaluateToes(record, list, time, around, out.ikSpace == kObjectSpace, pose);
}

}  // namespace

void EvaluateHandOrFootAtTime(const SkeletonRecord& record, const LimbKeyList& list, int time,
                              LimbKeyRecord& out, bool isArm, bool hasHorseLink) {
    // Has curves of its own and passes on no IK object, since a key list alone doesn't tell of
    // one.
    RotationCurves curves;
    EvaluateHandOrFoot(record, list, time, out, {record, isArm, hasHorseLink}, false, curves);
}

void EvaluateHandOrFootAtTime(const SkeletonRecord& record, LimbRecord& limb, int time,
                              RotationCurves& curves) {
    EvaluateHandOrFoot(record, limb.keys, time, limb.current,
                       {record, !IsLegLimb(limb), limb.hasExtraLink != 0}, HasLimbIKObjectMatrix(limb),
                       curves);
}

}  // namespace kavel
