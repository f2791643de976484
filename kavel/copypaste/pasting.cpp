// Pasting copies. The rig takes the posture, or the keys, and while the host animates the posture is keyed.
// What the rig doesn't have is left out.
#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "kavel/copypaste/copied_extra_tracks.h"
#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/feet_under_pose.h"
#include "kavel/copypaste/fitted_copy.h"
#include "kavel/copypaste/offset_tracks.h"
#include "kavel/copypaste/pasted_keys.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/copypaste/resources.h"
#include "kavel/copypaste/track_copies.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/gait/legs/leg_footstep_fitting.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_motion.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/velocity_paste.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/figure/whole_figure.h"
#include "kavel/keytools/separate_tracks.h"
#include "kavel/keytools/shown_motion.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/keys_on_parts.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/layers/layer_collapse.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

enum OppositeMode : int { SameSide, OppositeSide, OntoXtras };

struct PasteOptions {
    int oppositeMode = SameSide;
    int pasteMode = DefaultKeys;
    bool horizontal = false, vertical = false, turn = false;  // the tracks of the centre of mass
    bool byVelocity = false;

    bool Includes(int part) const {
        return part == part::Horizontal ? horizontal
               : part == part::Vertical ? vertical
                                        : part != part::Turn || turn;
    }
    bool IncludeAny(const std::vector<PastedPart>& parts) const {
        return std::any_of(parts.begin(), parts.end(),
                           [this](const PastedPart& part) { return Includes(part.source); });
    }
    bool Mirrors() const { return oppositeMode == OppositeSide; }
};

// The paste as an undo step of its own, which is taken back unless it succeeds.
class PasteStep {
  public:
    explicit PasteStep(bool isOwn) : isOwn(isOwn) {
        if (isOwn) theHold.Begin();
    }
    ~PasteStep() {
        if (isOwn) theHold.Cancel();
    }
    void Accept(int undoText) {
        if (std::exchange(isOwn, false)) AcceptUndo(undoText);
    }
    PasteStep(const PasteStep&) = delete;
    PasteStep& operator=(const PasteStep&) = delete;

  private:
    bool isOwn;
};

// Puts one copy, or the capture, onto one rig at the present time.
class Paste {
  public:
    Paste(KavMaster& master, const PasteOptions& options)
        : master(master),
          record(*master.records.record),
          options(options),
          now(GetCOREInterface()->GetTime()) {}

    // False when nothing of it belongs to the rig.
    void Posture(const SkeletonRecord& source, std::vector<PastedPart> pasted, const CopyInfo* copy);
    void Track(std::vector<PastedPart> pasted, const CopyInfo& copy);

  private:
    void PastePart(const SkeletonRecord& source, const PastedPart& part);
    void ReleaseLimbs();
    void FindHeldEnds();
    void TurnAboutPivots();
    void HoldLimbsInPlace();
    void LeaveNextKeysInPlace();
    void StandOnNewLegs(const SkeletonRecord& source, float ground);
    void MirrorBalance(const SkeletonRecord& source);
    void MirrorProps(const SkeletonRecord& source);
    void HoldLimbsAs(const SkeletonRecord& source);
    bool IsHeldHereBefore(LimbRecord& limb, int part) const;
    void HoldFeetHere();
    bool KeyPosture(const CopyInfo* copy, const SkeletonRecord& source);
    void SetExtraTracks(const CopyInfo* copy);
    void AddExtraTracks();
    void ShowPosture(bool isKeyed);

    void TakeTracks(const CopyInfo& copy);
    void LetGoOfLostObjects(SkeletonRecord& motion);
    void TakeTrack(SkeletonRecord& motion, const PastedPart& part);
    void TakeSeparateTracks(const SkeletonRecord& motion, const PastedPart& part);
    std::vector<PastedPart> SplitOffLoneDigits();
    void TakeDigits(SkeletonRecord& motion, const PastedPart& part, bool isOfLayer);
    void TakeAsOffsets(SkeletonRecord& motion);
    void AddOffsets(SkeletonRecord& motion, const std::vector<PastedPart>& digits);
    bool BodyMovesAs(SkeletonRecord& motion, const PastedPart& part);  // at the keys of the part
    bool WalksAs(SkeletonRecord& motion);
    void MirrorPropKeys(SkeletonRecord& motion, int prop);

    KavMaster& master;
    SkeletonRecord& record;
    const PasteOptions& options;
    const int now;
    std::vector<PastedPart> parts;

