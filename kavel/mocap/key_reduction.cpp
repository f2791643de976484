#include "kavel/mocap/key_reduction.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "kavel/engine/gait/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/airborne_dynamics.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/hand_foot_evaluation.h"
#include "kavel/engine/posture/head_keys.h"
#include "kavel/engine/posture/limb_key_evaluation.h"
#include "kavel/engine/posture/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/conversion_progress.h"
#include "kavel/mocap/frame_conversion.h"
#include "kavel/mocap/key_refinement.h"
#include "kavel/mocap/key_significance.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/reduced_keys.h"

namespace kavel {
namespace {

constexpr float kRadians = 0.017453292f;
constexpr int RECENTLY = 4;  // frames: keys where the motion turns are farther apart

float AngleBetween(const Rotation& a, const Rotation& b) {
    return 2 * float(ClampedAcos(std::abs(Dot(a, b))));
}

bool IsExtremum(float before, float value, float after) {
    return (value - before) * (after - value) < 0;
}

// One list of the target and of the reference, and what they say of a part.
template <typename List>
class PartKeys : public ReducedListKeys<List> {
  public:
    PartKeys(SkeletonRecord& target, List& list, const List& reference, int part)
        : ReducedListKeys<List>(list, reference), target(target), part(part) {}

    void PutBack(int time, int linkTrack) override {
        this->list.InsertKeyAtTime(this->Reference(time), time);
        FinishNewKey(time);
    }
    // Curves between angles bend by tangents, which look to both sides.
    void MakeContinuous() override {
        if (this->list.track->type == 1) RecomputePartTangents(target, part, false);
    }

  protected:
    // It starts with the handles of another one.
    void FinishNewKey(int time) {
        const KeyTrack& track = *this->list.track;
        if (track.type == 1)
            RecomputeLinkKeyTangentsAtTime(target, part, track.GetAllLinkTracksMask(),
                                           track.FindKeyAtOrBeforeTime(time), true, true);
        this->MakeContinuous();
    }
    int TimeOf(int key) { return this->Track().keys[key].time; }
    bool IsRecent(int time, int lastKept, int frames = RECENTLY) const {
        return lastKept >= time - frames * KavGetTicksPerFrame();
    }
    // False too near the ends of the reference.
    bool HasSurroundings(int time) const {
        const int key = this->ReferenceKey(time);
        return key >= kTurningFrames && key + kTurningFrames < int(this->reference.records.size());
    }
    // The reference so many frames away.
    const auto& Near(int time, int frames) const {
        return this->reference.records[this->ReferenceKey(time) + frames];
    }
    template <typename Get>
    bool Turns(int time, Get rotationOf) const {
        std::array<const float*, 2 * kTurningFrames + 1> rotations;
        for (int i = 0; i < int(rotations.size()); ++i)
            rotations[i] = rotationOf(Near(time, i - kTurningFrames));
        return IsRotationTurningPoint(rotations);
    }
    // Footsteps alone would have a key here.
    bool HasFootstepKey(const KeyTrack& (*trackOf)(const SkeletonRecord&), int time) const {
        return target.scratch && trackOf(*target.scratch).HasKeyAtTime(time);
    }
    static const KeyTrack& HorizontalTrack(const SkeletonRecord& record) {
        return *record.horizontalKeys.track;
    }
    static const KeyTrack& TurnTrack(const SkeletonRecord& record) { return *record.turnKeys.track; }

    SkeletonRecord& target;
    const int part;
};

// ---- The centre of mass.

class HorizontalKeys : public PartKeys<HorizontalKeyList> {
  public:
    HorizontalKeys(SkeletonRecord& target, const SkeletonRecord& reference)
        : PartKeys(target, target.horizontalKeys, reference.horizontalKeys, part::Horizontal),
          spine(reference.spine.keys) {}

