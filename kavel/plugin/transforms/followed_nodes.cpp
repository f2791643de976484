#include "kavel/plugin/transforms/followed_nodes.h"

#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/limb_key_solving.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limb_evaluation.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/living_masters.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/notification_state.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr Class_ID CONSTRAINT_CLASS_ID(0x873FE764, 0xAABE8601);
constexpr int MOST_CARRIERS = 8;  // of each other; rigs may also hang from one another in a circle

// What a rig asks for: what its limbs follow, in the order of kLimbs, and its head; or all of it.
constexpr unsigned kHeadTarget = 1u << kLimbs.size(), kAll = kHeadTarget << 1;

struct {
    int depth = 0;            // rigs that ask, each for the one before it
    unsigned unanswered = 0;  // by rigs that wait for the same place themselves
} places;

class ReadingScene {
  public:
    ReadingScene(KavMaster& master, unsigned what) : master(master), before(master.ik.beingRead) {
        master.ik.beingRead |= what;
        ++places.depth;
    }
    ~ReadingScene() {
        master.ik.beingRead = before;
        --places.depth;
    }
    ReadingScene(const ReadingScene&) = delete;
    ReadingScene& operator=(const ReadingScene&) = delete;

  private:
    KavMaster& master;
    unsigned before;
};

// A hand may hold what it carries, and follows itself then.
bool IsAskedAlready(const KavMaster& master, unsigned what) {
    if (!(master.ik.beingRead & what)) return false;
    ++places.unanswered;
    return true;
}

bool IsSame(const Matrix& a, const Matrix& b) {
    return std::equal(a.Floats(), a.Floats() + 16, b.Floats());
}

// Puts the posture back that a rig had, with its evaluation. What a layer adds is found from the ones below.
class KeptLayers {
  public:
    explicit KeptLayers(KavMaster& master) : master(master), shown(master) {
        for (const SkeletonRecord& layer : LayersOf(*master.records.record)) {
            postures.push_back(std::make_unique<SkeletonRecord>(true, layer.scaledDisplay != 0));
            CopyStructureAndPosture(*postures.back(), layer, true);
        }
    }
    void Restore() {
        auto posture = postures.begin();
        for (SkeletonRecord& layer : LayersOf(*master.records.record))
            CopyStructureAndPosture(layer, **posture++, true);
        shown.PutBack(master);
    }

  private:
    KavMaster& master;
    std::vector<std::unique_ptr<SkeletonRecord>> postures;
    ShownState shown;
};

// Where the rig and what it holds stood when it was posed. Its posture stays while these are where they were.
class KeptPlaces {
  public:
    explicit KeptPlaces(KavMaster& master) : master(master), rig(GetPlacement(*master.records.record)) {
        std::copy(std::begin(master.ik.limbMoved), std::end(master.ik.limbMoved), moved.begin());
        for (size_t i = 0; i < kLimbs.size(); ++i)
            objects[i] = GetLimbRecordOfPart(*master.records.record, kLimbs[i])->limbMatrix;
    }
    void Restore() {
        PlaceRecord(*master.records.record, rig);
        for (SkeletonRecord& layer : LayersOf(*master.records.record))
            for (size_t i = 0; i < kLimbs.size(); ++i) GetLimbRecordOfPart(layer, kLimbs[i])->limbMatrix = objects[i];
        std::copy(moved.begin(), moved.end(), std::begin(master.ik.limbMoved));
    }

  private:
    KavMaster& master;
    const Matrix3 rig;
    std::array<bool, kLimbs.size()> moved;
    std::array<IKObjectMatrix, kLimbs.size()> objects;
};

