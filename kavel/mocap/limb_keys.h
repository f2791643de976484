// The keys of an arm or a leg while they are reduced.
#pragma once

#include <algorithm>
#include <utility>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/hand_foot_evaluation.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/mocap/key_reduction.h"
#include "kavel/mocap/part_keys.h"

namespace kavel {

// Decides which keys of one limb matter, poses the limb from the keys that are left and measures
// how far it strays from the reference. Pose must come before Difference for the same time,
// because it sets isHeld and limb.current, which Difference reads. For a leg, the other leg's keys
// are away as long as this object lives, so two of these for both legs of one skeleton can't exist
// at once: each would empty the other's list.
class LimbKeys : public PartKeys<LimbKeyList> {
  public:
    // A hand or foot that the keys around hold is measured by where it is, and by its joints only where keys
    // are dropped.
    LimbKeys(SkeletonRecord& target, const KeyReductionJob& job, int part)
        : PartKeys(target, GetLimbRecordOfPart(target, part)->keys,
                   GetLimbRecordOfPart(job.reference, part)->keys, part),
          limb(*GetLimbRecordOfPart(target, part)),
          isLeg(IsLegGroupPartId(part)),
          byPlace(job.keepsKeys),
          poseHeld(job.poseHeldLimb),
          digitsShare(isLeg || job.keepsKeys ? kShare : 1),
          otherLeg(isLeg ? &target.legs[&limb == &target.legs[0]] : nullptr) {
        // The other leg's records are left empty here, and the destructor moves them back.
        if (otherLeg) otherKeys = std::exchange(otherLeg->keys.records, {});
    }
    ~LimbKeys() override {
        if (otherLeg) otherLeg->keys.records = std::move(otherKeys);
    }

    bool IsSignificant(int key, int lastKept) override {
        constexpr int RECENTLY_OF_ARM = 2, STEPS_AHEAD = 3;
        const int time = TimeOf(key);
        // The key starts in all link tracks. A touch-down or lift-off returns with that; a turning
        // key is narrowed further down.
        list.track->AddKeyToAllLinkTracks(key);
        if (isLeg) {
            const int phase = list.records[key].footstepPhase;
            if (phase == TouchDown || phase == LiftOff) return true;
            // While the foot is on the ground, no turn makes a key significant.
            if (phase == OnGround) return false;
        }
        if (!HasSurroundings(time) || IsRecent(time, lastKept, isLeg ? RECENTLY : RECENTLY_OF_ARM))
            return false;
        // A leg's turn just before a touch-down is passed over, as the touch-down is itself kept.
        // For key 10 the keys 11 to 13 are looked at, or fewer at the end of the list.
        const int end = std::min(key + STEPS_AHEAD + 1, int(list.records.size()));
        for (int next = key + 1; isLeg && next < end; ++next)
            if (list.records[next].footstepPhase == TouchDown) return false;

        LinkTrackSet turning;
        // Measures start at Clavicle for an arm and at UpperLink for a leg. Taking off isLeg makes
        // the first one link track 0 in both cases.
        for (int measure = isLeg ? UpperLink : Clavicle; measure <= End; ++measure)
            if (TurnsBack(time, measure)) turning |= LinkTrackBit(measure - isLeg);
        if (!turning) return false;
        // The tracks after those that LinkTracks counts have no turning test of their own, so they
        // go along with any key that is kept.
        const LinkTrackSet digits = list.track->GetAllLinkTracksMask() - LinkTrackSet::First(LinkTracks());
        if (list.track->separateTracks) list.track->keys.Edit(key).linkTracks = turning | digits;
        return true;
    }

    bool BoundsHold(int key) const override {
        // Behind the last key the limb counts as not planted, so a planted last key is a bound
        // too.
        const bool staysNext = key + 1 < int(list.records.size()) && StaysPlanted(limb, key + 1);
        return StaysPlanted(limb, key) != staysNext;
    }

