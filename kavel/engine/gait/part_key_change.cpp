#include "kavel/engine/gait/part_key_change.h"

#include <algorithm>
#include <optional>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/swing_around_pose.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/head_target.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/part_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

enum class Change { Remove, Replace, Insert };

// One key of one part that is being changed.
struct KeyEdit {
    SkeletonRecord& record;
    int part;
    int time;
    Change change;
    int key;  // its place; of a new one where it goes in
    LinkTrackSet linkTracks;
    bool updates;  // the keys beside it, and its place on the footsteps
    bool releasesLimb = false;
    bool isPosed = false;  // the part is elsewhere than its keys have it

    bool Stores() const { return change != Change::Remove; }

    void RecomputeTangents(int ofPart, LinkTrackSet ofLinkTracks) {
        RecomputeLinkKeyTangentsAtTime(record, ofPart, ofLinkTracks, key, change == Change::Insert);
    }
};

// Parts that are keyed as a whole.
template <typename Record>
void ChangeKey(const KeyEdit& edit, KeyList<Record>& list, const Record& pose) {
    if (edit.change == Change::Remove)
        list.DeleteKey(edit.key);
    else if (edit.change == Change::Replace)
        list.records.Edit(edit.key) = pose;
    else
        list.InsertKey(pose, edit.key, edit.time);
}

// The link tracks that a key will newly belong to. They start with default values.
LinkTrackSet GetAddedLinkTracks(const KeyTrack& track, int key, LinkTrackSet linkTracks) {
    return track.separateTracks ? linkTracks - track.keys[key].linkTracks : LinkTrackSet();
}

// Returns the added link tracks.
template <typename List, typename Record>
LinkTrackSet ReplaceLinks(List& list, const Record& pose, int i, LinkTrackSet linkTracks) {
    const LinkTrackSet added = GetAddedLinkTracks(*list.track, i, linkTracks);
    list.SetKey(pose, i, linkTracks);
    list.track->ResetLinkKeyTCB(i, added);
    return added;
}

// Chains, and the head with its neck.
template <typename List, typename Record>
void ChangeLinkKeys(KeyEdit& edit, List& list, const Record& pose) {
    if (edit.change == Change::Remove) {
        list.DeleteKeyLinks(edit.key, edit.linkTracks);
    } else if (edit.change == Change::Replace) {
        const LinkTrackSet added = ReplaceLinks(list, pose, edit.key, edit.linkTracks);
        if (added) RecomputeLinkKeyTangentsAtTime(edit.record, edit.part, added, edit.key, true);
    } else {
        list.InsertKeyLinks(pose, edit.key, edit.time, edit.linkTracks);
    }
}

void KeyChain(KeyEdit& edit, ChainRecord& chain) {
    ChangeLinkKeys(edit, chain.keys, chain.current);
    edit.RecomputeTangents(edit.part, edit.linkTracks);
    if (edit.updates) chain.keys.EnforceLinkQuatContinuity();
}

void KeyHead(KeyEdit& edit) {
    const HeadKeyRecord shown = edit.record.headCurrent;
    if (edit.Stores()) {
        edit.record.headCurrent.rotation = GetHeadWithoutTarget(edit.record);
        RefreshPartEulerValues(edit.record, edit.part, edit.time);
    }
    ChangeLinkKeys(edit, edit.record.headKeys, edit.record.headCurrent);
    edit.record.headCurrent = shown;
    const int headTrack = GetLinkCount(edit.record, part::Neck);
    edit.RecomputeTangents(edit.part, edit.part == part::Neck ? edit.linkTracks : LinkTrackBit(headTrack));
}

void KeyPelvis(KeyEdit& edit) {
    ChangeKey(edit, edit.record.pelvisKeys, edit.record.pelvisCurrent);
    edit.RecomputeTangents(edit.part, edit.linkTracks);
}

// A new key follows gravity as much as those around it: in a recorded flight the body would fly off there.
float GetGravityAt(SkeletonRecord& record, int time) {
    if (record.verticalKeys.records.empty()) return 1;
    VerticalKeyRecord keyed;
    EvaluateVerticalAtTime(record, record.verticalKeys, keyed, time);
    return keyed.dynamicsBlend;
}

