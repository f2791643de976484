#include "kavel/plugin/transforms/held_keys.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <utility>

#include "kavel/engine/editing/footstep_edit_row.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/two_bone_ik.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/living_masters.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/carried_props.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/following.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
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

// Its own motion begins on what it holds, where no clip plays.
bool HoldsBesideClips(const KavMaster& rig) {
    return IsMotionFromClips(rig) && HoldsOn(&rig);
}

// Keys are solved with the extra tracks of all rigs, whether the user sees these now or not, and without the anchors
// that limbs have for a while.
class WholeMotions {
  public:
    WholeMotions() : isSeen(subAnimOptions.enableSubAnims) {
        const std::vector<KavMaster*> all = CollectSceneRigs();
        const auto isTracked = [](KavMaster* rig) { return rig->records.record && HasExtraTracks(*rig); };
        const bool showsTracks = !isSeen && std::ranges::any_of(all, isTracked);
        for (KavMaster* rig : all) {
            const bool isAnchored = rig->records.record && !FindAnchors(*rig).empty();
            if (isAnchored || (showsTracks && (isTracked(rig) || HoldsBesideClips(*rig))))
                rigs.push_back({rig, std::make_unique<ShownPose>(*rig)});
        }
        // Not before: the poses that are kept know whether they have extra tracks in them.
        subAnimOptions.enableSubAnims = 1;
        for (const auto& [rig, pose] : rigs) {
            for (int* anchor : FindAnchors(*rig)) anchors.push_back({anchor, std::exchange(*anchor, 0)});
            PoseAnew(*rig, *pose);
        }
    }
    ~WholeMotions() {
        subAnimOptions.enableSubAnims = isSeen;
        for (const auto& [anchor, value] : anchors) *anchor = value;
        for (const auto& [rig, pose] : rigs) {
            RestoreLinkDimensions(*rig->evaluation.postMatrices, *rig->records.record, *rig);
            PoseAnew(*rig, *pose);
        }
    }
    WholeMotions(const WholeMotions&) = delete;
    WholeMotions& operator=(const WholeMotions&) = delete;

  private:
    static std::vector<int*> FindAnchors(KavMaster& rig) {
        std::vector<int*> found;
        for (SkeletonRecord& layer : LayersOf(*rig.records.record))
            for (int part : kLimbs)
                if (int& anchor = GetLimbRecordOfPart(layer, part)->holdFlag) found.push_back(&anchor);
        return found;
    }
    static void PoseAnew(KavMaster& rig, ShownPose& pose) {
        if (HoldsBesideClips(rig)) PlayClipsAnew(rig);
        pose.PoseByKeys();
    }

    const int isSeen;
    std::vector<std::pair<KavMaster*, std::unique_ptr<ShownPose>>> rigs;
    std::vector<std::pair<int*, int>> anchors;
};

// Keys are solved once, when all is there: a key keeps the bend of its limb from where the object was before.
bool DoesSolvingWait() {
    return notificationState.solvingWaits || fileReading.readingFile;
}

// Where a carried rig and what its limb holds are at the times of the keys.
struct HeldPlace {
    Matrix rig;
    IKObjectMatrix object;
};
using HeldPlaces = std::map<int, HeldPlace>;

// Who is asked may ask this rig in turn. It is whole then, as it isn't while the keys of one layer are solved.
HeldPlaces FindHeldPlaces(KavMaster& rig, int part) {
    const PosedAtKeys posed(rig);
    HeldPlaces places;
    SkeletonRecord& record = *rig.records.record;
    for (const SkeletonRecord& layer : LayersOf(record)) {
        const auto& keys = GetLimbRecordOfPart(layer, part)->keys;
        for (size_t k = 0; k < keys.records.size(); ++k) {
            const int time = keys.track->keys[k].time;
            if (keys.records[k].ikSpace != kObjectSpace || places.contains(time)) continue;
            UpdatePlacementFromParent(rig, time);
            GetIKObjectTM(rig, time, part);
            places[time] = {record.rootMatrix, GetLimbRecordOfPart(record, part)->limbMatrix};
        }
    }
    return places;
}

// The limb bent for the place of what it holds.
LimbKeyRecord SolveLimb(KavMaster& rig, int part, int time, const HeldPlace& place) {
    SkeletonRecord& record = *rig.records.record;
    for (SkeletonRecord& layer : LayersOf(record)) {
        layer.rootMatrix = place.rig;
        GetLimbRecordOfPart(layer, part)->limbMatrix = place.object;
    }
    EvaluateForKeysOf(part, record, rig, time);
    RunForwardKinematics(record, true);
    return GetLimbRecordOfPart(record, part)->current;
}

// How far apart the bend planes or the horse links of two poses are, in radians.
float BendBetween(const LimbKeyRecord& a, const LimbKeyRecord& b) {
    const auto horseLink = [](const LimbKeyRecord& pose) {
        return AnglesToDirection(pose.joint[HorsePitch], pose.joint[HorseYaw]);
    };
    return float(std::max(Distance(a.pole, b.pole), Distance(horseLink(a), horseLink(b))));
}

// What becomes of a pose by the limb's kinematics. The limb itself stays.
LimbKeyRecord Bend(LimbRecord& limb, const LimbKeyRecord& pose, void (*kinematics)(LimbRecord&)) {
    const LimbKeyRecord current = limb.current;
    limb.current = pose;
    kinematics(limb);
    const LimbKeyRecord bent = limb.current;
    limb.current = current;
    LimbForwardKinematics(limb);
    return bent;
}