    struct Hold {
        LimbRecord* limb;
        LimbKeyRecord pose;
        Point shown, held;  // a limb may not reach what it holds
    };
    std::vector<Hold> holds;  // of the pasted limbs before the paste, then of those that came elsewhere
    struct HeldEnd {
        LimbRecord* limb;
        Point pivot;
        int isJoined;  // to the pivot of the key before
    };
    std::vector<HeldEnd> heldEnds;  // hands and feet that are pasted alone
};

// ---- Postures.

void Paste::PastePart(const SkeletonRecord& source, const PastedPart& part) {
    if (!options.Includes(part.source)) return;
    if (options.oppositeMode == OntoXtras) return CopyChainPosture(record, source, part.source, part.target);
    for (int link = 0; link < kMaxLinks; ++link) {
        if (!part.links.Has(link)) continue;
        if (options.byVelocity)
            PasteWithVelocity(record, source, part.source, link, options.horizontal, options.vertical,
                              options.turn, options.Mirrors(), now);
        else
            CopyPartPosture(record, source, part.source, link, options.Mirrors());
    }
}

Point GetHeldPivot(const SkeletonRecord& record, const LimbRecord& limb, int time) {
    Point target, pivot = limb.current.firstPivot;
    EvaluateLimbTargetAtTime(record, limb, time, target, pivot);
    return pivot;
}

Point GetHeldPlace(const SkeletonRecord& record, const LimbRecord& limb, int time) {
    return LimbPointFromLocal(limb, record.rootMatrix, GetHeldPivot(record, limb, time));
}

constexpr LinkSet UPPER_LINKS = LinkSet::First(3);

void Paste::FindHeldEnds() {
    if (record.figureMode || record.layerBelow) return;
    for (const PastedPart& part : parts) {
        if (!IsLimbPartId(part.target) || part.links.Meets(UPPER_LINKS)) continue;
        LimbRecord& limb = *GetLimbRecordOfPart(record, part.target);
        if (!IsHeld(limb.current) || limb.keys.records.empty()) continue;
        heldEnds.push_back({&limb, GetHeldPivot(record, limb, now), limb.current.ikJoinedPivot});
    }
}

// As if the user had turned them. Planted keys behind would follow a pivot that comes elsewhere.
void Paste::TurnAboutPivots() {
    for (const auto& [limb, pivot, isJoined] : heldEnds) {
        TakeEndOrientation(*limb);
        Rotation& orientation = limb->current.pose.orientation;
        orientation = LimbRotationToLocal(*limb, record.rootMatrix, orientation);
        PlaceLimbPivotAt(record, *limb, pivot);
        limb->current.ikJoinedPivot = isJoined;
        ComputeLimbPivotAtTime(record, *limb, now);
        RunForwardKinematics(record, true);
    }
}

// What holds a limb would draw it back.
void Paste::ReleaseLimbs() {
    for (const PastedPart& part : parts) {
        if (!IsLimbPartId(part.target) || !part.links.Meets(UPPER_LINKS)) continue;
        LimbRecord& limb = *GetLimbRecordOfPart(record, part.target);
        LimbKeyRecord& pose = limb.current;
        if (pose.ikSpace != kObjectSpace && !GetIKObject(master, part.target)) continue;
        holds.push_back({&limb, pose, GetPivotOf(limb, pose), GetHeldPlace(record, limb, now)});
        // On footsteps the body would fly.
        const bool isReleased = GetIKObject(master, part.target) || options.pasteMode == DefaultKeys;
        if (!record.freeForm || !isReleased) continue;
        pose.ikSpace = 0;
        pose.ikBlend = 0;
    }
}

// Hands and feet that are pasted where they were go on holding their place.
void Paste::HoldLimbsInPlace() {
    constexpr float SAME_PLACE = 0.001f;  // of the limb's length
    std::erase_if(holds, [](const Hold& hold) {
        LimbRecord& limb = *hold.limb;
        const Point pivot = GetPivotOf(limb, hold.pose);
        const float distance = std::min(Distance(pivot, hold.shown), Distance(pivot, hold.held));
        const bool isInPlace = distance < SAME_PLACE * limb.totalLength;
        if (isInPlace) CarryLimbState(hold.pose, limb.current);
        return isInPlace;
    });
}

// Planted keys would follow those that are held elsewhere now.
void Paste::LeaveNextKeysInPlace() {
    for (const Hold& hold : holds) {
        LimbKeyList& list = hold.limb->keys;
        const int next = list.track->FindKeyAfterTime(now);
        if (IsHeld(hold.limb->current) && next < int(list.records.size()))
            list.records.Edit(next).ikJoinedPivot = 0;
    }
}