void KeyVertical(KeyEdit& edit) {
    SkeletonRecord& record = edit.record;
    VerticalKeyRecord& pose = record.verticalCurrent;
    if (edit.Stores()) {
        pose.comHeight = record.comMatrix.origin.y;
        pose.height = pose.comHeight + record.comOffset.y;
        pose.legFraction = edit.change == Change::Replace && !edit.isPosed
                               ? record.verticalKeys.records[edit.key].legFraction
                               : GetWantedHeight(record, edit.time, pose.comHeight,
                                                 edit.isPosed ? BodyIs::Posed : BodyIs::AsBefore);
        if (edit.change == Change::Insert && !KeepVerticalBlendOnKey)
            pose.dynamicsBlend = record.dynamicsType == 0 ? GetGravityAt(record, edit.time) : 0;
        // The pose may be of another time, when the feet left the ground.
        for (int side = 0; side < 2 && !record.freeForm && record.footsteps.count > 0; ++side)
            pose.phase[side] = record.footsteps.GetPhaseAt(side, edit.time);
    }
    ChangeKey(edit, record.verticalKeys, pose);
    edit.RecomputeTangents(edit.part, edit.linkTracks);
}

// The key holds where the node is: the centre of mass itself moves against the bend of the spine that is
// keyed at the time.
void BalanceHorizontalKey(KeyEdit& edit) {
    SkeletonRecord& record = edit.record;
    const ChainKeyRecord spine = record.spine.current;
    GetBalancedComPosition(record, edit.time, record.horizontalKeys.records.Edit(edit.key).position);
    record.spine.current = spine;
}

void KeyHorizontal(KeyEdit& edit) {
    SkeletonRecord& record = edit.record;
    HorizontalKeyList& list = record.horizontalKeys;
    HorizontalKeyRecord& pose = record.horizontalCurrent;
    if (edit.Stores()) {
        pose.position = record.comMatrix.origin;
        if (IsFreeFormAtTime(record, edit.time)) pose.supportState = kFreeFormSupport;
    }
    ChangeKey(edit, list, pose);
    if (edit.Stores()) {
        BalanceHorizontalKey(edit);
        list.track->keys.Set(edit.key, &Key::footstepLocked, 0);
    }
    edit.RecomputeTangents(edit.part, edit.linkTracks);
    if (!edit.updates || record.freeForm || record.footsteps.count == 0) return;

    if (edit.Stores() && record.scratch)
        StoreHorizontalKeyPolar(list.records.Edit(edit.key), edit.time, record.scratch->horizontalKeys,
                                GetLegLength(record), record.scratch->turnKeys);
}

void KeyTurn(KeyEdit& edit) {
    SkeletonRecord& record = edit.record;
    TurnKeyList& list = record.turnKeys;
    TurnKeyRecord& pose = record.turnCurrent;
    if (edit.Stores() && !list.eulerMode) Store(QuatToEulerFields(pose.rotation), pose.eulers);
    ChangeKey(edit, list, pose);
    edit.RecomputeTangents(edit.part, edit.linkTracks);
    if (!edit.updates) return;
    list.EnforceQuatContinuity();
    if (record.freeForm) return;
    if (edit.Stores() && record.scratch)
        StoreTurnKeyOffset(list.records.Edit(edit.key), edit.time, record.scratch->turnKeys);
}

void KeyProp(KeyEdit& edit) {
    SkeletonRecord& record = edit.record;
    PropRecord& prop = record.props[edit.part - part::Prop1];
    ChangeKey(edit, prop.keys, prop.current);
    if (!edit.updates) return;
    if (edit.Stores()) RecomputePropKeyOffsets(record, prop.keys, edit.key, edit.key + 1);
    prop.keys.EnforceQuatContinuity();
}

// Limbs

void ReleaseLimb(LimbKeyRecord& pose) {
    pose.ikBlend = 0;
    pose.ikSpace = 0;
    pose.ikJoinedPivot = 0;
}

