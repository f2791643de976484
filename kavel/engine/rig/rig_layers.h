// The animation layers of a rig, one resting on the other. Any of them will do to ask for the others:
//     for (SkeletonRecord& layer : LayersOf(record))
#pragma once

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// Upwards from a layer. The loop may change layers, but not delete the one that it is at.
template <typename Record>
class LayerRange {
  public:
    class Iterator {
      public:
        explicit Iterator(Record* layer) : layer(layer) {}
        Record& operator*() const { return *layer; }
        Iterator& operator++() {
            layer = layer->layerAbove;
            return *this;
        }
        bool operator==(const Iterator&) const = default;

      private:
        Record* layer;
    };

    explicit LayerRange(Record* lowest) : lowest(lowest) {}
    Iterator begin() const { return Iterator(lowest); }
    Iterator end() const { return Iterator(nullptr); }

  private:
    Record* lowest;
};

// All, from the base up.
inline LayerRange<SkeletonRecord> LayersOf(SkeletonRecord& record) {
    return LayerRange(&GetBaseLayer(record));
}
inline LayerRange<const SkeletonRecord> LayersOf(const SkeletonRecord& record) {
    return LayerRange(&GetBaseLayer(record));
}

inline LayerRange<SkeletonRecord> LayersAbove(SkeletonRecord& record) {
    return LayerRange(record.layerAbove);
}

inline int CountLayers(const SkeletonRecord& record) {
    int count = 0;
    for ([[maybe_unused]] const SkeletonRecord& layer : LayersOf(record)) ++count;
    return count;
}
inline bool HasOtherLayers(const SkeletonRecord& record) {
    return record.layerAbove || record.layerBelow;
}

template <typename Record>
Record& GetTopLayer(Record& record) {
    Record* layer = &record;
    while (layer->layerAbove) layer = layer->layerAbove;
    return *layer;
}

// The one with the number, or as near to it as there are layers.
template <typename Record>
Record& GetNearestLayer(Record& record, int number) {
    Record* layer = &record;
    while (layer->layerNumber > number && layer->layerBelow) layer = layer->layerBelow;
    while (layer->layerNumber < number && layer->layerAbove) layer = layer->layerAbove;
    return *layer;
}

}  // namespace kavel