// Keys are solved with the extra tracks of all rigs, whether the user sees these now or not.
class ExtraTracksCount {
  public:
    ExtraTracksCount() : isSeen(std::exchange(subAnimOptions.enableSubAnims, 1)) {
        if (!isSeen) PoseAnew();
    }
    ~ExtraTracksCount() {
        subAnimOptions.enableSubAnims = isSeen;
        for (const auto& [rig, pose] : rigs) {
            RestoreLinkDimensions(*rig->evaluation.postMatrices, *rig->records.record, *rig);
            pose->PoseByKeys();
        }
    }
    ExtraTracksCount(const ExtraTracksCount&) = delete;
    ExtraTracksCount& operator=(const ExtraTracksCount&) = delete;

  private:
    void PoseAnew() {
        for (KavMaster* rig : CollectSceneRigs()) {
            if (!rig->records.record || !HasExtraTracks(*rig)) continue;
            rigs.push_back({rig, std::make_unique<ShownPose>(*rig)});
            rigs.back().second->PoseByKeys();
        }
    }

    const int isSeen;
    std::vector<std::pair<KavMaster*, std::unique_ptr<ShownPose>>> rigs;
};

// Where a followed node is in the motion. In-place mode only shows a rig elsewhere, with all that hangs from it: keys
// that hold on to that would be damaged if they went along.
Matrix3 GetPlaceOfFollowedNode(INode& node, int t) {
    Matrix3 place = node.WorldMatrix(t);
    KavMaster* carrier = FindRigMasterAbove(&node);
    for (int i = 0; i < MOST_CARRIERS && carrier && carrier->records.record; ++i) {
        const SkeletonRecord& record = *carrier->records.record;
        places.unanswered += carrier->evaluation.beingPosed;  // it answers with its former pose
        if (IsInPlaceMode(*carrier) && !record.figureMode && !record.clipEditActive)
            place = place * Inverse(GetRigFrame(*carrier)) * GetPlacement(record);
        const INode* centre = carrier->GetNode(part::Horizontal, 0);
        KavMaster* next = centre ? FindRigMasterAbove(centre->Parent()) : nullptr;
        carrier = next == carrier ? nullptr : next;
    }
    return place;
}

// The part of the rig that moves the node, also by way of limbs of others that hold on to it; -1: none does.
int FindOwnPartAbove(KavMaster& master, INode* node, int t) {
    int holds = 0;
    while (node && holds < MOST_CARRIERS) {
        int part = -1, link = -1;
        KavMaster* const rig = GetMasterPartLink(node, &part, &link);
        if (rig == &master) return part;
        INode* object = nullptr;
        if (rig && rig->records.record) {
            const SkeletonRecord& motion = GetBaseLayer(*rig->records.record);
            const int limb = FindLimbThatMoves(motion, part, t);
            object = GetIKObject(*rig, limb);
            if (object && !IsHeldByKeys(motion, *GetLimbRecordOfPart(motion, limb), t)) object = nullptr;
        }
        holds += object != nullptr;
        node = object ? object : node->Parent();
    }
    return -1;
}

// The head's target as the rig sees it. False when it is where it was.
bool ReadHeadTarget(KavMaster& master, int t) {
    if (IsAskedAlready(master, kHeadTarget)) return false;
    SkeletonRecord& record = *master.records.record;
    Point3 target(0, 0, 0);
    if (master.ik.headTarget) {
        const ReadingScene reading(master, kHeadTarget);
        target = GetPlaceOfFollowedNode(*master.ik.headTarget, t).Translation() * Inverse(GetPlacement(record));
    }
    bool isNew = false;
    for (SkeletonRecord& layer : LayersOf(record)) {
        Vec& known = layer.headTargetPoint;
        if (target.x == known.x && target.y == known.y && target.z == known.z) continue;
        for (int i = 0; i < 3; ++i) known[i] = target[i];
        isNew = true;
    }
    return isNew;
}

void UpdateHeadTarget(KavMaster& rig, int t) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    if (!ReadHeadTarget(rig, t)) return;
    if (HasOtherLayers(record)) {
        if (!record.evaluatedAtTime) ForgetPose(rig);  // layers add up: all are needed
        return;
    }
    if (!(record.headCurrent.headBlend > 0)) return;
    // From the keys, since the head is turned towards the target from there.
    EvaluateHeadAndNeck(record, t, false);
    RunForwardKinematics(record, true);
}

}  // namespace