// Links that are keyed together join the link tracks of the edit. True when the key then no longer holds the
// limb, since only digits are keyed, or the limb's links lose their key.
bool WidenLimbLinkTracks(KeyEdit& edit, const LimbRecord& limb) {
    const SkeletonRecord& record = edit.record;
    int limbPart = 0, digitPart = 0;
    GetLimbGroupParts(edit.part, &limbPart, &digitPart);
    const KeyTrack& track = *limb.keys.track;
    const bool becomesFree =
        limb.newKeyKindSet ? !limb.newKeyIsIK : !track.separateTracks || IsNearZero(limb.current.ikBlend);
    const bool limbSeparate = GetSeparateTracks(record, limbPart);
    const bool digitsSeparate = GetSeparateTracks(record, digitPart);
    const bool allTogether = limbSeparate && !digitsSeparate;
    if (becomesFree) {
        WidenToSharedLinkTracks(record, edit.part, &edit.linkTracks);
        // Links that bent for the hold go on by their own keys from here.
        const bool letsGo =
            limb.newKeyKindSet && !limb.keys.records.empty() && IsHeldByKeys(record, limb, edit.time);
        if (letsGo && allTogether) edit.linkTracks = track.GetAllLinkTracksMask();
        if (letsGo) WidenToAllLimbLinks(record, edit.part, &edit.linkTracks);
        return false;
    }

    if (allTogether) edit.linkTracks = track.GetAllLinkTracksMask();
    if (edit.change == Change::Replace) edit.linkTracks |= track.keys[edit.key].linkTracks;
    const bool coversLimb = MaskHasLimbLinks(record, edit.part, edit.linkTracks);
    WidenToAllLimbLinks(record, edit.part, &edit.linkTracks);
    if (edit.change == Change::Replace) return digitsSeparate && !coversLimb;
    return !allTogether && coversLimb == (edit.change == Change::Remove);
}

// The pose as a key holds it. A limb that follows an IK object is kept in the object's space.
LimbKeyRecord MakeLimbKey(SkeletonRecord& record, LimbRecord& limb) {
    if (limb.current.ikSpace != kObjectSpace && !HasLimbIKObjectMatrix(limb)) return limb.current;
    Vec toEnd;
    GetLimbPivotWorldPosition(record, limb, limb.current.firstPivot, toEnd);
    LimbKeyRecord key = limb.current;
    ConvertLimbKeyToObjectSpace(limb, key.ikTarget, key.firstPivot, key.pose.orientation, record.rootMatrix);
    return key;
}

// Whether a new key between two that keep a hand or foot planted is planted, too. It is where the limb can't
// reach the place for a moment: else the hand or foot would stay off it from then on. Where it does reach it,
// the key lets it be moved.
bool IsSetWhilePlanted(const KeyEdit& edit, LimbRecord& limb) {
    return !limb.newKeyKindSet && !edit.isPosed && StaysPlanted(limb, edit.key) &&
           !IsWhereKeyHoldsIt(edit.record, limb, limb.keys.records[edit.key - 1]);
}

// The first key that holds a hand or foot in its place has nothing to stay planted from. It stays where it is
// when the hand or foot is held elsewhere before it, or comes from where it was held in part.
bool MovesNextHold(const KeyEdit& edit, LimbRecord& limb) {
    const auto& keys = limb.keys.records;
    const int next = edit.key;
    const bool isFirst = next == 0 || !IsHeld(keys[next - 1]);
    return keys[next].ikJoinedPivot && IsHeld(limb.current) && (isFirst || limb.current.ikBlend < 1) &&
           !IsWhereKeyHoldsIt(edit.record, limb, keys[next]);
}

void FitHoldAround(const KeyEdit& edit, LimbRecord& limb) {
    if (edit.change != Change::Insert || edit.key >= int(limb.keys.records.size())) return;
    if (IsSetWhilePlanted(edit, limb)) limb.current.ikJoinedPivot = 1;
    const bool isOnFootsteps = IsLegLimb(limb) && !IsFreeFormAtTime(edit.record, edit.time);
    if (!isOnFootsteps && MovesNextHold(edit, limb)) limb.keys.records.Edit(edit.key).ikJoinedPivot = 0;
}

