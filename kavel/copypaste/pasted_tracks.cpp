/*
 * Replaces tracks of a rig by those of a copy. A clone of the copied rig is fitted to this one and
 * then goes one of three ways: its tracks are taken over as they are, a whole motion on a layer
 * becomes offsets, and a copied layer on a base is added to what moves there. Parts are sorted
 * first, as limbs are set from the body and props from the hands. Digits without their limb go a
 * way of their own, since they share its keys. Link tracks, footsteps, prop offsets and the motion
 * range are brought up to date at the end.
 */
#include "kavel/copypaste/pasted_tracks.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>
#include <vector>

#include "kavel/copypaste/copied_extra_tracks.h"
#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/fitted_copy.h"
#include "kavel/copypaste/offset_tracks.h"
#include "kavel/copypaste/track_copies.h"
#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/editing/free_form.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/keytools/separate_tracks.h"
#include "kavel/keytools/shown_motion.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/layers/layer_collapse.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/workbench/window/workbench_window.h"

namespace kavel {
namespace {

// The parts are a copy of the caller's list and change on the way: they are sorted, filtered by
// the options, parted from lone digits and, for offsets, widened to whole tracks. Each step sees
// what the ones before it left.
class TrackPaste {
  public:
    TrackPaste(KavMaster& master, const PasteOptions& options, const std::vector<PastedPart>& parts)
        : master(master), record(*master.records.record), options(options), parts(parts) {}

    void Run(const CopyInfo& copy);

  private:
    void TakeTracks(const CopyInfo& copy);
    void LetGoOfLostObjects(SkeletonRecord& motion);
    void TakeTrack(SkeletonRecord& motion, const PastedPart& part);
    void TakeSeparateTracks(const SkeletonRecord& motion, const PastedPart& part);
    std::vector<PastedPart> SplitOffLoneDigits();
    void TakeDigits(SkeletonRecord& motion, const PastedPart& part, bool isOfLayer);
    void TakeAsOffsets(SkeletonRecord& motion);
    void AddOffsets(SkeletonRecord& motion, const std::vector<PastedPart>& digits);
    bool BodyMovesAs(SkeletonRecord& motion, const PastedPart& part);  // at the keys of the part
    void MirrorPropKeys(SkeletonRecord& motion, int prop);