bool IsHeldByObject(const KavMaster& master, int part) {
    if (!GetIKObject(master, part)) return false;
    const LimbRecord& limb = *GetLimbRecordOfPart(*master.records.record, part);
    if (limb.current.ikSpace != kObjectSpace || limb.keys.records.empty()) return false;
    if (CarriesItsObject(*master.records.record, limb, master.evaluation.evalTime)) return false;
    return IsArmGroupPartId(part) || limb.current.footstepPhase == InAir || limb.current.ikBlend > 0;
}

int GetIKObjectIndex(int part) {
    const auto found = std::find(kLimbs.begin(), kLimbs.end(), part);
    return found == kLimbs.end() ? -1 : static_cast<int>(found - kLimbs.begin());
}

INode* GetIKObject(const KavMaster& master, int part) {
    const int limb = GetIKObjectIndex(part);
    return limb < 0 ? nullptr : master.ik.ikObjects[limb];
}

KavMaster* FindRigMasterAbove(INode* node) {
    for (; node; node = node->Parent()) {
        Control* control = node->Controller();
        if (KavMaster* master = GetControllerMaster(control)) return master;
        if (!control || control->ClassID() != CONSTRAINT_CLASS_ID) continue;
        for (int i = 0; i < control->NumRefs(); ++i) {
            ReferenceTarget* target = control->GetReference(i);
            if (!target || target->SuperClassID() != SUPER_CLASS_NODE) continue;
            if (KavMaster* master = FindRigMasterAbove(static_cast<INode*>(target))) return master;
        }
    }
    return nullptr;
}

Point3 GetInPlaceOffset(const KavMaster& master) {
    constexpr int ONLY_X = 1, ONLY_Y = 2;
    const SkeletonRecord& record = *master.records.record;
    const float x = -(record.comMatrix.origin.x + record.comOffset.x);
    const float y = record.comMatrix.origin.z + record.comOffset.z;
    const int kind = GetOwnBase(master).inPlaceKind;
    return Point3(kind == ONLY_Y ? 0 : x, kind == ONLY_X ? 0 : y, 0);
}

bool PlaceRecord(SkeletonRecord& record, const Matrix3& world) {
    const Matrix placement = Matrix3ToMatrix4SwapYZ(world);
    bool isNew = false;
    for (SkeletonRecord& layer : LayersOf(record)) {
        if (IsSame(layer.rootMatrix, placement)) continue;
        layer.rootMatrix = placement;
        isNew = true;
    }
    return isNew;
}

Matrix3 GetPlacement(const SkeletonRecord& record) {
    Matrix3 world;
    Matrix4ToMatrix3SwapYZ(GetBaseLayer(record).rootMatrix, world);
    return world;
}

bool IsCarriedByParent(KavMaster& master) {
    INode* centre = master.GetNode(part::Horizontal, 0);
    return centre && centre->Parent() && !centre->Parent()->IsRoot();
}

bool IsAskingForPlaces(const KavMaster& master) {
    return master.ik.beingRead != 0;
}

bool IsAskedByRig() {
    return places.depth > 0;
}

bool IsMovedByLimb(int part, int limb) {
    return part == limb || (IsPropPartId(part) && IsArmGroupPartId(limb));
}

static bool IsMovedByHead(int part) {
    return part == part::Head || part == part::Neck;
}

static void PoseLimbOnObject(KavMaster& rig, int part, int t) {
    LimbRecord& limb = *GetLimbRecordOfPart(*rig.records.record, part);
    rig.ik.limbMoved[GetIKObjectIndex(part)] = false;
    EvaluateLimbInObjectSpace(*rig.records.record, limb, limb.holdFlag ? limb.heldTime : t, true);
    RunForwardKinematics(*rig.records.record, true);
}

