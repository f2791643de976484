// Keys of many parts at one time, with everything that depends on them.
#include "kavel/plugin/keying/keys_on_parts.h"

#include <memory>
#include <optional>
#include <utility>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keying/standing_feet.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_working_set.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"

namespace kavel {
namespace {

// The body first, what hangs from it later. Xtras follow.
constexpr int KEY_ORDER[] = {
    part::Horizontal,  part::Vertical,     part::Turn,     part::Tail,      part::Neck,    part::Head,
    part::Pony1,       part::Pony2,        part::LeftArm,  part::RightArm,  part::LeftLeg, part::RightLeg,
    part::LeftFingers, part::RightFingers, part::LeftToes, part::RightToes, part::Spine,   part::Pelvis,
    part::Prop1,       part::Prop2,        part::Prop3,
};

// Flags of Xtras beyond those the record has are passed over.
template <typename Action>
void ForEachFlaggedPart(const SkeletonRecord& record, const PartFlags& parts, Action action) {
    for (int part : KEY_ORDER)
        if (parts.Has(part)) action(part);
    for (int i = 0; i < GetXtraCount(record); ++i)
        if (parts.Has(XtraIndexToId(i))) action(XtraIndexToId(i));
}

// Of two parts that share a track one is enough.
void DropSharedTracks(PartFlags& parts) {
    // The first of each pair wins if both are flagged: leg and toes become the leg. Toes alone
    // stay flagged.
    constexpr int PAIRS[][2] = {{part::LeftArm, part::LeftFingers},
                                {part::RightArm, part::RightFingers},
                                {part::LeftLeg, part::LeftToes},
                                {part::RightLeg, part::RightToes},
                                {part::Neck, part::Head}};
    for (const auto& [kept, dropped] : PAIRS)
        if (parts.parts[kept]) parts.parts[dropped] = 0;
}

// Asks for the limb and for its fingers or toes, since DropSharedTracks leaves one of the two and
// either stands for the limb.
bool HasLimb(const PartFlags& parts, int limb) {
    int digits = 0;
    return GetLimbGroupParts(limb, &limb, &digits) && (parts.Has(limb) || parts.Has(digits));
}

bool HasAny(const PartFlags& parts, std::initializer_list<int> ids) {
    for (int id : ids)
        if (parts.Has(id)) return true;
    return false;
}

// A foot that its key does not fully hold is in the air from now on. One that follows an object may stand on
// the ground without a hold.
void ReleaseFoot(LimbRecord& leg) {
    LimbKeyRecord& pose = leg.current;
    if (HasLimbIKObjectMatrix(leg) && pose.ikSpace == 0) return;
    const bool isHeld = pose.ikBlend >= 1 && pose.ikSpace == kObjectSpace;
    // A phase of InAir or above stays as it is.
    if (!isHeld && pose.footstepPhase < InAir) pose.footstepPhase = InAir;
}

// No key is left to hold such a limb, so it must not stay held in the current posture.
void ReleaseKeylessLimbs(SkeletonRecord& record) {
    for (auto limbs : {record.Arms(), record.Legs()}) {
        for (LimbRecord& limb : limbs) {
            if (!limb.keys.records.empty()) continue;
            limb.current.ikBlend = 0;
            limb.current.ikSpace = 0;
        }
    }
}

// Where their keys are on the footsteps: when the body gets its key, they go there.
void StoreFeetOnFootsteps(SkeletonRecord& record, const PartFlags& parts, int t) {
    // In free form there are no footsteps to put the feet on.
    if (IsFreeFormAtTime(record, t)) return;
    for (int side = 0; side < 2; ++side) {
        const LimbKeyList& keys = record.legs[side].keys;
        // Only a leg with a key exactly at t is stored, so the search below finds that key and not
        // an earlier one.
        if (!HasLimb(parts, kLegOfSide[side]) || !keys.track->HasKeyAtTime(t)) continue;
        const int key = keys.track->FindKeyAtOrBeforeTime(t);
        StoreEditedLimbKey(record, record.legs[side], key);
    }
}

}  // namespace

// With SetKeyAndUpdate this goes over the parts twice: first each gets a bare key, then each is
// set again with what follows from it. Other modes make the second pass alone. Setting a key and
// its follow-ups may leave another posture in the record, so the one saved at the start is put
// back between the steps, and each part is keyed from the same posture.
void SetKeysOnParts(KavMaster& rig, int t, int mode, const PartFlags& flagged, LinkTrackMasks& masks,
                    bool wholeChains) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    SkeletonRecord& posture = GetWorkRecord(WorkRecord::KeyedPosture);
    PartFlags parts = flagged;
    DropSharedTracks(parts);
    // For the first horizontal key in free form. It stands before the copy, so that the saved
    // posture has the 0 too and restoring doesn't bring the old factor back.
    if (record.freeForm && parts.Has(part::Horizontal) && record.horizontalKeys.records.empty())
        record.horizontalCurrent.balanceFactor = 0;
    CopyStructureAndPosture(posture, record, true);
    const auto restorePosture = [&] {
        CopyStructureAndPosture(record, posture, true);
        // The saved posture may hold limbs that have lost their last key by now, so each restore
        // has to release them again.
        if (mode != SetKeyAndUpdate) ReleaseKeylessLimbs(record);
    };

