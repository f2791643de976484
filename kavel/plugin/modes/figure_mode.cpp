// Figure mode shows the rig's figure in place of its motion, to be shaped. When it ends, the motion is fitted
// to the figure as it has become.
#include <algorithm>
#include <optional>

#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/other_figure.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/motions/held_places.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_references.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/resources.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// A step of undo, or part of the caller's.
class FigureStep {
  public:
    // With undo the RigEdit is built in place and lasts as long as this object, so one declared at
    // the top of a function spans what the function does after it. Without it edit_ stays empty
    // and the rig's state is saved at once, for the caller's step.
    FigureStep(KavMaster& master, int text, bool withUndo) {
        if (withUndo)
            edit_.emplace(master, text);
        else
            SaveUndo(master, 0);
    }

  private:
    std::optional<RigEdit> edit_;
};

void ReleaseAnchoredLimbs(KavMaster& master) {
    for (SkeletonRecord& layer : LayersOf(*master.records.record)) {
        const OtherRecord shown(master, layer);
        for (int part : kLimbs) {
            if (!GetLimbRecordOfPart(layer, part)->holdFlag) continue;
            ShowAnchorButton(part, false);
            SetLimbAnchor(master, part, false);
        }
    }
}

void HideFootsteps(KavMaster& master) {
    INode* node = master.GetNode(part::Footprints, 0);
    if (!node) return;
    // The former state is noted before the node is hidden; ShowFootstepsAgain reads it, so
    // footsteps that were hidden before the mode stay hidden after it.
    master.figure.footstepsHidden = node->Hidden();
    node->SetHidden(true);
}

void ShowFootstepsAgain(KavMaster& master) {
    INode* node = master.GetNode(part::Footprints, 0);
    if (node && !master.figure.footstepsHidden) node->SetHidden(false);
}

// placeChanged: the centre of mass was moved in the figure.
void FitMotionToFigure(KavMaster& master, SkeletonRecord& record, bool placeChanged, bool scaleStrides) {
    // The order matters: leg keys first, then the held places are noted, then the motion is
    // refitted, and the held places are fitted to the result. Without a former figure there is
    // nothing to compare with, and the motion stays as it is.
    if (!master.figure.former) return;
    const FormerFigure& former = *master.figure.former;
    FitLegKeysToLinks(record, former);
    const HeldPlaces held(record, former, &master);
    bool scalePath = scaleStrides;

    if (!record.freeForm && record.footsteps.count > 0) {
        const FigureEdits& changes = master.figure;
        const bool isResized = changes.figureResized && HasFigureChanged(record, former);
        // With footsteps the extent of the change chooses the work. New sizes or legs refit the
        // whole motion; a new structure or a moved centre of mass without them makes it follow the
        // new feet.
        if (isResized || DoLegsDiffer(record, former)) {
            RefitMotionAfterFigureChange(record, former, scaleStrides, !scaleStrides);
        } else if (changes.figureRestructured || placeChanged) {
            FollowNewFeet(record, former);
        } else if (!changes.figureResized) {
            // Reached when nothing was resized, restructured or moved. A resize that ended at the
            // former measures doesn't return here: it skips the refit, but still goes through the
            // held places and the arms below.
            return;
        }
    } else {
        if (!HasFigureChanged(record, former)) return;
        // No flight depends on it yet, and the footsteps to come are for this figure.
        record.gravity *= RatioTo(record.footsteps.refHeight, ComputeFigureHeight(record));
        // Who stands on a thing, such as a cart, stays over it: its way doesn't grow with the figure.
        scalePath &= !std::ranges::all_of(record.legs, HasLimbIKObjectMatrix);
        RefitAnimationToFigure(record, former, scalePath, !scaleStrides);
    }
    // Takes scalePath rather than scaleStrides: a free-form rig whose legs all follow an object
    // has it false even when strides are scaled, and the held places must agree with the refit
    // above.
    held.Fit(record, scalePath);
    for (LimbRecord& arm : record.Arms()) ResetLimbKeys(&master, record, arm, false);
}

}  // namespace

void EnterFigureMode(KavMaster& rig, bool withUndo) {
    // A second entry is refused, because it would replace the former figure by one that is already
    // being shaped, and the motion would then be fitted from the wrong start.
    if (!rig.records.record || rig.records.record->figureMode || rig.xref.xrefState) return;
    // First of all: what follows drops a pose without keys.
    const FigureStep step(rig, text::FigureModeUndo, withUndo && !fileReading.readingFile);
    UpdatePostMatrices(rig, *rig.records.record);
    horseLinkAdded = false;
    if (INode* steps = rig.GetNode(part::Footprints, 0); steps && steps->Selected())
        SetCOMTrackLevel(rig, PRESENT_TRACKS);
    LeavePivots();
    ExitMixerMode(rig, false);
    ExitMotionFlowMode(rig);

    // Taken after the other modes are left: ExitMixerMode puts the rig's own record back in place
    // of the mix, so a reference taken earlier could mean the wrong one.
    SkeletonRecord& record = *rig.records.record;
    ReleaseAnchoredLimbs(rig);
    SkeletonRecord& base = GetBaseLayer(record);  // what layers add to: its motion is fitted afterwards
    // As on the way out: who asked last may have asked for a time when what the rig follows was elsewhere.
    UpdateIKObjectMatrices(rig, GetCOREInterface()->GetTime());
    // Copied while the base still has its old measures. FitMotionToFigure compares the shaped
    // figure with this copy when the mode ends.
    rig.figure.former = std::make_shared<FormerFigure>(base);
    rig.figure.figureResized = 0;
    rig.figure.hadTail = GetLinkCount(record, part::Tail) > 0;
    // Set before SwitchSubAnimsForModes, which reads this flag to decide whether the options for
    // extra tracks must go off.
    record.figureMode = 1;
    SwitchSubAnimsForModes(rig);
    HideFootsteps(rig);
    LeaveTalentFigureMode(rig);
    RestoreFigurePose(record);
    RunForwardKinematics(record, true);

    TellRigChanged(rig, RigChange::Structure);
    RedrawNow();
    UpdateLocalCoordinates(rig);
}

