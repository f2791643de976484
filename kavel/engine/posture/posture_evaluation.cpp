/*
 * Turns the keys of a rig into its posture at a time and leaves the result in the SkeletonRecord.
 * EvaluatePosture is the main way in: EvaluateLayer works up from the lowest layer, poses the
 * body, then the chains, props and limbs, and adds a layer to what lies below it. With layers,
 * props that change parents are placed once more afterwards. The steps read what earlier ones left
 * in the record, above all comMatrix, comOffset and legStates, so their order matters. The smaller
 * functions serve partial updates and moves of the centre of mass.
 */
#include "kavel/engine/posture/posture_evaluation.h"

#include <algorithm>
#include <array>
#include <utility>

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/airborne_dynamics.h"
#include "kavel/engine/posture/body_on_legs.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/head_keys.h"
#include "kavel/engine/posture/head_target.h"
#include "kavel/engine/posture/limbs/hand_foot_evaluation.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

template <typename List>
bool HasKeys(const List& list) {
    return !list.records.empty();
}

// Its footsteps are new, and no motion was generated for them yet.
bool AwaitsGeneration(const SkeletonRecord& record) {
    // One vertical key is enough for the rig to count as generated, even if some footsteps are
    // still inactive.
    return !record.freeForm && record.footsteps.count > 0 && record.footsteps.HasInactiveFootsteps() &&
           !HasKeys(record.verticalKeys);
}

void UpdateTailBase(SkeletonRecord& record) {
    if (record.tailExists > 0) PlaceOnComMatrix(record, record.tail);
}

// Without footsteps there is no motion but in free form.
int ClampToMotion(SkeletonRecord& record, int time) {
    // Also refreshes the motion range in the record. In free form the time passes unchanged;
    // without footsteps start and end are both 0, so that any time becomes 0.
    const bool hasFootsteps = record.footsteps.count > 0;
    record.motionStartFrame = hasFootsteps ? record.footsteps.GetStartTime() : 0;
    if (record.freeForm) return time;
    if (!hasFootsteps) record.motionEndFrame = 0;
    return std::min(std::max(time, record.motionStartFrame), record.motionEndFrame);
}

void EvaluateLegKeys(SkeletonRecord& record, LimbRecord& leg, int time) {
    // The leg starts as a copy of the key at or before the time; the state for the time itself is
    // worked out on top of that copy.
    leg.current = leg.keys.records[leg.keys.track->FindKeyAtOrBeforeTime(time)];
    UpdateLimbKeyStateAtTime(record, leg, time);
    // Its foot is posed with the leg, which on a layer may come after the sum.
    if (record.layerBelow && leg.retargetState)
        EvaluateHandOrFootAtTime(record, leg.keys, time, leg.current, false, leg.hasExtraLink);
}

void EvaluateLegKeys(SkeletonRecord& record, int time) {
    for (LimbRecord& leg : record.Legs())
        if (HasKeys(leg.keys)) EvaluateLegKeys(record, leg, time);
}

void EvaluateHorizontalPosition(SkeletonRecord& record, int time) {
    if (!HasKeys(record.horizontalKeys)) return;
    record.horizontalParameter = float(record.horizontalKeys.track->GetEasedKeyParameter(time, true));
    // Writes x and z where the keys have them, before balancing. Code that balances relies on this
    // fresh value, since the shift is subtracted from whatever stands there.
    EvaluateHorizontalAtTime(record.horizontalKeys, record.horizontalParameter, record.comMatrix.origin);
}

void EvaluateTurn(SkeletonRecord& record, int time) {
    if (!HasKeys(record.turnKeys)) return;
    record.turnParameter = float(record.turnKeys.track->GetEasedKeyParameter(time, true));
    InterpolateRotationListToMatrix(record.turnKeys, record.turnParameter, record.turnCurrent,
                                    record.comMatrix);
    // The angles are taken from the interpolated quaternion, so that both describe the same turn.
    Store(QuatToEulerFields(record.turnCurrent.rotation), record.turnCurrent.eulers);
}