// A figure whose legs have grown stands where it stood, or on the ground of the copied one when it takes its
// height.
void Paste::StandOnNewLegs(const SkeletonRecord& source, float ground) {
    const bool takesHeight = options.vertical && std::any_of(parts.begin(), parts.end(), [](auto& part) {
                                 return part.source == part::Vertical;
                             });
    if (takesHeight) ground = LowestSoleHeight(source);
    ComputeLegLengths(record);
    OffsetComPosition(record, 0, ground - LowestSoleHeight(record), 0, now);
    RunForwardKinematics(record, true);
}

void Paste::Posture(const SkeletonRecord& source, std::vector<PastedPart> pasted, const CopyInfo* copy) {
    parts = std::move(pasted);
    TakeAllExtraTracksOff(master, now);
    const float ground = LowestSoleHeight(record);
    if (copy) ReleaseLimbs();
    FindHeldEnds();
    std::optional<FeetUnderPose> feet;
    if (!options.horizontal) feet.emplace(record, parts, now);  // else the pose brings its place along
    if (!record.figureMode) SetExtraTracks(copy);
    // What hangs from others is placed again when these are in their new place.
    for (int pass = 0; pass < 2; ++pass)
        for (const PastedPart& part : parts) PastePart(source, part);
    if (options.Mirrors()) MirrorBalance(source);
    RunForwardKinematics(record, true);
    if (feet) feet->StandOnFootsteps();
    TurnAboutPivots();
    if (options.Mirrors()) MirrorProps(source);
    HoldLimbsInPlace();
    if (record.figureMode || record.talentFigMode) StandOnNewLegs(source, ground);
    ShowPosture(KeyPosture(copy, source));
}

// The centre of mass stays in its place, and the hips sway to its other side.
void Paste::MirrorBalance(const SkeletonRecord& source) {
    const bool isPlaced = std::any_of(parts.begin(), parts.end(), [this](const PastedPart& part) {
        return part.source == part::Horizontal && options.horizontal;
    });
    if (!isPlaced || options.byVelocity || record.layerBelow || record.figureMode) return;
    ComputeBalanceOffset(record, now);
    for (int i : {12, 14})
        record.comMatrix[i] = source.comMatrix[i] + source.comOffset[i - 12] - record.comOffset[i - 12];
}

void Paste::MirrorProps(const SkeletonRecord& source) {
    for (const PastedPart& part : parts) {
        if (!IsPropPartId(part.source)) continue;
        const int prop = part.source - part::Prop1;
        record.props[prop].current = MirrorPropOnto(record, source, source.props[prop].current);
    }
    RunForwardKinematics(record, true);
}

// Turned as it is now.
void TakeHold(SkeletonRecord& record, LimbRecord& limb) {
    TakeEndOrientation(limb);
    ComputeDigitRotations(limb, record.rootMatrix);
}

// By the last key before, whose pivot a planted key takes over.
bool Paste::IsHeldHereBefore(LimbRecord& limb, int part) const {
    if (limb.keys.records.empty()) return false;
    const int key = FindLimbKeyAtOrBeforeTime(record, part, now - 1);
    return limb.keys.track->keys[key].time < now && IsWhereKeyHoldsIt(record, limb, limb.keys.records[key]);
}

// A planted hand or foot is planted where it is now. Footsteps say themselves when feet stand.
void Paste::HoldLimbsAs(const SkeletonRecord& source) {
    for (const PastedPart& part : parts) {
        if (!IsLimbPartId(part.target) || (!record.freeForm && IsLegGroupPartId(part.target))) continue;
        LimbRecord& limb = *GetLimbRecordOfPart(record, part.target);
        const LimbKeyRecord& held = GetLimbRecordOfPart(source, part.source)->current;
        CarryLimbState(held, limb.current);
        if (!IsHeldHereBefore(limb, part.target)) limb.current.ikJoinedPivot = 0;
        Vec toEnd;
        GetLimbPivotWorldPosition(record, limb, limb.current.firstPivot, toEnd);
        TakeHold(record, limb);
        limb.newKeyKindSet = 1;
        limb.newKeyIsIK = held.ikBlend > 0;
    }
}

// Feet that are held stay so, but as they are turned now. Their keys don't look at the foot and its toes.
void Paste::HoldFeetHere() {
    for (const PastedPart& part : parts) {
        if (!IsLegGroupPartId(part.target)) continue;
        LimbRecord& leg = *GetLimbRecordOfPart(record, part.target);
        if (leg.current.ikSpace == kObjectSpace) TakeHold(record, leg);
    }
}

