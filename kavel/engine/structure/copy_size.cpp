/*
 * Adds up what a copy holds apart from the rig, layer by layer and key list by key list. Sharing
 * shows in the addresses: where both lists have an element at the same address, its stretch costs
 * nothing.
 */
#include "kavel/engine/structure/copy_size.h"

#include <algorithm>

#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Lists share their values by rows, which are no shorter than this.
constexpr std::size_t kSampled = 8;

template <typename T>
std::size_t SizeApart(const SharedList<T>& copy, const SharedList<T>& list) {
    std::size_t bytes = 0;
    // One address stands for a stretch of 8. With 20 elements the tests fall on 0, 8 and 16; if
    // only the first is shared, 8 + 4 = 12 elements count.
    for (std::size_t i = 0; i < copy.size(); i += kSampled) {
        const bool isShared = i < list.size() && &copy[i] == &list[i];
        if (!isShared) bytes += std::min(kSampled, copy.size() - i) * sizeof(T);
    }
    return bytes;
}

template <typename KeyList>
std::size_t SizeApart(const KeyList& copy, const KeyList& list) {
    std::size_t bytes = SizeApart(copy.records, list.records);
    // A list may lack its track, so tracks are compared only where both have one.
    if (copy.track && list.track) bytes += SizeApart(copy.track->keys, list.track->keys);
    return bytes;
}

std::size_t SizeOfLayer(const SkeletonRecord& copy, const SkeletonRecord& layer) {
    std::size_t bytes = sizeof copy;
    bytes += SizeApart(copy.horizontalKeys, layer.horizontalKeys);
    bytes += SizeApart(copy.verticalKeys, layer.verticalKeys);
    bytes += SizeApart(copy.turnKeys, layer.turnKeys);
    bytes += SizeApart(copy.pelvisKeys, layer.pelvisKeys);
    bytes += SizeApart(copy.headKeys, layer.headKeys);
    bytes += SizeApart(copy.spine.keys, layer.spine.keys);
    bytes += SizeApart(copy.tail.keys, layer.tail.keys);
    for (int i = 0; i < 2; ++i) {
        bytes += SizeApart(copy.legs[i].keys, layer.legs[i].keys);
        bytes += SizeApart(copy.arms[i].keys, layer.arms[i].keys);
        bytes += SizeApart(copy.ponytails[i].keys, layer.ponytails[i].keys);
    }
    for (int i = 0; i < 3; ++i) bytes += SizeApart(copy.props[i].keys, layer.props[i].keys);
    for (std::size_t i = 0; i < copy.xtras.size(); ++i) {
        bytes += sizeof *copy.xtras[i];
        if (i < layer.xtras.size()) bytes += SizeApart(copy.xtras[i]->keys, layer.xtras[i]->keys);
    }
    return bytes;
}

}  // namespace

std::size_t GetSizeOfCopy(const SkeletonRecord& copy, const SkeletonRecord& record) {
    const SkeletonRecord* layer = &GetBaseLayer(record);
    std::size_t bytes = 0;
    // Layers are paired starting at the rig's base. If the copy has more, the surplus is compared
    // with the rig's top layer: the third of three against the second of two.
    for (const SkeletonRecord& copied : LayersOf(copy)) {
        bytes += SizeOfLayer(copied, *layer);
        if (layer->layerAbove) layer = layer->layerAbove;
    }
    return bytes;
}

}  // namespace kavel
