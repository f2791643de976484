// Chains of links: from the keys to the current posture, and where its links lie.
#pragma once

namespace kavel {

struct ChainLinkEntry;
struct ChainRecord;

// The current posture at a time; withBase the offset of the chain's base too.
void InterpolateChainKeys(ChainRecord& chain, int time, bool withBase);

// The end of the chain and the mean of its link ends, seen from its base but turned with it.
void UpdateChainCentre(ChainRecord& chain, bool figureMode);

// How a link's node lies on the link; withScale it carries the link's size.
void BuildLinkMatrix(ChainLinkEntry& link, bool withScale);

}  // namespace kavel