    KavMaster& master;
    SkeletonRecord& record;
    const PasteOptions& options;
    std::vector<PastedPart> parts;
};

// Compares the whole matrix, turn and place, and stops at the first difference. A part without
// keys counts as moving alike, but it must have a track. Both records stay posed at the last time
// looked at, so a caller can't count on their earlier posture.
bool TrackPaste::BodyMovesAs(SkeletonRecord& motion, const PastedPart& part) {
    constexpr float SAME_PLACE = 0.01f;
    for (const Key& key : GetPartKeyTrack(motion, part.source)->keys) {
        EvaluatePosture(record, key.time);  // the body leans by its spine
        EvaluatePosture(motion, key.time);
        for (int i = 0; i < 16; ++i)
            if (std::abs(record.comMatrix[i] - motion.comMatrix[i]) > SAME_PLACE) return false;
    }
    return true;
}

void TrackPaste::MirrorPropKeys(SkeletonRecord& motion, int prop) {
    // Goes through the rig's own list and reads the motion's record of the same index, so the
    // track must have been copied before.
    PropKeyList& list = record.props[prop].keys;
    for (std::size_t i = 0; i < list.records.size(); ++i) {
        // Objects that hold limbs are put in their place for this time first, since the hands, and
        // with them the props, depend on them.
        UpdateIKObjectMatrices(master, list.track->keys[i].time);
        for (SkeletonRecord* posed : {&record, &motion}) {
            EvaluatePosture(*posed, list.track->keys[i].time);
            RunForwardKinematics(*posed, false);
        }
        list.records.Edit(i) = MirrorPropOnto(record, motion, motion.props[prop].keys.records[i]);
    }
    // A quaternion and its negative are the same turn, but between keys of opposite sign the way
    // would be the long one round.
    list.EnforceQuatContinuity();
}

void TrackPaste::LetGoOfLostObjects(SkeletonRecord& motion) {
    for (const PastedPart& part : parts) {
        const LimbRecord* limb = GetLimbRecordOfPart(record, part.target);
        // Parts that are no limbs have nothing to let go of, and limbs that find their object in
        // this rig keep their keys.
        if (!limb || GetIKObject(master, GetLimbPartId(record, *limb))) continue;
        // The object is looked for by the target, but the keys are changed in the motion, by the
        // source.
        ClearLostObjectKeys(motion, motion, part.source,
                            [&](int time) { return GetWayOfExtraTracks(master, part.target, time); });
    }
}

// Limbs share their keys with their digits, and the head with the neck.
void TrackPaste::TakeSeparateTracks(const SkeletonRecord& motion, const PastedPart& part) {
    // Gives the target the setting of the copied part, and does nothing where the two agree
    // already.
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

void TrackPaste::TakeTrack(SkeletonRecord& motion, const PastedPart& part) {
    // Comes first, so that the rig's keys are divided among links as the copied ones are when
    // these arrive.
    TakeSeparateTracks(motion, part);
    int order = 0, newOrder = 0;
    // Noted before the copy, which may bring another rotation mode or axis order with it.
    const int mode = GetPartRotationSettings(record, part.target, &order);
    LimbRecord* limb = GetLimbRecordOfPart(record, part.target);
    const bool isByItself = limb && !GetIKObject(master, GetLimbPartId(record, *limb));  // follows no object
    // The order of the cases counts. Xtras go by their chain. On a base, a limb whose body moves
    // otherwise takes the keys and has them reset. One that follows no object takes them
    // unchanged. The rest, and with it all that is mirrored, goes through CopyPartTrack.
    // BodyMovesAs stands last in its condition because it poses both rigs at the part's keys.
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
    // Curves are labelled by mode and axis order, so a change of either makes the old labels
    // wrong.
    if (isOtherMode) RelabelPartCurves(master, part.target);
}

// Those whose limb isn't pasted. One link stands for its digit.
std::vector<PastedPart> TrackPaste::SplitOffLoneDigits() {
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
        // With three links to a digit, the sets are links 0 to 2, 3 to 5 and so on. A part that
        // names link 4 alone gets 3, 4 and 5.
        for (int first = 0; first < kMaxLinks; first += links) {
            const LinkSet digit = LinkSet::First(first + links) - LinkSet::First(first);
            if (part.links.Meets(digit)) part.links |= digit;
        }
    }
    return digits;
}

// Their keys are those of the limb, which goes on moving as it did.
void TrackPaste::TakeDigits(SkeletonRecord& motion, const PastedPart& part, bool isOfLayer) {
    // A set, because the copy and the rig may have keys at the same time. The rig's own times are
    // needed too, or its old values would stay between the copied ones.
    std::set<int> times;
    const auto takeTimes = [&](const SkeletonRecord& rig, int digits) {
        // Worked out for each rig by itself, as the same link may lie in another link track there.
        // Only the rig's result is used for keying.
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
        EvaluatePosture(motion, time);
        EvaluatePosture(record, time);
        // A copied layer holds offsets, so the record becomes one before the digits are put in. A
        // whole posture goes in first and is differenced afterwards. There is a layer below in the
        // first case, since TakeTracks sends a copied layer on a base through AddOffsets.
        if (isOfLayer) DiffSkeletonPostures(record, *record.layerBelow, record);
        PastePart(record, motion, part, options);
        if (!isOfLayer) {
            RunForwardKinematics(record, true);
            if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
        }
        SetPartKeyAtTime(record, part.target, time, SetKeyOnly, linkTracks);
    }
    // The keys were set one by one, so neighbouring rotations may differ in sign.
    MakeRotationsContinuous(record);
}

void TrackPaste::TakeAsOffsets(SkeletonRecord& motion) {
    // Replaces the member, so the footstep update in TakeTracks hears of the added companions too.
    parts = FindWholeTracks(record, motion, parts, options.Mirrors());
    KeyOffsets(record, motion, parts, [&](int time) {
        EvaluatePosture(motion, time);
        RunForwardKinematics(motion, false);
        // Twice, for parts that hang from others which the first pass places after them.
        for (int pass = 0; pass < 2; ++pass)
            for (const PastedPart& part : parts) PastePart(record, motion, part, options);
        // The places of links are measured right after this callback, so they must be up to date
        // when it returns.
        RunForwardKinematics(record, true);
    });
}

// The base goes on moving, with what the copied layer added to its own. Digits come without their limb.
void TrackPaste::AddOffsets(SkeletonRecord& motion, const std::vector<PastedPart>& digits) {
    // A passing layer on top of the rig, freed at the end of the function. What it adds reaches
    // the rig through the last call.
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
            EvaluatePosture(motion, key.time);
            // Without this the posture of the key before would still be in the layer and could get
            // into the next one.
            ResetSkeletonPosture(*layer);
            PastePart(*layer, motion, part, options);
            SetPartKeyAtTime(*layer, part.target, key.time, SetKeyOnly,
                             GetPartAllLinkTracksMask(*layer, part.target));
        }
    }
    KeyLayeredPostureOntoScratch(*layer, &master);
}

