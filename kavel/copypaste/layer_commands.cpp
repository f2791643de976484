/*
 * Edits the stack of animation layers, a list linked both ways through layerBelow and layerAbove,
 * with records.record pointing at the current layer. A command first checks whether it may run,
 * then opens an undo step, makes its change and has the views told. Inserting, deleting and
 * collapsing go through KavMaster's functions; InsertLayerAboveCurrent and DeleteCurrentLayer do
 * the relinking, which must leave links, layer numbers and the current record in agreement.
 */
#include "kavel/copypaste/layer_commands.h"

#include <algorithm>

#include "kavel/copypaste/resources.h"
#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_steps.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

void Redraw() {
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// Counts on from the record's own number, so that one must be right already. Above a layer 1, a
// new layer becomes 2 and the former 2 becomes 3.
void RenumberAbove(SkeletonRecord& record) {
    int number = record.layerNumber;
    for (SkeletonRecord& layer : LayersAbove(record)) layer.layerNumber = ++number;
}

void GoToLayer(KavMaster& master, SkeletonRecord* layer, unsigned undoFlag) {
    if (!layer || !MayChangeLayers(master)) return;
    theHold.Begin();
    // Footstep mode ends while the old layer is still current and before the undo record is saved.
    // Going to the base leaves the mode alone.
    if (layer->layerBelow) StopEditingFootsteps(master);
    SaveUndo(master, undoFlag);
    LeaveLayer(master);
    master.records.record = layer;
    AcceptUndo(text::ChangeLayer);
    TellLayersChanged(master);
}

}  // namespace

// Climbs from the base, whichever layer came in: 2 takes two steps up, a negative number none, and
// the walk ends at null when the layers run out.
SkeletonRecord* GetLayerRecord(SkeletonRecord& record, int number) {
    SkeletonRecord* layer = &GetBaseLayer(record);
    for (; number > 0 && layer; --number) layer = layer->layerAbove;
    return layer;
}

void StopEditingFootsteps(KavMaster& master) {
    if (master.modes.footstepMode) master.ExitMode(ModeFootstep, 1);
}

void KeepFollowingIKObjects(KavMaster& master) {
    SkeletonRecord& current = *master.records.record;
    if (!current.layerBelow && !current.layerAbove) return;
    MarkIKObjectLimbsRetargeted(master);
    for (int limb : kLimbs) {
        if (!GetIKObject(master, limb)) continue;
        for (SkeletonRecord& layer : LayersOf(current)) {
            LimbRecord& follower = *GetLimbRecordOfPart(layer, limb);
            // The base is marked in any case, an upper layer only if the limb has no keys there,
            // since its keys add to what lies below.
            if (!layer.layerBelow || follower.keys.records.empty()) follower.retargetState = 1;
        }
    }
}

std::vector<SkeletonRecord*> CollectLayers(KavMaster& master) {
    std::vector<SkeletonRecord*> layers;
    for (SkeletonRecord* record : {master.records.record, master.records.ownRecord}) {
        // The second record may be the first one again or another layer of the same stack, which
        // would then be listed twice.
        if (!record || std::find(layers.begin(), layers.end(), record) != layers.end()) continue;
        for (SkeletonRecord& layer : LayersOf(*record)) layers.push_back(&layer);
    }
    if (SkeletonRecord* own = EditOwnMotionInBufferMode(master)) layers.push_back(own);
    return layers;
}

void TellLayersChanged(KavMaster& master) {
    TellRigChanged(master, RigChange::Motion);
    Redraw();
}

bool MayChangeLayers(const KavMaster& master) {
    const SkeletonRecord* record = master.records.record;
    return record && !master.records.ownRecord && !master.modes.motionFlowMode && !master.modes.mixerMode &&
           !record->figureMode && !record->talentFigMode;
}

// Under a locked base from an xref, layer 1 can't go into the base, while layer 2 can still go
// into layer 1. The walk goes down to the base, so one inactive layer anywhere below refuses as
// well.
bool MayCollapse(const KavMaster& master, const SkeletonRecord& layer) {
    if (!layer.layerBelow) return false;
    const bool isBaseLocked = master.xref.xrefState && master.xref.xrefLocked;
    if (isBaseLocked && !layer.layerBelow->layerBelow) return false;
    for (const SkeletonRecord* below = &layer; below; below = below->layerBelow)
        if (!below->layerActive) return false;
    return true;
}

