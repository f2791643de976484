#include "kavel/plugin/layers/layer_collapse.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <set>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/key_setting.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/airborne_dynamics.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/work_records.h"
#include "kavel/mocap/key_reduction.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"

namespace kavel {
namespace {

// Limbs come first; the place of the body is keyed when its spine is.
constexpr int kParts[] = {part::RightLeg, part::LeftLeg, part::RightArm,   part::LeftArm,
                          part::Spine,    part::Tail,    part::Pony1,      part::Pony2,
                          part::Prop1,    part::Prop2,   part::Prop3,      part::Head,
                          part::Pelvis,   part::Turn,    part::Horizontal, part::Vertical};

bool MovesFeet(int part) {
    return IsLegGroupPartId(part) || IsBodyTrackPartId(part) || part == part::Pelvis || part == part::Spine;
}

class LayerBaking {
  public:
    LayerBaking(SkeletonRecord& layer, SkeletonRecord& baked, KavMaster* master)
        : layer(layer), below(*layer.layerBelow), baked(baked), master(master) {
        CopyStructureAndPosture(baked, below, true);
        CopySkeletonRecord(baked, below);
        baked.headTargetPoint = below.headTargetPoint;
    }

    // Keys the baked record wherever the source has a key. Of the layer's own keys the parts are noted.
    void KeyAtTimesOf(const SkeletonRecord& source);
    // Nothing but what the layer moves between the keys, too.
    void KeyInEveryFrame();
    // The body's keys hold it where it was shown. They count from the spine's pose, which keys that came back
    // may have changed.
    void KeepPlacesOfBody(SkeletonRecord& record) const;
    // A hand or foot that the layer's keys take off its place is no longer planted there.
    void LetGoOfLeftPivots();

    SkeletonRecord& GetResult() { return baked; }
    const std::set<int>& GetPartsOfLayer() const { return partsOfLayer; }

  private:
    void KeyPart(int part, int time, LinkTrackSet linkTracks, bool isKeyOfLayer);
    // A body is balanced against its spine, and would be elsewhere where a layer bends that between two keys
    // of the body's path.
    void KeyPlacesOfBodyAt(const KeyTrack& spineKeys);
    // Feet that run stand flat until the last frame. Off the ground, where the layer has them, only keys tell
    // them so.
    void KeyFeetThatRollOff(int leg);
    void TellPoserOfFoot(int part, int time);
    void TakePosture();
    void TakeCurves(int part);
    bool LeavesPivot(int part, int key);