void TrackPaste::TakeTracks(const CopyInfo& copy) {
    // A clone, because clearing lost objects and fitting both change it, while the copy has to
    // stay as it is.
    const std::unique_ptr<SkeletonRecord> motion = copy.CloneRig();
    LetGoOfLostObjects(*motion);  // while its keys still are as they were copied
    FitMotion(*motion, record, copy.isOfLayer);
    if (HasNoFootsteps(master)) EnterFreeForm(master);
    // Without footsteps nothing flies by itself.
    if (record.footsteps.count == 0 && !FindAirbornePeriods(*motion).empty()) WalkWithoutFootsteps(*motion);
    // From here on, parts that the options shut out are neither keyed nor reported as changed.
    std::erase_if(parts, [this](const PastedPart& part) { return !options.Includes(part.source); });
    const std::vector<PastedPart> digits = SplitOffLoneDigits();
    const bool addsOffsets = !record.layerBelow && copy.isOfLayer;
    // A whole motion on a layer has to become offsets, and a layer on a base has to be added. In
    // the two cases left, base on base and layer on layer, both sides hold the same kind of keys,
    // and the tracks are taken directly.
    if (record.layerBelow && !copy.isOfLayer) {
        TakeAsOffsets(*motion);
    } else if (addsOffsets) {
        AddOffsets(*motion, digits);
    } else {
        for (const PastedPart& part : parts) TakeTrack(*motion, part);
    }
    // AddOffsets has dealt with the digits already.
    if (!addsOffsets)
        for (const PastedPart& part : digits) TakeDigits(*motion, part, copy.isOfLayer);
    // The digits come back into the list so that they are among the changed parts below.
    parts.insert(parts.end(), digits.begin(), digits.end());
    SyncLinkTrackCounts(record);

    if (record.footsteps.count == 0) record.freeForm = record.footsteps.allFreeForm = 1;
    std::vector<int> changed;
    for (const PastedPart& part : parts) changed.push_back(part.target);
    // This and the two calls after it read the finished tracks, so they follow all the ways above.
    UpdateFootstepsAfterTrackEdit(record, GetMocapImport(), changed);
    RecomputeAllPropKeyOffsets(record);
    UpdateMotionRange(record);
}

void TrackPaste::Run(const CopyInfo& copy) {
    // Held limbs are set from the body, and props from the hands.
    const auto orderOf = [](const PastedPart& part) {
        // Props are tested first and get 2, ids up to RightToes get 1, and the rest gets 0 and
        // goes first. The sort is stable, so the caller's order holds within each group.
        return IsPropPartId(part.source) ? 2 : part.source <= part::RightToes ? 1 : 0;
    };
    std::stable_sort(parts.begin(), parts.end(), [&](auto& a, auto& b) { return orderOf(a) < orderOf(b); });
    // Done before the block below, in which the extra tracks are off.
    if (!record.figureMode)
        PasteExtraTracks(master, copy, parts, options.Mirrors(), GetCOREInterface()->GetTime());
    {
        // Lives as long as this block, so the tracks are taken with the rig's own figure, and it
        // ends before the changed motion is shown.
        const WithoutExtraTracks ownFigure(master);
        TakeTracks(copy);
    }
    UpdateWorkbenchButtons();
    ShowChangedMotion(master);
}

}  // namespace

void PasteTracksOnto(KavMaster& rig, const CopyInfo& copy, const std::vector<PastedPart>& parts,
                     const PasteOptions& options) {
    TrackPaste(rig, options, parts).Run(copy);
}

}  // namespace kavel
