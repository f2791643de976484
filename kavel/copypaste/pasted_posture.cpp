/*
 * Poses a rig from a source record at the current time and, where keys may be set, turns that pose
 * into keys. One short-lived object notes how the pasted limbs are held, lets go of them, copies
 * the parts, corrects balance, feet and props, and gives limbs that ended where they began their
 * hold back. These steps all work on the current posture in the rig's own record, so their order
 * matters. Keyed, the posture is evaluated again from the keys; otherwise it stays as an edited
 * pose with the extra tracks put on top.
 */
#include "kavel/copypaste/pasted_posture.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "kavel/copypaste/copied_extra_tracks.h"
#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/feet_under_pose.h"
#include "kavel/copypaste/pasted_keys.h"
#include "kavel/engine/keying/key_setting.h"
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
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/velocity_paste.h"
#include "kavel/figure/body_kinds.h"
#include "kavel/figure/whole_figure.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/keys_on_parts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// Has its own copy of the parts, because keying drops some of them, while the options are kept by
// reference. The time is read once, so all steps work at the same one.
class PosturePaste {
  public:
    PosturePaste(KavMaster& master, const PasteOptions& options, const std::vector<PastedPart>& parts)
        : master(master),
          record(*master.records.record),
          options(options),
          now(GetCOREInterface()->GetTime()),
          parts(parts) {}

    void Run(const SkeletonRecord& source, const CopyInfo* copy);

  private:
    void TakePart(const SkeletonRecord& source, const PastedPart& part);
    void ReleaseLimbs();
    void HoldLimbsInPlace();
    void LeaveNextKeysInPlace();
    void StandOnNewLegs(const SkeletonRecord& source, float ground);
    void MirrorBalance(const SkeletonRecord& source);
    void MirrorProps(const SkeletonRecord& source);
    void HoldLimbsAs(const SkeletonRecord& source);
    void HoldFeetHere();
    bool KeyPosture(const CopyInfo* copy, const SkeletonRecord& source);
    void SetExtraTracks(const CopyInfo* copy);
    void AddExtraTracks();
    void ShowPosture(bool isKeyed);

    KavMaster& master;
    SkeletonRecord& record;
    const PasteOptions& options;
    const int now;
    std::vector<PastedPart> parts;

    struct Hold {
        LimbRecord* limb;
        // A copy, since the limb's current record is changed right after it was noted.
        LimbKeyRecord pose;
        Point shown, held;  // a limb may not reach what it holds
    };
    std::vector<Hold> holds;  // of the pasted limbs before the paste, then of those that came elsewhere
};

// By velocity a body track takes nothing from the source: PasteWithVelocity gets just the rig's
// own record and the time.
void PosturePaste::TakePart(const SkeletonRecord& source, const PastedPart& part) {
    if (!options.byVelocity || !IsBodyTrackPartId(part.source))
        return PastePart(record, source, part, options);
    // PastePart asks the options itself; on this way it has to be done here.
    if (options.Includes(part.source)) PasteWithVelocity(record, part.source, now);
}

Point GetHeldPlace(const SkeletonRecord& record, const LimbRecord& limb, int time) {
    // The pivot starts as the limb's current one, so it has a value whatever the evaluation does
    // with it. The target isn't needed.
    Point target, pivot = limb.current.firstPivot;
    EvaluateLimbTargetAtTime(record, limb, time, target, pivot);
    return LimbPointFromLocal(limb, record.rootMatrix, pivot);
}

// What holds a limb would draw it back.
void PosturePaste::ReleaseLimbs() {
    for (const PastedPart& part : parts) {
        // A limb counts once at least one of its first three links is pasted.
        if (!IsLimbPartId(part.target) || !part.links.Meets(LinkSet::First(3))) continue;
        LimbRecord& limb = *GetLimbRecordOfPart(record, part.target);
        LimbKeyRecord& pose = limb.current;
        // A limb that is neither in object space nor has an object to follow isn't held by
        // anything.
        if (pose.ikSpace != kObjectSpace && !GetIKObject(master, part.target)) continue;
        // Noted before the pose is changed below, and also for limbs that aren't released, as the
        // later steps go by this list.
        holds.push_back({&limb, pose, GetPivotOf(limb, pose), GetHeldPlace(record, limb, now)});
        // On footsteps the body would fly.
        const bool isReleased = GetIKObject(master, part.target) || options.pasteMode == DefaultKeys;
        // A limb with an object is let go of in all modes, one that merely holds its place only
        // for default keys. On footsteps both stay as they are.
        if (!record.freeForm || !isReleased) continue;
        pose.ikSpace = 0;
        pose.ikBlend = 0;
    }
}

