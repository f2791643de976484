#include "kavel/engine/gait/legs/leg_footstep_fitting.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/held_leg_keys.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/part_key_change.h"
#include "kavel/engine/keys/foot_contact.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/knee_tools.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/planted_pivot.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/resolved_limb_keys.h"

namespace kavel {

namespace {

constexpr float kStraightestKnee = 2.9f;
constexpr float kPlantedTension = 50;
constexpr float kOffGround = 0.005f;  // ankle heights by which a point may miss the ground
constexpr float kNearGround = 0.04f;  // and by which one is put down that the foot goes on over
constexpr float kNearToes = 0.1f;     // and the toes, over which a foot leaves the ground

void KeyLeg(SkeletonRecord& record, LimbRecord& leg, int time) {
    const int part = GetLimbPartId(record, leg);
    ChangePartKey(record, part, time, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
}

void EnforceContinuityNear(LimbKeyList& list, int first, int last) {
    list.EnforceLinkQuatContinuityInRange(first, last);
    list.EnforceQuatContinuityNear(first, last);
}

void EnforceContinuity(LimbKeyList& list) {
    list.EnforceLinkQuatContinuity();
    list.EnforceQuatContinuity();
}

// Keys wherever the foot rolls onto another point.
void InsertLegSampleKeys(SkeletonRecord& record, LimbRecord& leg) {
    for (const FootContact& contact : leg.hand.contactSamples) {
        const int time = RoundToFrame(contact.time);
        if (leg.keys.track->HasKeyAtTime(time)) continue;
        EvaluatePosture(record, time, FootHold::AsKeyed);
        KeyLeg(record, leg, time);
        const int key = leg.keys.track->FindKeyAtOrBeforeTime(time);
        leg.keys.records.Edit(key).footstepPhase = OnGround;
        EnforceContinuityNear(leg.keys, key - 2, key + 2);
    }
    EnforceContinuity(leg.keys);
}

// Stores the lowest point of the foot as the pivot of a key on a footstep. Run it from the last key to the
// first: of a flat foot, all of whose points are as low, the one that the next key needs is taken.
void StorePivot(SkeletonRecord& record, LimbRecord& leg, int k) {
    Key& timing = leg.keys.track->keys.Edit(k);
    EvaluatePosture(record, timing.time, FootHold::AsKeyed);
    ChooseLowestPivot(record, leg);
    LimbKeyRecord pivot = leg.current;
    const float lowest = pivot.firstPivot.y;
    // A digit is preferred, but carries no weight while it is off the ground: the foot would hover.
    ChoosePlantedPivot(record, leg);
    const bool hasNext = k + 1 < int(leg.keys.records.size());
    const bool leaves =
        leg.keys.records[k].footstepPhase == LiftOff && IsFacingTravelAfter(record, timing.time);
    const float near = leaves    ? kNearToes
                       : hasNext ? kOffGround
                                 : kNearGround;  // the last one may go on some day
    if (leg.current.firstPivot.y <= lowest + near * leg.hand.size[AnkleHeight]) pivot = leg.current;
    if (hasNext) {
        LimbKeyRecord next = leg.keys.records[k + 1];
        next.firstPivot = GetPivotOf(leg, next);
        if ((next.footstepPhase == OnGround || next.footstepPhase == LiftOff) &&
            next.firstPivot.y <= lowest + (next.footstepPhase == LiftOff ? kNearToes : kNearGround) *
                                              leg.hand.size[AnkleHeight])
            pivot = next;
    }
    CopyPivot(pivot, leg.keys.records.Edit(k));
    timing.tcb.tension = kPlantedTension;
    for (TCBParams& link : timing.linkTcb) link.tension = kPlantedTension;
}

constexpr double kStretched = 0.999;  // of the leg's length

// Where the foot has the point, on which it stands at a key, at the key before. It stays as it is when
// that one is out of reach.
void FindPivotAtKeyBefore(SkeletonRecord& record, LimbRecord& leg, int k, Point& pivot) {
    const LimbKeyRecord& key = leg.keys.records[k];
    EvaluatePosture(record, leg.keys.track->keys[k - 1].time, FootHold::AsKeyed);
    if (Length(leg.current.endPosition) >= kStretched * leg.totalLength) return;
    RunForwardKinematics(record, true);
    pivot = GetPivotOf(leg, key);
}

// A pivot joins the one before it, which keeps the foot in place. Where the foot rolled over to its other
// edge since then, it would sink into the footstep: its pivot starts anew where it came down.
void LiftPivotsOntoFootsteps(SkeletonRecord& record, int side) {
    LimbRecord& leg = record.legs[side];
    for (int k = 0; k < int(leg.keys.records.size()); ++k) {
        LimbKeyRecord& key = leg.keys.records.Edit(k);
        const int time = leg.keys.track->keys[k].time;
        const int footstep = record.footsteps.GetFootstepIndexAt(side, time);
        if (key.footstepPhase >= InAir || footstep < 0) continue;
        EvaluatePosture(record, time, FootHold::AsKeyed);
        SetLimbPivotFromKey(record, leg, time);
        ComputeLimbPivotAtTime(record, leg, time);
        const float ground = record.footsteps.makesMotion ? 0 : record.footsteps.positions[footstep].y;
        Point pivot = leg.current.firstPivot;
        if (std::abs(pivot.y - ground) > kOffGround * leg.hand.size[AnkleHeight]) {
            const bool stoodBefore =
                k > 0 && leg.keys.records[k - 1].footstepPhase < InAir &&
                record.footsteps.GetFootstepIndexAt(side, leg.keys.track->keys[k - 1].time) == footstep;
            if (stoodBefore) FindPivotAtKeyBefore(record, leg, k, pivot);
            pivot.y = ground;
            key.ikJoinedPivot = 0;
        }
        key.firstPivot = key.secondPivot = pivot;
    }
}

// A foot that its leg doesn't take to its footstep still belongs there: it comes down on it once it can.
// Until it is lifted again it stands where it came down, also when the body has come near.
void KeepShortLegsOnFootsteps(SkeletonRecord& record, int side) {
    constexpr double kShort = 0.05;  // of the leg's length
    constexpr Rotation kLevel = {0, 0, 0.70710678f, 0.70710678f};
    LimbRecord& leg = record.legs[side];
    int missed = -1;  // footstep
    for (int k = 0; k < int(leg.keys.records.size()); ++k) {
        const int time = leg.keys.track->keys[k].time;
        if (record.footsteps.GetPhaseAt(side, time) >= InAir) continue;
        const int footstep = record.footsteps.GetFootstepIndexAt(side, time);
        EvaluatePosture(record, time, FootHold::AsKeyed);
        if (Length(leg.current.endPosition) >= kStretched * leg.totalLength) missed = footstep;
        if (footstep != missed) continue;
        LimbKeyRecord& key = leg.keys.records.Edit(k);
        leg.hand.worldMatrix = Matrix();
        SetTurn(leg.hand.worldMatrix, QuatToMatrix(kLevel));
        Point pivot = GetPivotOf(leg, key);
        pivot.y = 0;
        Matrix frame;
        GetFootstepFrameAt(record.footsteps, side, time, frame);
        frame.origin.y = 0;  // where the ground is while a motion is generated
        pivot = frame * pivot;
        if (Distance(pivot, key.firstPivot) > kShort * leg.totalLength)
            key.firstPivot = key.secondPivot = pivot;
    }
}

// At the next key, until it is lifted.
bool StandsOnSamePivot(const LimbKeyList& list, int k) {
    if (k + 1 >= int(list.records.size())) return false;
    const LimbKeyRecord &key = list.records[k], &next = list.records[k + 1];
    const bool stands =
        key.footstepPhase < LiftOff && next.footstepPhase < InAir && next.footstepPhase != TouchDown;
    return stands && !LimbKeyIKStateDiffers(key, next);
}

// Calls the key function for the middle of each swing, with the index that the new key gets.
template <typename KeyMiddle>
void ForEachSwing(LimbRecord& leg, const KeyMiddle& keyMiddle) {
    for (int k = 1; k < int(leg.keys.records.size()); ++k) {
        if (leg.keys.records[k - 1].footstepPhase != LiftOff || leg.keys.records[k].footstepPhase >= InAir)
            continue;
        const int before = leg.keys.track->keys[k - 1].time, after = leg.keys.track->keys[k].time;
        const std::size_t count = leg.keys.records.size();
        keyMiddle(k, before, after);
        if (leg.keys.records.size() > count) ++k;
    }
}

}  // namespace

void FitLegKeysToFootsteps(SkeletonRecord& record, bool moveFootsteps, bool quick, bool keepKeys) {
    const int toeLinks = GetLinkCount(record, part::RightToes);
    if (!quick)
        for (LimbRecord& leg : record.legs) InsertLegSampleKeys(record, leg);
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        for (std::size_t k = 0; k < leg.keys.records.size(); ++k) {
            const int time = leg.keys.track->keys[k].time;
            if (leg.keys.records[k].footstepPhase >= InAir || leg.hand.contactSamples.empty()) continue;
            // Of toes that lie flat the tip needn't be the link that was found to touch the ground.
            const int touching = FootContactAtTime(leg.hand.contactSamples, time).toeLink + 1;
            SetLimbKeyContactFromSample(leg.hand.contactSamples, leg.keys.records.Edit(k), time,
                                        std::min(touching, toeLinks), LegKeyHasIKBlend(record, side, time));
        }
    }
    RegenerateLegFootstepKeys(record);
    for (int side = 0; side < 2; ++side) {
        LimbRecord& leg = record.legs[side];
        for (int k = int(leg.keys.records.size()) - 1; k >= 0; --k) {
            if (leg.keys.records[k].footstepPhase >= InAir) continue;
            StorePivot(record, leg, k);
            if (!quick && !keepKeys) leg.keys.records.Edit(k).ikJoinedPivot = 1;
            if (quick && StandsOnSamePivot(leg.keys, k))
                leg.keys.records.Edit(k + 1).ikJoinedPivot = 1;  // it did roll over another point before
        }
        if (!keepKeys) LiftPivotsOntoFootsteps(record, side);
        if (quick) KeepShortLegsOnFootsteps(record, side);  // recorded feet may slide
        if (!quick) EnforceContinuity(leg.keys);
    }
    if (!quick && !keepKeys) {
        ResolveLegKeys(record);
        for (LimbRecord& leg : record.legs)
            FixKneeExtension(record, leg, 0, int(leg.keys.records.size()), kStraightestKnee);
    }
    if (moveFootsteps) UpdateFootstepsFromLegKeys(record);
    UpdateLegKeysFromFootsteps(record, 0, record.motionEndFrame);
    UpdateActiveFootsteps(record);
}

void FixLegFootstepKeys(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs)
        ForEachSwing(leg, [&](int k, int before, int after) {
            int middle = int((before + after) * 0.5);
            const int rounded = RoundToFrame(middle);
            if (rounded != before && rounded != after) middle = rounded;
            EvaluateLegsAndComHeight(record, middle);
            leg.current.footstepPhase = InAir;
            leg.current.ikBlend = 0;
            leg.current.ikSpace = 0;
            KeyLeg(record, leg, middle);
            EnforceContinuityNear(leg.keys, k - 1, k + 3);
        });
    for (LimbRecord& leg : record.legs) EnforceContinuity(leg.keys);
}