// A layer sets no keys of limbs that it keeps in their place. The user is told; the others are returned.
PartFlags LeaveOutLockedLimbs(KavMaster& rig, std::vector<PastedPart>& parts) {
    PartFlags flags;
    for (const PastedPart& part : parts) *flags.Of(part.target) = 1;
    FilterKeyableParts(rig, flags, true, true);
    std::erase_if(parts, [&flags](const PastedPart& part) { return !flags.Has(part.target); });
    return flags;
}

// False when no keys may be set now. The posture stays.
bool Paste::KeyPosture(const CopyInfo* copy, const SkeletonRecord& source) {
    if (!Animating() || record.figureMode || record.talentFigMode || !MaySetKeys(master, now)) return false;
    const PartFlags flags = LeaveOutLockedLimbs(master, parts);
    if (parts.empty()) return false;
    std::erase_if(holds, [&](const Hold& hold) { return !flags.Has(GetLimbPartId(record, *hold.limb)); });
    if (HasNoFootsteps(master)) EnterFreeForm(master);

    LinkTrackMasks masks;
    int links[part::StandardCount][kMaxLinks] = {};
    for (const PastedPart& part : parts) {
        for (int link = 0; link < kMaxLinks; ++link) {
            if (!part.links.Has(link)) continue;
            if (IsStandardPartId(part.target))
                links[part.target][link] = 1;
            else
                SetLinkTrackBit(masks.Of(part.target), GetLinkTrackIndex(record, part.target, link, false));
        }
    }
    BuildLinkSelectionMasks(master, links, masks.parts);
    const LinkTrackMasks existing = RecordExistingKeys(record, parts, now);

    HoldFeetHere();
    if (copy && options.pasteMode == CopiedKeys && !record.layerBelow) HoldLimbsAs(source);
    LeaveNextKeysInPlace();
    if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
    std::optional<KeysShapeMotion> tensionFollows;
    if (copy) tensionFollows.emplace();
    SetKeysOnParts(master, now, SetKeyAndUpdate, flags, masks, false);
    tensionFollows.reset();
    for (auto limbs : {record.Arms(), record.Legs()})
        for (LimbRecord& limb : limbs) limb.newKeyKindSet = 0;
    if (copy) ApplyPastedKeyParams(record, parts, existing, *copy, options.pasteMode, now);
    return true;
}

// Goes before the posture: whoever hears that a track has changed poses the rig by its keys, and so does a
// spine that begins elsewhere.
void Paste::SetExtraTracks(const CopyInfo* copy) {
    if (copy) {
        const PresentPose edited(master);
        PasteExtraTracks(master, *copy, parts, options.Mirrors(), now);
        edited.Show(master);
    }
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    EvaluateSubAnims(master, now);
    master.evaluation.beingPosed = wasBeingPosed;
}

// They come on top of the posture.
void Paste::AddExtraTracks() {
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    RunForwardKinematics(record, true);
    ApplySubAnimsToPosture(master, now, nullptr);
    master.evaluation.beingPosed = wasBeingPosed;
}

void Paste::ShowPosture(bool isKeyed) {
    if (isKeyed) {
        EvaluatePosture(record, now, 1);
        RunForwardKinematics(record, true);
    }
    if (record.figureMode || record.talentFigMode) {
        if (!record.scaledDisplay) UpdateAllNodeObjectScales(master, true);
        UpdateFootObjects(master);  // the ankles may be elsewhere
    }
    if (!isKeyed && !record.figureMode) AddExtraTracks();
    record.evaluatedAtTime = !isKeyed;
    master.evaluation.evalValid = master.evaluation.isEdited = !isKeyed;
    master.evaluation.evalTime = now;
    isKeyed ? TellRigChanged(master, RigChange::Motion) : TellPosedRigChanged(master, RigChange::Motion);
    GetCOREInterface()->Redraw(now);
}

// ---- Tracks.

bool Paste::BodyMovesAs(SkeletonRecord& motion, const PastedPart& part) {
    constexpr float SAME_PLACE = 0.01f;
    for (const Key& key : GetPartKeyTrack(motion, part.source)->keys) {
        EvaluatePosture(record, key.time, 1);  // the body leans by its spine
        EvaluatePosture(motion, key.time, 1);
        for (int i = 0; i < 16; ++i)
            if (std::abs(record.comMatrix[i] - motion.comMatrix[i]) > SAME_PLACE) return false;
    }
    return true;
}