// The centre of mass moves against the bend of the spine; its node stays where the keys have it.
void BalanceBody(SkeletonRecord& record, int time) {
    // With a keyed x of 10 and an offset of 2 the origin goes to 8, and origin plus offset is 10
    // again. Height is left out, as UpdateComHeight takes its own offset off. Running this twice
    // without evaluating the position in between would shift the body twice.
    ComputeBalanceOffset(record, time);
    record.comMatrix.origin.x -= record.comOffset.x;
    record.comMatrix.origin.z -= record.comOffset.z;
}

void UpdateSpineAndBalance(SkeletonRecord& record, int time) {
    // A layer holds an offset at this point; its balance is worked out after the sum, in
    // BalanceNodeOnLayer.
    if (record.layerBelow) return;
    EvaluateSpine(record, time);
    if (HasKeys(record.horizontalKeys))
        BalanceBody(record, time);
    else
        record.comOffset = Point();
}

// Needs at least one horizontal key. At the last key, next is that key itself.
int SupportAtTime(const SkeletonRecord& record, int time) {
    if (IsFreeFormAtTime(record, time)) return kFreeFormSupport;
    const auto& keys = record.horizontalKeys.records;
    const KeyTrack& track = *record.horizontalKeys.track;
    const int key = track.FindKeyAtOrBeforeTime(time), next = std::min(key + 1, track.GetNumKeys() - 1);
    // Free form holds between two keys only if both have it; otherwise the state follows from the
    // earlier key and the time passed since.
    if (keys[key].supportState == kFreeFormSupport && keys[next].supportState == kFreeFormSupport)
        return kFreeFormSupport;
    return FootstepStateAtTime(keys[key].supportState, track.keys[key].time, time);
}

// In the air the body follows the dynamics of its flight, as far as the keys ask for them.
void UpdateComHeight(SkeletonRecord& record, int time) {
    const VerticalKeyRecord& pose = record.verticalCurrent;
    float& height = record.comMatrix.origin.y;
    height = pose.comHeight;
    if (IsFreeFormAtTime(record, time) || !HasKeys(record.verticalKeys)) return;
    record.horizontalCurrent.position.y = pose.comHeight;
    float weight = 0;
    // The offset comes off the flight height here, so balancing must have been done before. With a
    // keyed height of 40, a flight height of 50 and a weight of 0.5 the result is 45; a
    // dynamicsBlend of 0.5 then brings it to 42.5.
    const float flight = EvaluateVerticalWithDynamics(record, time, &weight) - record.comOffset.y;
    height = flight * weight + (1 - weight) * pose.comHeight;
    if (pose.dynamicsBlend < 1)
        height = (1 - pose.dynamicsBlend) * pose.comHeight + pose.dynamicsBlend * height;
}

bool HasComHeight(const SkeletonRecord& record) {
    return record.footsteps.count > 0 || record.freeForm;
}

}  // namespace

// Gives neutral values to parts without keys. On a layer this is needed before each evaluation:
// the sum is written back into the same records, so an unkeyed part would otherwise add its former
// sum again.
void ResetUnkeyedPartPostures(SkeletonRecord& record) {
    const auto resetLimb = [](LimbRecord& limb) {
        if (HasKeys(limb.keys)) return;
        ResetLimbKeyRecord(limb.current, limb.hand.digitCount);
        limb.current.ikBlend = 0;
        limb.current.ikSpace = 0;
    };
    for (LimbRecord& leg : record.Legs()) resetLimb(leg);
    for (LimbRecord& arm : record.Arms()) resetLimb(arm);
    const auto resetChain = [](ChainRecord& chain) {
        if (!HasKeys(chain.keys)) ResetChainKeyRecord(chain.current);
    };
    for (ChainRecord* chain :
         {&record.spine, &record.neck, &record.tail, &record.ponytails[0], &record.ponytails[1]})
        resetChain(*chain);
    for (const auto& xtra : record.xtras) resetChain(*xtra);
    for (PropRecord& prop : record.props)
        if (!HasKeys(prop.keys)) ResetPropKeyRecord(prop.current);
    if (!HasKeys(record.headKeys)) ResetHeadKeyRecord(record.headCurrent);
    if (!HasKeys(record.pelvisKeys)) ResetPelvisKeyRecord(record.pelvisCurrent);
    if (!HasKeys(record.turnKeys)) ResetTurnKeyRecord(record.turnCurrent);
    // The origin is cleared in two steps, because x and z belong to the horizontal keys and y to
    // the vertical ones, and a rig may have one without the other.
    if (!HasKeys(record.horizontalKeys)) {
        record.horizontalCurrent.position = Point();
        record.comMatrix.origin.x = record.comMatrix.origin.z = 0;
    }
    if (!HasKeys(record.verticalKeys)) {
        ResetVerticalKeyRecord(record.verticalCurrent);
        record.comMatrix.origin.y = 0;
    }
}