// Leaves in stages: the shaped pose is stored, the figure goes to the base layer, the base's
// motion is fitted, and the results go back to the shown record and on to the other layers. The
// clips of the flow and the mix follow once the layers are done.
void ExitFigureMode(KavMaster& rig, bool refresh, const FigureModeExit& how) {
    if (!rig.records.record || !rig.records.record->figureMode) return;
    const FigureStep step(rig, text::LeaveFigureMode, how.withUndo);
    const WaitCursor wait;
    PutMixMainRest(GetMixerMain(), 0);
    rig.sources.mixer->PutUndo();  // also when the editor doesn't show it

    SkeletonRecord& record = *rig.records.record;
    UpdateIKObjectMatrices(rig, GetCOREInterface()->GetTime());  // a figure isn't asked what it follows
    // Stored before EvaluatePosture below replaces the shaped pose by that of the motion at the
    // current time. The result tells whether the centre of mass was moved.
    const bool placeChanged = StoreFigurePose(record);
    // Read before the base takes over the new figure. A height of 180 before and after gives a
    // ratio of 1, and the extra ways are left alone; else they are rescaled.
    const float formerHeight = GetBaseLayer(record).footsteps.refHeight;
    record.figureMode = 0;
    ResizeAllTracksToStructure(record);
    kavel::SyncLinkTrackCounts(record);
    SkeletonRecord& base = GetBaseLayer(record);
    CopyFigure(base, record);
    for (SkeletonRecord* layer : {&base, &record}) FitChainKeys(*layer);
    if (!rig.figure.hadTail && GetLinkCount(record, part::Tail) > 0 && !record.horizontalKeys.records.empty())
        rig.SetSeparateTracks(part::Tail, 1);
    if (!rig.figure.hadTail && !base.horizontalKeys.records.empty()) SwayNewTail(base);
    FitMotionToFigure(rig, base, placeChanged, how.scaleStrides);
    RecomputeAllPropKeyOffsets(base);
    CopyMeasures(record.footsteps, base.footsteps);
    record.gravity = base.gravity;  // has grown with the figure
    record.footsteps.refReach = GetFootReach(record);

    // Poses the rig by its motion again, now that its gravity and measures are those of the fitted
    // base. The prop offsets below are worked out on the posed record, so they have to follow.
    EvaluatePosture(record, GetCOREInterface()->GetTime());
    RunForwardKinematics(record, true);
    for (int prop = 0; prop < 3; ++prop) {
        if (record.propExists[prop]) ComputePropParentOffsets(record, record.props[prop].current);
    }
    PropagateFigureToLayers(rig);
    for (SkeletonRecord& layer : LayersAbove(base)) kavel::ResetAllLimbKeys(layer, &rig);
    StoreLinkDimensions(*rig.evaluation.postMatrices, record);
    // Once for each time that the motion is fitted.
    if (const float growth = RatioTo(formerHeight, base.footsteps.refHeight); !IsOne(growth))
        RescaleExtraWays(rig, growth);
    SwitchSubAnimsForModes(rig);
    ShowFootstepsAgain(rig);
    RefitClipsToFigure(rig, how.scaleStrides);

    if (HasExtraTracks(rig)) LetHeldKeysWait(rig);  // solved on its own figure
    TellRigChanged(rig, RigChange::Structure);
    if (refresh) RedrawNow();
    // Cleared this late because FitMotionToFigure reads both to choose how much to refit.
    rig.figure.figureResized = rig.figure.figureRestructured = 0;
    CheckSharedFigure(rig);
    UpdateLocalCoordinates(rig);
    RebuildNodeRefs(rig);
}

void RefitClipsToFigure(KavMaster& rig, bool scaleStrides) {
    if (!rig.sources.moflow->sharedFlow && rig.sources.moflow->NumSnippets() > 0)
        rig.sources.moflow->PutUndo(true, false);
    rig.sources.moflow->RefitClipsToFigure(scaleStrides);
    rig.sources.mixer->RefitSourcesToFigure();
}

void PropagateFigureToLayers(KavMaster& rig) {
    if (!rig.records.record || !HasOtherLayers(*rig.records.record)) return;
    const SkeletonRecord& figure = *rig.records.record;
    for (SkeletonRecord& layer : LayersOf(*rig.records.record)) {
        if (&layer == &figure) continue;
        // Asked before CopyFigure gives the layer the new links. When ExitFigureMode calls, the
        // base has the figure already, so its tail isn't new here and doesn't get its sway twice.
        const bool hadTail = GetLinkCount(layer, part::Tail) > 0;
        layer.horizontalSecond.position = figure.horizontalSecond.position;  // where figure mode shows it
        layer.turnSecond.rotation = figure.turnSecond.rotation;
        CopyFigure(layer, figure);
        FitChainKeys(layer);
        CopyMeasures(layer.footsteps, figure.footsteps);
        if (layer.layerBelow) {
            layer.balanceFactor = layer.horizontalCurrent.balanceFactor = 0;
        } else {
            // What lies above adds to it.
            if (!hadTail && !layer.horizontalKeys.records.empty()) SwayNewTail(layer);
        }
    }
    ForgetPose(rig);
}

}  // namespace kavel