// Both legs came along, for the body that they were copied from, on the same footsteps.
bool Paste::WalksAs(SkeletonRecord& motion) {
    constexpr float SAME_PLACE = 0.01f;
    const FootprintTrack &own = record.footsteps, &copied = motion.footsteps;
    if (options.Mirrors() || own.count != copied.count) return false;
    for (int i = 0; i < own.count; ++i) {
        const StepEntry &step = own.EntryOf(i), &source = copied.EntryOf(i);
        if (own.sides[i] != copied.sides[i] || step.start != source.start || step.End() != source.End() ||
            Distance(own.positions[i], copied.positions[i]) > SAME_PLACE ||
            std::abs(own.headings[i] - copied.headings[i]) > SAME_PLACE)
            return false;
    }
    return std::count_if(parts.begin(), parts.end(), [&](const PastedPart& part) {
               return (part.source == part::LeftLeg || part.source == part::RightLeg) &&
                      BodyMovesAs(motion, part);
           }) == 2;
}

void Paste::MirrorPropKeys(SkeletonRecord& motion, int prop) {
    PropKeyList& list = record.props[prop].keys;
    for (std::size_t i = 0; i < list.records.size(); ++i) {
        UpdateIKObjectMatrices(master, list.track->keys[i].time);
        for (SkeletonRecord* posed : {&record, &motion}) {
            EvaluatePosture(*posed, list.track->keys[i].time, 1);
            RunForwardKinematics(*posed, false);
        }
        list.records.Edit(i) = MirrorPropOnto(record, motion, motion.props[prop].keys.records[i]);
    }
    list.EnforceQuatContinuity();
}

void Paste::LetGoOfLostObjects(SkeletonRecord& motion) {
    for (const PastedPart& part : parts) {
        const LimbRecord* limb = GetLimbRecordOfPart(record, part.target);
        if (!limb || GetIKObject(master, GetLimbPartId(record, *limb))) continue;
        ClearLostObjectKeys(motion, motion, part.source,
                            [&](int time) { return GetWayOfExtraTracks(master, part.target, time); });
    }
}

// Limbs share their keys with their digits, and the head with the neck.
void Paste::TakeSeparateTracks(const SkeletonRecord& motion, const PastedPart& part) {
    const auto take = [&](int source, int target) {
        const bool isSeparate = GetSeparateTracks(motion, source);
        if (isSeparate != GetSeparateTracks(record, target))
            ChangeShownSeparateTracks(master, target, isSeparate);
    };
    int limb = 0, digits = 0, targetLimb = 0, targetDigits = 0;
    if (GetLimbGroupParts(part.source, &limb, &digits)) {
        GetLimbGroupParts(part.target, &targetLimb, &targetDigits);
        take(limb, targetLimb);
        take(digits, targetDigits);
    } else if (part.source == part::Head) {
        take(part::Neck, part::Neck);
    } else {
        take(part.source, part.target);
    }
}

void Paste::TakeTrack(SkeletonRecord& motion, const PastedPart& part) {
    TakeSeparateTracks(motion, part);
    int order = 0, newOrder = 0;
    const int mode = GetPartRotationSettings(record, part.target, &order);
    LimbRecord* limb = GetLimbRecordOfPart(record, part.target);
    const bool isByItself = limb && !GetIKObject(master, GetLimbPartId(record, *limb));  // follows no object
    if (options.oppositeMode == OntoXtras) {
        CopyChainTrack(record, motion, part.source, part.target);
    } else if (limb && !options.Mirrors() && !record.layerBelow && !BodyMovesAs(motion, part)) {
        limb->keys.Assign(GetLimbRecordOfPart(motion, part.source)->keys);
        ResetLimbKeys(&master, record, *limb, true);  // what held the limb is elsewhere
    } else if (isByItself && !options.Mirrors()) {
        limb->keys.Assign(GetLimbRecordOfPart(motion, part.source)->keys);
    } else {
        CopyPartTrack(record, motion, part.source, options.Mirrors(), &master);
    }
    if (options.Mirrors() && IsPropPartId(part.source)) MirrorPropKeys(motion, part.source - part::Prop1);
    ResizePartTrackToStructure(record, part.target);
    const bool isOtherMode =
        mode != GetPartRotationSettings(record, part.target, &newOrder) || order != newOrder;
    if (isOtherMode) RelabelPartCurves(master, part.target);
}

// Those whose limb isn't pasted. One link stands for its digit.
std::vector<PastedPart> Paste::SplitOffLoneDigits() {
    const auto isLone = [this](const PastedPart& part) {
        int limb = 0, digits = 0;
        return GetLimbGroupParts(part.source, &limb, &digits) && part.source == digits &&
               std::ranges::find(parts, limb, &PastedPart::source) == parts.end();
    };
    const auto lone = std::stable_partition(parts.begin(), parts.end(), std::not_fn(isLone));
    std::vector<PastedPart> digits(lone, parts.end());
    parts.erase(lone, parts.end());
    for (PastedPart& part : digits) {
        const int links = GetLinkCount(record, part.target);
        for (int first = 0; first < kMaxLinks; first += links) {
            const LinkSet digit = LinkSet::First(first + links) - LinkSet::First(first);
            if (part.links.Meets(digit)) part.links |= digit;
        }
    }
    return digits;
}

