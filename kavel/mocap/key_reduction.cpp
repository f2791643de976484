/*
 * Thins the keys of a figure part by part and measures the result against a reference motion.
 * Small classes tell, for their part, which keys matter, how far the target is from the reference
 * at a time and how a key is put back. ReduceList drives such a class: it remembers the list,
 * drops keys with ThinKeys, then lets RefineKeys add some where the motion strays. Reduction does
 * this for body and limbs in a fixed order, ReduceAppendages for chains and props. Both change the
 * target itself, so later parts meet the reduced keys of earlier ones.
 */
#include "kavel/mocap/key_reduction.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/head_keys.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/conversion_progress.h"
#include "kavel/mocap/frame_conversion.h"
#include "kavel/mocap/key_refinement.h"
#include "kavel/mocap/limb_keys.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/part_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// ---- The centre of mass.

class HorizontalKeys : public PartKeys<HorizontalKeyList> {
  public:
    HorizontalKeys(SkeletonRecord& target, const SkeletonRecord& reference)
        : PartKeys(target, target.horizontalKeys, reference.horizontalKeys, part::Horizontal),
          spine(reference.spine.keys) {}

    // The order of the tests matters: a key with both feet in the air is refused even at a
    // footstep key's time, while a footstep key is accepted before its distance from the last kept
    // one is asked.
    bool IsSignificant(int key, int lastKept) override {
        const int time = TimeOf(key);
        const int* phases = list.records[key].legStates;
        if (phases[0] == InAir && phases[1] == InAir) return false;
        if (HasFootstepKey(HorizontalTrack, time)) return true;
        if (!HasSurroundings(time) || IsRecent(time, lastKept)) return false;
        return IsWayBack(Near(time, -2).position, Near(time, 0).position, Near(time, 2).position);
    }
    float Difference(int time, int) override {
        const Point& wanted = Reference(time).position;
        // Evaluation starts from the wanted point, so a coordinate that it leaves alone adds
        // nothing to the distance.
        Point found = wanted;  // with its height
        EvaluateHorizontalAtTime(list, float(list.track->GetEasedKeyParameter(time, true)), found);
        return float(Distance(found, wanted)) + ErrorOfBalance(time);
    }

  private:
    // The body is beside the centre of mass by a share of the spine's bend.
    float ErrorOfBalance(int time) {
        const float difference = std::abs(GetBalanceFactor(target, time) - Reference(time).balanceFactor);
        if (difference == 0 || spine.records.empty()) return 0;
        // The pose comes from the reference's spine keys, not from the target's. The target's
        // current spine pose is overwritten on the way.
        target.spine.current = spine.records[spine.track->FindKeyAtOrBeforeTime(time)];
        UpdateSpineCentre(target);
        return kBalanceShareOfSpine * difference * float(Length(target.spine.centre));
    }

    const ChainKeyList& spine;
};

class VerticalKeys : public PartKeys<VerticalKeyList> {
  public:
    // The legs are handed over only when keys are put back. Otherwise ErrorOfKnees has nothing to
    // go through and gives 0. The span points into the reference, which must outlive this object.
    VerticalKeys(SkeletonRecord& target, const SkeletonRecord& reference, const KeyReductionJob& job)
        : PartKeys(target, target.verticalKeys, reference.verticalKeys, part::Vertical),
          onFootsteps(job.onFootsteps),
          legs(job.keepsKeys ? reference.Legs() : std::span<const LimbRecord>()) {}

    bool IsSignificant(int key, int) override {
        const int time = TimeOf(key);
        // Phases are asked at any time with onFootsteps, otherwise only outside free-form
        // stretches. A touch-down or lift-off of either foot then counts without a look at the
        // heights.
        for (int side = 0; side < 2 && (onFootsteps || !IsFreeFormAtTime(target, time)); ++side) {
            const int phase = target.footsteps.GetPhaseAt(side, time);
            if (phase == TouchDown || phase == LiftOff) return true;
        }
        if (!HasSurroundings(time)) return false;
        const auto height = [&](int frames) { return Near(time, frames).comHeight; };
        const auto goesOn = [&](int a, int b, int c) {
            return (height(b) - height(a)) * (height(c) - height(b)) >= 0;
        };
        // The extremum must hold over one frame and over two, with both flanks running one way.
        // Heights 1, 2, 3, 2, 1 pass; 2, 1, 3, 2, 1 fail, as the first flank goes down by 1 and
        // then up by 2, which multiplies to -2.
        return IsExtremum(height(-1), height(0), height(1)) && IsExtremum(height(-2), height(0), height(2)) &&
               goesOn(-2, -1, 0) && goesOn(0, 1, 2);
    }
    float Difference(int time, int) override {
        float comHeight = 0, height = 0;
        EvaluateVerticalPair(list, float(list.track->GetEasedKeyParameter(time, true)), &comHeight, &height);
        const float away = std::abs(Reference(time).comHeight - comHeight);
        return std::max(away, ErrorOfKnees(time, away));
    }