static void FollowMovedObject(KavMaster& master, int t, int part) {
    SkeletonRecord& record = *master.records.record;
    if (record.evaluatedAtTime || !IsHeldByObject(master, part)) return;
    GetIKObjectTM(master, t, part);
    if (!master.ik.limbMoved[GetIKObjectIndex(part)]) return;
    if (record.extraTrackEffects.empty())
        PoseLimbOnObject(master, part, t);
    else
        ForgetPose(master);
}

void FollowMovedNodes(KavMaster& master, int t, int part, int link) {
    const bool isInPart = master.evaluation.evalValid == kPosedInPart;
    if (part == part::Head || (isInPart && IsMovedByHead(part))) return UpdateHeadTarget(master, t);
    if (link != 0) return;
    for (int limb : kLimbs)
        if (part == limb || (isInPart && IsMovedByLimb(part, limb))) FollowMovedObject(master, t, limb);
}

AskedPlaces::AskedPlaces() : unanswered(places.unanswered) {}

bool AskedPlaces::WereKnown() const {
    return !IsAskedByRig() || places.unanswered == unanswered;
}

void ReadFollowedNodes(KavMaster& master, int t) {
    const ReadingScene reading(master, kAll);
    UpdateIKObjectMatrices(master, t);
    ReadHeadTarget(master, t);
    std::ranges::fill(master.ik.limbMoved, false);
}

void ReadNodesFollowedBy(KavMaster& master, int t, int part) {
    for (int limb : kLimbs)
        if (IsMovedByLimb(part, limb)) GetIKObjectTM(master, t, limb);
    if (IsMovedByHead(part)) ReadHeadTarget(master, t);
    std::ranges::fill(master.ik.limbMoved, false);
}

void GetIKObjectTM(KavMaster& rig, int t, int part) {
    const int limb = GetIKObjectIndex(part);
    if (limb < 0 || !rig.ik.ikObjects[limb] || !rig.records.record || IsAskedAlready(rig, 1u << limb)) return;
    const ReadingScene reading(rig, 1u << limb);
    Matrix3 object = GetPlaceOfFollowedNode(*rig.ik.ikObjects[limb], t);
    object.Orthogonalize();
    const IKObjectMatrix matrix{Matrix3ToMatrix4SwapYZ(object), true, FindOwnPartAbove(rig, rig.ik.ikObjects[limb], t)};
    for (SkeletonRecord& layer : LayersOf(*rig.records.record)) {
        IKObjectMatrix& known = GetLimbRecordOfPart(layer, part)->limbMatrix;
        if (known.exists && known.carrier == matrix.carrier && IsSame(known, matrix)) continue;
        known = matrix;
        rig.ik.limbMoved[limb] = true;
    }
}

void UpdateIKObjectMatrices(KavMaster& rig, int t) {
    UpdatePlacementFromParent(rig, t);
    for (int part : kLimbs) GetIKObjectTM(rig, t, part);
}

void UpdateLimbFromIKObject(KavMaster& rig, int part, int t) {
    if (!GetIKObject(rig, part) || !rig.records.record) return;
    GetIKObjectTM(rig, t, part);
    PoseLimbOnObject(rig, part, t);
}

void LetGoOfFollowedNode(KavMaster& rig, int part, bool hasNext) {
    const auto letGo = [=](SkeletonRecord& motion) {
        for (SkeletonRecord& layer : LayersOf(motion))
            part == part::Head ? ClearHeadTargetBlends(layer) : LetGoOfIKObject(layer, part, hasNext);
    };
    SkeletonRecord* const own = GetOwnRecord(rig);
    letGo(*own);
    if (rig.records.record != own) letGo(*rig.records.record);
}

void PlayClipsAnew(KavMaster& rig) {
    rig.sources.mixer->dirty = 1;
    if (!rig.records.record->evaluatedAtTime && !ShowsEditedPose(rig)) ForgetPose(rig);
}

