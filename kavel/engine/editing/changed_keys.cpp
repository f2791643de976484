/*
 * Brings body, legs and footsteps together again after keys were changed, with a function for each
 * kind of change. Depending on what was touched, footsteps are found anew from the keys, keys are
 * noted where they lie on the footsteps, or the motion is recomputed over footsteps that stay.
 * Order matters: what the keys say now has to be noted before the motion is laid out from it, or
 * they would go back to where they were.
 */
#include "kavel/engine/editing/changed_keys.h"

#include <algorithm>

#include "kavel/engine/editing/footstep_changes.h"
#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/editing/renewal/renewed_gait.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/held_leg_keys.h"
#include "kavel/engine/gait/settled_motion.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/own_figure.h"

namespace kavel {
namespace {

// Keys retime no foot that has a single footstep. One of those that hold it there then goes back.
bool IsStepEdgeDragged(const SkeletonRecord& record, int part) {
    if (part != part::LeftLeg && part != part::RightLeg) return false;
    const LimbKeyList& keys = GetLimbRecordOfPart(record, part)->keys;
    for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        const int phase = keys.records[i].footstepPhase;
        if (key.selected && (key.ikKind == HoldsSliding || key.ikKind == HoldsPlanted) &&
            (phase == TouchDown || phase == LiftOff))
            return true;
    }
    return false;
}

// Where the footsteps behind come earlier now, in place of the time that was cut out.
ChangedStrides FindClosedStrides(const FootprintTrack& former, const FootprintTrack& now) {
    // The first footstep that starts at another time begins the change. With former starts 0, 20,
    // 40, 60 and now 0, 20, 30, 50 that is index 2, and the span is {1, 2, 30, 30}. If the starts
    // agree as far as both tracks go, there is nothing to close.
    int next = 0;
    const int last = std::min(now.count, former.count) - 1;
    while (next <= last && now.EntryOf(next).start == former.EntryOf(next).start) ++next;
    if (next > last) return {};
    for (int side : {0, 1}) {  // else one foot alone walks on earlier
        const StepList &steps = now.sideLists[side], &formerSteps = former.sideLists[side];
        if (!steps.empty() && !formerSteps.empty() && steps.back().End() >= formerSteps.back().End())
            return {};
    }
    const int landed = now.EntryOf(next).start;
    return {.span = {std::max(next - 1, 0), next, landed, landed}, .closesGap = true};
}

}  // namespace

void FollowRetimedKeys(SkeletonRecord& record, int draggedPart, const FootstepSearchSettings& search) {
    const OnOwnFigure own(record);
    FootprintTrack& footsteps = record.footsteps;
    // A copy from before the update, as the end times and starts are compared with it at the end.
    const FootprintTrack former = footsteps;
    const bool mayGoBack = IsStepEdgeDragged(record, draggedPart);
    UpdateAnimationAfterFootstepEdit(record, search, false);
    // Keys go where they are noted among the footsteps: first it is noted where they were dragged.
    footsteps.SaveTransitions();
    // When a key at the edge of a stand was dragged, the new phases aren't recorded, so the
    // changes applied next put it back to its noted place.
    if (!mayGoBack) RecordKeyFootstepPhases(record);
    ApplyFootstepChanges(record, {.last = footsteps.count - 1, .bodyStays = true});
    // Time can only have been cut out if the motion on footsteps ends earlier than before.
    if (footsteps.GetEndTime() >= former.GetEndTime()) return;
    const ChangedStrides closed = FindClosedStrides(former, footsteps);
    if (closed.closesGap) RenewGait(record, closed);
}

void FollowBodyKeys(SkeletonRecord& record) {
    RefitComKeysToFootsteps(record);  // else they would go back
    UpdateFootstepMotion(record);
}

void FollowLegKeys(SkeletonRecord& record, const FootstepSearchSettings& search, std::optional<int> keyedAt) {
    if (record.freeForm || record.footsteps.count == 0) return;
    UpdateAnimationAfterFootstepEdit(record, search, false);
    UpdateActiveFootsteps(record);
    const bool isSettledLater = KeysSetTogether::FindOf(record);  // once for all of them
    // Without a time the footsteps are still found anew, but nothing settles on them.
    if (!keyedAt || IsFreeFormAtTime(record, *keyedAt) || isSettledLater) return;
    const OnOwnFigure own(record);
    SettleFootstepMotion(record, *keyedAt, *keyedAt);
}