  private:
    // A stretched leg bends a lot as the body comes down by little. Under one that is too high, a foot may be
    // held too high, and its leg bends later.
    float ErrorOfKnees(int time, float away) const {
        constexpr float kShare = 0.5f;
        float error = 0;
        if (away == 0) return error;
        for (const LimbRecord& leg : legs) {
            if (leg.keys.records.empty()) continue;
            // How far the knee stands off the straight line through the leg, taking its two halves
            // as equally long. The max keeps the root real when the length exceeds the total.
            const auto bend = [&leg](double length) {
                return std::sqrt(std::max(leg.totalLength * leg.totalLength - length * length, 0.0)) / 2;
            };
            const double length =
                Length(leg.keys.records[leg.keys.track->FindKeyAtOrBeforeTime(time)].endPosition);
            // With a total and a length of 100, a body off by 1 moves the knee by about 7.05, so
            // the error is 3.5 instead of 1. At a length of 60 the same 1 gives only about 0.185,
            // and the plain height error wins in Difference. The deviation has no sign: it is
            // taken as the body coming down.
            error = std::max(error, kShare * float(bend(length - away) - bend(length)));
        }
        return error;
    }

    const bool onFootsteps;
    const std::span<const LimbRecord> legs;  // none: only heights count
};

class TurnKeys : public PartKeys<TurnKeyList> {
  public:
    TurnKeys(SkeletonRecord& target, const SkeletonRecord& reference)
        : PartKeys(target, target.turnKeys, reference.turnKeys, part::Turn) {}

    // Unlike in HorizontalKeys, a footstep key must first pass the tests for its surroundings and
    // for the distance from the last kept key.
    bool IsSignificant(int key, int lastKept) override {
        const int time = TimeOf(key);
        if (!HasSurroundings(time) || IsRecent(time, lastKept)) return false;
        return HasFootstepKey(TurnTrack, time) ||
               Turns(time, [](const TurnKeyRecord& turn) -> const float* { return turn.rotation.Floats(); });
    }
    float Difference(int time, int) override {
        TurnKeyRecord found;
        InterpolateRotationList(list, float(list.track->GetEasedKeyParameter(time, true)), found, true);
        return AngleBetween(found.rotation, Reference(time).rotation);
    }
    // A quaternion and its negative are the same rotation, but interpolation between opposite
    // signs takes the long way round. The signs are therefore settled before the base class does
    // its part.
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

    // Thinning is then left with the ends, the keys outside the range and those for which
    // BoundsHold is true. More can only come from refinement.
    bool IsSignificant(int, int) override { return false; }
    float Difference(int time, int) override {
        EvaluatePelvisKeys(target, time);
        return AngleBetween(target.pelvisCurrent.rotation, Reference(time).rotation);
    }
};

// ---- Chains and the head.

class ChainKeys : public PartKeys<ChainKeyList> {
  public:
    // The chain must exist in both records, since their pointers are dereferenced right here;
    // ReduceAppendages asks PartExists beforehand.
    ChainKeys(SkeletonRecord& target, const SkeletonRecord& reference, int part)
        : PartKeys(target, GetChainRecord(target, part)->keys, GetChainRecord(reference, part)->keys, part),
          chain(*GetChainRecord(target, part)) {}