// Keys are solved once, when all is there: a key keeps the bend of its limb from where the object was before.
static bool DoesSolvingWait() {
    return notificationState.solvingWaits || fileReading.readingFile;
}

void KeyJointsOfHeldLimb(LimbRecord& limb, int k) {
    LimbKeyRecord& key = limb.keys.records.Edit(k);
    limb.current.ikTarget = key.ikTarget;
    limb.current.firstPivot = key.firstPivot;
    limb.current.secondPivot = key.secondPivot;
    limb.current.footstepPoint = key.footstepPoint;
    limb.current.keyedPosition = key.keyedPosition;
    limb.current.pose.orientation = key.pose.orientation;
    RefreshLimbEulerValues(limb, limb.current, limb.keys.track->keys[k].time);
    AssignLimbKeyBody(key, limb.current);
}

void UpdateIKObjectKeys(KavMaster& rig, int part, int t, Interval edited) {
    const int index = GetIKObjectIndex(part);
    if (index < 0 || !rig.records.record || DoesSolvingWait()) return;
    if (theHold.RunningRecords()) return;  // the keys come back as they were
    SkeletonRecord& record = *rig.records.record;
    LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    if (!rig.ik.ikObjectValidity[index].InInterval(t)) edited = Interval::AllTime();  // others still wait
    rig.ik.ikObjectValidity[index] =
        Interval::AllTime();  // at once: the IK object may ask this rig for a place
    if (!rig.ik.ikObjects[index]) limb.limbMatrix = {};
    if (IsDrivenByMotionFlow(rig) || rig.modes.mixerMode) {
        // The rig's own motion stands elsewhere. It is solved when it is shown again, and begins where no clip plays.
        rig.ik.ikObjectValidity[index].SetEmpty();
        PlayClipsAnew(rig);
        return;
    }
    KavMaster* const carrier = FindRigMasterAbove(rig.ik.ikObjects[index]);
    if (carrier && carrier->records.record && carrier->records.record->figureMode) {
        rig.ik.ikObjectValidity[index].SetEmpty();  // until that one shows its motion again
        return;
    }
    std::vector<int> held;
    for (int k = 0; k < static_cast<int>(limb.keys.records.size()); ++k) {
        if (limb.keys.records[k].ikSpace == kObjectSpace && edited.InInterval(limb.keys.track->keys[k].time))
            held.push_back(k);
    }
    if (held.empty()) return;
    if (theHold.Holding()) SaveUndo(rig, 0);  // mostly the edit is of another rig

    std::optional<ShownPose> withoutKeys;  // which passes, while the keys stay
    if (carrier && carrier != &rig && (carrier->evaluation.presentPose || ShowsEditedPose(*carrier)))
        withoutKeys.emplace(*carrier).PoseByKeys();
    const ExtraTracksCount tracks;
    KeptLayers layers(rig);
    KeptPlaces places(rig);
    const LimbKeyRecord current = limb.current;
    const int holdFlag = limb.holdFlag;
    limb.holdFlag = 0;
    for (int k : held) {
        const int time = limb.keys.track->keys[k].time;
        UpdatePlacementFromParent(rig, time);
        GetIKObjectTM(rig, time, part);
        EvaluateForKeysOf(part, record, rig, time);
        RunForwardKinematics(record, true);
        KeyJointsOfHeldLimb(limb, k);
    }
    limb.current = current;
    limb.holdFlag = holdFlag;
    places.Restore();
    UpdatePlacementFromParent(rig, t);
    GetIKObjectTM(rig, t, part);
    MakeRotationsContinuous(record);
    if (limb.keys.eulerMode) RecomputePartTangents(record, part, false);  // they lead through the new angles
    layers.Restore();
    if (!ShowsEditedPose(rig)) ForgetPose(rig);
}

void UpdateAllIKObjectKeys(KavMaster& rig, Interval edited) {
    const int now = GetCOREInterface()->GetTime();
    for (int part : kLimbs) UpdateIKObjectKeys(rig, part, now, edited);
}

