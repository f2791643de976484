// Number and size of a chain's links, and the pose that a new chain takes.
#pragma once

namespace kavel {

struct ChainRecord;

// Links that are straight in every pose. The size is also that of the first link to come, where there is
// none.
void InitChainRecord(ChainRecord& chain, int entryCount, float length, float depth, float width);

// Gives the links that there are one size, and leaves their pose.
void InitChainLinkSizes(ChainRecord& chain, float length, float depth, float width, bool scaledDisplay);
// Renews the boxes, after sizes, display or the number of links changed.
void RebuildChainLinkMatrices(ChainRecord& chain, bool scaledDisplay);
// Of the last link. Returns the length, 0 without links.
float GetChainEndSizes(const ChainRecord& chain, float* width, float* depth);

// Bends every link alike, as the chain's curvature says. The first form leaves the links before the one that
// has this value.
void SetChainValuesFromSizes(ChainRecord& chain, int firstValue);
void SetAllChainValuesFromSizes(ChainRecord& chain);

}  // namespace kavel