    const bool hasLegs = HasLimb(parts, part::LeftLeg) || HasLimb(parts, part::RightLeg);

    // First every part gets its key, since each key's follow-up looks at the whole motion.
    if (mode == SetKeyAndUpdate) {
        std::shared_ptr<const StandingFeet> standing;
        if (hasLegs) {
            // Where the feet stood before the edit, if the edit has left that. It is taken out, so
            // that a later call can't use it again. Otherwise the feet are read here, before the
            // first key changes the motion.
            standing = std::exchange(rig.edits.feetBefore, nullptr);
            if (!standing) standing = std::make_shared<const StandingFeet>(record, t);
            restorePosture();
        }
        ForEachFlaggedPart(record, parts, [&](int part) {
            const KeyTrack* track = GetPartKeyTrack(record, part);
            // Written to the caller's masks, so the second pass sets the same links.
            if (wholeChains && IsChainPartId(part) && track && track->separateTracks)
                *masks.Of(part) = GetSelectedLinkMask(rig, part, true, 1);
            // Asked before the key is set, since afterwards the track has one at t in either case.
            const bool isNew = track && !track->HasKeyAtTime(t);
            SetPartKeyAtTime(record, part, t, SetKeyOnly, masks.Get(part));
            if (isNew) TellHeld(record, part, t);
            // Setting the key may change these two values. They go into the saved posture, or the
            // restore below would put the old ones back.
            if (LimbRecord* limb = GetLimbRecordOfPart(posture, part)) {
                const LimbRecord& keyed = *GetLimbRecordOfPart(record, part);
                limb->current.ikJoinedPivot = keyed.current.ikJoinedPivot;
                limb->heldTime = keyed.heldTime;  // an anchor goes along to its new key
            }
            restorePosture();
        });
        // Comes after the loop, when the body and both legs have their keys.
        StoreFeetOnFootsteps(record, parts, t);
        if (standing) standing->StayUntilLifted(record);
        restorePosture();
    }
    // While this exists, UpdateIKKeyRun finds it by the record and hands over the solving of held
    // keys instead of doing it after each part. With legs it is left empty, and they are solved at
    // once.
    std::optional<KeysSetTogether> together;
    if (!hasLegs) together.emplace(record);  // those first get their places on the footsteps
    ForEachFlaggedPart(record, parts, [&](int part) {
        // Comes before ReleaseFoot, which asks whether the leg has the matrix of such an object.
        if (IsLimbPartId(part)) GetIKObjectTM(rig, t, part);
        if (IsLegGroupPartId(part)) ReleaseFoot(*GetLimbRecordOfPart(record, part));
        SetPartKeyAtTime(record, part, t, mode, masks.Get(part));
        // The head shares its track with the neck, whose control is told in its place.
        TellChanged(GetNodeControl(rig, part == part::Head ? part::Neck : part, 0));
        if (!GetLimbRecordOfPart(record, part))
            restorePosture();  // the motion was followed up at other times
        // All flagged limbs are gone through after each part, not just the part itself, since a
        // key of the body also moves what a held hand or foot has to reach from. In modes other
        // than SetKeyAndUpdate the key at t is not rewritten from the posture.
        for (int limb : kRightLimbsFirst) {
            if (HasLimb(parts, limb))
                UpdateIKKeyRun(rig, record, *GetLimbRecordOfPart(record, limb), t, mode != SetKeyAndUpdate);
        }
        restorePosture();
    });
    // Ended before the last restore, so that nothing done at its end can leave another posture in
    // the record.
    together.reset();
    restorePosture();

    // The legs' keys are not followed while either leg is anchored.
    const bool isAnchored = record.legs[0].holdFlag || record.legs[1].holdFlag;
    if (hasLegs && !isAnchored) {
        FollowLegKeys(record, GetMocapImport(), t);
        restorePosture();
    }
    // These parts carry the limbs, so keys held in the space of an object are brought up to date
    // once they have moved.
    if (HasAny(parts, {part::Spine, part::Vertical, part::Horizontal, part::Pelvis, part::Turn}))
        UpdateAllIKObjectKeys(rig);
    // The arms count here as well, the pelvis doesn't.
    if (HasAny(parts,
               {part::LeftArm, part::RightArm, part::Spine, part::Turn, part::Horizontal, part::Vertical}))
        RecomputeAllPropKeyOffsets(record);
    if (mode != SetKeyAndUpdate) LeaveFreeFormWithoutKeys(rig);
}

}  // namespace kavel