void ChangeLimbKey(KeyEdit& edit, LimbRecord& limb) {
    LimbKeyList& list = limb.keys;
    if (edit.releasesLimb && edit.Stores()) ReleaseLimb(limb.current);
    FitHoldAround(edit, limb);
    if (edit.releasesLimb && edit.change != Change::Insert) ReleaseLimb(list.records.Edit(edit.key));
    if (edit.change == Change::Remove) {
        list.DeleteKeyLinks(edit.key, edit.linkTracks);
        return;
    }
    const LimbKeyRecord pose = MakeLimbKey(edit.record, limb);
    if (edit.change == Change::Insert) {
        list.InsertKeyLinks(pose, edit.key, edit.time, edit.linkTracks);
        return;
    }
    const LinkTrackSet added = GetAddedLinkTracks(*list.track, edit.key, edit.linkTracks);
    list.SetKey(pose, edit.key, edit.linkTracks, IsLegGroupPartId(edit.part), limb.hasExtraLink);
    if (list.track->separateTracks && MaskHasLimbLinks(edit.record, edit.part, edit.linkTracks)) {
        // Toes that the key has already turn with the foot.
        DigitRecord(&digits)[kMaxDigits] = list.records.Edit(edit.key).pose.digits;
        for (int d = 0; d < kMaxDigits; ++d)
            digits[d].links[0].derivedRotation = pose.pose.digits[d].links[0].derivedRotation;
    }
    if (!added || IsToesPartId(edit.part)) return;
    list.track->ResetLinkKeyTCB(edit.key, added);
    RecomputeLinkKeyTangentsAtTime(edit.record, edit.part, added, edit.key, true);
}

void KeyLimb(KeyEdit& edit) {
    SkeletonRecord& record = edit.record;
    LimbRecord& limb = *GetLimbRecordOfPart(record, edit.part);
    int limbPart = 0, digitPart = 0;
    GetLimbGroupParts(edit.part, &limbPart, &digitPart);
    const bool isLeg = IsLegGroupPartId(edit.part);
    if (limb.holdFlag && edit.Stores()) {
        const bool goesAlong = limb.heldTime != edit.time;
        if (goesAlong) GiveBackAnchoredKeys(record, limb);
        if (goesAlong || !limb.keyedWhileHeld)
            limb.keyedWhileHeld = GetKeyUnderAnchor(
                edit.change == Change::Replace && goesAlong ? limb.keys.records[edit.key] : limb.current);
        limb.heldTime = edit.time;
    }
    HandFootPose& end = limb.current.pose;
    if (!isLeg || (limb.current.ikSpace != kObjectSpace && !HasLimbIKObjectMatrix(limb)))
        TakeEndOrientation(limb);
    else if (HasLimbIKObjectMatrix(limb) && !record.layerBelow)  // it may be in the object's space
        end.orientation = MatrixMultiplyQuat(record.comMatrix, end.rotation);
    ComputeDigitRotations(limb, record.rootMatrix);
    ChangeLimbKey(edit, limb);

    edit.RecomputeTangents(limbPart, edit.linkTracks);
    if (IsFingersPartId(digitPart)) edit.RecomputeTangents(digitPart, edit.linkTracks);
    if (!edit.updates) return;

    if (limb.keys.records.empty()) {
        limb.current.ikBlend = 0;
        limb.current.ikSpace = 0;
    }
    if (edit.change == Change::Remove && edit.key < int(limb.keys.records.size()))
        FollowFormerPivot(record, limb, edit.key);
    // At once: whoever fits the legs to their footsteps between two keys makes them anew from that.
    if (isLeg && !record.freeForm) UpdateLegKeysFromFootsteps(record, edit.time, edit.time);
}

// All parts