void LetHeldKeysWait(KavMaster& rig) {
    for (Interval& solved : rig.ik.ikObjectValidity) solved.SetEmpty();
}

// Mostly none does. Then the scene need not be looked through.
static bool DoesAnyRigFollow() {
    return std::ranges::any_of(LivingMasters(), [](const KavMaster* rig) {
        return std::ranges::any_of(rig->ik.ikObjects, std::identity());
    });
}

static bool IsCarriedByRig(KavMaster& rig, const std::vector<KavMaster*>& carriers) {
    return IsCarriedByParent(rig) &&
           std::ranges::count(carriers, FindRigMasterAbove(rig.GetNode(part::Horizontal, 0)->Parent())) > 0;
}

// The first of these moves, and with it those that hold on to it or hang from it, and so on.
static std::vector<KavMaster*> CollectRigsThatMoveWith(KavMaster& master) {
    std::vector<KavMaster*> moved = {&master};
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    const auto moves = [&moved](KavMaster* rig) {
        const auto isHeld = [&moved](INode* object) {
            return object && std::ranges::count(moved, FindRigMasterAbove(object)) > 0;
        };
        return std::ranges::any_of(rig->ik.ikObjects, isHeld) || IsCarriedByRig(*rig, moved);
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
    std::erase_if(rigs, [](const KavMaster* rig) { return std::ranges::none_of(rig->ik.ikObjects, std::identity()); });
    return rigs;
}

void UpdateDependentIKObjectKeys(KavMaster& master) {
    if (DoesSolvingWait() || theHold.RunningRecords() || !DoesAnyRigFollow()) return;
    const int now = GetCOREInterface()->GetTime();
    const std::vector<KavMaster*> moved = CollectRigsThatMoveWith(master);
    // Limbs may hold on to each other in a row. Each has those solved first that it asks for a place.
    std::vector<std::pair<KavMaster*, int>> unsolved;
    for (KavMaster* rig : moved) {
        const bool passes = rig == &master || IsCarriedByRig(*rig, moved);  // what it holds
        for (int i = 0; i < 4; ++i) {
            INode* object = rig->ik.ikObjects[i];
            if (!object || (!passes && std::ranges::count(moved, FindRigMasterAbove(object)) == 0)) continue;
            rig->ik.ikObjectValidity[i].SetEmpty();
            unsolved.push_back({rig, i});
        }
    }
    for (const auto& [rig, i] : unsolved)
        if (!rig->ik.ikObjectValidity[i].InInterval(now)) UpdateIKObjectKeys(*rig, kLimbs[i], now);
}

void UpdatePlacementFromParent(KavMaster& rig, int t) {
    if (!rig.records.record || !IsCarriedByParent(rig)) return;
    Matrix3 world = rig.placement.axisMatrix * rig.GetNode(part::Horizontal, 0)->ParentMatrix(t);
    world.Orthogonalize();
    if (PlaceRecord(*rig.records.record, world))
        std::fill(std::begin(rig.ik.limbMoved), std::end(rig.ik.limbMoved), true);
}

int SetPlacementParent(KavMaster& rig, int, const Matrix3&, const Matrix3& newParent, const Matrix3&) {
    // The rig stays where it is, and from now on moves with the parent.
    SaveUndo(rig, 0);
    const Matrix3 world = rig.records.record ? GetPlacement(*rig.records.record) : Matrix3();
    rig.placement.axisMatrix = world * Inverse(newParent);
    // It passes what its limbs hold elsewhere, and takes those along that hold on to it.
    std::vector<KavMaster*> unsolved = CollectRigsThatHoldOn(rig);
    unsolved.push_back(&rig);
    for (KavMaster* holding : unsolved) LetHeldKeysWait(*holding);
    ForgetPose(rig);
    rig.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    return 1;
}

}  // namespace kavel