// Hands and feet that are pasted where they were go on holding their place.
void PosturePaste::HoldLimbsInPlace() {
    constexpr float SAME_PLACE = 0.001f;  // of the limb's length
    // The predicate also restores the state, once for each hold. Those that remain are limbs that
    // came elsewhere, and LeaveNextKeysInPlace needs them.
    std::erase_if(holds, [](const Hold& hold) {
        LimbRecord& limb = *hold.limb;
        // The pivot of the noted pose is taken on the limb as it stands now, so the same point is
        // compared before and after.
        const Point pivot = GetPivotOf(limb, hold.pose);
        // The nearer of the two places decides. For a limb 80 long it may be up to 0.08 away.
        const float distance = std::min(Distance(pivot, hold.shown), Distance(pivot, hold.held));
        const bool isInPlace = distance < SAME_PLACE * limb.totalLength;
        if (isInPlace) CarryLimbState(hold.pose, limb.current);
        return isInPlace;
    });
}

// Planted keys would follow those that are held elsewhere now.
void PosturePaste::LeaveNextKeysInPlace() {
    for (const Hold& hold : holds) {
        LimbKeyList& list = hold.limb->keys;
        const int next = list.track->FindKeyAfterTime(now);
        // Only a limb that is held after the paste can draw the next key along. The bound on the
        // index covers a paste behind the last key.
        if (IsHeld(hold.limb->current) && next < int(list.records.size()))
            list.records.Edit(next).ikJoinedPivot = 0;
    }
}

// A figure whose legs have grown stands where it stood, or on the ground of the copied one when it takes its
// height.
void PosturePaste::StandOnNewLegs(const SkeletonRecord& source, float ground) {
    const bool takesHeight = options.vertical && std::any_of(parts.begin(), parts.end(), [](auto& part) {
                                 return part.source == part::Vertical;
                             });
    if (takesHeight) ground = LowestSoleHeight(source);
    ComputeLegLengths(record);
    // If the soles stood at 0 and longer legs now reach down to -5, the body is raised by 5.
    OffsetComPosition(record, 0, ground - LowestSoleHeight(record), 0, now);
    // The body was moved, so all that hangs from it has to be placed again.
    RunForwardKinematics(record, true);
}

void PosturePaste::Run(const SkeletonRecord& source, const CopyInfo* copy) {
    // Taken off before anything is measured, or their share would get into the heights and the
    // noted places.
    TakeAllExtraTracksOff(master, now);
    // Has to be read while the old legs are still there; StandOnNewLegs gets it at the end.
    const float ground = LowestSoleHeight(record);
    // Without a copy the list of holds stays empty, and the steps that go through it do nothing.
    if (copy) ReleaseLimbs();
    std::optional<FeetUnderPose> feet;
    if (!options.horizontal) feet.emplace(record, parts, now);  // else the pose brings its place along
    if (!record.figureMode) SetExtraTracks(copy);
    // What hangs from others is placed again when these are in their new place.
    for (int pass = 0; pass < 2; ++pass)
        for (const PastedPart& part : parts) TakePart(source, part);
    if (options.Mirrors()) MirrorBalance(source);
    // Feet, props and holds are judged by where the links are, so these are computed first.
    RunForwardKinematics(record, true);
    if (feet) feet->StandOnFootsteps();
    if (options.Mirrors()) MirrorProps(source);
    // Comes after the feet were put right, since it compares where the limbs finally are.
    HoldLimbsInPlace();
    if (record.figureMode || record.talentFigMode) StandOnNewLegs(source, ground);
    ShowPosture(KeyPosture(copy, source));
}

// The centre of mass stays in its place, and the hips sway to its other side.
void PosturePaste::MirrorBalance(const SkeletonRecord& source) {
    const bool isPlaced = std::any_of(parts.begin(), parts.end(), [this](const PastedPart& part) {
        return part.source == part::Horizontal && options.horizontal;
    });
    if (!isPlaced || options.byVelocity || record.layerBelow || record.figureMode) return;
    // The offset has to be that of the new posture, so it is computed before it is subtracted.
    ComputeBalanceOffset(record, now);
    // Place and offset together stay what they were in the source: 10 with an offset of 2 there
    // and -2 here gives 14. Index 13, between the two, isn't touched.
    for (int i : {12, 14})
        record.comMatrix[i] = source.comMatrix[i] + source.comOffset[i - 12] - record.comOffset[i - 12];
}

