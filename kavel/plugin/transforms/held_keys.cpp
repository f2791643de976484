#include "kavel/plugin/transforms/held_keys.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/living_masters.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/carried_props.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/following.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The rig may be posed at the times of its keys as long as this lives. What it shows comes back.
class PosedAtKeys {
  public:
    explicit PosedAtKeys(KavMaster& master) : master(master), layers(*master.records.record), shown(master) {}
    ~PosedAtKeys() {
        layers.PoseLayersOf(*master.records.record);
        shown.PutBack(master);
    }
    PosedAtKeys(const PosedAtKeys&) = delete;
    PosedAtKeys& operator=(const PosedAtKeys&) = delete;

  private:
    KavMaster& master;
    const LayersCopy layers;
    const ShownState shown;
};

bool HoldsOn(const KavMaster* rig) {
    return std::ranges::any_of(rig->ik.ikObjects, std::identity());
}

// Keys are solved once, when all is there.
bool DoesSolvingWait() {
    return notificationState.solvingWaits || fileReading.readingFile;
}

bool IsInFigureMode(const KavMaster& rig) {
    return rig.records.record && rig.records.record->figureMode;
}

bool IsCarriedByFigure(KavMaster& rig) {
    KavMaster* carrier = FindCarrier(rig);
    for (int i = 0; i < MOST_CARRIERS && carrier; ++i, carrier = FindCarrier(*carrier))
        if (IsInFigureMode(*carrier)) return true;
    return false;
}

// The rig, or what carries it or the place that it holds, shows something else for a while.
bool IsMotionHidden(KavMaster& rig, const std::vector<KavMaster*>& carriers) {
    const bool playsClips = IsMotionFromClips(rig);
    if (playsClips) PlayClipsAnew(rig);  // its own motion begins where no clip plays
    const auto isInFigureMode = [](const KavMaster* carrier) { return IsInFigureMode(*carrier); };
    return playsClips || IsInFigureMode(rig) || IsCarriedByFigure(rig) ||
           std::ranges::any_of(carriers, isInFigureMode);
}

// After its last footstep a walk stands as at its end. A key that lies there has no pose of its own to be
// bent in: it waits until footsteps reach it again.
bool IsInMotion(const SkeletonRecord& record, int time) {
    const int start = record.footsteps.count > 0 ? record.footsteps.GetStartTime() : 0;
    return record.freeForm || (time >= start && time <= record.motionEndFrame);
}

// A held key keeps the bend plane that it was set with, and its horse link's direction. The limb lies as near
// to them as it can: who moves the body there and back finds it as it was.
void TakeBend(const LimbKeyRecord& key, LimbKeyRecord& pose) {
    pose.pole = key.pole;
    for (int angle : {HorsePitch, HorseYaw}) pose.joint[angle] = key.joint[angle];
}

void BendAsKeyed(SkeletonRecord& layer, int part, const LimbKeyRecord& key) {
    Matrix3 end;
    GetLinkTransform(layer, part, GetLinkCount(layer, part) - 1, end);
    TakeBend(key, GetLimbRecordOfPart(layer, part)->current);
    PutLimbEnd(layer, part, end);
}

// The k-th key gets the joints of the pose. The place that it holds stays its own. True: they are new.
bool BendHeldKey(LimbRecord& limb, int k, LimbKeyRecord pose) {
    const LimbKeyRecord& key = limb.keys.records[k];
    CarryLimbState(key, pose);  // a mix may hold the limb in part
    TakeBend(key, pose);
    pose.ikTarget = key.ikTarget;
    pose.firstPivot = key.firstPivot;
    pose.secondPivot = key.secondPivot;
    pose.footstepPoint = key.footstepPoint;
    pose.footstepPhase = key.footstepPhase;  // its footstep may only follow it later
    pose.keyedPosition = key.keyedPosition;
    pose.pose.orientation = key.pose.orientation;
    if (IsSamePose(pose, key)) return false;  // solved already: its last digits stay
    RefreshLimbEulerValues(limb, pose, limb.keys.track->keys[k].time);
    AssignLimbKeyBody(limb.keys.records.Edit(k), pose);
    return true;
}

// Each layer's with those below it, whichever the user edits: the limb is bent for where the body and its
// object are.
void SolveHeldKeys(KavMaster& rig, SkeletonRecord& layer, int part, const AskedPlaces& asked) {
    if (!LimbHasObjectSpaceKeys(layer, part)) return;
    const OtherRecord asCurrent(rig, layer);
    const PosedAtKeys posed(rig);
    LimbRecord& limb = *GetLimbRecordOfPart(layer, part);
    const int anchored = std::exchange(limb.holdFlag, 0);
    bool isBent = false;
    for (int k = 0; k < int(limb.keys.records.size()); ++k) {
        const int time = limb.keys.track->keys[k].time;
        if (limb.keys.records[k].ikSpace != kObjectSpace || !IsInMotion(layer, time)) continue;
        UpdatePlacementFromParent(rig, time);
        GetIKObjectTM(rig, time, part);
        if (!asked.WereKnown()) break;  // the keys stay as they are until then
        EvaluateForKeysOf(part, layer, rig, time);
        RunForwardKinematics(layer, true);
        BendAsKeyed(layer, part, limb.keys.records[k]);
        isBent |= BendHeldKey(limb, k, limb.current);
    }
    limb.holdFlag = anchored;
    if (!isBent) return;
    MakeRotationsContinuous(layer);
    if (IsArmGroupPartId(part)) RecomputeAllPropKeyOffsets(layer);
}

}  // namespace