// Their keys are those of the limb, which goes on moving as it did.
void Paste::TakeDigits(SkeletonRecord& motion, const PastedPart& part, bool isOfLayer) {
    std::set<int> times;
    const auto takeTimes = [&](const SkeletonRecord& rig, int digits) {
        LinkTrackSet linkTracks;
        for (int link = 0; link < kMaxLinks; ++link)
            if (part.links.Has(link)) linkTracks |= LinkTrackBit(GetLinkTrackIndex(rig, digits, link, false));
        const KeyTrack& track = *GetPartKeyTrack(rig, digits);
        for (int key = 0; key < track.GetNumKeys(); ++key)
            if (track.IsKeyInLinkTracks(key, linkTracks)) times.insert(track.keys[key].time);
        return linkTracks;
    };
    takeTimes(motion, part.source);
    const LinkTrackSet linkTracks = takeTimes(record, part.target);
    for (const int time : times) {
        UpdateIKObjectMatrices(master, time);
        EvaluatePosture(motion, time, 1);
        EvaluatePosture(record, time, 1);
        if (isOfLayer) DiffSkeletonPostures(record, *record.layerBelow, record);
        PastePart(motion, part);
        if (!isOfLayer) {
            RunForwardKinematics(record, true);
            if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
        }
        SetPartKeyAtTime(record, part.target, time, SetKeyOnly, linkTracks);
    }
    MakeRotationsContinuous(record);
}

void Paste::TakeAsOffsets(SkeletonRecord& motion) {
    parts = FindWholeTracks(record, motion, parts, options.Mirrors());
    KeyOffsets(record, motion, parts, [&](int time) {
        EvaluatePosture(motion, time, 1);
        RunForwardKinematics(motion, false);
        for (int pass = 0; pass < 2; ++pass)
            for (const PastedPart& part : parts) PastePart(motion, part);
        RunForwardKinematics(record, true);
    });
}

// The base goes on moving, with what the copied layer added to its own. Digits come without their limb.
void Paste::AddOffsets(SkeletonRecord& motion, const std::vector<PastedPart>& digits) {
    const std::unique_ptr<SkeletonRecord> layer = CreateLayerRecord(record);
    layer->layerBelow = &record;
    layer->layerActive = 1;
    for (const PastedPart& part : parts) {
        if (options.oppositeMode == OntoXtras)
            CopyChainTrack(*layer, motion, part.source, part.target);
        else
            CopyPartTrack(*layer, motion, part.source, options.Mirrors(), &master);
    }
    for (const PastedPart& part : digits) {
        for (const Key& key : GetPartKeyTrack(motion, part.source)->keys) {
            EvaluatePosture(motion, key.time, 1);
            ResetSkeletonPosture(*layer);
            for (int link = 0; link < kMaxLinks; ++link)
                if (part.links.Has(link))
                    CopyPartPosture(*layer, motion, part.source, link, options.Mirrors());
            SetPartKeyAtTime(*layer, part.target, key.time, SetKeyOnly,
                             GetPartAllLinkTracksMask(*layer, part.target));
        }
    }
    KeyLayeredPostureOntoScratch(*layer, &master);
}

void Paste::TakeTracks(const CopyInfo& copy) {
    const std::unique_ptr<SkeletonRecord> motion = copy.CloneRig();
    LetGoOfLostObjects(*motion);  // while its keys still are as they were copied
    FitMotion(*motion, record, copy.isOfLayer);
    if (HasNoFootsteps(master)) EnterFreeForm(master);
    // Without footsteps nothing flies by itself.
    if (record.footsteps.count == 0 && !FindAirbornePeriods(*motion).empty()) WalkWithoutFootsteps(*motion);
    std::erase_if(parts, [this](const PastedPart& part) { return !options.Includes(part.source); });
    const std::vector<PastedPart> digits = SplitOffLoneDigits();
    const bool addsOffsets = !record.layerBelow && copy.isOfLayer;
    if (record.layerBelow && !copy.isOfLayer) {
        TakeAsOffsets(*motion);
    } else if (addsOffsets) {
        AddOffsets(*motion, digits);
    } else {
        for (const PastedPart& part : parts) TakeTrack(*motion, part);
    }
    if (!addsOffsets)
        for (const PastedPart& part : digits) TakeDigits(*motion, part, copy.isOfLayer);
    parts.insert(parts.end(), digits.begin(), digits.end());
    SyncLinkTrackCounts(record);

    if (record.footsteps.count == 0) record.freeForm = record.footsteps.allFreeForm = 1;
    std::vector<int> changed;
    for (const PastedPart& part : parts) changed.push_back(part.target);
    if (!WalksAs(*motion)) UpdateFootstepsAfterTrackEdit(record, GetMocapImport(), changed);
    RecomputeAllPropKeyOffsets(record);
    UpdateMotionRange(record);
}