    bool IsSignificant(int key, int) override {
        // The second link speaks for the chain, or the first if it is alone: 9 entries make 3
        // links and pick link 1, 3 entries pick link 0, and no entries give -1, which ends in
        // false.
        const int time = TimeOf(key), link = std::min(1, LinkTracks() - 1);
        if (!HasSurroundings(time) || link < 0) return false;
        return Turns(
            time, [&](const ChainKeyRecord& pose) -> const float* { return pose.rotations[link].Floats(); });
    }
    int LinkTracks() const override { return chain.entryCount / 3; }
    // Poses the whole chain for a time, and Difference then reads one link of it. Without a Pose
    // for the same time, Difference would measure an older pose.
    void Pose(int time, int) override { InterpolateChainKeys(chain, time, false); }
    float Difference(int time, int linkTrack) override {
        return AngleBetween(chain.current.rotations[linkTrack], Reference(time).rotations[linkTrack]);
    }
    void PutBack(int time, int linkTrack) override {
        // With one track for all links the base class puts the key back. With separate tracks only
        // the link that strays gets one.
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

// Neck and head share one key list, so they are reduced under the same settings and told apart by
// their link track only.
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
    void Pose(int time, int) override {
        // Fields that the evaluation doesn't fill keep the values of the target's current head
        // pose.
        found = target.headCurrent;
        EvaluateHeadKeysAtTime(list, time, found, 3 * neckLinks);
    }
    float Difference(int time, int linkTrack) override {
        const HeadKeyRecord& wanted = Reference(time);
        // With 2 neck links, tracks 0 and 1 belong to the neck and track 2 is the head.
        if (linkTrack == neckLinks) return AngleBetween(found.rotation, wanted.rotation);
        return AngleBetween(found.neck.rotations[linkTrack], wanted.neck.rotations[linkTrack]);
    }
    void PutBack(int time, int linkTrack) override {
        KeyTrack& track = *list.track;
        if (!track.separateTracks) return PartKeys::PutBack(time, linkTrack);
        const LinkTrackSet mask = LinkTrackBit(linkTrack);
        // A key at this time may already serve other links. Then the mask limits the change to
        // this link; otherwise a new key goes in ahead of the next later one.
        if (track.HasKeyAtTime(time))
            list.SetKey(Reference(time), track.FindKeyAtOrBeforeTime(time), mask);
        else
            list.InsertKeyLinks(Reference(time), track.FindKeyAtOrAfterTime(time), time, mask);
        FinishNewKey(time);
    }
    void MakeContinuous() override {
        list.EnforceQuatContinuity();
        PartKeys::MakeContinuous();
    }

  private:
    const int neckLinks;
    // Filled by Pose and read by Difference, so it holds for the last posed time only.
    HeadKeyRecord found;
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
        // A footstep key of the turn counts only here, after the distance from the last kept key
        // was asked, while a horizontal one is accepted at once.
        return HasFootstepKey(TurnTrack, time) || Turns(time, [](const PropKeyRecord& pose) -> const float* {
                   return pose.rotations[0].Floats();
               });
    }
    // A place counts like an angle: a whole turn for the figure's height.
    float Difference(int time, int) override {
        PropKeyRecord found;
        EvaluatePropAtTime(list, time, found);
        const PropKeyRecord& wanted = Reference(time);
        const float distance = float(Distance(found.points[0], wanted.points[0]));
        // With a height of 180, a distance of 1 gives 2 pi / 180, which is 2 degrees. A height of
        // 0 is never greater than the distance, so nothing is divided by it.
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
    // With a tolerance of 0 no key is dropped.
    if (track.keys.empty() || settings.tolerance == 0) return;
    // Keys from first up to, but without, end may go. Without a range key 0 lies outside them and
    // fills kept before kept.back() is read.
    int first = 1, end = track.GetNumKeys() - 1;
    if (range) {
        if (range[0] >= track.GetLastKeyTime() || range[1] < track.GetFirstKeyTime()) return;
        // The last key before the range and the first one after it stay as its borders. The min
        // keeps the track's last key even when the range goes beyond it.
        first = track.FindKeyBeforeTime(range[0]) + 1;
        end = std::min(track.FindKeyAfterTime(range[1]), end);
    }
    // Spacing counts frames and times count ticks: a spacing of 3 at 160 ticks a frame makes least
    // 480.
    const int least = std::max(spacing, 0) * GetTicksPerFrame(), endTime = track.keys[end].time;
    std::vector<int> kept;
    const auto isOutside = [=](int key) { return key < first || key >= end; };
    for (int key = 0; key < track.GetNumKeys(); ++key) {
        const int time = track.keys[key].time;
        const auto fromLast = [&] { return time - track.keys[kept.back()].time; };
        if (isOutside(key)) {
            kept.push_back(key);
        } else if (keys.BoundsHold(key)) {  // those too near before it go instead
            // With least at 480 and keys kept at 0 and 1000, such a key at 1300 removes the one at
            // 1000, which is only 300 away, and then stops, being 1300 from the next.
            while (fromLast() < least && !isOutside(kept.back()) && !keys.BoundsHold(kept.back()))
                kept.pop_back();
            kept.push_back(key);
        } else if (keys.IsSignificant(key, track.keys[kept.back()].time) &&
                   std::min(endTime - time, fromLast()) >= least) {
            kept.push_back(key);
        }
    }
    // The indices refer to the track as it was, so no key may be removed before the loop is over.
    keys.KeepKeys(kept);
}

// unit: of the tolerance. The first pass may have a spacing of its own.
void ReduceList(ReducedKeys& keys, const KeyReduction& settings, float unit, int firstSpacing,
                const int* range, bool keepsKeys) {
    constexpr int FARTHEST = 100000;  // longer than any motion
    constexpr float FAR_OFF = 12;     // degrees, or percent of a leg
    if (keys.ReferenceTrack().keys.empty()) return;
    const int former = keys.Track().GetNumKeys();
    // Must come before thinning, or TakeBack would have no full list to return to.
    keys.Remember();
    // The clamp keeps spacing times ticks per frame within an int.
    if (!keepsKeys) ThinKeys(keys, settings, std::min(firstSpacing, FARTHEST), range);
    keys.MakeContinuous();
    // Beyond this error a key may come back even closer to another than the spacing allows. A
    // tolerance of 0.8 degrees gives 12.8 degrees, about 0.223 radians.
    const float farOff = (settings.tolerance + FAR_OFF) * unit;
    RefineKeys(keys, {settings.tolerance * unit, std::min(settings.spacing, FARTHEST), farOff}, range,
               keepsKeys);
    // If 40 keys were thinned to 5 and refinement brought them to 40 again, nothing was gained and
    // the former list returns. With keepsKeys growth is expected, so the count isn't asked.
    if (!keepsKeys && keys.Track().GetNumKeys() >= former) keys.TakeBack();
}

// Takes the body and its limbs through ten steps on one target. A stop takes effect between two
// steps and leaves the parts already done as they are, reduced.
class Reduction {
  public:
    Reduction(SkeletonRecord& target, const KeyReductionJob& job) : target(target), job(job) {}