    bool IsSignificant(int key, int lastKept) override {
        const int time = TimeOf(key);
        const int* phases = list.records[key].legStates;
        if (phases[0] == InAir && phases[1] == InAir) return false;
        if (HasFootstepKey(HorizontalTrack, time)) return true;
        if (!HasSurroundings(time) || IsRecent(time, lastKept)) return false;
        return IsWayBack(Near(time, -2).position, Near(time, 0).position, Near(time, 2).position);
    }
    float Error(int time, int) override {
        const Point& wanted = Reference(time).position;
        Point found = wanted;  // with its height
        EvaluateHorizontalAtTime(list, float(list.track->GetEasedKeyParameter(time, true)), found);
        return float(Distance(found, wanted)) + ErrorOfBalance(time);
    }

  private:
    // The body is beside the centre of mass by a share of the spine's bend.
    float ErrorOfBalance(int time) {
        const float difference = std::abs(GetBalanceFactor(target, time) - Reference(time).balanceFactor);
        if (difference == 0 || spine.records.empty()) return 0;
        target.spine.current = spine.records[spine.track->FindKeyAtOrBeforeTime(time)];
        UpdateSpineCentre(target);
        return kBalanceShareOfSpine * difference * float(Length(target.spine.centre));
    }

    const ChainKeyList& spine;
};

class VerticalKeys : public PartKeys<VerticalKeyList> {
  public:
    VerticalKeys(SkeletonRecord& target, const SkeletonRecord& reference, bool onFootsteps)
        : PartKeys(target, target.verticalKeys, reference.verticalKeys, part::Vertical),
          onFootsteps(onFootsteps) {}

    bool IsSignificant(int key, int) override {
        const int time = TimeOf(key);
        for (int side = 0; side < 2 && (onFootsteps || !IsFreeFormAtTime(target, time)); ++side) {
            const int phase = target.footsteps.GetPhaseAt(side, time);
            if (phase == TouchDown || phase == LiftOff) return true;
        }
        if (!HasSurroundings(time)) return false;
        const auto height = [&](int frames) { return Near(time, frames).comHeight; };
        const auto goesOn = [&](int a, int b, int c) {
            return (height(b) - height(a)) * (height(c) - height(b)) >= 0;
        };
        return IsExtremum(height(-1), height(0), height(1)) && IsExtremum(height(-2), height(0), height(2)) &&
               goesOn(-2, -1, 0) && goesOn(0, 1, 2);
    }
    float Error(int time, int) override {
        float comHeight = 0, height = 0;
        EvaluateVerticalPair(list, float(list.track->GetEasedKeyParameter(time, true)), &comHeight, &height);
        return std::abs(comHeight - Reference(time).comHeight);
    }

  private:
    const bool onFootsteps;
};

class TurnKeys : public PartKeys<TurnKeyList> {
  public:
    TurnKeys(SkeletonRecord& target, const SkeletonRecord& reference)
        : PartKeys(target, target.turnKeys, reference.turnKeys, part::Turn) {}

    bool IsSignificant(int key, int lastKept) override {
        const int time = TimeOf(key);
        if (!HasSurroundings(time) || IsRecent(time, lastKept)) return false;
        return HasFootstepKey(TurnTrack, time) ||
               Turns(time, [](const TurnKeyRecord& turn) -> const float* { return turn.rotation.Floats(); });
    }
    float Error(int time, int) override {
        TurnKeyRecord found;
        InterpolateRotationList(list, float(list.track->GetEasedKeyParameter(time, true)), found, true);
        return AngleBetween(found.rotation, Reference(time).rotation);
    }
    void MakeContinuous() override {
        list.EnforceQuatContinuity();
        PartKeys::MakeContinuous();
    }
};

// Of a capture only its first and last key stay.
class PelvisKeys : public PartKeys<PelvisKeyList> {
  public:
    PelvisKeys(SkeletonRecord& target, const SkeletonRecord& reference)
        : PartKeys(target, target.pelvisKeys, reference.pelvisKeys, part::Pelvis) {}

