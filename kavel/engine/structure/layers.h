// Animation layers: whole records chained above the base record of a rig. A layer holds what it adds to the
// layers below it.
#pragma once

#include <functional>
#include <memory>

namespace kavel {

struct SkeletonRecord;

// Adds layers without keys on top, or destroys the uppermost ones. The base stays.
void SetLayerCount(SkeletonRecord& record, int count);

// A layer with the structure of the record below it, not yet linked to it.
std::unique_ptr<SkeletonRecord> CreateLayerRecord(const SkeletonRecord& below);

// Gives the destination as many layers above and below it as the source has, with their structure and
// posture, on demand with their animation. Both records then have the same place in their chains.
void CopyLayerChain(SkeletonRecord& destination, const SkeletonRecord& source, bool withAnimation);

// Makes the destination's rig the same as the source's in everything, on all layers. Returns its layer that
// answers to the source; layers that the source's rig hasn't got are freed.
SkeletonRecord& CopyAllLayers(SkeletonRecord& destination, const SkeletonRecord& source);

// From the first to the last time at which any layer moves the rig. False, with times of 0, when none does.
bool GetRangeOfLayers(const SkeletonRecord& record, int* first, int* last);

// Gives the keys of all layers but one new times. Those of a base on footsteps follow these, and stay.
void MapLayerKeys(SkeletonRecord& record, const SkeletonRecord* without,
                  const std::function<int(int time)>& moved);

// Frees every layer above and below the record. Whoever owns it calls this before it goes.
void DeleteOtherLayers(SkeletonRecord& record);

}  // namespace kavel