    bool Run() {
        const float legLength = GetLegLength(target);
        // Makes tolerances of position relative to the figure: with a leg of 90, a tolerance of 1
        // allows 0.9 units.
        const float percent = 0.01f * legLength;
        for (int step = 0; step < STEPS; ++step) {
            Do(step, percent);
            if (!job.import) continue;
            // The steps fill only part of the stage: the last one reports 10/14, about 0.71, and
            // the rest comes when finishedStages goes up.
            const float done = float(step + 1) / (STEPS + 4);
            if (!UpdateConversionProgress(
                    *job.import, (job.import->finishedStages + done) / job.import->progress.stageCount)) {
                // The stage counts as finished after a stop too, just as after a full run.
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
                break;
            }
            case 1: {
                TurnKeys keys(target, job.reference);
                Reduce(keys, CapturePart::Rotation, kRadians);
                break;
            }
            case 2: {
                PelvisKeys keys(target, job.reference);
                // With an import the pelvis is only thinned and not refined, so no key comes back
                // where it strays. Without one it gets the full reduction.
                if (!job.import) {
                    Reduce(keys, CapturePart::Pelvis, kRadians);
                } else if (IsReduced(CapturePart::Pelvis)) {
                    ThinKeys(keys, Settings(CapturePart::Pelvis), 0, job.range);
                }
                break;
            }
            case 3: {
                VerticalKeys keys(target, job.reference, job);
                // A first spacing of 1 lets touch-down and lift-off keys in neighbouring frames
                // stay, however wide the spacing in the settings is.
                Reduce(keys, CapturePart::Vertical, percent, 1);
                MakeRotationsContinuous(target);
                break;
            }
            case 4: return ReduceLimb(part::RightLeg, CapturePart::RightLeg);
            case 5: return ReduceLimb(part::LeftLeg, CapturePart::LeftLeg);
            case 6: {
                MakeRotationsContinuous(target);
                ChainKeys keys(target, job.reference, part::Spine);
                Reduce(keys, CapturePart::Spine, kRadians);
                if (job.import && job.import->converted) RefitSpineKeys(*job.import, target);
                break;
            }
            case 7: return ReduceLimb(part::RightArm, CapturePart::RightArm);
            case 8: return ReduceLimb(part::LeftArm, CapturePart::LeftArm);
            // Any step from 9 on would land here, so STEPS has to match the number of cases.
            default: {
                HeadKeys keys(target, job.reference);
                Reduce(keys, CapturePart::Neck, kRadians);
                MakeRotationsContinuous(target);
            }
        }
    }

    const KeyReduction& Settings(CapturePart part) const { return job.parts[int(part)]; }
    // Only a filter of exactly 1 reduces a part; with another value its keys stay as they are.
    bool IsReduced(CapturePart part) const { return Settings(part).filter == 1; }