    SkeletonRecord& layer;
    SkeletonRecord& below;
    SkeletonRecord& baked;
    KavMaster* master;
    std::set<int> partsOfLayer;
    std::map<int, Vec> placesOfBody;  // by time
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

// From where its target has it. A head that only the body moves goes on following the target.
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

// The hand or foot is held where the layer below has it.
bool StaysAsBelow(const LimbRecord& onLayer, const LimbRecord& below) {
    if (!onLayer.keys.records.empty()) return false;
    constexpr float NEAR = 0.01f;  // of the limb's length
    return Distance(GetLimbEndPosition(onLayer), GetLimbEndPosition(below)) < NEAR * below.totalLength;
}

// Who moves the body alone poses no foot: one that stays in its place goes on following its footsteps.
void LayerBaking::TellPoserOfFoot(int part, int time) {
    constexpr float NEAR = 0.005f;  // of the leg's length
    const LimbRecord &onLayer = *GetLimbRecordOfPart(layer, part), &limb = *GetLimbRecordOfPart(below, part);
    const KeyTrack& keys = *limb.keys.track;
    if (!IsLegLimb(limb) || keys.keys.empty()) return;
    if (Distance(GetLimbEndPosition(onLayer), GetLimbEndPosition(limb)) >= NEAR * limb.totalLength) return;
    PosedBy poser = keys.keys[std::max(keys.FindKeyAtOrBeforeTime(time), 0)].posedBy;
    if (!keys.HasKeyAtTime(time)) poser = std::min(poser, PosedBy::Gait);
    KeyTrack& track = *GetPartKeyTrack(baked, part);
    if (track.HasKeyAtTime(time)) track.keys.Set(track.FindKeyAtOrBeforeTime(time), &Key::posedBy, poser);
}

void LayerBaking::KeyPart(int part, int time, LinkTrackSet linkTracks, bool isKeyOfLayer) {
    LimbRecord* limb = GetLimbRecordOfPart(baked, part);
    if (limb && master) UpdateIKObjectMatrices(*master, time);
    if (part == part::Head && master) {
        ReadNodesFollowedBy(*master, time, part);
        baked.headTargetPoint = below.headTargetPoint;
    }
    EvaluatePosture(layer, time, 1);

    if (!limb) {
        if (part == part::Vertical) baked.verticalCurrent = below.verticalCurrent;
        TakePosture();
        if (part == part::Head) {
            const bool goesOn = !below.layerBelow && !TurnsHead(layer);
            baked.headCurrent.headBlend = goesOn ? below.headCurrent.headBlend : 0;
        }
        if (part == part::Horizontal) {
            placesOfBody[time] = baked.comMatrix.origin;
            if (!below.horizontalKeys.records.empty())  // layers leave the balance alone
                baked.horizontalCurrent.balanceFactor = GetBalanceFactor(below, time);
        }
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
        if (isSolvedOnLayer || StaysAsBelow(limbOfLayer, limbBelow))
            CopyHold(isSolvedOnLayer ? limbOfLayer : limbBelow, *limb, time);
        TellPoserOfFoot(part, time);
        return;
    }
    limb->current = limbBelow.current;
    TakePosture();
    TakeEndOrientation(*limb);
    SetPartKeyAtTime(baked, part, time, SetKeyOnly, linkTracks);
    CopyLimbKeyIKFields(*limb, limbBelow, time);
}

bool IsShaped(const TCBParams& tcb) {
    const TCBParams plain;
    return tcb.tension != plain.tension || tcb.continuity != plain.continuity || tcb.bias != plain.bias ||
           tcb.easeTo != plain.easeTo || tcb.easeFrom != plain.easeFrom;
}

// Keys that lead the motion in their own way do so below, too.
void LayerBaking::TakeCurves(int part) {
    const KeyTrack& own = *GetPartKeyTrack(layer, part);
    KeyTrack& track = *GetPartKeyTrack(baked, part);
    const int linkTracks = track.separateTracks ? track.linkTrackCount : 1;
    const bool replacesKeys = GetLimbRecordOfPart(layer, part) && HasPosesOfItsOwn(layer, part);
    for (int i = 0; i < own.GetNumKeys(); ++i) {
        const int time = own.keys[i].time;
        if (!track.HasKeyAtTime(time)) continue;
        const int key = track.FindKeyAtOrBeforeTime(time);
        for (int l = 0; l < linkTracks; ++l) {
            if (own.separateTracks && !own.IsKeyInLinkTrack(i, l)) continue;
            const TCBParams tcb = own.GetLinkKeyTCB(i, l);
            if (replacesKeys || IsShaped(tcb)) track.LinkKeyTCB(key, l) = tcb;
        }
    }
}

void LayerBaking::KeyAtTimesOf(const SkeletonRecord& source) {
    const bool isLayer = &source == &layer;
    // Keys of a base that the layer leaves alone stay as they are, and know their footsteps as before.
    const auto isMoved = [this](int part) {
        const KeyTrack* track = GetPartKeyTrack(layer, part);
        return MovesFeet(part) && track && !track->keys.empty();
    };
    const bool keepsFeet = !isLayer && !below.layerBelow && std::ranges::none_of(kParts, isMoved);
    const auto keyPart = [&](int part) {
        const KeyTrack* track = GetPartKeyTrack(source, part);
        if (!track || track->keys.empty() || !PartExists(layer, part) || (keepsFeet && MovesFeet(part)))
            return;
        // A key of a track that all links share is one of every link.
        const bool isSeparate = track->separateTracks && GetPartKeyTrack(baked, part)->separateTracks;
        const LinkTrackSet all = GetPartAllLinkTracksMask(baked, part);
        for (const Key& key : track->keys)
            KeyPart(part, key.time, isSeparate ? key.linkTracks : all, isLayer);
        if (!isLayer) return;
        if (part == part::Spine) KeyPlacesOfBodyAt(*track);
        if (IsLegGroupPartId(part)) KeyFeetThatRollOff(part);
        TakeCurves(part);
        partsOfLayer.insert(part);
        if (IsArmGroupPartId(part)) partsOfLayer.insert(part | 2);  // the fingers
    };
    for (int part : kParts) keyPart(part);
    for (int i = 0; i < GetXtraCount(layer); ++i) keyPart(XtraIndexToId(i));
}

void LayerBaking::KeyInEveryFrame() {
    ClearAllKeyLists(baked);
    const auto keyPart = [&](int part) {
        const KeyTrack *keys = GetPartKeyTrack(below, part), *own = GetPartKeyTrack(layer, part);
        const bool isPath = part == part::Horizontal && !keys->keys.empty();
        if (isPath && own->keys.empty()) own = GetPartKeyTrack(layer, part::Spine);
        if (!own || own->keys.empty() || !PartExists(layer, part)) return;
        if (GetLimbRecordOfPart(below, part)) {
            if (keys->keys.empty() || HasPosesOfItsOwn(layer, part)) return;
        } else if (IsBodyTrackPartId(part) && !isPath && !below.freeForm) {
            return;  // footsteps lead it
        }
        int first = own->GetFirstKeyTime(), last = own->GetLastKeyTime();
        if (!keys->keys.empty()) {
            first = std::min(first, keys->GetFirstKeyTime());
            last = std::max(last, keys->GetLastKeyTime());
        }
        for (int time = RoundToFrame(first); time <= last; time += KavGetTicksPerFrame())
            KeyPart(part, time, GetPartAllLinkTracksMask(baked, part), true);
    };
    for (int part : kParts) keyPart(part);
    for (int i = 0; i < GetXtraCount(layer); ++i) keyPart(XtraIndexToId(i));
}

void LayerBaking::KeyPlacesOfBodyAt(const KeyTrack& spineKeys) {
    const KeyTrack& path = *baked.horizontalKeys.track;
    if (below.layerBelow || path.keys.empty()) return;
    for (const Key& key : spineKeys.keys)
        if (!path.HasKeyAtTime(key.time))
            KeyPart(part::Horizontal, key.time, path.GetAllLinkTracksMask(), false);
    partsOfLayer.insert(part::Horizontal);
}

void LayerBaking::KeyFeetThatRollOff(int leg) {
    if (below.layerBelow || below.freeForm || HasPosesOfItsOwn(layer, leg)) return;
    constexpr float LIFTED = 0.01f;    // of the leg's length
    constexpr double SUDDEN = 0.0005;  // 1 less the cosine of half the angle
    const LimbRecord &onLayer = *GetLimbRecordOfPart(layer, leg), &limb = *GetLimbRecordOfPart(below, leg);
    const auto footAt = [&](int time) {
        EvaluatePosture(layer, time, 1);
        return limb.current.pose.orientation;
    };
    const KeyTrack& track = *limb.keys.track;
    for (int key = 1; key < track.GetNumKeys(); ++key) {
        const int from = track.keys[key - 1].time, to = track.keys[key].time,
                  time = to - KavGetTicksPerFrame();
        if (limb.keys.records[key].footstepPhase != LiftOff || time <= from) continue;
        const Rotation even = SlerpAligned(footAt(from), footAt(to), float(time - from) / float(to - from));
        const bool isSudden = QuatDifference(even, footAt(time)) > SUDDEN;
        if (isSudden &&
            Distance(GetLimbEndPosition(onLayer), GetLimbEndPosition(limb)) > LIFTED * limb.totalLength)
            KeyPart(leg, time, GetPartAllLinkTracksMask(baked, leg), true);
    }
}

void LayerBaking::KeepPlacesOfBody(SkeletonRecord& record) const {
    HorizontalKeyList& path = record.horizontalKeys;
    for (const auto& [time, place] : placesOfBody) {
        EvaluatePosture(record, time, 1);
        record.comMatrix.origin = place;
        GetBalancedComPosition(record, time,
                               path.records.Edit(path.track->FindKeyAtOrBeforeTime(time)).position);
    }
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
        EvaluatePosture(layer, time, 1);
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

// What is held somewhere stays there, though the layer may have taken it along with the body: limbs follow
// what was shown only between two keys that have them where it had, and on the way from one to the other.
void KeepFramesOfFreeLimbs(SkeletonRecord& everyFrame, const SkeletonRecord& record,
                           const SkeletonRecord& shownAtKeys) {
    constexpr float kSamePlace = 0.005f;  // of the limb's length
    for (int part : kLimbs) {
        const LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        const auto& keys = limb.keys.records;
        const KeyTrack& track = *limb.keys.track;
        const LimbKeyList& shown = GetLimbRecordOfPart(shownAtKeys, part)->keys;
        LimbKeyList& frames = GetLimbRecordOfPart(everyFrame, part)->keys;
        if (frames.records.empty()) continue;
        const auto isAsShown = [&](int key) {
            if (!shown.track->HasKeyAtTime(track.keys[key].time)) return false;
            const Point& end =
                shown.records[shown.track->FindKeyAtOrBeforeTime(track.keys[key].time)].endPosition;
            return Distance(keys[key].endPosition, end) < kSamePlace * limb.totalLength;
        };
        const auto isFreeBehind = [&](int key) {
            const int next = std::min(key + 1, int(keys.size()) - 1);
            const bool isHeld = IsHeld(keys[key]) && IsHeld(keys[next]);
            return !isHeld && isAsShown(key) && isAsShown(next);
        };
        LimbKeyList all;
        all.Assign(frames);
        frames.Clear();
        for (int i = 0; i < all.track->GetNumKeys(); ++i) {
            const int time = all.track->keys[i].time, key = track.FindKeyAtOrBeforeTime(time);
            const bool endsWay = key > 0 && track.keys[key].time == time;
            if (isFreeBehind(key) || (endsWay && isFreeBehind(key - 1))) frames.AppendKey(all, i, time);
        }
    }
}

void StoreNewKeysOnFootsteps(SkeletonRecord& record, const SkeletonRecord& former) {
    for (int part : {part::RightLeg, part::LeftLeg}) {
        LimbRecord& leg = *GetLimbRecordOfPart(record, part);
        for (int key = 0; key < int(leg.keys.records.size()); ++key)
            if (!GetPartKeyTrack(former, part)->HasKeyAtTime(leg.keys.track->keys[key].time))
                StoreEditedLimbKey(record, leg, key);
    }
}

// Keys in footstep mode follow the feet.
void FitFootstepsToKeys(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs)
        for (LimbKeyRecord& key : leg.keys.records.EditAll()) UpdateAnglesFromQuat(key.pose);
    UpdateKeyFootstepPhases(record);  // keys of a layer know of no footsteps
    ClearHorizontalKeyMarks(record.horizontalKeys);
    BuildAirbornePeriods(record);
    UpdateVerticalKeysAndLegReach(record, 0, record.motionEndFrame, 1);
    UpdateAnimationAfterFootstepEdit(record, GetMocapImport(), true);
    RecomputeFootstepMotion(record, false, 0, record.motionEndFrame);
}

// Behind its last footstep nothing moves a rig but its layers. Who stands there stands on, so that it still
// has the time for what they do.
void StandUntil(SkeletonRecord& record, int time) {
    FootprintTrack& track = record.footsteps;
    const int end = track.GetEndTime();
    if (record.freeForm || track.count == 0 || track.HasInactiveFootsteps() || time <= end) return;
    for (int side = 0; side < 2; ++side) {
        StepList& steps = track.sideLists[side];
        if (steps.empty() || steps.back().End() < end) continue;
        steps.back().duration = time - steps.back().start;
        LimbKeyList& keys = record.legs[side].keys;
        if (keys.records.empty()) continue;
        const LimbKeyRecord last = keys.records[keys.records.size() - 1];
        keys.InsertKeyAtTime(last, time);
    }
    track.Rebuild();
    track.StoreEndTime(record);
    UpdateKeyFootstepPhases(record);
}

// Recorded legs come along with a body that a layer moves. Their keys are no poses for that: with these at
// every frame no foot would go evenly once its footsteps change.
class RecordedLegs {
  public:
    explicit RecordedLegs(const SkeletonRecord& record) {
        for (int side = 0; side < 2; ++side)
            for (const Key& key : record.legs[side].keys.track->keys)
                if (key.posedBy == PosedBy::Recording) times[side].insert(key.time);
    }
    void TellIn(SkeletonRecord& record) const {
        for (int side = 0; side < 2; ++side)
            for (Key& key : record.legs[side].keys.track->keys.EditAll())
                if (times[side].contains(key.time)) key.posedBy = PosedBy::Recording;
    }