void KeyPart(KeyEdit& edit) {
    SkeletonRecord& record = edit.record;
    if (GetLimbRecordOfPart(record, edit.part)) return KeyLimb(edit);
    switch (edit.part) {
        case part::Head:
        case part::Neck: return KeyHead(edit);
        case part::Pelvis: return KeyPelvis(edit);
        case part::Vertical: return KeyVertical(edit);
        case part::Horizontal: return KeyHorizontal(edit);
        case part::Turn: return KeyTurn(edit);
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: return KeyProp(edit);
        default: return KeyChain(edit, *GetChainRecord(record, edit.part));
    }
}

// Keys go along with footsteps that are retimed, and may lie between two frames then. Who poses the part at a
// frame means the key right beside it: the part would go back to that within a frame. -1: there is none.
int FindKeyBesideFrame(const KeyTrack& track, int time) {
    if (time != RoundToFrame(time)) return -1;
    const int near = GetTicksPerFrame() / 2;
    const int key = track.FindKeyAtOrAfterTime(time - near + 1);
    if (key == track.GetNumKeys() || track.keys[key].time >= time + near) return -1;
    return track.keys[key].footstepLocked ? -1 : key;
}

void PreparePose(SkeletonRecord& record, int part, int time) {
    if (part == part::Head || part == part::Neck) record.headCurrent.neck = record.neck.current;
    RefreshPartEulerValues(record, part, time);
    if (IsDigitPartId(part)) WrapDigitBendAngles(GetLimbRecordOfPart(record, part)->current);
}

// Keys of the centre of mass are also kept relative to the motion that the footsteps alone give.
void PrepareFootstepMotion(SkeletonRecord& record) {
    if (!record.freeForm && record.footsteps.count > 0) UpdateFootstepMotionInScratch(record);
}

}  // namespace

std::optional<ChangedKey> ChangePartKey(SkeletonRecord& record, int part, int time, int setting,
                                        LinkTrackSet linkTracks) {
    KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track) return {};
    WidenToSharedLinkTracks(record, part, &linkTracks);
    const bool hasKey = track->HasKeyAtTime(time);
    int key = std::max(track->FindKeyAtOrBeforeTime(time), 0);
    Change change = hasKey ? Change::Replace : Change::Insert;
    if (setting == RemoveKey || setting == RemoveKeyOnly) {
        if (!track->HasLinkKeyAtTime(time, linkTracks)) return {};
        if (track->keys[key].footstepLocked) return {};
        EvaluatePosture(record, time);
        change = Change::Remove;
    } else if (!hasKey) {
        key = track->FindKeyAtOrAfterTime(time);
    }

    PrepareFootstepMotion(record);
    if (record.freeForm || record.footsteps.count == 0)  // a walk ends with its footsteps
        record.motionEndFrame = std::max(record.motionEndFrame, time);
    PreparePose(record, part, time);
    const bool isPosed = change != Change::Remove && IsPosedAnew(record, part, time);
    const bool isNewPose = isPosed && !hasKey && !IsLegGroupPartId(part);
    if (const int beside = isNewPose ? FindKeyBesideFrame(*track, time) : -1; beside >= 0) {
        track->SetKeyTime(beside, time);
        key = beside;
        change = Change::Replace;
    }
    KeyEdit edit{
        record, part, time, change, key, linkTracks, setting != SetKeyOnly && setting != RemoveKeyOnly};
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, part))
        edit.releasesLimb = WidenLimbLinkTracks(edit, *limb);
    edit.isPosed = isPosed;
    const std::optional<SwingAroundPose> swing =
        isPosed ? std::optional<SwingAroundPose>(std::in_place, record, part, time) : std::nullopt;
    const bool wasPosed =
        change == Change::Remove && GetPartKeyTrack(record, part)->keys[key].posedBy == PosedBy::Animator;
    KeyPart(edit);
    if (wasPosed && edit.updates) GiveSwingBack(record, part, time);
    if (edit.isPosed) TellPosed(record, part, key);
    if (swing) swing->Follow();
    return ChangedKey{change == Change::Replace, edit.linkTracks};
}

}  // namespace kavel