    void Reduce(ReducedKeys& keys, CapturePart part, float unit, int firstSpacing = 0) {
        if (!IsReduced(part)) return;
        const KeyReduction& settings = Settings(part);
        // A firstSpacing of 0 stands for the spacing in the settings. Refinement uses the latter
        // in either case.
        ReduceList(keys, settings, unit, firstSpacing ? firstSpacing : settings.spacing, job.range,
                   job.keepsKeys);
    }

    // Footsteps say when legs have keys.
    void ReduceLimb(int id, CapturePart part) {
        if (!PartExists(target, id)) return;
        LimbKeys keys(target, job, id);
        Reduce(keys, part, kRadians, IsLegGroupPartId(id) && job.onFootsteps ? 1 : 0);
        LimbRecord& limb = *GetLimbRecordOfPart(target, id);
        // Goes upwards from key 1, as key 0 has none before it, and over the whole list even when
        // only a range was reduced.
        if (IsReduced(part) && !job.keepsKeys)
            for (int key = 1; key < int(limb.keys.records.size()); ++key)
                FollowFormerPivot(target, limb, key);
    }

    SkeletonRecord& target;
    const KeyReductionJob& job;
};

// Skips a part that either record lacks, and an id that is neither a prop nor a chain. The filter
// in the settings isn't asked: being listed is enough.
void ReduceAppendages(SkeletonRecord& target, const SkeletonRecord& reference,
                      const std::vector<AppendageReduction>& parts, const int* range, bool keepsKeys) {
    const auto reduce = [&](ReducedKeys& keys, const KeyReduction& settings) {
        // Degrees suit props too, because PropKeys turns distance into an angle.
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

// By the units in Reduction, 0.8 is a percentage of leg length for the centre of mass and degrees
// for the rest. A spacing of 1 permits a key in every frame.
static constexpr KeyReduction kClose = {.filter = 1, .tolerance = 0.8f, .spacing = 1};

static std::array<KeyReduction, int(CapturePart::Count)> ChooseLimbsOrAllElse(bool ofLimbs) {
    std::array<KeyReduction, int(CapturePart::Count)> parts;
    for (int part = 0; part < int(CapturePart::Count); ++part) {
        // Relies on arms and legs standing together in CapturePart: a value added between LeftArm
        // and RightLeg would count as a limb.
        const bool isLimb = part >= int(CapturePart::LeftArm) && part <= int(CapturePart::RightLeg);
        parts[part] = kClose;
        parts[part].filter = isLimb == ofLimbs;
    }
    return parts;
}

void PutBackMissingKeys(SkeletonRecord& target, const SkeletonRecord& reference, bool ofLimbs) {
    const auto parts = ChooseLimbsOrAllElse(ofLimbs);
    // Without an import the run can't be stopped, so its result needs no look.
    ReduceKeys(target, {.reference = reference, .parts = parts.data(), .keepsKeys = true});
    if (ofLimbs) return;
    std::vector<AppendageReduction> appendages;
    for (int part : {part::Tail, part::Pony1, part::Pony2, part::Prop1, part::Prop2, part::Prop3})
        appendages.push_back({part, kClose});
    // Counted in the target; ReduceAppendages skips those that the reference lacks.
    for (int i = 0; i < GetXtraCount(target); ++i) appendages.push_back({XtraIndexToId(i), kClose});
    ReduceAppendages(target, reference, appendages, nullptr, true);
}

void ReduceRigKeys(SkeletonRecord& rig, const SkeletonRecord& everyFrame, const RigReduction& reduction) {
    // The work record is shared: its former content is replaced, and the copy serves as reference
    // for both reductions below.
    SkeletonRecord& display = GetWorkRecord(WorkRecord::MotionCapture);
    CopyFigureWithMotion(display, everyFrame);
    GetMocapImport().hasCaptureData = 0;  // the record no longer holds a capture
    // Copies by value, taken before the reduction changes the tracks. Pointers would show
    // NoteNewKeys the reduced keys instead of the former ones.
    const std::array formerLegs = {*rig.legs[0].keys.track, *rig.legs[1].keys.track};
    const KeyTrack formerHeights = *rig.verticalKeys.track;
    ReduceKeys(rig, {.reference = display,
                     .parts = reduction.parts,
                     .onFootsteps = true,
                     .range = reduction.range,
                     .poseHeldLimb = reduction.poseHeldLimb});
    ReduceChainAndPropKeys(rig, display, reduction.appendages, reduction.range);
    NoteNewKeys(rig, formerLegs, formerHeights);
}

}  // namespace kavel