    // Must agree with Measure: an arm has tracks for all four, a leg for all but Clavicle.
    int LinkTracks() const override { return isLeg ? 3 : 4; }
    void Pose(int time, int linkTrack) override {
        isHeld = MayBeHeld(time);
        if (isHeld) {
            // Difference gives 0 for these tracks in this case, so there is nothing to pose. Track
            // 0 stands for the whole held limb.
            if (byPlace && linkTrack != 0 && linkTrack != ALL_LINKS) return;
            poseHeld ? poseHeld(part, time) : EvaluatePostureFor(limb, target, time);
            return;
        }
        const auto isAsked = [&](int measure) {
            // Track 0 asks for the clavicle of an arm but for the upper link of a leg.
            return linkTrack == ALL_LINKS || linkTrack + isLeg == measure;
        };
        if (!isLeg && isAsked(Clavicle)) InterpolateLimbKeyScalars(list, time, limb.current.clavicle);
        RotationCurves curves;
        // One evaluation serves both the upper link and the bend, so either of them asks for it.
        if (isAsked(UpperLink) || isAsked(Bend)) EvaluateLimbAtTime(target, limb, time, curves);
        if (isAsked(End)) EvaluateHandOrFootAtTime(target, limb, time, curves);
    }
    float Difference(int time, int linkTrack) override {
        const LimbKeyRecord &found = limb.current, &wanted = Reference(time);
        if (isHeld && linkTrack == 0) return std::max(ErrorOfPlace(time), ErrorOfDigits(found, wanted));
        // The place was already measured at track 0. Counting the joints again would put back keys
        // that the hand or foot doesn't need.
        if (isHeld && byPlace) return 0;
        switch (linkTrack + isLeg) {
            case Clavicle:
                return std::max(std::abs(found.clavicle[0] - wanted.clavicle[0]),
                                std::abs(found.clavicle[1] - wanted.clavicle[1]));
            case UpperLink: return AngleBetween(found.upperRotation, wanted.upperRotation);
            case Bend: return std::abs(found.joint[ElbowOrKnee] - wanted.joint[ElbowOrKnee]);
            default:
                return std::max(AngleBetween(found.pose.rotation, wanted.pose.rotation),
                                ErrorOfDigits(found, wanted));
        }
    }
    void PutBack(int time, int linkTrack) override {
        if (!list.track->separateTracks) return PartKeys::PutBack(time, linkTrack);
        // The reference's pose goes in before the first key at or after this time, which keeps the
        // list in order of time, and for the asked link track.
        list.InsertKey(Reference(time), list.track->FindKeyAtOrAfterTime(time), time, linkTrack, isLeg,
                       limb.hasExtraLink);
        FinishNewKey(time);
    }
    void MakeContinuous() override {
        list.EnforceQuatContinuity();
        list.EnforceLinkQuatContinuity();
        PartKeys::MakeContinuous();
    }

  private:
    bool MayBeHeld(int time) const {
        const int key = list.track->FindKeyAtOrBeforeTime(time);
        // At the last key there is no next one, so the key is compared twice. The list must have
        // at least one key.
        const int next = std::min(key + 1, int(list.records.size()) - 1);
        // Between a free key and a held one the blend is partly on, so one of the two is enough.
        return list.records[key].ikBlend > 0 || list.records[next].ikBlend > 0;
    }
    // A percent of the limb's length counts like a degree. By its place alone, the joint of a straight limb
    // may swing with the least move of the body.
    float ErrorOfPlace(int time) {
        const LimbKeyRecord& wanted = Reference(time);
        const Point end =
            LimbPointToLocal(limb, target.rootMatrix, limb.baseWorld * limb.current.endPosition);
        // With a limb 80 long, an end that is 1.6 off is 2 percent and counts like 2 degrees. With
        // byPlace an upper link that is 6 degrees off counts like 3.
        const float error =
            std::max(100 * kRadians * float(Distance(end, wanted.ikTarget)) / limb.totalLength,
                     AngleBetween(limb.current.upperRotation, wanted.upperRotation) / (byPlace ? 2 : 1));
        // Without byPlace the rotation of the hand or foot is measured at its own link track. With
        // byPlace that track reports 0, so the rotation has to count here.
        if (!byPlace) return error;
        return std::max(error, kShare * AngleBetween(limb.current.pose.rotation, wanted.pose.rotation));
    }

