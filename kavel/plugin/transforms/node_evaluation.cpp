// Where the host gets the places of a rig's nodes from. The first node that is asked at a time poses the
// whole rig; the others read their matrices.
#include <algorithm>
#include <cstdint>
#include <functional>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/posture_drawing.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/carriers.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/node_evaluation.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

void SetRigFrame(RigPlacement& placement, const Matrix3& frame) {
    const Matrix3& known = placement.rigFrame;  // mostly the same: it is set for each node that is asked
    const auto isSame = [&](int row) { return frame.Row(row) == known.Row(row); };
    if (frame.flags == known.flags && isSame(0) && isSame(1) && isSame(2) && isSame(3)) return;
    placement.rigFrame = frame;
    placement.rigFrameInverse = Inverse(frame);
}

// The centre of mass carries the rig: its parent's matrix places the rig in the scene, and without a parent
// the rig stands where it was left. Held limbs reach from where the rig is, though its carrier may be shown
// elsewhere.
void PlaceRig(KavMaster& master, int t, const Matrix3& parent) {
    SkeletonRecord& record = *master.records.record;
    if (!IsCarriedByParent(master) && parent.IsIdentity()) {
        SetRigFrame(master.placement, GetPlacement(record));
        return;
    }
    Matrix3 frame = master.placement.axisMatrix * parent;
    frame.Orthogonalize();
    SetRigFrame(master.placement, frame);
    if (!PlaceRecord(record, IsCarriedOnSpot(master) ? GetPlacementAt(master, t) : frame)) return;
    std::fill(std::begin(master.ik.limbMoved), std::end(master.ik.limbMoved), true);
    if (!record.extraTrackEffects.empty())
        ForgetPoseOfKeys(master);  // these move parts in the scene's directions
}

// A clip that is edited in place stands where its script has put it.
Matrix3 GetClipEditFrame(const SkeletonRecord& record) {
    const SkeletonRecord& top = GetTopLayer(record);
    return GetClipPlacement(top.clipEditPivot, top.clipEditAngle, top.clipEditPosition);
}

// Who is asked by a rig may be in the midst of a row of limbs that hold on to each other: the others come
// later.
void SolveUnsolvedIKObjectKeys(KavMaster& master, int t, int part) {
    if (!master.evaluation.extraTrackEnable || OnlyExtraTrack::IsInForce(master))
        return;  // with all tracks, later
    for (size_t limb = 0; limb < kLimbs.size(); ++limb) {
        const bool isNeeded = !IsAskedByRig() || IsMovedByLimb(part, kLimbs[limb]);
        if (isNeeded && !master.ik.ikObjectValidity[limb].InInterval(t))
            UpdateIKObjectKeys(master, kLimbs[limb], t);
    }
}

// Where many rigs play, most of what a rig needs has left the processor's caches. Evaluation and the host
// would wait for the memory of one key and one node after another; it comes sooner when all is asked for at
// once.
void Fetch(const void* object, size_t field) {
    __builtin_prefetch(reinterpret_cast<const void*>(reinterpret_cast<uintptr_t>(object) + field));
}

// Keeps the compiler from leaving out a function that only fetches.
void KeepFetching() {
    asm volatile("");
}

constexpr size_t kLine = 64;

void FetchPosture(const SkeletonRecord& record) {
    for (size_t at = 0; at < sizeof record; at += kLine) Fetch(&record, at);
    KeepFetching();
}

void FetchControllers(const RigNodes& nodes) {
    constexpr size_t kLink =
        sizeof(Control) + sizeof(IKeyControl) + sizeof(ISoftSelect);  // which one it drives
    const auto fetch = [](const auto& parts) {
        for (const auto& part : parts)
            for (const INode* node : part) {
                if (!node) break;
                const Control* control = node->Controller();
                Fetch(control, 0);
                Fetch(control, kLink);
                Fetch(control, kLink + sizeof(void*));
            }
    };
    fetch(nodes.partNodes);
    fetch(nodes.dummyNodes);
    KeepFetching();
}

template <typename Action>
void ForEachKeyList(const SkeletonRecord& record, Action action) {
    action(record.verticalKeys);
    action(record.horizontalKeys);
    action(record.turnKeys);
    action(record.pelvisKeys);
    for (const LimbRecord& leg : record.Legs()) action(leg.keys);
    action(record.spine.keys);
    action(record.headKeys);
    for (const LimbRecord& arm : record.Arms()) action(arm.keys);
    KeepFetching();
}

// Those around the key that was found last.
void FetchKeys(const SkeletonRecord& record) {
    ForEachKeyList(record, [](const auto& list) {
        Fetch(list.track.get(), 0);
        Fetch(list.track.get(), kLine);
    });
    ForEachKeyList(record, [](const auto& list) {
        if (!list.track) return;
        const int count = int(std::min(list.track->keys.size(), list.records.size()));
        const int first = std::max(list.track->lastFound - 2, 0), end = std::min(first + 4, count);
        for (int i = first; i < end; ++i) {
            Fetch(&list.track->keys[i], 0);
            for (size_t at = 0; at < sizeof list.records[i]; at += kLine) Fetch(&list.records[i], at);
        }
    });
}

void TurnToTime(KavMaster& master, int t) {
    if (t == master.evaluation.evalTime || ReturnToPresentPose(master, t)) return;
    master.records.record->evaluatedAtTime = 0;
    master.evaluation.evalValid = 0;
}

