/*
 * Lengthens, copies and shortens the chain of records that makes up a layered rig. The chain is
 * linked both ways through layerAbove and layerBelow, with null at either end, and its extra
 * records are owned by raw pointer: whoever shortens it frees what falls off. A change of length
 * first adds the layers that are lacking and then frees those that are too many, so layers within
 * the wanted length stay in place and pointers to them hold.
 */
#include "kavel/engine/structure/layers.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"

namespace kavel {
namespace {

void Link(SkeletonRecord& below, SkeletonRecord& above) {
    below.layerAbove = &above;
    above.layerBelow = &below;
}

// The record's link moves on before each layer is freed, because the layer's own link can't be
// read afterwards. It ends as null.
void DeleteLayersAbove(SkeletonRecord& record) {
    while (record.layerAbove) {
        SkeletonRecord* layer = record.layerAbove;
        record.layerAbove = layer->layerAbove;
        delete layer;
    }
}

void DeleteLayersBelow(SkeletonRecord& record) {
    while (record.layerBelow) {
        SkeletonRecord* layer = record.layerBelow;
        record.layerBelow = layer->layerBelow;
        delete layer;
    }
}

void ReleaseLimbs(SkeletonRecord& record) {
    for (LimbRecord* limb : {&record.legs[0], &record.legs[1], &record.arms[0], &record.arms[1]})
        limb->holdFlag = 0;
}

// Only the counts are read, those of the right side standing for both. The height is a fixed
// number.
StructureParams StructureOf(const SkeletonRecord& record) {
    StructureParams structure;
    structure.height = 100;
    structure.arms = GetLinkCount(record, part::RightArm);
    structure.neckLinks = GetLinkCount(record, part::Neck);
    structure.spineLinks = GetLinkCount(record, part::Spine);
    structure.tailLinks = GetLinkCount(record, part::Tail);
    structure.pony1Links = GetLinkCount(record, part::Pony1);
    structure.pony2Links = GetLinkCount(record, part::Pony2);
    structure.legLinks = GetLinkCount(record, part::RightLeg);
    structure.fingers = GetFingerCount(record, 0);
    structure.fingerLinks = GetLinkCount(record, part::RightFingers);
    structure.toes = GetToeCount(record, 0);
    structure.toeLinks = GetLinkCount(record, part::RightToes);
    return structure;
}

SkeletonRecord* NewLayerForCopy(const SkeletonRecord& source, bool withAnimation) {
    auto layer = std::make_unique<SkeletonRecord>(withAnimation, source.scaledDisplay != 0);
    GetScratchRecord(*layer);
    return layer.release();
}

}  // namespace

// The count includes the base, and less than 1 means 1. With a base alone and a count of 3, layers
// 1 and 2 are added. With three layers and a count of 1, layers 2 and 1 are freed in that order,
// so a caller mustn't hold on to an upper layer.
void SetLayerCount(SkeletonRecord& record, int count) {
    count = std::max(count, 1);
    int number = 0;  // the copy of one layer still has that layer's
    for (SkeletonRecord& layer : LayersOf(record)) layer.layerNumber = number++;
    SkeletonRecord* top = &GetTopLayer(record);
    while (top->layerNumber < count - 1) {
        SkeletonRecord* layer = CreateLayerRecord(record).release();
        layer->layerNumber = top->layerNumber + 1;
        Link(*top, *layer);
        top = layer;
    }
    while (top->layerNumber >= count && top->layerBelow) {
        top = top->layerBelow;
        DeleteLayersAbove(*top);
    }
}

std::unique_ptr<SkeletonRecord> CreateLayerRecord(const SkeletonRecord& below) {
    const Vec origin = {0, 0, 0};
    auto layer =
        std::make_unique<SkeletonRecord>(origin, 0.0f, StructureOf(below), true, below.scaledDisplay != 0);
    // The settings below come after this copy, so that nothing it brings from the lower record can
    // replace them.
    CopyStructureAndPosture(*layer, below, true);
    layer->layerNumber = below.layerNumber + 1;
    layer->layerName[0] = 0;
    ReleaseLimbs(*layer);
    layer->balanceFactor = layer->horizontalCurrent.balanceFactor = layer->horizontalSecond.balanceFactor = 0;
    layer->freeForm = layer->footsteps.allFreeForm = 1;
    ResetUnkeyedPartPostures(*layer);
    return layer;
}

void CopyLayerChain(SkeletonRecord& destination, const SkeletonRecord& source, bool withAnimation) {
    if (&destination == &source) return;
    SkeletonRecord* copy = &destination;
    const SkeletonRecord* layer = &source;
    // If the source is the middle one of three layers and the destination stands alone, this loop
    // adds one above it and the next loop one below, which makes it the middle one too.
    for (; layer->layerAbove; layer = layer->layerAbove, copy = copy->layerAbove)
        if (!copy->layerAbove) Link(*copy, *NewLayerForCopy(source, withAnimation));
    DeleteLayersAbove(*copy);

    copy = &destination;
    for (layer = &source; layer->layerBelow; layer = layer->layerBelow, copy = copy->layerBelow)
        if (!copy->layerBelow) Link(*NewLayerForCopy(source, withAnimation), *copy);
    DeleteLayersBelow(*copy);

    // Both walks have ended at the base and the chains are equally long, so the two pointers go up
    // in step and the source's can't run out first.
    for (; copy; copy = copy->layerAbove, layer = layer->layerAbove) {
        CopyStructureAndPosture(*copy, *layer, true);
        if (withAnimation) CopySkeletonRecord(*copy, *layer);
        if (copy->layerBelow) ReleaseLimbs(*copy);
    }
}

SkeletonRecord& CopyAllLayers(SkeletonRecord& destination, const SkeletonRecord& source) {
    SkeletonRecord* copy = &GetBaseLayer(destination);
    const SkeletonRecord* layer = &GetBaseLayer(source);

    // Only the RigState part is assigned. The walk goes on along the destination's own links
    // afterwards, so these must stay out of that part.
    static_cast<RigState&>(*copy) = *layer;
    SkeletonRecord* answer = copy;
    while (layer->layerAbove) {
        layer = layer->layerAbove;
        if (copy->layerAbove)
            static_cast<RigState&>(*copy->layerAbove) = *layer;
        else
            Link(*copy, *new SkeletonRecord(*layer, *layer));
        copy = copy->layerAbove;
        if (layer == &source) answer = copy;
    }
    // The record that was passed in may be freed here, if it lay higher than the source's top.
    // Callers go on with the answer.
    DeleteLayersAbove(*copy);
    return *answer;
}

void MapLayerKeys(SkeletonRecord& record, const SkeletonRecord* without,
                  const std::function<int(int)>& moved) {
    for (SkeletonRecord& layer : LayersOf(record)) {
        if (&layer == without || (!layer.layerBelow && !layer.freeForm)) continue;
        for (int part = -1; NextPartId(layer, part);) {
            if (IsDigitPartId(part) || part == part::Head || part == part::Footprints) continue;
            KeyTrack* track = GetPartKeyTrack(layer, part);
            if (!track) continue;
            // The loop goes by index while times change, so the mapping has to keep the keys in
            // order.
            for (int i = 0; i < track->GetNumKeys(); ++i) track->SetKeyTime(i, moved(track->keys[i].time));
        }
    }
}

bool GetRangeOfLayers(const SkeletonRecord& record, int* first, int* last) {
    *first = GetMotionStartTime(record);
    *last = GetMotionEndTime(record);
    // Equal times count as no motion even when they aren't 0: 160 to 160 comes back as 0 and 0.
    const bool moves = *first != *last;
    if (!moves) *first = *last = 0;
    return moves;
}

void DeleteOtherLayers(SkeletonRecord& record) {
    DeleteLayersAbove(record);
    DeleteLayersBelow(record);
}

}  // namespace kavel