// The owner takes the layer. What follows an IK object keeps doing so on top of it.
void InsertLayerAboveCurrent(KavMaster& rig) {
    SkeletonRecord& below = *rig.records.record;
    // The list owns the record from here on; DeleteCurrentLayer frees it.
    SkeletonRecord* layer = CreateLayerRecord(below).release();
    layer->layerBelow = &below;
    layer->layerAbove = below.layerAbove;
    if (layer->layerAbove) layer->layerAbove->layerBelow = layer;
    below.layerAbove = layer;
    RenumberAbove(below);
    rig.records.record = layer;
    layer->layerActive = 1;

    // Built after RenumberAbove, which gives the layer its number.
    const std::string name =
        LoadResourceCStr(text::Layer).Data() + (" " + std::to_string(layer->layerNumber));
    CopyText(layer->layerName, sizeof layer->layerName, name);

    ApplyRetargetFlagsToLayers(rig, false);
    // Retarget runs once, after the flags of all limbs with an IK object are set, and not at all
    // without such a limb.
    bool follows = false;
    for (int limb : kLimbs) {
        if (!GetIKObject(rig, limb)) continue;
        follows = true;
        SetLimbRetargetFlag(rig, *GetLimbRecordOfPart(*layer, limb), true);
    }
    if (follows) Retarget(rig);

    TellRigChanged(rig, RigChange::Motion);
    Redraw();
}

// The layer below becomes current before the delete, so records.record doesn't point at freed
// memory. Deleting 2 of the layers 0 to 3 turns 3 into 2.
void DeleteCurrentLayer(KavMaster& rig) {
    SkeletonRecord* layer = rig.records.record;
    if (!layer || !layer->layerBelow) return;
    SkeletonRecord& below = *layer->layerBelow;
    below.layerAbove = layer->layerAbove;
    if (layer->layerAbove) layer->layerAbove->layerBelow = &below;
    rig.records.record = &below;
    delete layer;
    RenumberAbove(below);

    ApplyRetargetFlagsToLayers(rig, false);
    // On the base the flags of all limbs are cleared. KeepFollowingIKObjects has to come later, as
    // it marks those with an IK object again where other layers remain.
    if (!below.layerBelow) {
        for (int limb : kLimbs) SetLimbRetargetFlag(rig, *GetLimbRecordOfPart(below, limb), false);
    }
    KeepFollowingIKObjects(rig);
    TellRigChanged(rig, RigChange::Motion);
    Redraw();
}

void InsertLayer(KavMaster& master) {
    // MayChangeLayers comes first because it also makes sure that there is a record to read.
    if (!MayChangeLayers(master) || (AnyLimbRetargeted(master) && master.records.record->layerBelow)) return;
    theHold.Begin();
    master.CreateLayer(master.records.record->layerNumber + 1, nullptr);
    AcceptUndo(text::InsertLayerUndo);
}

void DeleteLayer(KavMaster& master) {
    if (!master.IsUpperLayerActive()) return;
    theHold.Begin();
    master.DeleteLayer(master.records.record->layerNumber);
    AcceptUndo(text::DeleteLayerUndo);
}

void CollapseLayer(KavMaster& master) {
    if (!master.IsUpperLayerActive()) return;
    const WaitCursor wait;
    theHold.Begin();
    // Takes the number of the layer that receives: from layer 3 that is 2.
    master.CollapseAtLayer(master.records.record->layerNumber - 1);
    AcceptUndo(text::Collapse);
}

void GoToNextLayer(KavMaster& master) {
    if (master.records.record) GoToLayer(master, master.records.record->layerAbove, UNDO_LAYER_DOWN);
}

void GoToPreviousLayer(KavMaster& master) {
    if (master.records.record) GoToLayer(master, master.records.record->layerBelow, UNDO_LAYER_UP);
}

void ToggleLayerActive(KavMaster& master) {
    if (!master.records.record) return;
    const RigEdit step(master, text::ChangeLayer);
    master.records.record->layerActive = !master.records.record->layerActive;
    TellLayersChanged(master);
}

void ActivateOnlyCurrentLayer(KavMaster& master) {
    if (!master.records.record) return;
    const RigEdit step(master, text::ChangeLayer);
    // With 2 current among 0 to 3, layers 0 and 2 are on, 1 and 3 off.
    for (SkeletonRecord& layer : LayersOf(*master.records.record))
        layer.layerActive = !layer.layerBelow || &layer == master.records.record;
    TellLayersChanged(master);
}

void ActivateAllLayers(KavMaster& master) {
    if (!master.records.record) return;
    const RigEdit step(master, text::ChangeLayer);
    for (SkeletonRecord& layer : LayersOf(*master.records.record)) layer.layerActive = 1;
    TellLayersChanged(master);
}

}  // namespace kavel
