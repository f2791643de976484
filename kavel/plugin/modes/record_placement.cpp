/*
 * Moves a rig's own posture and place out of its record and back, and copies its figure or its
 * posture at time 0. SaveRecordMatrixToMaster puts them into the flow's ownPosture and the rig's
 * savedPlacement, and CopyMasterMatrixToCore brings them back. CopyOwnStart poses the rig's own
 * record for a moment, takes the copy and then poses the layers as they were.
 */
#include "kavel/plugin/modes/record_placement.h"

#include <array>
#include <utility>
#include <vector>

#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/undo/rig_snapshot.h"

namespace kavel {
namespace {

// What the motion's limbs and head follow, and where its rig is. Comes back.
class FollowedPlaces {
  public:
    explicit FollowedPlaces(SkeletonRecord& motion) {
        for (SkeletonRecord& layer : LayersOf(motion)) {
            layers.push_back({&layer, layer.rootMatrix, layer.headTargetPoint, {}});
            for (size_t i = 0; i < kLimbs.size(); ++i)
                layers.back().objects[i] = GetLimbRecordOfPart(layer, kLimbs[i])->limbMatrix;
        }
    }
    ~FollowedPlaces() {
        // Writes through pointers to the layers, so these must outlive this object and keep their
        // addresses.
        for (const Layer& layer : layers) {
            layer.record->rootMatrix = layer.place;
            layer.record->headTargetPoint = layer.headTarget;
            for (size_t i = 0; i < kLimbs.size(); ++i)
                GetLimbRecordOfPart(*layer.record, kLimbs[i])->limbMatrix = layer.objects[i];
        }
    }
    FollowedPlaces(const FollowedPlaces&) = delete;
    FollowedPlaces& operator=(const FollowedPlaces&) = delete;

  private:
    struct Layer {
        SkeletonRecord* record;
        Matrix place;
        Vec headTarget;
        std::array<IKObjectMatrix, kLimbs.size()> objects;
    };
    std::vector<Layer> layers;
};

}  // namespace

void SaveRecordMatrixToMaster(KavMaster& master) {
    if (!master.records.record) return;
    // The posture is copied while the root matrix is still the rig's; afterwards the record stands
    // at a default matrix, and the former one waits in savedPlacement.
    KeepOwnPosture(master);
    master.records.savedPlacement = master.records.record->rootMatrix;
    master.records.record->rootMatrix = Matrix();
}

void CopyMasterMatrixToCore(KavMaster& master) {
    if (!master.records.record) return;
    // The place goes back before the posture, since TakeOwnPosture ends with forward kinematics.
    master.records.record->rootMatrix = master.records.savedPlacement;
    TakeOwnPosture(master);
}

void KeepOwnPosture(KavMaster& master) {
    const auto posture = std::make_shared<SkeletonRecord>(true, false);
    CopyStructureAndPosture(*posture, *master.records.record, true);
    master.sources.moflow->ownPosture = posture;
}

void TakeOwnPosture(KavMaster& master) {
    if (!master.sources.moflow->ownPosture) return;
    const SkeletonRecord& own = *master.sources.moflow->ownPosture;
    SkeletonRecord& record = *master.records.record;
    // These belong to the motion, which may be another one now.
    const float gravity = record.gravity, refGravity = record.footsteps.refGravity,
                refLegLength = record.footsteps.refLegLength;
    // With all that follows from it, and the keys exactly.
    TakePosture(
        own, [](int) { return true; }, record);
    CopyPostureKeys(record, own);
    // Put back after the copies, so that the motion keeps its own values whatever the kept posture
    // brought along. The balance factor below goes the other way and comes from the kept posture.
    record.gravity = gravity;
    record.footsteps.refGravity = refGravity;
    record.footsteps.refLegLength = refLegLength;
    record.balanceFactor = own.balanceFactor;
    RunForwardKinematics(record, true);
}

// Leaves the rig's own record posed at time 0; in motion flow the kept posture goes in first. What
// limbs and head follow is noted before it is read for the start, and comes back at the end, as
// does the former value of beingPosed.
void PoseOwnStart(KavMaster& master) {
    SkeletonRecord& own = *GetOwnRecord(master);
    const OtherRecord posed(master, own);
    if (master.modes.motionFlowMode) TakeOwnPosture(master);
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    const FollowedPlaces shown(own);
    ReadNodesFollowedAtStart(master);
    EvaluatePosture(own, 0);
    master.evaluation.beingPosed = wasBeingPosed;
}

void CopyOwnFigure(KavMaster& master, SkeletonRecord& copy) {
    CopyStructureAndPosture(copy, *GetOwnRecord(master), true);
    // Done while the flag is still set: the shape on view becomes the copy's figure, and the flags
    // are cleared after that.
    if (copy.figureMode) StoreFigurePose(copy);  // as it is being shaped
    copy.figureMode = copy.talentFigMode = 0;    // it will move
    RestoreLinkDimensions(GetOwnLinkDimensions(master), copy, master);
}

void CopyOwnStart(KavMaster& master, SkeletonRecord& copy) {
    SkeletonRecord& own = *GetOwnRecord(master);
    const LayersCopy shown(own);  // all have sizes of their own
    // Cleared before the rig is posed, so that CopyOwnFigure finds no figure mode and copies the
    // start of the motion without storing it as the figure.
    own.figureMode = own.talentFigMode = 0;
    RestoreLinkDimensions(GetOwnLinkDimensions(master), own, master);  // extra tracks are added later
    PoseOwnStart(master);
    CopyOwnFigure(master, copy);
    shown.PoseLayersOf(own);
}

// Works on a copy, because RestoreFigurePose changes the posture as a whole, while parts without
// keys are to stay as they are.
void TakeFigurePoseOfKeyedParts(KavMaster& master, SkeletonRecord& posture) {
    SkeletonRecord figure(true, false);
    CopyStructureAndPosture(figure, posture, true);
    RestoreFigurePose(figure);
    // Keys in one layer are enough: a part with none on the base but one above counts as keyed. An
    // empty track doesn't count.
    const auto isKeyed = [&](int part) {
        for (const SkeletonRecord& layer : LayersOf(*GetOwnRecord(master)))
            if (const KeyTrack* keys = GetPartKeyTrack(layer, part); keys && !keys->keys.empty()) return true;
        return false;
    };
    TakePosture(figure, isKeyed, posture);
}

}  // namespace kavel
