/*
 * Finds where the nodes are that a rig's limbs and head follow, and the parent that carries the
 * rig, and poses the rig anew when they have moved. Places are read from the scene, turned into
 * the record's axes and written to all its layers; limbMoved marks the limbs to be solved again.
 * Since such nodes may hang from rigs, this one included, a question can come back to the rig that
 * asked. ReadingScene and the shared state in places notice that, end the circle with the former
 * place, and have intervals emptied once the outermost question is answered.
 */
#include "kavel/plugin/transforms/followed_nodes.h"

#include <algorithm>
#include <vector>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/carriers.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr Class_ID CONSTRAINT_CLASS_ID(0x873FE764, 0xAABE8601);

// What a rig asks for: what its limbs follow, in the order of kLimbs, and its head; or all of it.
constexpr unsigned kHeadTarget = 1u << kLimbs.size(), kAll = kHeadTarget << 1;

// One state for all rigs, because a question that starts at one of them may pass through several
// others before it is answered.
struct {
    int depth = 0;                   // rigs that ask, each for the one before it
    unsigned unanswered = 0;         // by rigs that wait for the same place themselves
    std::vector<Interval*> waiting;  // what is to be solved with all places, when no rig asks any more
} places;

class ReadingScene {
  public:
    // The former bits are noted before the new ones are added, so a question within a question of
    // the same rig gives back just what it added.
    ReadingScene(KavMaster& master, unsigned what) : master(master), before(master.ik.beingRead) {
        master.ik.beingRead |= what;
        ++places.depth;
    }
    ~ReadingScene() {
        master.ik.beingRead = before;
        // If rig A asks and rig B asks further because of it, the depth is 2. B's end leaves 1 and
        // nothing happens; A's end leaves 0, and what waited is emptied, so that it is solved
        // again with all places known.
        if (--places.depth > 0) return;
        for (Interval* solved : places.waiting) solved->SetEmpty();
        places.waiting.clear();
    }
    ReadingScene(const ReadingScene&) = delete;
    ReadingScene& operator=(const ReadingScene&) = delete;

  private:
    KavMaster& master;
    unsigned before;
};

// A hand may hold what it carries, and follows itself then.
bool IsAskedAlready(const KavMaster& master, unsigned what) {
    // Asking again would never end. The caller keeps the place it knew, and the count tells
    // AskedPlaces that an answer was left out.
    if (!(master.ik.beingRead & what)) return false;
    ++places.unanswered;
    return true;
}

bool IsSame(const Matrix& a, const Matrix& b) {
    // There is no tolerance: the least change of a single number counts as a move.
    return std::equal(a.Floats(), a.Floats() + 16, b.Floats());
}

// Who is asked may ask the rig for another time, at which what carries it is elsewhere.
class KeptPlacement {
  public:
    explicit KeptPlacement(KavMaster& rig)
        : rig(rig), placement(rig.placement), place(GetPlacement(*rig.records.record)) {}
    ~KeptPlacement() {
        // The base layer's place goes back to all layers, as PlaceRecord had written it there.
        rig.placement = placement;
        PlaceRecord(*rig.records.record, place);
    }
    KeptPlacement(const KeptPlacement&) = delete;
    KeptPlacement& operator=(const KeptPlacement&) = delete;

  private:
    KavMaster& rig;
    const RigPlacement placement;
    const Matrix3 place;
};

// Where a followed node is. Keys that hold on to what hangs from a rig would be damaged if they went along
// when that is shown on the spot.
Matrix3 GetPlaceOfFollowedNode(KavMaster& rig, INode& node, int t) {
    const KeptPlacement kept(rig);
    const WhereMotionIs motion;
    // This may evaluate other rigs, and through them this one at another time. What that changes
    // in its placement is put back when kept goes out of scope.
    const Matrix3 place = node.WorldMatrix(t);
    KavMaster* carrier = FindRigMasterAbove(&node);
    // Carriers may carry each other in a circle, so the number of steps is limited.
    for (int i = 0; i < MOST_CARRIERS && carrier; ++i, carrier = FindCarrier(*carrier))
        places.unanswered += carrier->evaluation.beingPosed;  // it answers with its former pose
    return place;
}