namespace {

// The sum of the layers counts values of hands and digits that no key sets. They would grow each time.
void DropUnkeyedValues(LimbRecord& limb) {
    LimbKeyRecord& pose = limb.current;
    // Clears the digits past the count: with a digitCount of 2, those from index 2 on. The clamp
    // keeps a count out of range from indexing outside the array.
    for (int d = std::clamp(limb.hand.digitCount, 0, kMaxDigits); d < kMaxDigits; ++d)
        pose.pose.digits[d] = DigitRecord();
    // Arms are added by rotations, so their remaining joint values and digit angles start from
    // zero too. This has to happen before the keys are evaluated, which fill in what they set.
    if (IsLegLimb(limb)) return;
    std::fill_n(pose.joint + 1, 3, 0.0f);
    for (DigitRecord& digit : pose.pose.digits) digit.ResetAngles();
}

// A layer that is switched off shows the layer below it. All else is its own.
void ShowLayerBelow(SkeletonRecord& record) {
    CopySkeletonPosture(record, *record.layerBelow, false);
    // CopySkeletonPosture does not carry the offset over, and it must be in place before the
    // matrices are computed.
    record.comOffset = record.layerBelow->comOffset;
    RunForwardKinematics(record, false);
}

void AddToLayersBelow(SkeletonRecord& record) {
    // Layers that are switched off are skipped, as they merely show what lies below them. With a
    // base, a layer that is off and this one on top, the sum is taken with the base.
    const SkeletonRecord* below = record.layerBelow;
    while (below->layerBelow && !below->layerActive) below = below->layerBelow;  // the base always counts
    // The record is both offset and result: from here on it holds the whole posture and no longer
    // the difference.
    AddSkeletonPostures(*below, record, record);
    BalanceNodeOnLayer(record);
}

void EvaluateBody(SkeletonRecord& record, int time) {
    // The height pose comes first and the final height last, because UpdateComHeight mixes this
    // pose with the flight and needs the offset that EvaluateComTracks computes in between.
    EvaluateVerticalAtTime(record, record.verticalKeys, record.verticalCurrent, time);
    EvaluateLegKeys(record, time);
    // Taken over right after the leg keys, because EvaluateComTracks copies legStates into the
    // horizontal pose.
    for (int i = 0; i < 2; ++i) record.legStates[i] = record.legs[i].current.footstepPhase;
    EvaluateComTracks(record, time);
    if (HasKeys(record.pelvisKeys)) EvaluatePelvisKeys(record, time);
    if (HasComHeight(record)) UpdateComHeight(record, time);
}

// The layers below first. True when it leaves all matrices of the rig up to date.
bool EvaluateLayer(SkeletonRecord& record, int time, FootHold hold) {
    if (AwaitsGeneration(record)) return false;
    if (record.layerBelow) {
        // Gets the time as it came in, since a layer clamps it to its own range further down.
        EvaluateLayer(*record.layerBelow, time, hold);
        // Done before the test for a layer that is off, and before keys are read, so nothing of
        // the last sum is left in the record.
        ResetUnkeyedPartPostures(record);
        for (LimbRecord& leg : record.Legs()) DropUnkeyedValues(leg);
        for (LimbRecord& arm : record.Arms()) DropUnkeyedValues(arm);
        if (!record.layerActive) {
            ShowLayerBelow(record);
            return true;
        }
    }
    ComputeGroundLevel(record, time);
    time = ClampToMotion(record, time);

    EvaluateBody(record, time);

    // What hangs from it. The body is balanced against its spine, which therefore has its pose by now.
    const bool hasSpinePose = !record.layerBelow && HasKeys(record.horizontalKeys);
    if (hasSpinePose)
        PlaceOnComMatrix(record, record.spine);
    else
        EvaluateSpine(record, time);
    EvaluateHeadAndNeck(record, time, false);
    // Tail, ponytails and xtras share one set of curves. Finish comes after the last of them and
    // before the steps that use their poses.
    RotationCurves curves;
    EvaluateTail(record, time, curves);
    EvaluatePonytails(record, time, curves);
    EvaluateXtras(record, time, curves);
    curves.Finish();
    EvaluateProps(record, time);
    // Limbs are posed in two passes: those that take part in the sum now, those that need the
    // finished body after it.
    EvaluateLimbs(record, time, hold, LimbPass::BeforeLayerSum);
    if (record.layerBelow) {
        AddToLayersBelow(record);
        // The sum has moved the body, so the legs need a new base before anything is solved or run
        // from it.
        for (LimbRecord& leg : record.Legs()) UpdateLegWorldBase(record, leg);
        if (HasLimbsAfterLayerSum(record)) {
            // Limbs solved after the sum need the matrices of the summed body, hence this extra
            // run. The run at the end then takes in what they changed.
            RunForwardKinematics(record, false);
            EvaluateLimbs(record, time, hold, LimbPass::AfterLayerSum);
        }
    }
    RunForwardKinematics(record, false);
    return true;
}

// Where a prop changes hands, or is thrown, a key knows its place from each parent. That is another one where
// layers moved these: the prop would jump there. Only the keys that lead to this time count.
struct PropOnLayers {
    // Room for the four keys around a segment; only the first count entries are valid.
    std::array<ChangedPropKey, 4> keys;
    int count = 0;
};

// Poses the whole rig at the times of the keys it finds and leaves it there, so the caller must
// evaluate the wanted time again afterwards.
PropOnLayers FindPropOnLayers(SkeletonRecord& record, const PropKeyList& list, int time, FootHold hold) {
    PropOnLayers found;
    const SkeletonRecord& base = GetBaseLayer(record);
    const auto follows = [&](int space) {  // an object, which is elsewhere at other times
        return space > PropOnCentreOfMass && HasLimbIKObjectMatrix(record.arms[space - PropOnRightHand]);
    };
    const KeySegment s = list.track->GetLinkTrackSegment(time, 0);
    const PropKeyRecord& first = list.records[s.first];
    int last = -1;
    for (const int key : {s.previous, s.first, s.second, s.following}) {
        // Neighbouring indices may repeat, and a key must not be entered twice: 0, 0, 1, 1 gives
        // keys 0 and 1.
        if (std::exchange(last, key) == key) continue;
        const PropKeyRecord& keyed = list.records[key];
        const bool isThrown = IsThrownAtKey(base, list, key);
        // A change of parent counts at the second key of the segment. At the other keys it counts
        // only if the first key has 0 as its position or rotation space.
        const bool isOnWay = key == s.second || !first.posSpace || !first.rotSpace;
        const bool changes = keyed.posSpace != first.posSpace || keyed.rotSpace != first.rotSpace;
        if (!isThrown && !(isOnWay && changes)) continue;
        if (follows(first.posSpace) || follows(keyed.posSpace)) continue;
        // The place of a prop depends on the posture at the key's own time, so all layers are
        // evaluated there before it is read.
        EvaluateLayer(GetTopLayer(record), list.track->keys[key].time, hold);
        found.keys[found.count++] = {key, GetPropKeyInPosture(record, list, key)};
    }
    return found;
}

// Gives the prop a new pose at the bottom and carries the offsets of the layers over to it. If the
// pose below goes from 10 to 15, a layer at 12 keeps its offset of 2 and moves to 17; one above it
// at 13 keeps its 1 and moves to 18.
void PlacePropOnLayers(SkeletonRecord& record, int index, const PropOnLayers& changed, int time) {
    SkeletonRecord& base = GetBaseLayer(record);
    PropKeyRecord formerBelow = base.props[index].current, below = formerBelow;
    EvaluatePropAtTime(base.props[index].keys, time, {changed.keys.data(), size_t(changed.count)}, below);
    for (SkeletonRecord& layer : LayersOf(record)) {
        PropKeyRecord& pose = layer.props[index].current;
        PropKeyRecord added;
        DiffPropKeyRecord(pose, formerBelow, added);
        // The old pose has to be saved before it is overwritten, since the next layer's offset is
        // measured from it.
        formerBelow = pose;
        AddPropKeyRecord(below, added, pose);
        below = pose;
        // Layers that come after this record are not touched.
        if (&layer == &record) break;
    }
    RunPropForwardKinematics(record.props[index], record);
}

bool EvaluateLayersWithProps(SkeletonRecord& record, int time, FootHold hold) {
    SkeletonRecord& base = GetBaseLayer(record);
    // Prop keys are read from the base, so its motion range applies, both when looking for changed
    // keys and when placing the props.
    const int baseTime = ClampToMotion(base, time);
    std::array<PropOnLayers, 3> props;
    for (int i = 0; i < 3; ++i)
        if (base.propExists[i] && HasKeys(base.props[i].keys))
            props[i] = FindPropOnLayers(record, base.props[i].keys, baseTime, hold);
    // Runs after the search, which left the rig at the times of other keys, and before the
    // placing, which needs the layer poses of this time.
    const bool hasMatrices = EvaluateLayer(GetTopLayer(record), time, hold);
    for (int i = 0; i < 3; ++i)
        if (props[i].count > 0) PlacePropOnLayers(record, i, props[i], baseTime);
    return hasMatrices;
}

void FinishComMove(SkeletonRecord& record, int time) {
    // The record follows the moved matrix first; limbs held in object space are then solved for
    // the new place, and the spine and tail are put on it.
    record.horizontalCurrent.position = record.comMatrix.origin;
    SolveHeldLimbs(record, time);
    PlaceOnComMatrix(record, record.spine);
    UpdateTailBase(record);
}

float ChainLength(const ChainRecord& chain) {
    float length = 0;
    // There are three values for one link, so 9 entries make 3 links.
    for (int link = 0; link < chain.entryCount / 3; ++link) length += chain.links[link].length;
    return length;
}

}  // namespace

