#include "kavel/plugin/layers/layer_collapse.h"

#include <algorithm>
#include <set>

#include "kavel/engine/editing/collapsed_layer.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/keyed_footsteps.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"

namespace kavel {
namespace {

constexpr int kParts[] = {part::RightLeg, part::LeftLeg, part::RightArm,   part::LeftArm,
                          part::Spine,    part::Tail,    part::Pony1,      part::Pony2,
                          part::Prop1,    part::Prop2,   part::Prop3,      part::Head,
                          part::Pelvis,   part::Turn,    part::Horizontal, part::Vertical};

class LayerBaking {
  public:
    LayerBaking(SkeletonRecord& layer, SkeletonRecord& baked, KavMaster* master)
        : layer(layer), below(*layer.layerBelow), baked(baked), master(master) {
        CopyFigureWithMotion(baked, below);
    }

    // Keys the baked record wherever the source has a key. Of the layer's own keys the parts are noted.
    void KeyAtTimesOf(const SkeletonRecord& source);
    // A hand or foot that the layer's keys take off its place is no longer planted there.
    void LetGoOfLeftPivots();

    SkeletonRecord& GetResult() { return baked; }
    const std::set<int>& GetPartsOfLayer() const { return partsOfLayer; }

  private:
    void KeyPart(int part, int time, LinkTrackSet linkTracks, bool isKeyOfLayer);
    void TakePosture();
    void TakeCurves(int part);
    bool LeavesPivot(int part, int key);