void Paste::Track(std::vector<PastedPart> pasted, const CopyInfo& copy) {
    parts = std::move(pasted);
    // Held limbs are set from the body, and props from the hands.
    const auto orderOf = [](const PastedPart& part) {
        return IsPropPartId(part.source) ? 2 : part.source <= part::RightToes ? 1 : 0;
    };
    std::stable_sort(parts.begin(), parts.end(), [&](auto& a, auto& b) { return orderOf(a) < orderOf(b); });
    if (!record.figureMode) PasteExtraTracks(master, copy, parts, options.Mirrors(), now);
    {
        const WithoutExtraTracks ownFigure(master);
        TakeTracks(copy);
    }
    UpdateWorkbenchButtons();
    ShowChangedMotion(master);
}

// ---- What is pasted.

// Onto the Xtras that nodes belong to, each once. None when one of the nodes is no Xtra of the rig.
std::vector<PastedPart> FindTargetXtras(KavMaster& master, const CopyInfo& copy, const INodeTab& nodes) {
    const auto source =
        std::find_if(copy.xtras.begin(), copy.xtras.end(), [](auto& xtra) { return bool(xtra.linkMask); });
    std::vector<PastedPart> parts;
    for (int i = 0; i < nodes.Count() && source != copy.xtras.end(); ++i) {
        int part = 0, link = 0;
        if (GetMasterPartLink(nodes[i], &part, &link) != &master || !IsXtraId(part)) return {};
        const auto isDone = [part](const PastedPart& done) { return done.target == part; };
        if (std::any_of(parts.begin(), parts.end(), isDone)) continue;
        parts.push_back({XtraIndexToId(int(source - copy.xtras.begin())), part,
                         GetPartLinkMask(*master.records.record, part)});
    }
    return parts;
}

// The selected links. Of the centre of mass those of its selected tracks.
std::vector<PastedPart> FindSelectedParts(KavMaster& master) {
    PartFlags flags;
    std::vector<PastedPart> parts;
    if (!CollectSelectedParts(master, flags)) return parts;
    for (int part = 0; part < part::StandardCount; ++part) {
        LinkSet links = LinkSet::First(IsBodyTrackPartId(part) ? 1 : 0);
        for (int link = 0; link < kMaxLinks; ++link) {
            INode* node = master.GetNode(part, link);
            if (node && node->Selected() && !IsBodyTrackPartId(part)) links |= LinkSet::Only(link);
        }
        if (flags.parts[part]) parts.push_back({part, part, links});
    }
    return parts;
}

CopyInfo* FindCopy(IKavelCopy* copy, int type) {
    for (const auto& collection : GetCopyCollections().copyCollections)
        for (const auto& known : collection->copies[type])
            if (known.get() == copy) return known.get();
    return nullptr;
}

}  // namespace

bool PasteCopy(KavMaster& rig, CopyInfo* pasted, int oppositeMode, int pasteMode, const INodeTab* targets,
               bool horizontal, bool vertical, bool turn, bool byVelocity, bool beginHold) {
    if (!rig.records.record || !pasted || !pasted->rigRecord || rig.IsBaseWithLayersAndSwitches())
        return false;
    if (pasted->copyType == TrackCopy && IsOwnMotionHidden(rig)) return false;
    const SkeletonRecord& record = *rig.records.record;
    const auto copy = pasted->WithXtrasOf(record);
    const PasteOptions options{oppositeMode, pasteMode, horizontal, vertical, turn, byVelocity};
    PoseRigNow(rig);
    std::vector<PastedPart> parts = oppositeMode != OntoXtras
                                        ? FindPastedParts(*copy, record, options.Mirrors())
                                        : FindTargetXtras(rig, *copy, targets ? *targets : INodeTab());
    if (copy->copyType == TrackCopy) LeaveOutLockedLimbs(rig, parts);
    if (!options.IncludeAny(parts)) return false;  // nor is there anything to undo
    PasteStep step(beginHold);
    SaveUndo(rig, 0);
    Paste paste(rig, options);
    if (copy->copyType == TrackCopy) {
        paste.Track(parts, *copy);
        step.Accept(text::PasteTrackUndo);
    } else {
        paste.Posture(*FitPosture(*copy, record, options.Mirrors()), parts, copy.get());
        step.Accept(copy->copyType == PoseCopy ? text::PastePoseUndo : text::PastePostureUndo);
    }
    return true;
}