void EvaluatePosture(SkeletonRecord& record, int time, FootHold hold) {
    bool hasMatrices = false;
    if (!AwaitsGeneration(record)) {
        record.extraTrackEffects.clear();
        hasMatrices = record.layerBelow ? EvaluateLayersWithProps(record, time, hold)
                                        : EvaluateLayer(GetTopLayer(record), time, hold);
    }
    // Runs the whole rig if the evaluation was skipped or ended early, so that the matrices always
    // match the posture on return.
    if (!hasMatrices) RunForwardKinematics(record, true);
}

void EvaluateBodyOnLegs(SkeletonRecord& record, int time, FootHold hold) {
    // On a layer the legs depend on the sum with the layers below, so there is no short way and
    // the whole posture is evaluated.
    if (record.layerBelow || AwaitsGeneration(record)) {
        EvaluatePosture(record, time, hold);
        return RunForwardKinematics(record, true);
    }
    record.extraTrackEffects.clear();
    ComputeGroundLevel(record, time);
    time = ClampToMotion(record, time);
    EvaluateBody(record, time);
    // Stops at what the legs need: head, tail, ponytails, xtras, props and arms are not evaluated
    // here.
    PoseLegs(record, time, hold, LimbPass::BeforeLayerSum);
    // The pelvis has to be up to date before the leg bases, and a base before its leg is run.
    UpdatePelvisMatrix(record);
    for (LimbRecord& leg : record.Legs()) {
        UpdateLegWorldBase(record, leg);
        RunLimbForwardKinematics(leg, record.comMatrix, record.scaledDisplay);
    }
}