// A held key remembers the pole and the direction of the horse link that it was set with. The limb lies as
// near to them as it can, wherever the body has come to be: who goes there and back finds it as it was. One
// that was bent otherwise since begins anew from its own.
//
// Nothing lies near the pole of a limb that points along it. There the bend plane is the one that swings
// along from where limbs lie with ease.
bool PointsAlong(const Vec& pole, const Point& end) {
    constexpr float ALONG = 0.9f;  // a cosine
    return std::abs(Dot(Unit(end), pole)) >= ALONG;
}

LimbKeyRecord BendTowards(LimbRecord& limb, const LimbKeyRecord& keyed, LimbKeyRecord pose) {
    constexpr Vec LEG = {0.97f, -0.26f, 0}, ARM = {0.7f, 0.7f, 0};  // down, and some way ahead
    const Vec& rest = IsLegLimb(limb) ? LEG : ARM;
    pose.pole = keyed.pole;
    if (PointsAlong(keyed.pole, pose.endPosition))
        pose.pole = RotateByArc(pose.endPosition, rest, MakePerpendicular(rest, keyed.pole));
    for (int angle : {HorsePitch, HorseYaw}) pose.joint[angle] = keyed.joint[angle];
    return Bend(limb, pose, SolveLimbIK);
}

LimbKeyRecord SolveKey(KavMaster& rig, int part, int k, const HeldPlaces& places) {
    constexpr float SAME = 1e-5f, NEARLY_SAME = 0.014f;
    LimbRecord& limb = *GetLimbRecordOfPart(*rig.records.record, part);
    const int time = limb.keys.track->keys[k].time;
    const LimbKeyRecord key = limb.keys.records[k];
    const HeldPlace& place = places.at(time);
    const LimbKeyRecord own = Bend(limb, key, LimbForwardKinematics);
    const LimbKeyRecord& keyed = BendBetween(own, BendTowards(limb, key, key)) < NEARLY_SAME ? key : own;
    const auto solveFrom = [&](LimbKeyRecord start) {
        RefreshLimbEulerValues(limb, start, time);
        limb.keys.records.Edit(k) = start;
        const LimbKeyRecord pose = SolveLimb(rig, part, time, place);
        limb.keys.records.Edit(k) = key;
        return pose;
    };
    LimbKeyRecord pose = BendBetween(own, keyed) > SAME ? solveFrom(Bend(limb, keyed, TurnLimbToPole))
                                                        : SolveLimb(rig, part, time, place);
    if (PointsAlong(keyed.pole, pose.endPosition)) {
        LimbKeyRecord start = key;
        start.endPosition = pose.endPosition;
        pose = solveFrom(BendTowards(limb, keyed, start));
    }
    pose.pole = keyed.pole;
    for (int angle : {HorsePitch, HorseYaw}) pose.joint[angle] = keyed.joint[angle];
    return pose;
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

// Each layer's with those below it, whichever the user edits.
void SolveHeldKeys(KavMaster& rig, SkeletonRecord& record, int part, const HeldPlaces& places) {
    if (!LimbHasObjectSpaceKeys(record, part)) return;
    const OtherRecord asCurrent(rig, record);
    LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    const PosedAtKeys posed(rig);
    const auto keys = limb.keys.records;
    std::vector<std::pair<int, LimbKeyRecord>> poses;
    for (int k = 0; k < static_cast<int>(keys.size()); ++k)
        if (keys[k].ikSpace == kObjectSpace && IsInMotion(record, limb.keys.track->keys[k].time))
            poses.push_back({k, SolveKey(rig, part, k, places)});
    limb.keys.records = keys;  // undo shares those that stay
    const KeysSolvedAnew solvedAnew(record);
    std::erase_if(poses, [&](const auto& solved) { return !BendHeldKey(limb, solved.first, solved.second); });
    if (poses.empty()) return;
    MakeRotationsContinuous(record);
    // Handles lead through the new angles. Farther away they may lead as they did before a key was added
    // there.
    if (limb.keys.eulerMode)
        for (const auto& [k, pose] : poses)
            RecomputeLinkKeyTangentsAtTime(record, part, LinkTrackSet::All(), k, false);
    if (IsArmGroupPartId(part)) RecomputeAllPropKeyOffsets(record);
}

}  // namespace

bool BendHeldKey(LimbRecord& limb, int k, LimbKeyRecord pose) {
    const LimbKeyRecord& key = limb.keys.records[k];
    CarryLimbState(key, pose);  // a mix may hold the limb in part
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

    std::vector<std::unique_ptr<ShownPose>> withoutKeys;  // which pass, while the keys stay
    for (KavMaster* carrier : carriers) {
        if (carrier == &rig || !(carrier->evaluation.presentPose || ShowsEditedPose(*carrier))) continue;
        withoutKeys.push_back(std::make_unique<ShownPose>(*carrier));
        withoutKeys.back()->PoseByKeys();
    }
    const WholeMotions motions;
    const AskedPlaces asked;
    const HeldPlaces places = FindHeldPlaces(rig, part);
    if (!asked.WereKnown()) return asked.LetWait(solved);  // the keys stay as they are until then
    for (SkeletonRecord& layer : LayersOf(record)) SolveHeldKeys(rig, layer, part, places);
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
    return IsCarriedByParent(rig) &&
           std::ranges::count(carriers, FindCarrier(rig)) > 0;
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

// Of its own motion, or of the clip that is edited in its place, also when no object carries them: they stay in the
// world while the body moves.
static bool HasHeldKeys(const KavMaster& rig, int part) {
    const SkeletonRecord* motion = IsMotionFromClips(rig) ? GetOwnRecord(rig) : rig.records.record;
    return motion && HoldsInAnyLayer(*motion, part);
}

void UpdateDependentIKObjectKeys(KavMaster& master) {
    if (DoesSolvingWait() || theHold.RunningRecords() || IsInFigureMode(master) || master.life.beingCreated) return;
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