    bool IsSignificant(int, int) override { return false; }
    float Error(int time, int) override {
        EvaluatePelvisKeys(target, time);
        return AngleBetween(target.pelvisCurrent.rotation, Reference(time).rotation);
    }
};

// ---- Chains and the head.

class ChainKeys : public PartKeys<ChainKeyList> {
  public:
    ChainKeys(SkeletonRecord& target, const SkeletonRecord& reference, int part)
        : PartKeys(target, GetChainRecord(target, part)->keys, GetChainRecord(reference, part)->keys, part),
          chain(*GetChainRecord(target, part)) {}

    bool IsSignificant(int key, int) override {
        const int time = TimeOf(key), link = std::min(1, LinkTracks() - 1);
        if (!HasSurroundings(time) || link < 0) return false;
        return Turns(
            time, [&](const ChainKeyRecord& pose) -> const float* { return pose.rotations[link].Floats(); });
    }
    int LinkTracks() const override { return chain.entryCount / 3; }
    float Error(int time, int linkTrack) override {
        InterpolateChainKeys(chain, time, false);
        return AngleBetween(chain.current.rotations[linkTrack], Reference(time).rotations[linkTrack]);
    }
    void PutBack(int time, int linkTrack) override {
        if (!list.track->separateTracks) return PartKeys::PutBack(time, linkTrack);
        list.InsertKey(Reference(time), list.track->FindKeyAtOrAfterTime(time), time, linkTrack);
        FinishNewKey(time);
    }
    void MakeContinuous() override {
        list.EnforceLinkQuatContinuity();
        PartKeys::MakeContinuous();
    }

  private:
    ChainRecord& chain;
};

class HeadKeys : public PartKeys<HeadKeyList> {
  public:
    HeadKeys(SkeletonRecord& target, const SkeletonRecord& reference)
        : PartKeys(target, target.headKeys, reference.headKeys, part::Head),
          neckLinks(GetLinkCount(target, part::Neck)) {}

    bool IsSignificant(int key, int) override {
        const int time = TimeOf(key);
        return HasSurroundings(time) &&
               Turns(time, [](const HeadKeyRecord& pose) -> const float* { return pose.rotation.Floats(); });
    }
    // The neck's links, and then the head.
    int LinkTracks() const override { return neckLinks + 1; }
    float Error(int time, int linkTrack) override {
        HeadKeyRecord found = target.headCurrent;
        EvaluateHeadKeysAtTime(list, time, found, 3 * neckLinks);
        const HeadKeyRecord& wanted = Reference(time);
        if (linkTrack == neckLinks) return AngleBetween(found.rotation, wanted.rotation);
        return AngleBetween(found.neck.rotations[linkTrack], wanted.neck.rotations[linkTrack]);
    }
    void PutBack(int time, int linkTrack) override {
        KeyTrack& track = *list.track;
        const LinkTrackSet mask = LinkTrackBit(linkTrack);
        if (track.separateTracks && track.HasKeyAtTime(time))
            list.SetKey(Reference(time), track.FindKeyAtOrBeforeTime(time), mask);
        else if (track.separateTracks)
            list.InsertKeyLinks(Reference(time), track.FindKeyAtOrAfterTime(time), time, mask);
        else
            list.InsertKeyAtTime(Reference(time), time);
        FinishNewKey(time);
    }
    void MakeContinuous() override {
        list.EnforceQuatContinuity();
        PartKeys::MakeContinuous();
    }

  private:
    const int neckLinks;
};

// ---- Limbs.

class LimbKeys : public PartKeys<LimbKeyList> {
  public:
    // With keepsHeld a hand or foot that the keys around hold is measured by where it is.
    LimbKeys(SkeletonRecord& target, const SkeletonRecord& reference, int part, bool keepsHeld)
        : PartKeys(target, GetLimbRecordOfPart(target, part)->keys,
                   GetLimbRecordOfPart(reference, part)->keys, part),
          limb(*GetLimbRecordOfPart(target, part)),
          isLeg(IsLegGroupPartId(part)),
          keepsHeld(keepsHeld) {}