void SolveHeldLimbs(SkeletonRecord& record, int time) {
    // On a layer the held limbs are those solved after the sum; a rig without layers below has
    // them in the first pass.
    const LimbPass pass = record.layerBelow ? LimbPass::AfterLayerSum : LimbPass::BeforeLayerSum;
    EvaluateLegsInObjectSpace(record, time, pass);
    EvaluateArmsInObjectSpace(record, time, pass);
}

// For a change of the body while the spine keeps its current pose: EvaluateSpine is not called, so
// an edit that has no key yet is not overwritten by it.
void EvaluateComAndSpine(SkeletonRecord& record, int time) {
    if (record.layerBelow) return;
    EvaluateHorizontalPosition(record, time);
    // Balancing is correct only because the keys have just rewritten x and z. Without keys the
    // origin still has its old value, and just the centre of the spine is refreshed.
    if (HasKeys(record.horizontalKeys))
        BalanceBody(record, time);
    else
        UpdateSpineCentre(record);
    if (HasKeys(record.verticalKeys)) UpdateComHeight(record, time);
    PlaceOnComMatrix(record, record.spine);
    SolveHeldLimbs(record, time);
    UpdateTailBase(record);
}

// The body as in EvaluateBody, but legStates is not renewed and the time is not clamped; then the
// legs in their first pass.
void EvaluateLegsAndComHeight(SkeletonRecord& record, int time, FootHold hold) {
    EvaluateVerticalAtTime(record, record.verticalKeys, record.verticalCurrent, time);
    EvaluateLegKeys(record, time);
    EvaluateComTracks(record, time);
    if (HasKeys(record.pelvisKeys)) EvaluatePelvisKeys(record, time);
    if (HasComHeight(record)) UpdateComHeight(record, time);
    EvaluateLegs(record, time, hold, LimbPass::BeforeLayerSum);
}