bool PasteCaptureBuffer(KavMaster& rig, bool beginHold) {
    if (!rig.records.record || rig.IsBaseWithLayersAndSwitches()) return false;
    SkeletonRecord& capture = GetWorkRecord(WorkRecord::MotionCapture);
    const int now = GetCOREInterface()->GetTime();
    PoseRigAt(rig, now);
    EvaluatePosture(capture, now, 1);
    const PasteOptions all{.horizontal = true, .vertical = true, .turn = true};
    const std::vector<PastedPart> parts = FindSelectedParts(rig);
    if (!all.IncludeAny(parts)) return false;
    PasteStep step(beginHold);
    SaveUndo(rig, 0);
    // The person may be of another size and build.
    SkeletonRecord posture(true, false);
    CopyStructureAndPosture(posture, capture, true);
    FitLegsAndHeight(posture, *rig.records.record);
    Paste(rig, all).Posture(posture, parts, nullptr);
    step.Accept(text::PasteCapture);
    return true;
}

bool PasteCurrentCopy(KavMaster& rig, bool opposite) {
    const CopyPasteOptions& options = copyPasteOptions;
    if (!PasteCopy(rig, GetCurrentCopy(), opposite, options.pasteMode, nullptr, options.pasteHorizontal,
                   options.pasteVertical, options.pasteTurn, options.comPasteOption, true))
        return false;
    UpdateCopyPasteRollout(rig, true);
    return true;
}

bool PasteCurrentCopyToSelectedXtras(KavMaster& rig) {
    INodeTab nodes;
    Interface* host = GetCOREInterface();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        INode* node = host->SelectedNode(i);
        nodes.Append(1, &node);
    }
    if (!PasteCopy(rig, GetCurrentCopy(), OntoXtras, copyPasteOptions.pasteMode, &nodes, false, false, false,
                   false, true))
        return false;
    UpdateCopyPasteRollout(rig, true);
    return true;
}

int KavMaster::PastePosture(int kind, bool opposite, const char* copyName) {
    CopyCollection* active = GetActiveCollection();
    int index = 0;
    if (!active || !active->FindCopy(kind, copyName, index)) return 0;
    const CopyPasteOptions& options = copyPasteOptions;
    return PasteCopy(*this, active->GetCopy(kind, index), opposite, options.pasteMode, nullptr,
                     options.pasteHorizontal, options.pasteVertical, options.pasteTurn,
                     options.comPasteOption, false);
}

bool KavMaster::PasteKavPosture(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal,
                                bool vertical, bool turn, bool byVelocity) {
    return PasteCopy(*this, FindCopy(copy, PostureCopy), opposite, pasteMode, nullptr, horizontal, vertical,
                     turn, byVelocity, false);
}

bool KavMaster::PasteKavPose(IKavelCopy* copy, bool opposite, int pasteMode, bool horizontal, bool vertical,
                             bool turn, bool byVelocity) {
    return PasteCopy(*this, FindCopy(copy, PoseCopy), opposite, pasteMode, nullptr, horizontal, vertical,
                     turn, byVelocity, false);
}

bool KavMaster::PasteKavTrack(IKavelCopy* copy, bool opposite, bool horizontal, bool vertical, bool turn) {
    return PasteCopy(*this, FindCopy(copy, TrackCopy), opposite, DefaultKeys, nullptr, horizontal, vertical,
                     turn, false, false);
}

bool KavMaster::PastePostureToXtras(IKavelCopy* copy, const INodeTab* nodes, int pasteMode) {
    CopyInfo* posture = FindCopy(copy, PostureCopy);
    return posture && posture->HoldsSingleXtraOnly() &&
           PasteCopy(*this, posture, OntoXtras, pasteMode, nodes, false, false, false, false, false);
}

bool KavMaster::PasteTrackToXtras(IKavelCopy* copy, const INodeTab* nodes) {
    CopyInfo* track = FindCopy(copy, TrackCopy);
    return track && track->HoldsSingleXtraOnly() &&
           PasteCopy(*this, track, OntoXtras, DefaultKeys, nodes, false, false, false, false, false);
}

}  // namespace kavel
