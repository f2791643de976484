// Animation layers for scripts and other plug-ins. Layers are counted from the base, which is 0.
#include "kavel/copypaste/layer_commands.h"
#include "kavel/copypaste/retarget_reference.h"
#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/layers/layer_collapse.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// Lets callers list, create, delete, collapse, switch and name the layers of a rig by index, and
// steer its retargeting. The calls that change the stack look up the layer, ask whether layers may
// change, save undo and leave the shown layer, and only then point records.record at the one they
// mean, since the helpers for inserting and deleting work on the current record.
// UpdateAfterLayerChange is a separate call that announces the changed motion.
SkeletonRecord* FindLayer(KavMaster& master, int index) {
    SkeletonRecord* own = GetOwnRecord(master);
    return own && index >= 0 ? GetLayerRecord(*own, index) : nullptr;
}

void NameLayer(SkeletonRecord& layer, const char* name) {
    CopyText(layer.layerName, sizeof layer.layerName, name ? name : "");
}

// Mode and option are stored even when nothing will move; then there is no undo step, just a
// refresh of the panel. On an upper layer something moves if a limb is retargeted, on the base
// only in the mode that follows the reference.
void RetargetFrom(KavMaster& master, int mode, bool keysOnly) {
    const KavMaster* reference = mode == RetargetToReference ? master.retarget.retargetMaster : nullptr;
    if (!master.records.record || IsOwnMotionHidden(master) || HasNoKeysToRetarget(master, reference)) return;
    const bool isMoved =  // on the base, by the whole motion of the reference
        master.IsUpperLayerActive() ? AnyLimbRetargeted(master) : mode == RetargetToReference;
    if (isMoved) SaveUndo(master, 0);
    // Retarget is given just the rig, so both settings have to be in place before it runs.
    master.retarget.retargetMode = mode;
    master.retarget.retargetOption = keysOnly;
    if (!isMoved) return AskPanelRefresh();
    Retarget(master);
    TellRigChanged(master, RigChange::Motion);
}

}  // namespace

// The base isn't counted: a rig with nothing but its base gives 0, as does one without a record of
// its own.
int KavMaster::NumLayers() {
    const SkeletonRecord* own = GetOwnRecord(*this);
    return own ? CountLayers(*own) - 1 : 0;
}

// The index is the place the new layer takes: 2 puts it right above layer 1. Both 0 and 1 put it
// right above the base, as nothing goes below that.
void KavMaster::CreateLayer(int index, const char* name) {
    SkeletonRecord* below = FindLayer(*this, std::max(index - 1, 0));
    if (!below || !MayChangeLayers(*this)) return;
    const OneStep step;
    StopEditingFootsteps(*this);
    SaveUndo(*this, 0);
    // Has to come before records.record changes, because it restores link sizes on the record that
    // is current.
    LeaveLayer(*this);
    records.record = below;
    InsertLayerAboveCurrent(*this);
    if (!name) return;
    // By now the current record is the inserted layer, no longer the one below it.
    NameLayer(*records.record, name);
}

void KavMaster::DeleteLayer(int index) {
    SkeletonRecord* layer = FindLayer(*this, std::max(index, 0));
    if (!layer || !MayChangeLayers(*this)) return;
    SaveUndo(*this, 0);
    LeaveLayer(*this);
    records.record = layer;
    DeleteCurrentLayer(*this);
}

// The index names the layer that receives the motion: 0 bakes layer 1 into the base. The topmost
// layer has none above it, so the answer is false.
bool KavMaster::CollapseAtLayer(int index) {
    const SkeletonRecord* below = FindLayer(*this, index);
    SkeletonRecord* layer = below ? below->layerAbove : nullptr;
    if (!layer || !MayChangeLayers(*this) || !MayCollapse(*this, *layer)) return false;
    SaveUndo(*this, 0);
    LeaveLayer(*this);
    records.record = layer;
    // Writes to the layer below and leaves the upper one its keys, so that one is deleted
    // afterwards. A layer without keys is just deleted.
    KeyLayeredPostureOntoScratch(*layer, this);
    DeleteCurrentLayer(*this);
    return true;
}

bool KavMaster::GetLayerActive(int index) {
    const SkeletonRecord* layer = FindLayer(*this, index);
    return layer && layer->layerActive;
}

void KavMaster::SetLayerActive(int index, bool on) {
    SkeletonRecord* layer = FindLayer(*this, index);
    if (!layer) return;
    SaveUndo(*this, 0);
    layer->layerActive = on;
}

// The text lies in the layer's record, so the pointer must not outlive the layer.
const char* KavMaster::GetLayerName(int index) {
    const SkeletonRecord* layer = FindLayer(*this, index);
    return layer ? layer->layerName : "";
}

void KavMaster::SetLayerName(int index, const char* name) {
    SkeletonRecord* layer = FindLayer(*this, index);
    // A locked external reference protects the name of its base only; layers above it can still be
    // renamed.
    if (!layer || (index == 0 && xref.xrefState && xref.xrefLocked)) return;
    SaveUndo(*this, 0);
    NameLayer(*layer, name);
}

int KavMaster::GetCurrentLayer() {
    int layersBelow = 0;
    for (const SkeletonRecord* layer = GetOwnRecord(*this); layer && layer->layerBelow;
         layer = layer->layerBelow)
        ++layersBelow;
    return layersBelow - 1;
}

void KavMaster::SetCurrentLayer(int index) {
    SkeletonRecord* layer = FindLayer(*this, index);
    if (!layer || !MayChangeLayers(*this)) return;
    const OneStep step;
    // Only a move to an upper layer ends the editing of footsteps; the base can keep it.
    if (layer->layerBelow) StopEditingFootsteps(*this);
    SaveUndo(*this, 0);
    LeaveLayer(*this);
    records.record = layer;
}

void KavMaster::UpdateAfterLayerChange() {
    if (!records.record) return;
    TellRigChanged(*this, RigChange::Motion);
}

// Fingers count as their arm, toes as their leg.
bool KavMaster::GetLimbRetargetState(int part) {
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(part, &limb, &digits)) return false;
    // The first index tells legs from arms, the second left from right: toes of the left leg read
    // [1][1], fingers of the right arm [0][0].
    return retarget.limbRetargetState[IsLegGroupPartId(limb)][IsNotRightSidePartId(limb)] != 0;
}

void KavMaster::SetLimbRetargetState(int part, bool on) {
    int limb = 0, digits = 0;
    if (records.record && GetLimbGroupParts(part, &limb, &digits)) ChangeLimbRetargetState(*this, limb, on);
}

INode* KavMaster::GetRetargetRefKav() {
    return retarget.retargetMaster ? retarget.retargetMaster->GetNode(part::Horizontal, 0) : nullptr;
}

// A null node is passed on, but a node of no rig, or of this one, is refused with 0, so a rig
// never becomes its own reference here.
int KavMaster::SetRetargetRefKav(INode* node) {
    if (!records.record) return 0;
    KavMaster* reference = GetNodeMaster(node);
    if (node && (!reference || reference == this)) return 0;
    return SetRetargetReference(*this, node);
}

void KavMaster::RetargetToBaseLayer(bool keysOnly) {
    RetargetFrom(*this, 1, keysOnly);
}

void KavMaster::RetargetToReferenceKavel(bool keysOnly) {
    RetargetFrom(*this, 2, keysOnly);
}

}  // namespace kavel