    // Toes are short: their angles count less.
    float ErrorOfDigits(const LimbKeyRecord& found, const LimbKeyRecord& wanted) const {
        // The least likeness belongs to the greatest angle, so one conversion at the end is
        // enough. Without digits it stays 1, which is no error.
        double least = 1;
        float bend = 0;
        for (int d = 0; d < limb.hand.digitCount; ++d) {
            const DigitRecord &digit = found.pose.digits[d], &other = wanted.pose.digits[d];
            // For toes only the first link is compared as a rotation; the links after it are
            // compared by their bend angles below.
            const int links = isLeg ? 1 : limb.hand.digits[d].linkCount;
            for (int l = 0; l < links; ++l)
                least = std::min(least, Likeness(digit.links[l].rotation, other.links[l].rotation));
            for (int l = 1; isLeg && l < limb.hand.digits[d].linkCount; ++l)
                bend = std::max(bend, std::abs(digit.GetBendAngle(l) - other.GetBendAngle(l)));
        }
        return digitsShare * std::max(bend, AngleOfLikeness(least));
    }

    // Also scales the rotation of a held hand or foot: 10 degrees off count like 2.
    static constexpr float kShare = 0.2f;  // of a limb's length, that a hand or a foot has

    // What of a limb moves by itself; a leg has no clavicle.
    enum Measure { Clavicle, UpperLink, Bend, End };

    // Reads the poses before and after this time, so IsSignificant asks HasSurroundings first.
    bool TurnsBack(int time, int measure) const {
        const LimbKeyRecord &before = Near(time, -1), &key = Near(time, 0), &after = Near(time, 1);
        switch (measure) {
            case Clavicle:
                // Both values must turn at the same time; one alone isn't enough.
                return IsExtremum(before.clavicle[0], key.clavicle[0], after.clavicle[0]) &&
                       IsExtremum(before.clavicle[1], key.clavicle[1], after.clavicle[1]);
            case UpperLink:
                return Turns(time, [](const LimbKeyRecord& pose) -> const float* {
                    return pose.upperRotation.Floats();
                });
            case Bend: {
                constexpr float SUDDENLY = 30,
                                LEAST = 1e-3f;  // radians; below it a limb that keeps still trembles
                const float change = std::abs(key.joint[ElbowOrKnee] - before.joint[ElbowOrKnee]);
                const float next = std::abs(after.joint[ElbowOrKnee] - key.joint[ElbowOrKnee]);
                // Besides a turn, a sudden start or stop counts: steps of 0.001 and then 0.04 do,
                // since 0.04 is more than 30 times 0.001. After a step of 0 any move would pass
                // that test, hence the least change.
                return std::max(change, next) > LEAST &&
                       (IsExtremum(before.joint[ElbowOrKnee], key.joint[ElbowOrKnee],
                                   after.joint[ElbowOrKnee]) ||
                        next > SUDDENLY * change || change > SUDDENLY * next);
            }
            default:
                return Turns(time, [](const LimbKeyRecord& pose) -> const float* {
                    return pose.pose.rotation.Floats();
                });
        }
    }

    // The order of these members matters: digitsShare and otherLeg are initialised from limb and
    // isLeg, which must come before them.
    LimbRecord& limb;
    const bool isLeg, byPlace;
    // Refers to the job's own poser, so the job must outlive this object. It may be empty, and
    // then Pose evaluates the posture itself.
    const LimbPoser& poseHeld;
    const float digitsShare;
    bool isHeld = false;  // as it was posed last
    // Without keys it isn't posed again and again while this one is measured.
    LimbRecord* const otherLeg;
    SharedList<LimbKeyRecord> otherKeys;
};

}  // namespace kavel
