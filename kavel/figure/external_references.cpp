// A rig that is referenced from another scene follows the original's figure. Where the host merges
// transforms, it takes the original's motion along too, into its base layer; what is animated here lies in
// the layers above.
//
// Nothing of this can be undone: the host references scenes outside its undo.
#include "kavel/figure/external_references.h"

#include <algorithm>
#include <iterator>

#include "kavel/copypaste/copy_collections.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/node_fitting.h"
#include "kavel/figure/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/editing_aids.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_file.h"

namespace kavel {
namespace {

// Of all references, or of the one that the node came with.
bool TakesMotionAlong(INode* node) {
    auto* manager = static_cast<IXRefManager*>(GetCOREInterface(XREF_MANAGER_INTERFACE));
    bool merges = manager && manager->MergeTransforms();
    if (const XRefRecord* record = manager && node ? manager->Record(node) : nullptr)
        merges = record->flags & XRefRecord::MERGE_TRANSFORMS;
    return merges != (externalReferenceSettings.XRefMergeTransformSwitch == 1);
}

void NameLayer(SkeletonRecord& layer, int textId) {
    constexpr int LONGEST = 64;
    GetStringBuf(textId, layer.layerName, LONGEST);
}

void MergeLayers(KavMaster& master) {
    for (int layer = master.NumLayers(); layer > 0; --layer) {
        if (!master.GetLayerActive(layer)) master.DeleteLayer(layer);
    }
    for (int layer = master.NumLayers(); layer > 0; --layer) master.CollapseAtLayer(0);
}

void LeaveMotionModes(KavMaster& master) {
    ExitMixerMode(master, false);
    ExitMotionFlowMode(master);
    ExitMoveAllMode(master);
}

}  // namespace

void KavMaster::PrepareForXRef() {
    if (xref.xrefState || !records.record) return;
    const SuspendedHold noUndo;
    xref.xrefLocked = TakesMotionAlong(nullptr);
    ExitFigureMode(*this, true, {.withUndo = false});
    if (xref.xrefLocked) {
        LeaveMotionModes(*this);
        MergeLayers(*this);
        CreateLayer(1, LoadResourceCStr(text::Own).Data());
        NameLayer(GetBaseLayer(*records.record), text::Referenced);
    }
    xref.xrefState = 1;
}

void KavMaster::ClearXRefState() {
    xref.xrefState = 0;
}

void KavMaster::TakeXRefFigure(INode* node) {
    xref.xrefState = node != nullptr;
    KavMaster* other = GetNodeMaster(node);
    if (!other || other == this || other->xref.xrefState) return;
    if (!records.record || !other->records.record) return;

    const SuspendedHold noUndo;
    const bool takesMotion = TakesMotionAlong(GetNode(part::Horizontal, 0));
    ExitFigureMode(*other, true, {.withUndo = false});
    LeaveMotionModes(*other);
    if (takesMotion) LeaveMotionModes(*this);
    const int formerLayer = records.record->layerNumber;
    if (takesMotion) {
        if (!HasOtherLayers(*records.record)) {
            xref.xrefState = 0;
            PrepareForXRef();
        }
        SetCurrentLayer(0);
        MergeLayers(*other);
    }
    DeleteLoadedCollections(*this);

    xref.xrefState = 0;  // else its figure can't be changed
    const int formerModes = GetActiveModes();
    TakeFigure(*this, *other->records.record);
    xref.xrefState = 1;
    xref.xrefLocked = takesMotion;

    if (takesMotion) {
        SkeletonRecord& base = GetBaseLayer(*records.record);
        CopyFigureWithMotion(base, *other->records.record);
        NameLayer(base, text::Referenced);
        SetCurrentLayer(std::max(formerLayer, 1));
    } else if (formerModes) {
        EnterMode(formerModes, false);
    }
}

}  // namespace kavel
