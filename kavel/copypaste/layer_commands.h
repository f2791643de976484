// Animation layers of a rig as its user edits them: each command is one undo step and leaves the views up to
// date. What isn't possible, such as to delete the base, does nothing.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Any record of the rig will do. Layer 0, or less, is the base; null beyond the last one.
SkeletonRecord* GetLayerRecord(SkeletonRecord& record, int layer);
// All records that have the rig's structure, to be changed: its layers, in mixer mode the mix too, in buffer
// mode the motion that was put aside.
std::vector<SkeletonRecord*> CollectLayers(KavMaster& master);

// Not in a mode that shows something else than the layers: its end would find another layer than its
// beginning.
bool MayChangeLayers(const KavMaster& master);
// Into the layer below it. What is switched off would be lost.
bool MayCollapse(const KavMaster& master, const SkeletonRecord& layer);
// They belong to the base: whoever goes to a layer above it no longer edits them.
void StopEditingFootsteps(KavMaster& master);

void InsertLayer(
    KavMaster& master);  // above the current one; refused above the base while limbs are retargeted
void DeleteLayer(KavMaster& master);
void CollapseLayer(KavMaster& master);  // into the layer below it
void GoToNextLayer(KavMaster& master);
void GoToPreviousLayer(KavMaster& master);

// Which layers count.
void ToggleLayerActive(KavMaster& master);
void ActivateOnlyCurrentLayer(KavMaster& master);  // and the base
void ActivateAllLayers(KavMaster& master);

// After the current layer, or what the layers hold, changed.
void TellLayersChanged(KavMaster& master);

// What KavMaster's own functions for layers do, once they have put the undo record.
void InsertLayerAboveCurrent(KavMaster& rig);
void DeleteCurrentLayer(KavMaster& rig);

// What follows an IK object is posed on top of all layers, also when one of them has gone or was loaded. Keys
// that add to the layers below go on to do so.
void KeepFollowingIKObjects(KavMaster& rig);

}  // namespace kavel