void EvaluatePostureFor(const LimbRecord& limb, SkeletonRecord& record, int time) {
    // A leg gets by with legs, body and height; for an arm the whole posture is evaluated.
    IsLegLimb(limb) ? EvaluateLegsAndComHeight(record, time) : EvaluatePosture(record, time);
}

void EvaluateComTracks(SkeletonRecord& record, int time) {
    // These come from the record, so a caller that wants the phases of this time must have set
    // legStates beforehand.
    for (int i = 0; i < 2; ++i) record.horizontalCurrent.legStates[i] = record.legStates[i];
    EvaluateHorizontalPosition(record, time);
    EvaluateTurn(record, time);
    // Without horizontal keys the spine is not evaluated here, which EvaluateLayer makes up for.
    if (!HasKeys(record.horizontalKeys)) return;
    // Taken before balancing, so the record keeps the keyed position while the matrix goes on to
    // the shifted one.
    record.horizontalCurrent.position = record.comMatrix.origin;
    UpdateSpineAndBalance(record, time);
    record.horizontalCurrent.supportState = record.turnCurrent.support = SupportAtTime(record, time);
}

void EvaluatePelvisKeys(SkeletonRecord& record, int time) {
    UpdatePelvisAtTime(record, time);
}

void EvaluateSpine(SkeletonRecord& record, int time) {
    // The base is placed before the links are interpolated, so the chain starts from the current
    // body.
    PlaceOnComMatrix(record, record.spine);
    InterpolateChainKeys(record.spine, time, false);
}

void EvaluateTail(SkeletonRecord& record, int time, RotationCurves& curves) {
    // The base is placed whenever there is a tail, with the body matrix as it stands; call this
    // after the centre of mass is final.
    UpdateTailBase(record);
    if (record.tailExists > 0) InterpolateChainKeys(record.tail, time, false, curves);
}

void EvaluatePonytails(SkeletonRecord& record, int time, RotationCurves& curves) {
    if (record.pony1Exists) InterpolateChainKeys(record.ponytails[0], time, false, curves);
    if (record.pony2Exists) InterpolateChainKeys(record.ponytails[1], time, false, curves);
}

void EvaluateXtras(SkeletonRecord& record, int time, RotationCurves& curves) {
    for (const auto& xtra : record.xtras) InterpolateChainKeys(*xtra, time, true, curves);
}

void EvaluateProps(SkeletonRecord& record, int time) {
    for (int i = 0; i < 3; ++i) {
        PropRecord& prop = record.props[i];
        if (record.propExists[i] && HasKeys(prop.keys)) EvaluatePropAtTime(prop.keys, time, prop.current);
    }
}

void EvaluateHeadAndNeck(SkeletonRecord& record, int time, bool skipKeys) {
    HeadKeyRecord& head = record.headCurrent;
    if (HasKeys(record.headKeys)) {
        head.neck.valueCount = record.neck.entryCount;
        // With skipKeys the head pose in the record is kept and still goes on to the neck and the
        // target, which lets an edited pose be shown before it is keyed.
        if (!skipKeys) EvaluateHeadKeysAtTime(record.headKeys, time, head, record.neck.entryCount);
        record.neck.current = head.neck;
        TurnHeadToTarget(record);
    } else if (!record.layerBelow && record.layerAbove) {
        head.neck = record.neck.second;
        record.neck.current = head.neck;
    }
}

