// The last transform once more, at every selected key of the parts that it changed.
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/transforms/transform_setting.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

constexpr bool IsMovablePart(int part) {
    return IsLimbPartId(part) || part == part::Vertical || part == part::Horizontal;
}

// A part without a counterpart gives itself, so opposite != part tells the caller that the part is
// one of a pair.
int OppositeOf(int part) {
    const int opposite = GetOppositePartId(part);
    return opposite < 0 ? part : opposite;
}

}  // namespace

// Replays the stored transform as a relative change on each selected key's own posture, then keys
// the result. Returns 1 when at least one key was set, otherwise 0, and then the undo step is
// dropped.
int KavMaster::SetMultipleKeys() {
    if (!MayKeyInCurrentMode(*this, true)) return 0;
    SkeletonRecord& record = *records.record;
    const int now = GetCOREInterface()->GetTime();
    // A copy, so that what is written to edits during the replays can't change the transform that
    // is repeated.
    const PartTransformRecord last = edits.lastMove;
    const bool isMove = last.command == PartTransformRecord::MOVE;
    WaitCursor wait;
    theHold.Begin();
    SaveUndo(*this, 0);
    edits.multipleKeys = 1;

    bool anyKeyed = false, bodyKeyed = false, limbKeyed[part::LeftLeg + 2] = {};
    const auto setKeysOf = [&](int part) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        const int links = CountAllLinks(*this, part), opposite = OppositeOf(part);
        // The other side counts too: when the left arm was moved, selected keys of the right arm
        // are changed as well.
        const auto wasMoved = [&](int link) {
            return GetLinkState(*this, part, link) || GetLinkState(*this, opposite, link);
        };
        bool isConcerned = false;
        for (int link = 0; link < links; ++link) isConcerned |= wasMoved(link);
        if (!isConcerned || !track || !MayKeyLimbOnLayer(*this, part, true)) return;

        for (int i = 0; i < track->GetNumKeys(); ++i) {
            if (!track->IsKeySelectedInAnyLinkTrack(i)) continue;
            const int time = track->keys[i].time;
            // The posture must be that of the key's time before the relative change is applied. A
            // change of +2 turns keys of 5 and 8 into 7 and 10, not both into the same value.
            EvaluateForKeysOf(part, record, *this, time);
            // With 4 links, a move of a paired part runs only for link 3, whether or not that link
            // was the one touched. Otherwise all links are gone through and those that weren't
            // moved are skipped.
            const int firstLink = isMove && opposite != part ? links - 1 : 0;  // a limb moves by its end
            for (int link = firstLink; link < links; ++link) {
                if (firstLink == 0 && !wasMoved(link)) continue;
                // Made anew for each link, since the call gets a record that it could change.
                PartTransformRecord again = last;
                SetPartValue(*this, part, link, time, again, 0, METHOD_RELATIVE, nullptr);
            }
            // The order matters: the extra tracks' share comes off the whole posture first, then
            // on a layer only the difference to the layer below is left, and that is what the key
            // stores.
            TakeExtraTracksOff(*this, {part}, time);
            if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
            SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, track->keys[i].linkTracks);
            anyKeyed = true;
            int limb = 0, digits = 0;
            if (GetLimbGroupParts(part, &limb, &digits)) limbKeyed[limb] = true;
            if (part == part::Spine || part == part::Pelvis || IsBodyTrackPartId(part)) bodyKeyed = true;
        }
    };
    for (int part = -1; NextPartId(record, part);)
        if (!isMove || IsMovablePart(part)) setKeysOf(part);

    // A changed body shifts the limbs that hang on it, so the keys of all limbs are brought up to
    // date. Without that, only limbs that got keys themselves are reset.
    if (bodyKeyed) {
        UpdateAllIKObjectKeys(*this);
    } else {
        for (int limb : kRightLimbsFirst)
            if (limbKeyed[limb]) ResetLimbKeys(this, record, *GetLimbRecordOfPart(record, limb), false);
    }
    if (anyKeyed) {
        theHold.Accept(LoadResourceCStr(text::SetMultipleKeysUndo).Data());
    } else {
        theHold.Cancel();
    }

    // Stays set until the limbs are done and the undo step is closed. The redraw below goes back
    // to the user's time, since the loop evaluated the rig at the keys' times.
    edits.multipleKeys = edits.editedDuringDrag = 0;
    if (anyKeyed) TellRigChanged(*this, RigChange::Motion);
    GetCOREInterface()->Redraw(now);
    return anyKeyed;
}

}  // namespace kavel