void NoteChangedValue(SkeletonRecord& record, int part, int key) {
    // Heights are stored for the lowest layer only. The key is reported as posed for every part
    // and layer.
    if (part == part::Vertical && !record.layerBelow) StoreVerticalKeyHeights(record, key, key);
    TellPosed(record, part, key);
}

void StoreEditedLimbKey(SkeletonRecord& record, LimbRecord& limb, int key) {
    if (!IsLegLimb(limb)) return;
    // The side is told by address, so the limb has to be the record's own. A copy of the second
    // leg would count as the first.
    const int side = &limb == &record.legs[1];
    const bool followsFootsteps =
        !record.freeForm && !record.layerBelow && !record.footsteps.sideLists[side].empty();
    if (followsFootsteps && !IsHeldByIKObject(limb, limb.keys.records[key]))
        StoreLegKeyOnFootsteps(record, side, key);
}

void FollowPastedKeys(SkeletonRecord& record, int part, int from, int to) {
    // A change of the body's way updates the whole motion, whatever the times. Spine and legs
    // recompute only the pasted range, and other parts need nothing.
    if (part == part::Horizontal)
        UpdateFootstepMotion(record);
    else if ((part == part::Spine || part == part::LeftLeg || part == part::RightLeg) && !record.freeForm)
        RecomputeFootstepMotion(record, false, from, to);
}

void UpdateFootstepsAfterTrackEdit(SkeletonRecord& record, const FootstepSearchSettings& search,
                                   const std::vector<int>& parts) {
    if (record.freeForm || record.footsteps.count == 0 || record.footsteps.HasInactiveFootsteps()) return;
    bool feetMove = false, hipsMove = false;
    for (int part : parts) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        // A body track that has keys sets both flags, and the footsteps are found anew. An emptied
        // one only sets hipsMove: the footsteps stay, and the motion on them is recomputed.
        const bool isOtherWay = IsBodyTrackPartId(part) && track && track->GetNumKeys() > 0;
        feetMove |= IsLegGroupPartId(part) || isOtherWay;
        hipsMove |= part == part::Spine || part == part::Pelvis || IsBodyTrackPartId(part);
    }
    if (feetMove) {
        UpdateAnimationAfterFootstepEdit(record, search, true);
    } else if (hipsMove) {
        RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);
    }
    UpdateActiveFootsteps(record);
}

void NoteNewKeys(SkeletonRecord& record, const std::array<KeyTrack, 2>& formerLegs,
                 const KeyTrack& formerHeights) {
    if (record.freeForm || record.layerBelow) return;
    // New means that the former track had no key at that time. With keys at 0, 10, 20 before and
    // 0, 15, 20 now, only the one at 15 is noted; a changed value at 20 isn't.
    const auto forEachNew = [](const KeyTrack& track, const KeyTrack& former, const auto& note) {
        for (int key = 0; key < track.GetNumKeys(); ++key)
            if (!former.HasKeyAtTime(track.keys[key].time)) note(key);
    };
    for (int side = 0; side < 2; ++side)
        if (!record.footsteps.sideLists[side].empty())
            forEachNew(*record.legs[side].keys.track, formerLegs[side],
                       [&](int key) { StoreLegKeyOnFootsteps(record, side, key); });
    forEachNew(*record.verticalKeys.track, formerHeights,
               [&](int key) { StoreVerticalKeyHeights(record, key, key); });
    RefitComKeysToFootsteps(record);
    RecordKeyFootstepPhases(record);
}

void LetGoOfIKObject(SkeletonRecord& record, int part, bool hasNext) {
    ClearLimbObjectSpaceKeys(record, part);
    if (record.freeForm || record.layerBelow || !IsLegGroupPartId(part)) return;
    // The footstep keys of the legs are made again only if no other object takes over. The leg
    // keys are updated in both cases.
    if (!hasNext) RegenerateLegFootstepKeys(record);
    UpdateLegKeysFromFootsteps(record, 0, record.motionEndFrame);
}

void RemoveImpossibleKeys(SkeletonRecord& record, const Interval& usable) {
    // All lists are cleaned before the motion is recomputed once, so that it isn't built from keys
    // that are about to go.
    ForEachKeyList(record, [&usable](auto& list) {
        if (list.track) list.DeleteInvalidKeys(usable.Start(), usable.End(), true);
    });
    RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);
}

}  // namespace kavel