// The part of the rig that moves the node, also by way of limbs of others that hold on to it; -1: none does.
int FindOwnPartAbove(KavMaster& master, INode* node, int t) {
    // Counts the jumps from a limb to the object it holds. Two rigs that hold on to each other
    // would otherwise send the search round for ever; it gives up with -1.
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
            // The object leads the limb only while the keys at t hold on to it. Otherwise the limb
            // moves with its own rig, and the search goes on to the parent.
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
        // From the world into the rig's space: for an unturned rig that stands at (10, 0, 0), a
        // target at (15, 0, 70) becomes (5, 0, 70). Without a target the point is the origin.
        target = GetPlaceOfFollowedNode(master, *master.ik.headTarget, t).Translation() *
                 Inverse(GetPlacement(record));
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
    if (HasOtherLayers(record)) return ForgetPoseOfKeys(rig);  // layers add up: all are needed
    // The new point is noted in the record by now, so a head that doesn't look at it has nothing
    // to solve.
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
    // An arm is held as soon as its current space is that of the object. A leg has to be in the
    // air or have a blend above 0, as a foot on the ground is otherwise led by its footstep.
    return IsArmGroupPartId(part) || limb.current.footstepPhase == InAir || limb.current.ikBlend > 0;
}

int GetIKObjectIndex(int part) {
    // The place in kLimbs is also the index into ikObjects and limbMoved and the number of the bit
    // in beingRead, so the order of kLimbs ties them together.
    const auto found = std::find(kLimbs.begin(), kLimbs.end(), part);
    return found == kLimbs.end() ? -1 : static_cast<int>(found - kLimbs.begin());
}

INode* GetIKObject(const KavMaster& master, int part) {
    const int limb = GetIKObjectIndex(part);
    return limb < 0 ? nullptr : master.ik.ikObjects[limb];
}