void PosturePaste::MirrorProps(const SkeletonRecord& source) {
    for (const PastedPart& part : parts) {
        if (!IsPropPartId(part.source)) continue;
        // The index comes from the source, so a prop stays the same prop and only its place is
        // mirrored.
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

// A planted hand or foot is planted where it is now. Footsteps say themselves when feet stand.
void PosturePaste::HoldLimbsAs(const SkeletonRecord& source) {
    for (const PastedPart& part : parts) {
        if (!IsLimbPartId(part.target) || (!record.freeForm && IsLegGroupPartId(part.target))) continue;
        LimbRecord& limb = *GetLimbRecordOfPart(record, part.target);
        // Taken from the source side of the pair, so a mirrored foot is held as its opposite was.
        const LimbKeyRecord& held = GetLimbRecordOfPart(source, part.source)->current;
        CarryLimbState(held, limb.current);
        // Unjoined, so that it is planted at its present place and not at that of a key before it.
        limb.current.ikJoinedPivot = 0;
        Vec toEnd;
        GetLimbPivotWorldPosition(record, limb, limb.current.firstPivot, toEnd);
        TakeHold(record, limb);
        // Tells the keying which kind of key to set, an IK one if the copied blend is above zero.
        // KeyPosture clears the flag on the arms and legs afterwards.
        limb.newKeyKindSet = 1;
        limb.newKeyIsIK = held.ikBlend > 0;
    }
}

// Feet that are held stay so, but as they are turned now. Their keys don't look at the foot and its toes.
void PosturePaste::HoldFeetHere() {
    for (const PastedPart& part : parts) {
        if (!IsLegGroupPartId(part.target)) continue;
        LimbRecord& leg = *GetLimbRecordOfPart(record, part.target);
        if (leg.current.ikSpace == kObjectSpace) TakeHold(record, leg);
    }
}

// False when no keys may be set now. The posture stays.
bool PosturePaste::KeyPosture(const CopyInfo* copy, const SkeletonRecord& source) {
    if (!Animating() || record.figureMode || record.talentFigMode || !MaySetKeys(master, now)) return false;
    // Shortens the member itself, so that the steps below see nothing but the parts that are
    // keyed.
    const PartFlags flags = LeaveOutLockedLimbs(master, parts);
    if (parts.empty()) return false;
    // Otherwise the next keys of a limb that gets no key now would be changed as well.
    std::erase_if(holds, [&](const Hold& hold) { return !flags.Has(GetLimbPartId(record, *hold.limb)); });
    // Has to come before HoldLimbsAs, which leaves the legs out unless the record is in free form.
    if (HasNoFootsteps(master)) EnterFreeForm(master);

    // Standard parts are marked link by link and turned into link tracks all at once; the others
    // set their bits directly.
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
    // After SetKeysOnParts every key would look as if it had been there before.
    const LinkTrackMasks existing = RecordExistingKeys(record, parts, now);

    HoldFeetHere();
    if (copy && options.pasteMode == CopiedKeys && !record.layerBelow) HoldLimbsAs(source);
    LeaveNextKeysInPlace();
    // From here on the record holds an offset and no longer a whole posture, so whatever needs the
    // places of links has to come earlier.
    if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
    SetKeysOnParts(master, now, SetKeyAndUpdate, flags, masks, false);
    for (auto limbs : {record.Arms(), record.Legs()})
        for (LimbRecord& limb : limbs) limb.newKeyKindSet = 0;
    if (copy) ApplyPastedKeyParams(record, parts, existing, *copy, options.pasteMode, now);
    return true;
}

// Goes before the posture: whoever hears that a track has changed poses the rig by its keys, and so does a
// spine that begins elsewhere.
void PosturePaste::SetExtraTracks(const CopyInfo* copy) {
    if (copy) {
        // Keeps the posture as it stands before the tracks are pasted, so that it can be shown
        // again after others have posed the rig by its keys.
        const PresentPose edited(master);
        PasteExtraTracks(master, *copy, parts, options.Mirrors(), now);
        edited.Show(master);
    }
    // The old value is put back instead of false, as the rig may already be in the midst of being
    // posed.
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    EvaluateSubAnims(master, now);
    master.evaluation.beingPosed = wasBeingPosed;
}

// They come on top of the posture.
void PosturePaste::AddExtraTracks() {
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    RunForwardKinematics(record, true);
    ApplySubAnimsToPosture(master, now);
    master.evaluation.beingPosed = wasBeingPosed;
}

void PosturePaste::ShowPosture(bool isKeyed) {
    // After keying, the record may hold a layer's offset, and the keys needn't give just what was
    // pasted, so the posture is taken from them.
    if (isKeyed) {
        EvaluatePosture(record, now);
        RunForwardKinematics(record, true);
    }
    if (record.figureMode || record.talentFigMode) {
        if (!record.scaledDisplay) UpdateAllNodeObjectScales(master, true);
        UpdateFootObjects(master);  // the ankles may be elsewhere
    }
    // An unkeyed posture gets back here what was taken off at the start of Run.
    if (!isKeyed && !record.figureMode) AddExtraTracks();
    // With keys, the record and the stored evaluation count as out of date. Without them the
    // posture is valid for this time and marked as edited, since no key could bring it back.
    record.evaluatedAtTime = !isKeyed;
    master.evaluation.evalValid = master.evaluation.isEdited = !isKeyed;
    master.evaluation.evalTime = now;
    isKeyed ? TellRigChanged(master, RigChange::Motion) : TellPosedRigChanged(master, RigChange::Motion);
    GetCOREInterface()->Redraw(now);
}

}  // namespace

void PastePostureOnto(KavMaster& rig, const SkeletonRecord& source, const std::vector<PastedPart>& parts,
                      const PasteOptions& options, const CopyInfo* copy) {
    PosturePaste(rig, options, parts).Run(source, copy);
}

}  // namespace kavel