void PoseRig(KavMaster& master, int t, int part, bool follows) {
    EvaluationState& evaluation = master.evaluation;
    FetchPosture(*master.records.record);
    FetchKeys(*master.records.record);
    FetchControllers(master.nodes);
    const AskedPlaces places;
    const bool isWhole = !IsAskingForPlaces(master);
    if (follows && isWhole)
        ReadFollowedNodes(master, t);  // who is asked may ask this rig, also for another time
    else if (follows)
        ReadNodesFollowedBy(master, t, part);
    TurnToTime(master, t);  // an edited pose stays that was shown for them
    evaluation.beingPosed = true;
    evaluation.evalTime = t;
    EvaluateSubAnims(master, t);
    SelectPostureSource(master, t);
    if (evaluation.extraTrackContribution) ApplySubAnimsToPosture(master, t);
    evaluation.isEdited = 0;
    evaluation.evalValid =
        isWhole && places.WereKnown() ? 1 : kPosedInPart;  // adding the extra tracks counts as an edit
    evaluation.beingPosed = false;
}

// Brings the rig up to date for a node that is asked. In figure mode it stays as it is edited.
void PrepareRig(KavMaster& master, int t, int part, int link) {
    EvaluationState& evaluation = master.evaluation;
    SkeletonRecord& record = *master.records.record;
    if (record.figureMode || evaluation.beingPosed) {
        if (t != evaluation.evalTime) record.evaluatedAtTime = 0;
        return;
    }
    const PresentPose* const kept = evaluation.presentPose.get();
    if (kept && !IsAskingForPlaces(master) && kept->CanBeShown() && kept->time == evaluation.evalTime)
        evaluation.presentPose.reset();  // the rig was posed anew since
    TurnToTime(master, t);
    if (evaluation.evalValid == kPosedInPart && !IsAskedByRig()) evaluation.evalValid = 0;
    const bool follows = !IsDrivenByMotionFlow(master);
    if (follows && !master.modes.mixerMode) SolveUnsolvedIKObjectKeys(master, t, part);
    if (follows && evaluation.evalValid) FollowMovedNodes(master, t, part, link);
    TurnToTime(master, t);  // who was asked may have asked this rig
    if (!evaluation.evalValid) PoseRig(master, t, part, follows);
}

Matrix3 GetPlaceInScene(KavMaster& master, int t, int method, int part, int link) {
    SkeletonRecord& record = *master.records.record;
    // The ground lies under the feet as they are now, however they came there.
    if (part == part::Footprints) ComputeGroundLevel(record, t);
    Matrix3 place;
    GetLinkTransform(record, part, link, place);
    if (IsInPlaceMode(master)) SetRigFrame(master.placement, TranslationMatrix(GetInPlaceOffset(master)));
    if (record.clipEditActive) SetRigFrame(master.placement, GetClipEditFrame(record));
    const Matrix3& frame = master.placement.rigFrame;
    if (method == METHOD_RELATIVE && !record.figureMode && !frame.IsIdentity()) return place * frame;
    return place;
}

// In scaled display the links' matrices have it already.
bool HasExtraScale(const KavMaster& master) {
    const EvaluationState& evaluation = master.evaluation;
    return subAnimOptions.enableSubAnims && evaluation.extraTrackEnable && evaluation.subAnimsScaled &&
           !master.life.beingCreated && !master.edits.justCloned && !master.records.record->scaledDisplay;
}

}  // namespace

Matrix3 GetRigFrame(KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    if (record.figureMode) return Matrix3();
    if (record.clipEditActive) return GetClipEditFrame(record);
    if (IsInPlaceMode(master)) return TranslationMatrix(GetInPlaceOffset(master));
    return IsCarriedOnSpot(master) ? master.placement.rigFrame : GetPlacement(record);
}

void EvaluateNodeAtTime(KavMaster& rig, int t, Matrix3& value, Interval& valid, int method, int part,
                        int link) {
    if (!rig.records.record) return;
    const Matrix3 parent = value;
    valid.SetInstant(t);
    if (part == part::Horizontal) PlaceRig(rig, t, parent);
    PrepareRig(rig, t, part, link);
    value = GetPlaceInScene(rig, t, method, part, link);
    if (HasExtraScale(rig)) rig.evaluation.postMatrices->ApplyPostScale(parent, value, part, link);
}

bool GetPlaceOfLinkAlone(KavMaster& master, int t, INode* node, Matrix3& world, int part, int link) {
    const auto& objects = master.ik.ikObjects;
    const bool follows = master.ik.headTarget || IsCarriedByParent(master) ||
                         std::any_of(std::begin(objects), std::end(objects), std::identity());
    if (!master.records.record || !master.GetNode(part::Horizontal, 0) || follows) return false;
    SetRigFrame(master.placement, GetPlacement(*master.records.record));
    PrepareRig(master, t, part, link);
    world = GetPlaceInScene(master, t, METHOD_RELATIVE, part, link);
    const PostMatManager& sizes = *master.evaluation.postMatrices;
    if (HasExtraScale(master) && sizes.HasSubAnimFlag(part, link))
        sizes.ApplyPostScale(node->ParentMatrix(t), world, part, link);
    return true;
}

void SelectPostureSource(KavMaster& rig, int t) {
    if (!rig.records.record) return;
    if (!IsDrivenByMotionFlow(rig) && !rig.modes.mixerMode) {
        EvaluatePosture(*rig.records.record, t);
    } else {
        if (IsDrivenByMotionFlow(rig))
            rig.sources.moflow->EvaluateScriptAtTime(*rig.records.record, t);
        else
            rig.sources.mixer->EvaluatePosture(t);
        SkeletonRecord& record = *rig.records.record;
        RunForwardKinematics(record, true);
        record.verticalCurrent.comHeight = record.comMatrix.origin.y;  // extra tracks lift it from there
    }
}

}  // namespace kavel