    SkeletonRecord& layer;
    SkeletonRecord& below;
    SkeletonRecord& baked;
    KavMaster* master;
    std::set<int> partsOfLayer;
};

// A limb that a layer solves by itself: its keys there are no offsets.
bool HasPosesOfItsOwn(const SkeletonRecord& layer, int part) {
    const LimbRecord& limb = *GetLimbRecordOfPart(layer, part);
    return layer.layerBelow && limb.retargetState && !limb.keys.records.empty();
}

// What the record below has to hold to show by itself what both show now.
void LayerBaking::TakePosture() {
    DiffSkeletonPostures(layer, below, layer);
    AddSkeletonPostures(below, layer, baked);
    if (below.layerBelow) DiffSkeletonPostures(baked, *below.layerBelow, baked);
    RunForwardKinematics(baked, false);
}

// A head that only the body moves goes on following its target once the layer is gone.
bool TurnsHead(const SkeletonRecord& offsets) {
    return !offsets.headKeys.records.empty() && !QuatNearlyEqual(offsets.headCurrent.rotation, Rotation());
}

// Of two keys at the time. In the space of what holds the limb its place stays the same, wherever the body
// is.
void CopyHold(const LimbRecord& from, LimbRecord& to, int time) {
    const LimbKeyRecord& held = from.keys.records[from.keys.track->FindKeyAtOrBeforeTime(time)];
    LimbKeyRecord& key = to.keys.records.Edit(to.keys.track->FindKeyAtOrBeforeTime(time));
    key.ikTarget = held.ikTarget;
    key.firstPivot = held.firstPivot;
    key.secondPivot = held.secondPivot;
    key.pose.orientation = held.pose.orientation;
    CopyLimbKeyIKFields(to, from, time);
}

void LayerBaking::KeyPart(int part, int time, LinkTrackSet linkTracks, bool isKeyOfLayer) {
    LimbRecord* limb = GetLimbRecordOfPart(baked, part);
    if (limb && master) UpdateIKObjectMatrices(*master, time);
    EvaluatePosture(layer, time);

    if (!limb) {
        if (part == part::Vertical) baked.verticalCurrent = below.verticalCurrent;
        TakePosture();
        if (part == part::Head) {
            const bool goesOn = !below.layerBelow && !TurnsHead(layer);
            baked.headCurrent.headBlend = goesOn ? below.headCurrent.headBlend : 0;
        }
        if (part == part::Horizontal &&
            !below.horizontalKeys.records.empty())  // layers leave the balance alone
            baked.horizontalCurrent.balanceFactor = GetBalanceFactor(below, time);
        SetPartKeyAtTime(baked, part, time, SetKeyOnly, linkTracks);
        // Only a base record has its body balanced.
        HorizontalKeyList& path = baked.horizontalKeys;
        if (part == part::Horizontal && below.layerBelow)
            path.records.Edit(path.track->FindKeyAtOrBeforeTime(time)).position = Vec(baked.comMatrix.origin);
        return;
    }

    const LimbRecord& limbBelow = *GetLimbRecordOfPart(below, part);
    limb->limbMatrix = limbBelow.limbMatrix;
    const LimbRecord& limbOfLayer = *GetLimbRecordOfPart(layer, part);
    const bool isSolvedOnLayer = HasPosesOfItsOwn(layer, part);
    if (isSolvedOnLayer || HasPosesOfItsOwn(below, part)) {
        limb->retargetState = 1;
        if (isSolvedOnLayer && !isKeyOfLayer) {  // the layer's keys take their place
            if (below.layerBelow) limb->keys.Clear();
            return;
        }
        limb->current = limbOfLayer.current;
        SetPartKeyAtTime(baked, part, time, SetKeyOnly, linkTracks);
        if (isSolvedOnLayer) CopyHold(limbOfLayer, *limb, time);
        return;
    }
    limb->current = limbBelow.current;
    TakePosture();
    TakeEndOrientation(*limb);
    SetPartKeyAtTime(baked, part, time, SetKeyOnly, linkTracks);
    CopyLimbKeyIKFields(*limb, limbBelow, time);
}

// Keys that lead the motion in their own way do so below, too.
void LayerBaking::TakeCurves(int part) {
    const KeyTrack& own = *GetPartKeyTrack(layer, part);
    const KeyTrack& former = *GetPartKeyTrack(below, part);
    KeyTrack& track = *GetPartKeyTrack(baked, part);
    const int linkTracks = track.separateTracks ? track.linkTrackCount : 1;
    for (int i = 0; i < own.GetNumKeys(); ++i) {
        const int time = own.keys[i].time;
        if (!track.HasKeyAtTime(time) || former.HasKeyAtTime(time)) continue;
        const int key = track.FindKeyAtOrBeforeTime(time);
        for (int l = 0; l < linkTracks; ++l) {
            if (!own.separateTracks || own.IsKeyInLinkTrack(i, l))
                track.LinkKeyTCB(key, l) = own.GetLinkKeyTCB(i, l);
        }
    }
}

void LayerBaking::KeyAtTimesOf(const SkeletonRecord& source) {
    const bool isLayer = &source == &layer;
    const auto keyPart = [&](int part) {
        const KeyTrack* track = GetPartKeyTrack(source, part);
        if (!track || track->keys.empty() || !PartExists(layer, part)) return;
        // A key of a track that all links share is one of every link.
        const bool isSeparate = track->separateTracks && GetPartKeyTrack(baked, part)->separateTracks;
        const LinkTrackSet all = GetPartAllLinkTracksMask(baked, part);
        for (const Key& key : track->keys)
            KeyPart(part, key.time, isSeparate ? key.linkTracks : all, isLayer);
        if (!isLayer) return;
        TakeCurves(part);
        partsOfLayer.insert(part);
        if (IsArmGroupPartId(part)) partsOfLayer.insert(part | 2);  // the fingers
    };
    for (int part : kParts) keyPart(part);
    for (int i = 0; i < GetXtraCount(layer); ++i) keyPart(XtraIndexToId(i));
}

// By its own offset: when only the body is moved, planted feet go back to their places.
bool LayerBaking::LeavesPivot(int part, int key) {
    constexpr float STAYS = 0.001f;  // of the limb's length
    const LimbKeyList& keys = GetLimbRecordOfPart(baked, part)->keys;
    const LimbKeyRecord& pivot = keys.records[key - 1];
    Vec offsets[2], places[2];
    for (int i : {0, 1}) {
        const int time = keys.track->keys[key - 1 + i].time;
        if (master) UpdateIKObjectMatrices(*master, time);
        EvaluatePosture(layer, time);
        for (SkeletonRecord* record : {&below, &layer}) {
            const float sign = record == &layer ? 1.f : -1.f;
            LimbRecord& limb = *GetLimbRecordOfPart(*record, part);
            RunForwardKinematics(*record, false);
            offsets[i] += limb.current.endPosition * sign;
            places[i] += GetPivotOf(limb, pivot) * sign;
        }
    }
    const float stays = STAYS * GetLimbRecordOfPart(baked, part)->totalLength;
    return Distance(offsets[0], offsets[1]) > stays && Distance(places[0], places[1]) > stays;
}

void LayerBaking::LetGoOfLeftPivots() {
    for (int part : kLimbs) {
        if (GetLimbRecordOfPart(layer, part)->keys.records.empty() || HasPosesOfItsOwn(layer, part)) continue;
        auto& keys = GetLimbRecordOfPart(baked, part)->keys.records;
        for (int key = 1; key < int(keys.size()); ++key)
            if (keys[key].ikJoinedPivot && LeavesPivot(part, key)) keys.Edit(key).ikJoinedPivot = 0;
    }
}

// Gives the layer below keys that show what both do. Answers which parts of the upper one have any.
std::set<int> BakeIntoLayerBelow(SkeletonRecord& layer, KavMaster* master) {
    SkeletonRecord& below = *layer.layerBelow;
    LayerBaking baking(layer, GetWorkRecord(WorkRecord::LayerCollapse), master);
    SkeletonRecord& baked = baking.GetResult();
    {
        const SuspendedTangents suspended(baked);  // all keys have theirs
        baking.KeyAtTimesOf(below);
        baking.KeyAtTimesOf(layer);
    }
    if (!below.layerBelow) baking.LetGoOfLeftPivots();
    CopySkeletonRecord(below, baked);
    for (int limb : kLimbs)
        GetLimbRecordOfPart(below, limb)->retargetState = GetLimbRecordOfPart(baked, limb)->retargetState;
    MakeRotationsContinuous(below);
    return baking.GetPartsOfLayer();
}

// Which has handles, held limbs and footsteps, too.
void CollapseIntoBase(SkeletonRecord& layer, KavMaster* master) {
    SkeletonRecord& base = *layer.layerBelow;
    const bool getsFirstKeys = !base.freeForm && base.footsteps.count == 0;
    if (getsFirstKeys) base.freeForm = base.footsteps.allFreeForm = 1;  // else it moves on footsteps only
    int first = 0, last = 0;  // of this layer: others may go on for longer above it
    if (GetKeyRange(layer, &first, &last)) StandUntil(base, last);
    const WithoutNewFootsteps own(base);
    const std::set<int> parts = BakeIntoLayerBelow(layer, master);
    {
        const SuspendedTangents suspended(base);
        const auto recomputeTangents = [&](bool ofLimbs) {
            for (int part : parts)
                if ((IsArmGroupPartId(part) || IsLegGroupPartId(part)) == ofLimbs)
                    RecomputePartTangents(base, part, false);
        };
        recomputeTangents(false);
        // Held limbs stay where the layer had them, though the body goes another way between its keys now.
        // The second time finds limbs that hang on limbs in place.
        for (int i = 0; i < 2; ++i) ResetAllLimbKeys(base, master);
        recomputeTangents(true);
    }
    FollowCollapsedLayer(base, GetMocapImport());
}

}  // namespace

void KeyLayeredPostureOntoScratch(SkeletonRecord& layer, KavMaster* master) {
    if (!layer.layerBelow || CountKeys(layer) == 0) return;
    if (master) EndAnchors(*master);  // what they show at all times would be keyed
    SkeletonRecord& below = *layer.layerBelow;
    if (below.layerBelow)
        BakeIntoLayerBelow(layer, master);
    else
        CollapseIntoBase(layer, master);
    RecomputeAllPropKeyOffsets(below);
}

void CopyLimbKeyIKFields(LimbRecord& destination, const LimbRecord& source, int time) {
    if (destination.keys.records.empty() || source.keys.records.empty()) return;
    const KeyTrack& track = *source.keys.track;
    const int last = track.GetNumKeys() - 1, before = track.FindKeyAtOrBeforeTime(time);
    const int next = track.HasKeyAtTime(time) ? before : std::min(track.FindKeyAfterTime(time), last);
    const LimbKeyRecord& from = source.keys.records[before];
    LimbKeyRecord& to = destination.keys.records.Edit(destination.keys.track->FindKeyAtOrBeforeTime(time));
    // Between a key that holds the limb and one that doesn't nothing does.
    const bool letsGo = next != before && source.keys.records[next].ikSpace != from.ikSpace;
    CarryLimbState(from, to);
    if (letsGo) to.ikBlend = to.ikSpace = 0;
    to.ikJoinedPivot = !letsGo && source.keys.records[next].ikJoinedPivot;
}

}  // namespace kavel
