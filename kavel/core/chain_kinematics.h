// Chains of links: from the keys to the current posture, and where its links lie.
#pragma once

namespace kavel {

struct ChainLinkEntry;
struct ChainRecord;

// The current posture at a time; withBase the offset of the chain's base too.
void InterpolateChainKeys(ChainRecord& chain, int time, bool withBase);

// The chain's end in the world, and its centre: how far the mean of its link ends lies beside the base.
void UpdateChainCentre(ChainRecord& chain);

// The current posture from the chain's curvature.
void SetDefaultChainPose(ChainRecord& chain);

// How a link's node lies on the link; withScale it carries the link's size.
void BuildLinkMatrix(ChainLinkEntry& link, bool withScale);

}  // namespace kavel