KavMaster* FindRigMasterAbove(INode* node) {
    // The search begins at the node itself. At a constraint it follows each node the controller
    // refers to, with that node's own parents, before it goes on to the next parent here; the
    // first rig found counts.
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

KavMaster* FindCarrier(KavMaster& rig) {
    const INode* centre = rig.GetNode(part::Horizontal, 0);
    KavMaster* carrier = centre ? FindRigMasterAbove(centre->Parent()) : nullptr;
    // A rig that hangs from something of its own has no carrier, or the callers would step from it
    // to itself.
    return carrier == &rig ? nullptr : carrier;
}

bool IsShownOnSpot(const KavMaster& master, int axis) {
    constexpr int ONLY_X = 1, ONLY_Y = 2;
    // Kind 1 keeps x on the spot and lets y go: for axis 0, 1 is not ONLY_Y, and for axis 1 it is
    // ONLY_X. A kind that is neither 1 nor 2 keeps both.
    return IsInPlaceMode(master) && GetOwnBase(master).inPlaceKind != (axis == 0 ? ONLY_Y : ONLY_X);
}

Point3 GetInPlaceOffset(const KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    const float x = -(record.comMatrix.origin.x + record.comOffset.x);
    // The record's height is y and its z runs against the host's y, so z keeps its sign where x
    // changes it. A centre at x 30 and z -50 gives an offset of (-30, -50, 0); the height is left
    // alone.
    const float y = record.comMatrix.origin.z + record.comOffset.z;
    return Point3(IsShownOnSpot(master, 0) ? x : 0, IsShownOnSpot(master, 1) ? y : 0, 0);
}

bool PlaceRecord(SkeletonRecord& record, const Matrix3& world) {
    const Matrix placement = Matrix3ToMatrix4SwapYZ(world);
    bool isNew = false;
    for (SkeletonRecord& layer : LayersOf(record)) {
        // Layers that stand there already are skipped, and the result tells whether any did not.
        // UpdatePlacementFromParent relies on that to know if the limbs need solving.
        if (IsSame(layer.rootMatrix, placement)) continue;
        layer.rootMatrix = placement;
        isNew = true;
    }
    return isNew;
}

Matrix3 GetPlacement(const SkeletonRecord& record) {
    Matrix3 world;
    // The base layer speaks for all, since PlaceRecord gives each layer the same matrix.
    Matrix4ToMatrix3SwapYZ(GetBaseLayer(record).rootMatrix, world);
    return world;
}

void PlaceOnCarrier(KavMaster& master, const Matrix3& world) {
    Matrix3& offset = master.placement.axisMatrix;
    // The record must still have its old placement here, as the parent's matrix is got from it and
    // the old offset. In shifts along one axis: with an offset of 5 and a placement of 105 the
    // parent is at 100. To stand at 120 the offset becomes 120 - 105 + 5 = 20.
    offset = IsCarriedByParent(master) ? world * Inverse(GetPlacement(*master.records.record)) * offset
                                       : Matrix3();
}

bool IsCarriedByParent(KavMaster& master) {
    INode* centre = master.GetNode(part::Horizontal, 0);
    // The scene's root is a parent too, but it never moves anything.
    return centre && centre->Parent() && !centre->Parent()->IsRoot();
}

Matrix3 GetOwnPlacement(KavMaster& master) {
    return IsCarriedByParent(master) ? master.placement.axisMatrix : GetPlacement(*master.records.record);
}

bool IsAskingForPlaces(const KavMaster& master) {
    return master.ik.beingRead != 0;
}

bool IsAskedByRig() {
    return places.depth > 0;
}

bool IsMovedByLimb(int part, int limb) {
    // A prop can be in either hand, so the objects of both arms matter to it.
    return part == limb || (IsPropPartId(part) && IsArmGroupPartId(limb));
}

static bool IsMovedByHead(int part) {
    return part == part::Head || part == part::Neck;
}

static void PoseLimbOnObject(KavMaster& rig, int part, int t) {
    LimbRecord& limb = *GetLimbRecordOfPart(*rig.records.record, part);
    // The mark goes first, as the limb is about to be solved for the matrix that is known now. An
    // anchored limb is solved at the time of its anchor.
    rig.ik.limbMoved[GetIKObjectIndex(part)] = false;
    EvaluateLimbInObjectSpace(*rig.records.record, limb, limb.holdFlag ? limb.heldTime : t);
    RunForwardKinematics(*rig.records.record, true);
}

static void FollowMovedObject(KavMaster& master, int t, int part) {
    SkeletonRecord& record = *master.records.record;
    // A limb that was just edited is left as it is, or its object would pull it back during the
    // drag.
    if (record.evaluatedAtTime || !IsHeldByObject(master, part)) return;
    GetIKObjectTM(master, t, part);
    if (!master.ik.limbMoved[GetIKObjectIndex(part)]) return;
    // Extra tracks lie on top of the solved limb. Solving it alone would lose them, so the whole
    // pose is made anew.
    if (record.extraTrackEffects.empty())
        PoseLimbOnObject(master, part, t);
    else
        ForgetPoseOfKeys(master);
}

void FollowMovedNodes(KavMaster& master, int t, int part, int link) {
    // The head is looked after at each question. The neck joins in when the rig is posed in part,
    // as the head may not be asked then. For limbs the first link is enough, because it solves the
    // whole limb.
    const bool isInPart = master.evaluation.evalValid == kPosedInPart;
    if (part == part::Head || (isInPart && IsMovedByHead(part))) return UpdateHeadTarget(master, t);
    if (link != 0) return;
    for (int limb : kLimbs)
        if (IsMovedByLimb(part, limb)) FollowMovedObject(master, t, limb);
}

AskedPlaces::AskedPlaces() : unanswered(places.unanswered) {}

bool AskedPlaces::WereKnown() const {
    // If the count was 7 at the start and is 8 now, some place on the way was answered with a
    // former one, and the result can't be kept.
    return !IsAskedByRig() || places.unanswered == unanswered;
}

void AskedPlaces::LetWait(Interval& solved) const {
    // Just the address is noted, so the interval has to live until the outermost question has
    // ended.
    places.waiting.push_back(&solved);
}

void ReadFollowedNodes(KavMaster& master, int t) {
    WatchCarriers(master);
    // kAll is a bit of its own and not the sum of the others. The reads below are therefore not
    // taken for questions already asked, while IsAskingForPlaces stays true between them.
    const ReadingScene reading(master, kAll);
    UpdateIKObjectMatrices(master, t);
    ReadHeadTarget(master, t);
    // The marks are for limbs to be solved singly later on. Whoever reads all places poses the rig
    // with them anyway.
    std::ranges::fill(master.ik.limbMoved, false);
}

void ReadNodesFollowedAtStart(KavMaster& master) {
    SkeletonRecord& record = *master.records.record;
    const ReadingScene reading(master, kAll);
    UpdatePlacementFromParent(master, 0);
    for (size_t limb = 0; limb < kLimbs.size(); ++limb) {
        INode* object = master.ik.ikObjects[limb];
        if (!object) continue;
        // An object that depends on this rig can't be asked before the rig has a pose. It gets a
        // plain matrix that counts as known, with the limb itself as its carrier; the head's
        // target gets the origin below.
        if (!object->DependsOn(&master)) {
            GetIKObjectTM(master, 0, kLimbs[limb]);
            continue;
        }
        for (SkeletonRecord& layer : LayersOf(record))
            GetLimbRecordOfPart(layer, kLimbs[limb])->limbMatrix = {Matrix(), true, kLimbs[limb]};
    }
    if (!master.ik.headTarget || !master.ik.headTarget->DependsOn(&master))
        return void(ReadHeadTarget(master, 0));
    for (SkeletonRecord& layer : LayersOf(record)) layer.headTargetPoint = {0, 0, 0};
}

void ReadNodesFollowedBy(KavMaster& master, int t, int part) {
    // Only what this part follows is read, but the marks of all limbs are cleared below.
    for (int limb : kLimbs)
        if (IsMovedByLimb(part, limb)) GetIKObjectTM(master, t, limb);
    if (IsMovedByHead(part)) ReadHeadTarget(master, t);
    std::ranges::fill(master.ik.limbMoved, false);
}

void GetIKObjectTM(KavMaster& rig, int t, int part) {
    const int limb = GetIKObjectIndex(part);
    if (limb < 0 || !rig.ik.ikObjects[limb] || !rig.records.record) return;
    if (rig.records.record->clipEditActive) return;  // clips reach for no objects when they play
    // This comes before the placement is updated, so a question that came back changes nothing in
    // the rig.
    if (IsAskedAlready(rig, 1u << limb)) return;
    UpdatePlacementFromParent(rig, t);  // places on the object are reached from there
    const ReadingScene reading(rig, 1u << limb);
    Matrix3 object = GetPlaceOfFollowedNode(rig, *rig.ik.ikObjects[limb], t);
    object.Orthogonalize();
    const IKObjectMatrix matrix{Matrix3ToMatrix4SwapYZ(object), true,
                                FindOwnPartAbove(rig, rig.ik.ikObjects[limb], t)};
    for (SkeletonRecord& layer : LayersOf(*rig.records.record)) {
        IKObjectMatrix& known = GetLimbRecordOfPart(layer, part)->limbMatrix;
        // The carrier counts as well as the place: an object that is handed to another part
        // without moving is still news for the limb. The mark is set here and never cleared; that
        // is left to whoever solves the limb.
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
    // Other than FollowMovedObject, this solves the limb even if the object hasn't moved.
    GetIKObjectTM(rig, t, part);
    PoseLimbOnObject(rig, part, t);
}

void LetGoOfFollowedNode(KavMaster& rig, int part, bool hasNext) {
    const auto letGo = [=](SkeletonRecord& motion) {
        for (SkeletonRecord& layer : LayersOf(motion))
            part == part::Head ? ClearHeadTargetBlends(layer) : LetGoOfIKObject(layer, part, hasNext);
    };
    // The rig may be showing another record than its own. Both let go, or the node would be
    // followed again after a switch; when they are the same it is done once.
    SkeletonRecord* const own = GetOwnRecord(rig);
    letGo(*own);
    if (rig.records.record != own) letGo(*rig.records.record);
}

void PlayClipsAnew(KavMaster& rig) {
    rig.sources.mixer->dirty = 1;
    rig.sources.moflow->ForgetOwnStart();
    ForgetPoseOfKeys(rig);
}

Matrix3 GetPlacementAt(KavMaster& rig, int t) {
    // Without a carrier the rig stands still, whatever t is. With one, an offset of 20 and a
    // parent at 100 and later at 130 give 120 and 150.
    if (!IsCarriedByParent(rig)) return GetPlacement(*rig.records.record);
    const WhereMotionIs motion;
    Matrix3 world = rig.placement.axisMatrix * rig.GetNode(part::Horizontal, 0)->ParentMatrix(t);
    world.Orthogonalize();
    return world;
}

Matrix3 GetMotionFrame(KavMaster& rig, int t) {
    return rig.records.record->clipEditActive ? GetRigFrame(rig) : GetPlacementAt(rig, t);
}

void UpdatePlacementFromParent(KavMaster& rig, int t) {
    if (!rig.records.record || !IsCarriedByParent(rig)) return;
    if (PlaceRecord(*rig.records.record, GetPlacementAt(rig, t)))
        std::fill(std::begin(rig.ik.limbMoved), std::end(rig.ik.limbMoved), true);
}

int SetPlacementParent(KavMaster& rig, int, const Matrix3&, const Matrix3& newParent, const Matrix3&) {
    // The rig stays where it is, and from now on moves with the parent.
    SaveUndo(rig, 0);
    const Matrix3 world = rig.records.record ? GetPlacement(*rig.records.record) : Matrix3();
    // The inverse of what GetPlacementAt does. A rig at 120 that gets a parent at 50 has an offset
    // of 70, and 70 + 50 is 120 again.
    rig.placement.axisMatrix = world * Inverse(newParent);
    // It passes what its limbs hold elsewhere, and takes those along that hold on to it.
    std::vector<KavMaster*> unsolved = CollectRigsThatHoldOn(rig);
    unsolved.push_back(&rig);
    for (KavMaster* holding : unsolved) LetHeldKeysWait(*holding);
    ForgetPose(rig);
    // Told last, when the old pose is forgotten, so that whoever asks in answer gets one from the
    // new parent.
    rig.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    return 1;
}

}  // namespace kavel