  private:
    std::array<std::set<int>, 2> times;
};

}  // namespace

void KeyLayeredPostureOntoScratch(SkeletonRecord& layer, KavMaster* master) {
    if (!layer.layerBelow || CountKeys(layer) == 0) return;
    SkeletonRecord& below = *layer.layerBelow;
    const bool getsFirstKeys = !below.freeForm && below.footsteps.count == 0;
    if (getsFirstKeys) below.freeForm = below.footsteps.allFreeForm = 1;  // else it moves on footsteps only
    int first = 0, last = 0;  // of this layer: others may go on for longer above it
    if (!below.layerBelow && GetKeyRange(layer, &first, &last)) StandUntil(below, last);
    std::optional<WithoutNewFootsteps> own;
    if (!below.layerBelow) own.emplace(below);
    LayerBaking baking(layer, GetWorkRecord(WorkRecord::LayerCollapse), master);
    SkeletonRecord everyFrame(true, false);
    if (!below.layerBelow) LayerBaking(layer, everyFrame, master).KeyInEveryFrame();
    {
        const SuspendedTangents suspended(baking.GetResult());  // all keys have theirs
        baking.KeyAtTimesOf(below);
        baking.KeyAtTimesOf(layer);
    }
    if (!below.layerBelow) baking.LetGoOfLeftPivots();
    const RecordedLegs recorded(below);
    CopySkeletonRecord(below, baking.GetResult());
    recorded.TellIn(below);
    for (int limb : kLimbs)
        GetLimbRecordOfPart(below, limb)->retargetState =
            GetLimbRecordOfPart(baking.GetResult(), limb)->retargetState;
    ClearHorizontalKeyMarks(below.horizontalKeys);
    MakeRotationsContinuous(below);

    const std::set<int>& parts = baking.GetPartsOfLayer();
    if (!below.layerBelow) {
        const SuspendedTangents suspended(below);
        const auto recomputeTangents = [&](bool ofLimbs) {
            for (int part : parts)
                if ((IsArmGroupPartId(part) || IsLegGroupPartId(part)) == ofLimbs)
                    RecomputePartTangents(below, part, false);
        };
        recomputeTangents(false);
        // Between the keys of both they would go another way.
        PutBackMissingKeys(below, everyFrame, false);
        baking.KeepPlacesOfBody(below);
        // Held limbs stay where the layer had them, though the body goes another way between its keys now.
        // The second time finds limbs that hang on limbs in place.
        for (int i = 0; i < 2; ++i) ResetAllLimbKeys(below, master);
        recomputeTangents(true);
    }
    if (!below.freeForm && below.footsteps.count > 0 && std::any_of(parts.begin(), parts.end(), MovesFeet))
        FitFootstepsToKeys(below);
    if (!below.layerBelow) {
        const SuspendedTangents suspended(below);
        KeepFramesOfFreeLimbs(everyFrame, below, baking.GetResult());
        PutBackMissingKeysOfFreeLimbs(below, everyFrame);
        StoreNewKeysOnFootsteps(below, baking.GetResult());
        RecordKeyFootstepPhases(below);  // keys of the layer know of none
    }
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