void OffsetComPosition(SkeletonRecord& record, float dx, float dy, float dz, int time) {
    const Point& p = record.comMatrix.origin;
    // Although p refers to the origin that is about to change, the sums are passed by value and
    // are complete before that.
    SetComPosition(record, p.x + dx, p.y + dy, p.z + dz, time);
}

void SetComPosition(SkeletonRecord& record, float x, float y, float z, int time) {
    const Vec position = {x, y, z};
    // Sets the origin itself, which is the balanced place and not the keyed one;
    // GetBalancedComPosition leads from one to the other.
    record.comMatrix.origin = position;
    FinishComMove(record, time);
}

void SetComHeading(SkeletonRecord& record, float angle, int time) {
    const EulerAngles heading = {0, angle, 0};
    Rotation& rotation = record.turnCurrent.rotation;
    // Starts from a new rotation, so the angle is absolute and any former tilt is dropped.
    rotation = Rotation();
    rotation = QuatRotateByEuler(rotation, heading);
    SetTurn(record.comMatrix, QuatToMatrix(rotation));
    // Spine and tail sit on the turned matrix, and held limbs are solved last to reach their
    // targets from the new heading.
    PlaceOnComMatrix(record, record.spine);
    UpdateTailBase(record);
    SolveHeldLimbs(record, time);
}

float GetBalanceFactor(const SkeletonRecord& record, int time) {
    const KeyTrack& track = *record.horizontalKeys.track;
    const auto& keys = record.horizontalKeys.records;
    if (keys.empty()) return 0;
    const int key = track.FindKeyAtOrBeforeTime(time), next = std::min(key + 1, int(keys.size()) - 1);
    const int from = track.keys[key].time, to = track.keys[next].time;
    // At the last key both times are equal, and the test avoids a division by zero. Halfway
    // between keys at 0 and 100 with factors 0 and 1 the fraction is 0.5, and so is the eased
    // factor.
    const float fraction =
        to > from ? std::clamp(float((double(time) - from) / (double(to) - from)), 0.0f, 1.0f) : 0;
    return CosineEaseLerp(fraction, keys[key].balanceFactor, keys[next].balanceFactor);
}

// An added layer uses the balance factor of the base. If the base has no horizontal keys there is
// nothing to balance, and its offset is taken over as it is.
void BalanceNodeOnLayer(SkeletonRecord& record) {
    const SkeletonRecord& base = GetBaseLayer(record);
    record.balanceFactor = base.balanceFactor;
    if (HasKeys(base.horizontalKeys))
        UpdateBalanceOffset(record);
    else
        record.comOffset = base.comOffset;
}

void ComputeBalanceOffset(SkeletonRecord& record, int time) {
    // GetBalanceFactor uses one index for both keys and records, so their numbers must agree.
    // Where they do not, or with separate tracks, no new factor is computed.
    const KeyTrack* track = record.horizontalKeys.track.get();
    if (!track || track->separateTracks || int(record.horizontalKeys.records.size()) != track->GetNumKeys())
        return UpdateSpineCentre(record);
    record.balanceFactor = record.horizontalCurrent.balanceFactor = GetBalanceFactor(record, time);
    UpdateBalanceOffset(record);
}

// The reverse of balancing: adds the offset to the origin to get the place of the node. Spine and
// offset are evaluated for the time first. On a layer out is left unchanged.
void GetBalancedComPosition(SkeletonRecord& record, int time, Vec& out) {
    if (record.layerBelow) return;
    EvaluateSpine(record, time);
    ComputeBalanceOffset(record, time);
    out = record.comMatrix.origin + record.comOffset;
}

// Adds up the lengths from sole to head, with the lower of the two ankles. It uses dimensions and
// not the pose, so bending the figure does not change it.
float ComputeFigureHeight(const SkeletonRecord& record) {
    const auto& legs = record.legs;
    return ChainLength(record.spine) + record.spine.baseOffset.origin.y + record.neck.baseOffset.origin.y +
           ChainLength(record.neck) + record.pelvisDims[HeadLength] + GetLegLength(record) +
           std::min(legs[0].hand.size[AnkleHeight], legs[1].hand.size[AnkleHeight]);
}

}  // namespace kavel
