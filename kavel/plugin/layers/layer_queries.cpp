// Which layer of the rig is current, and what its base says for all of them.
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/post_mat_manager.h"

namespace kavel {

SkeletonRecord& GetOwnBase(const KavMaster& rig) {
    return GetBaseLayer(*GetOwnRecord(rig));
}

static int readersOfMotion = 0;

WhereMotionIs::WhereMotionIs() {
    ++readersOfMotion;
}

WhereMotionIs::~WhereMotionIs() {
    --readersOfMotion;
}

bool IsInPlaceMode(const KavMaster& rig) {
    return readersOfMotion == 0 && rig.records.record && GetOwnBase(rig).inPlace;
}

bool KavMaster::IsUpperLayerActive() {
    return records.record && records.record->layerBelow;
}

// An external reference that took its motion along keeps its base as it is.
bool KavMaster::IsBaseWithLayersAndSwitches() {
    const SkeletonRecord* record = records.record;
    return record && record->layerAbove && !record->layerBelow && xref.xrefState == 1 && xref.xrefLocked == 1;
}

void LeaveLayer(KavMaster& rig) {
    if (rig.records.record && rig.evaluation.subAnimsScaled)
        RestoreLinkDimensions(*rig.evaluation.postMatrices, *rig.records.record, rig);
}

SkeletonRecord& SetLayersAside(KavMaster& rig) {
    RigRecords& records = rig.records;
    SkeletonRecord*& current = records.ownRecord ? records.ownRecord : records.record;
    current = &GetBaseLayer(*current);
    for (SkeletonRecord& layer : LayersAbove(*current)) layer.layerActive = 0;
    return *current;
}

}  // namespace kavel