void InsertMidStepLegKeys(SkeletonRecord& record) {
    const bool hasFlights = !record.freeForm && !FindAirbornePeriods(record).empty();
    const ComHeights heights = hasFlights ? SampleComHeights(record) : ComHeights();
    for (LimbRecord& leg : record.legs)
        ForEachSwing(leg, [&](int, int before, int after) {
            const int middle = RoundToFrame(int((before + after) * 0.5));
            EvaluateLegsAndComHeight(record, middle);
            KeyLeg(record, leg, middle);
        });

    for (int side = 0; side < 2; ++side) {  // without the slope a foot has only its keys to keep to
        LimbKeyList& keys = record.legs[side].keys;
        for (int k = 0; k < int(keys.records.size()); ++k)
            if (IsOnTiltedFootstep(record, side, keys.track->keys[k].time))
                keys.records.Edit(k).ikAnkleTension = 1;
    }
    const auto release = [](auto& list, const auto& releaseRecord) {
        for (auto& key : list.records.EditAll()) releaseRecord(key);
        for (Key& key : list.track->keys.EditAll()) key.footstepLocked = 0;
    };
    for (LimbRecord& leg : record.legs)
        release(leg.keys, [](LimbKeyRecord& key) { key.footstepPhase = InAir; });
    release(record.horizontalKeys,
            [](HorizontalKeyRecord& key) { key.legStates[0] = key.legStates[1] = key.supportState = InAir; });
    release(record.turnKeys, [](TurnKeyRecord& key) { key.support = InAir; });
    release(record.verticalKeys, [](VerticalKeyRecord& key) { key.phase[0] = key.phase[1] = InAir; });
    record.freeForm = record.footsteps.allFreeForm = 1;
    KeyComHeights(record, heights);
}

}  // namespace kavel