    bool IsSignificant(int key, int lastKept) override {
        constexpr int RECENTLY_OF_ARM = 2, STEPS_AHEAD = 3;
        const int time = TimeOf(key);
        list.track->AddKeyToAllLinkTracks(key);
        if (isLeg) {
            const int phase = list.records[key].footstepPhase;
            if (phase == TouchDown || phase == LiftOff) return true;
            if (phase == OnGround) return false;
        }
        if (!HasSurroundings(time) || IsRecent(time, lastKept, isLeg ? RECENTLY : RECENTLY_OF_ARM))
            return false;
        const int end = std::min(key + STEPS_AHEAD + 1, int(list.records.size()));
        for (int next = key + 1; isLeg && next < end; ++next)
            if (list.records[next].footstepPhase == TouchDown) return false;

        LinkTrackSet turning;
        for (int measure = isLeg ? UpperLink : Clavicle; measure <= End; ++measure)
            if (TurnsBack(time, measure)) turning |= LinkTrackBit(measure - isLeg);
        if (!turning) return false;
        const LinkTrackSet digits = list.track->GetAllLinkTracksMask() - LinkTrackSet::First(LinkTracks());
        if (list.track->separateTracks) list.track->keys.Edit(key).linkTracks = turning | digits;
        return true;
    }

    int LinkTracks() const override { return isLeg ? 3 : 4; }
    float Error(int time, int linkTrack) override {
        if (keepsHeld && MayBeHeld(time)) return linkTrack == 0 ? ErrorOfPlace(time) : 0;
        LimbKeyRecord& found = limb.current;
        const LimbKeyRecord& wanted = Reference(time);
        switch (linkTrack + isLeg) {
            case Clavicle:
                InterpolateLimbKeyScalars(list, time, found.clavicle);
                return std::max(std::abs(found.clavicle[0] - wanted.clavicle[0]),
                                std::abs(found.clavicle[1] - wanted.clavicle[1]));
            case UpperLink:
                EvaluateLimbAtTime(target, limb, time);
                return AngleBetween(found.upperRotation, wanted.upperRotation);
            case Bend:
                EvaluateLimbAtTime(target, limb, time);
                return std::abs(found.joint[ElbowOrKnee] - wanted.joint[ElbowOrKnee]);
            default:
                EvaluateHandOrFootAtTime(target, list, time, found, !isLeg, limb.hasExtraLink);
                return AngleBetween(found.pose.rotation, wanted.pose.rotation);
        }
    }
    void PutBack(int time, int linkTrack) override {
        if (!list.track->separateTracks) return PartKeys::PutBack(time, linkTrack);
        list.InsertKey(Reference(time), list.track->FindKeyAtOrAfterTime(time), time, linkTrack, isLeg,
                       limb.hasExtraLink == 1);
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
        const int next = std::min(key + 1, int(list.records.size()) - 1);
        return list.records[key].ikBlend > 0 || list.records[next].ikBlend > 0;
    }
    // A percent of the limb's length counts like a degree. The joint of a straight limb swings with the least move of
    // the body.
    float ErrorOfPlace(int time) {
        isLeg ? EvaluateLegsAndComHeight(target, time, 1) : EvaluatePosture(target, time, 1);
        const LimbKeyRecord& wanted = Reference(time);
        const Point end = limb.baseWorld * limb.current.endPosition;
        return std::max(100 * kRadians * float(Distance(end, wanted.ikTarget)) / limb.totalLength,
                        AngleBetween(limb.current.upperRotation, wanted.upperRotation) / 2);
    }

    // What of a limb moves by itself; a leg has no clavicle.
    enum Measure { Clavicle, UpperLink, Bend, End };