void UpdateIKObjectKeys(KavMaster& rig, int part, int t) {
    const int index = GetIKObjectIndex(part);
    if (index < 0 || !rig.records.record || DoesSolvingWait()) return;
    if (theHold.RunningRecords()) return;  // the keys come back as they were
    SkeletonRecord& record = *rig.records.record;
    Interval& solved = rig.ik.ikObjectValidity[index];
    solved = Interval::AllTime();  // at once: the IK object may ask this rig for a place
    if (!rig.ik.ikObjects[index])
        for (SkeletonRecord& layer : LayersOf(record)) GetLimbRecordOfPart(layer, part)->limbMatrix = {};
    const std::vector<KavMaster*> carriers = CollectRigsThatMove(rig.ik.ikObjects[index]);
    if (IsMotionHidden(rig, carriers)) return solved.SetEmpty();
    if (!HoldsInAnyLayer(record, part)) return;
    if (theHold.Holding()) SaveUndo(rig, 0);  // mostly the edit is of another rig

    const AskedPlaces asked;
    for (SkeletonRecord& layer : LayersOf(record)) SolveHeldKeys(rig, layer, part, asked);
    if (!asked.WereKnown()) asked.LetWait(solved);
    ForgetPoseOfKeys(rig);
}

void UpdateAllIKObjectKeys(KavMaster& rig) {
    const int now = GetCOREInterface()->GetTime();
    for (int part : kLimbs) UpdateIKObjectKeys(rig, part, now);
}

void LetHeldKeysWait(KavMaster& rig) {
    for (Interval& solved : rig.ik.ikObjectValidity) solved.SetEmpty();
}

// Its limbs or its head do.
static bool Follows(const KavMaster* rig) {
    return HoldsOn(rig) || rig->ik.headTarget;
}

// Mostly none does. Then the scene need not be looked through.
static bool DoesAnyRigFollow() {
    return std::ranges::any_of(LivingMasters(), Follows);
}

static bool IsCarriedByRig(KavMaster& rig, const std::vector<KavMaster*>& carriers) {
    return IsCarriedByParent(rig) && std::ranges::count(carriers, FindCarrier(rig)) > 0;
}

// The first of these moves, and with it those that hold on to it, look at it or hang from it, and so on.
static std::vector<KavMaster*> CollectRigsThatMoveWith(KavMaster& master) {
    std::vector<KavMaster*> moved = {&master};
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    const auto moves = [&moved](KavMaster* rig) {
        const auto isHeld = [&moved](INode* object) {
            return object && std::ranges::count(moved, FindRigMasterAbove(object)) > 0;
        };
        return std::ranges::any_of(rig->ik.ikObjects, isHeld) || isHeld(rig->ik.headTarget) ||
               IsCarriedByRig(*rig, moved);
    };
    for (bool isNew = true; isNew;) {
        isNew = false;
        for (KavMaster* rig : rigs) {
            if (std::ranges::count(moved, rig) > 0 || !moves(rig)) continue;
            moved.push_back(rig);
            isNew = true;
        }
    }
    return moved;
}

std::vector<KavMaster*> CollectRigsThatHoldOn(KavMaster& master) {
    if (!DoesAnyRigFollow()) return {};
    std::vector<KavMaster*> rigs = CollectRigsThatMoveWith(master);
    std::erase_if(rigs, std::not_fn(HoldsOn));
    return rigs;
}

void LetClipsFollow(KavMaster& master) {
    const auto playsAndFollows = [](const KavMaster* rig) { return Follows(rig) && IsMotionFromClips(*rig); };
    if (std::ranges::none_of(LivingMasters(), playsAndFollows)) return;
    for (KavMaster* rig : CollectRigsThatMoveWith(master))
        if (playsAndFollows(rig)) PlayClipsAnew(*rig);
}

// Of its own motion, or of the clip that is edited in its place, also when no object carries them: they stay
// in the world while the body moves.
static bool HasHeldKeys(const KavMaster& rig, int part) {
    const SkeletonRecord* motion = IsMotionFromClips(rig) ? GetOwnRecord(rig) : rig.records.record;
    return motion && HoldsInAnyLayer(*motion, part);
}

void UpdateDependentIKObjectKeys(KavMaster& master) {
    if (DoesSolvingWait() || theHold.RunningRecords() || IsInFigureMode(master) || master.life.beingCreated)
        return;
    const int now = GetCOREInterface()->GetTime();
    const std::vector<KavMaster*> moved =
        DoesAnyRigFollow() ? CollectRigsThatMoveWith(master) : std::vector<KavMaster*>{&master};
    // Limbs may hold on to each other in a row. Each has those solved first that it asks for a place.
    std::vector<std::pair<KavMaster*, int>> unsolved;
    for (KavMaster* rig : moved) {
        const bool passes = rig == &master || IsCarriedByRig(*rig, moved);  // what it holds
        for (int i = 0; i < 4; ++i) {
            INode* object = rig->ik.ikObjects[i];
            const bool isMoved = object ? passes || std::ranges::count(moved, FindRigMasterAbove(object)) > 0
                                        : rig == &master && HasHeldKeys(*rig, kLimbs[i]);
            if (!isMoved) continue;
            rig->ik.ikObjectValidity[i].SetEmpty();
            unsolved.push_back({rig, i});
        }
    }
    for (const auto& [rig, i] : unsolved)
        if (!rig->ik.ikObjectValidity[i].InInterval(now)) UpdateIKObjectKeys(*rig, kLimbs[i], now);
    for (KavMaster* rig : moved)
        if (rig == &master || HoldsOn(rig)) FollowHandsOfProps(*rig);
}

}  // namespace kavel