    bool TurnsBack(int time, int measure) const {
        const LimbKeyRecord &before = Near(time, -1), &key = Near(time, 0), &after = Near(time, 1);
        switch (measure) {
            case Clavicle:
                return IsExtremum(before.clavicle[0], key.clavicle[0], after.clavicle[0]) &&
                       IsExtremum(before.clavicle[1], key.clavicle[1], after.clavicle[1]);
            case UpperLink:
                return Turns(time, [](const LimbKeyRecord& pose) -> const float* {
                    return pose.upperRotation.Floats();
                });
            case Bend: {
                constexpr float SUDDENLY = 30, LEAST = 1e-3f;  // radians; below it a limb that keeps still trembles
                const float change = std::abs(key.joint[ElbowOrKnee] - before.joint[ElbowOrKnee]);
                const float next = std::abs(after.joint[ElbowOrKnee] - key.joint[ElbowOrKnee]);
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

    LimbRecord& limb;
    const bool isLeg, keepsHeld;
};

// ---- Props.

class PropKeys : public PartKeys<PropKeyList> {
  public:
    PropKeys(SkeletonRecord& target, const SkeletonRecord& reference, int prop)
        : PartKeys(target, target.props[prop].keys, reference.props[prop].keys, part::Prop1 + prop),
          height(ComputeFigureHeight(target)) {}

    bool IsSignificant(int key, int lastKept) override {
        const int time = TimeOf(key);
        if (HasFootstepKey(HorizontalTrack, time)) return true;
        if (!HasSurroundings(time) || IsRecent(time, lastKept)) return false;
        if (IsWayBack(Near(time, -2).points[0], Near(time, 0).points[0], Near(time, 2).points[0]))
            return true;
        return HasFootstepKey(TurnTrack, time) || Turns(time, [](const PropKeyRecord& pose) -> const float* {
                   return pose.rotations[0].Floats();
               });
    }
    // A place counts like an angle: a whole turn for the figure's height.
    float Error(int time, int) override {
        PropKeyRecord found;
        EvaluatePropAtTime(list, time, found);
        const PropKeyRecord& wanted = Reference(time);
        const float distance = float(Distance(found.points[0], wanted.points[0]));
        const float asAngle = height > distance ? kTwoPi * distance / height : kHalfPi;
        return std::max(AngleBetween(found.rotations[0], wanted.rotations[0]), asAngle);
    }
    void MakeContinuous() override {
        list.EnforceQuatContinuity();
        PartKeys::MakeContinuous();
    }

  private:
    const float height;
};

// ---- All parts.

// Drops the keys between the first and the last one that the motion doesn't turn at, or that are too close.
void ThinKeys(ReducedKeys& keys, const KeyReduction& settings, int spacing, const int* range) {
    const KeyTrack& track = keys.Track();
    if (track.keys.empty() || settings.tolerance == 0) return;
    int first = 1, end = track.GetNumKeys() - 1;
    if (range) {
        if (range[0] >= track.GetLastKeyTime() || range[1] < track.GetFirstKeyTime()) return;
        first = track.FindKeyBeforeTime(range[0]) + 1;
        end = std::min(track.FindKeyAfterTime(range[1]), end);
    }
    const int least = std::max(spacing, 0) * KavGetTicksPerFrame(), endTime = track.keys[end].time;
    std::vector<int> kept;
    for (int key = 0; key < track.GetNumKeys(); ++key) {
        const int time = track.keys[key].time;
        const bool isOutside = key < first || key >= end;
        if (isOutside || (keys.IsSignificant(key, track.keys[kept.back()].time) &&
                          std::min(endTime - time, time - track.keys[kept.back()].time) >= least))
            kept.push_back(key);
    }
    keys.KeepKeys(kept);
}

// What the clips at the beginning or end have no keys for: the motion goes on outside the keys that there are.
void PutBackEnds(ReducedKeys& keys, float tolerance) {
    const KeyTrack &track = keys.Track(), &reference = keys.ReferenceTrack();
    if (reference.keys.empty()) return;
    const int first = reference.GetFirstKeyTime(), last = reference.GetLastKeyTime();
    const auto strays = [&](int from, int until, int link) {
        for (int t = from; t <= until; t += KavGetTicksPerFrame())
            if (keys.Error(t, link) > tolerance) return true;
        return false;
    };
    for (int link = 0; link < keys.LinkTracks(); ++link) {
        if (track.keys.empty() || strays(first, track.GetFirstKeyTime() - 1, link)) keys.PutBack(first, link);
        if (strays(track.GetLastKeyTime() + 1, last, link)) keys.PutBack(last, link);
    }
}

// unit: of the tolerance. The first pass may have a spacing of its own.
void ReduceList(ReducedKeys& keys, const KeyReduction& settings, float unit, int firstSpacing,
                const int* range, bool keepsKeys) {
    constexpr int FARTHEST = 100000;  // longer than any motion
    const int former = keys.Track().GetNumKeys();
    keys.Remember();
    if (!keepsKeys) ThinKeys(keys, settings, std::min(firstSpacing, FARTHEST), range);
    if (keepsKeys) PutBackEnds(keys, settings.tolerance * unit);
    keys.MakeContinuous();
    RefineKeys(keys, settings.tolerance * unit, std::min(settings.spacing, FARTHEST), range, keepsKeys);
    if (!keepsKeys && keys.Track().GetNumKeys() >= former) keys.TakeBack();
}

class Reduction {
  public:
    Reduction(SkeletonRecord& target, const KeyReductionJob& job) : target(target), job(job) {}

    bool Run() {
        const float legLength = target.legs[0].totalLength;
        const float percent = 0.01f * legLength;
        for (int step = 0; step < STEPS; ++step) {
            Do(step, percent);
            if (!job.import) continue;
            const float done = float(step + 1) / (STEPS + 4);
            if (!UpdateConversionProgress(
                    *job.import, (job.import->finishedStages + done) / job.import->progress.stageCount)) {
                ++job.import->finishedStages;
                return false;
            }
        }
        if (job.import) ++job.import->finishedStages;
        return true;
    }

  private:
    static constexpr int STEPS = 10;

    void Do(int step, float percent) {
        switch (step) {
            case 0: {
                HorizontalKeys keys(target, job.reference);
                Reduce(keys, CapturePart::Horizontal, percent);
                ClearHorizontalKeyMarks(target.horizontalKeys);
                break;
            }
            case 1: {
                TurnKeys keys(target, job.reference);
                Reduce(keys, CapturePart::Rotation, kRadians);
                break;
            }
            case 2: {
                PelvisKeys keys(target, job.reference);
                if (job.keepsKeys) {
                    Reduce(keys, CapturePart::Pelvis, kRadians);
                } else if (IsReduced(CapturePart::Pelvis)) {
                    ThinKeys(keys, Settings(CapturePart::Pelvis), 0, job.range);
                }
                break;
            }
            case 3: {
                VerticalKeys keys(target, job.reference, job.onFootsteps);
                Reduce(keys, CapturePart::Vertical, percent, 1);
                FollowFootsteps();
                break;
            }
            case 4:
                return ReduceLimb(part::RightLeg, CapturePart::RightLeg);
            case 5:
                return ReduceLimb(part::LeftLeg, CapturePart::LeftLeg);
            case 6: {
                MakeRotationsContinuous(target);
                ChainKeys keys(target, job.reference, part::Spine);
                Reduce(keys, CapturePart::Spine, kRadians);
                if (job.import && job.import->converted) RefitSpineKeys(*job.import, target);
                break;
            }
            case 7:
                return ReduceLimb(part::RightArm, CapturePart::RightArm);
            case 8:
                return ReduceLimb(part::LeftArm, CapturePart::LeftArm);
            default: {
                HeadKeys keys(target, job.reference);
                Reduce(keys, CapturePart::Neck, kRadians);
                if (job.onFootsteps) BuildAirbornePeriods(target);
                MakeRotationsContinuous(target);
            }
        }
    }

    const KeyReduction& Settings(CapturePart part) const { return job.parts[int(part)]; }
    bool IsReduced(CapturePart part) const { return Settings(part).filter == 1; }

    void Reduce(ReducedKeys& keys, CapturePart part, float unit, int firstSpacing = 0) {
        if (!IsReduced(part)) return;
        const KeyReduction& settings = Settings(part);
        ReduceList(keys, settings, unit, firstSpacing ? firstSpacing : settings.spacing, job.range,
                   job.keepsKeys);
    }

    // Footsteps say when legs have keys.
    void ReduceLimb(int id, CapturePart part) {
        if (!PartExists(target, id)) return;
        LimbKeys keys(target, job.reference, id, job.keepsKeys);
        Reduce(keys, part, kRadians, IsLegGroupPartId(id) && job.onFootsteps ? 1 : 0);
        LimbRecord& limb = *GetLimbRecordOfPart(target, id);
        if (IsReduced(part) && !job.keepsKeys)
            for (int key = 1; key < int(limb.keys.records.size()); ++key)
                FollowFormerPivot(target, limb, key);
    }

    void FollowFootsteps() {
        if (job.onFootsteps) BuildAirbornePeriods(target);
        MakeRotationsContinuous(target);
        ClearHorizontalKeyMarks(target.horizontalKeys);
        if (target.freeForm || !target.scratch) return;
        StoreTurnKeyOffsets(target.turnKeys, target.scratch->turnKeys);
        StoreHorizontalKeyPolars(target.horizontalKeys, target.scratch->horizontalKeys,
                                 target.legs[0].totalLength, target.scratch->turnKeys);
    }

    SkeletonRecord& target;
    const KeyReductionJob& job;
};

void ReduceAppendages(SkeletonRecord& target, const SkeletonRecord& reference,
                      const std::vector<AppendageReduction>& parts, const int* range, bool keepsKeys) {
    const auto reduce = [&](ReducedKeys& keys, const KeyReduction& settings) {
        ReduceList(keys, settings, kRadians, settings.spacing, range, keepsKeys);
    };
    for (const AppendageReduction& appendage : parts) {
        const int part = appendage.part;
        if (!PartExists(target, part) || !PartExists(reference, part)) continue;
        if (IsPropPartId(part)) {
            PropKeys keys(target, reference, part - part::Prop1);
            reduce(keys, appendage.settings);
        } else if (IsChainPartId(part)) {
            ChainKeys keys(target, reference, part);
            reduce(keys, appendage.settings);
        }
    }
}

}  // namespace

bool ReduceKeys(SkeletonRecord& target, const KeyReductionJob& job) {
    return Reduction(target, job).Run();
}

void ReduceChainAndPropKeys(SkeletonRecord& target, const SkeletonRecord& reference,
                            const std::vector<AppendageReduction>& parts, const int* range) {
    ReduceAppendages(target, reference, parts, range, false);
}

void PutBackMissingKeys(SkeletonRecord& target, const SkeletonRecord& reference, bool ofLimbs) {
    constexpr KeyReduction kClose = {.filter = 1, .tolerance = 0.8f, .spacing = 1};
    KeyReduction parts[int(CapturePart::Count)];
    for (int part = 0; part < int(CapturePart::Count); ++part) {
        const bool isLimb = part >= int(CapturePart::LeftArm) && part <= int(CapturePart::RightLeg);
        parts[part] = kClose;
        parts[part].filter = isLimb == ofLimbs;
    }
    ReduceKeys(target, {.reference = reference, .parts = parts, .keepsKeys = true});
    if (ofLimbs) return;
    std::vector<AppendageReduction> appendages;
    for (int part : {part::Tail, part::Pony1, part::Pony2, part::Prop1, part::Prop2, part::Prop3})
        appendages.push_back({part, kClose});
    for (int i = 0; i < GetXtraCount(target); ++i) appendages.push_back({XtraIndexToId(i), kClose});
    ReduceAppendages(target, reference, appendages, nullptr, true);
}

void ReduceRigKeys(SkeletonRecord& rig, const SkeletonRecord& everyFrame, const RigReduction& reduction) {
    SkeletonRecord& display = GetWorkRecord(WorkRecord::MotionCapture);
    CopyStructureAndPosture(display, everyFrame, true);
    CopySkeletonRecord(display, everyFrame);
    GetMocapImport().hasCaptureData = 0;  // the record no longer holds a capture
    ReduceKeys(rig, {display, reduction.parts, true, reduction.range, nullptr});
    ReduceChainAndPropKeys(rig, display, reduction.appendages, reduction.range);
}

}  // namespace kavel
