/*
 * Sets how many links a chain has, their sizes and a starting pose. entryCount counts angles,
 * three to a link, so the loops run to entryCount / 3. InitChainRecord builds no box matrices;
 * RebuildChainLinkMatrices has to run afterwards for that.
 */
#include "kavel/engine/structure/chain_sizes.h"

#include <algorithm>

#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/rig/chain_record.h"

namespace kavel {
namespace {

constexpr int kMaxEntries = 3 * kMaxChainLinks;

void SetLinkSize(ChainLinkEntry& link, float length, float depth, float width) {
    link.length = length;
    link.depth = depth;
    link.width = width;
}

}  // namespace

void InitChainRecord(ChainRecord& chain, int entryCount, float length, float depth, float width) {
    chain.entryCount = std::clamp(entryCount, 0, kMaxEntries);
    for (int link = 0; link < std::max(chain.entryCount / 3, 1); ++link)
        SetLinkSize(chain.links[link], length, depth, width);
    for (ChainKeyRecord* pose : {&chain.current, &chain.second}) {
        *pose = ChainKeyRecord();
        // Values are cleared up to the maximum, so links added later start straight as well.
        std::fill_n(pose->eulers, kMaxEntries, 0.0f);
        std::fill_n(pose->rotations, kMaxChainLinks, Rotation());
        pose->valueCount = chain.entryCount;
    }
}

void InitChainLinkSizes(ChainRecord& chain, float length, float depth, float width, bool scaledDisplay) {
    for (int link = 0; link < chain.entryCount / 3; ++link)
        SetLinkSize(chain.links[link], length, depth, width);
    RebuildChainLinkMatrices(chain, scaledDisplay);
}

void RebuildChainLinkMatrices(ChainRecord& chain, bool scaledDisplay) {
    chain.current.valueCount = chain.second.valueCount = chain.entryCount;
    for (int link = 0; link < chain.entryCount / 3; ++link) BuildLinkMatrix(chain.links[link], scaledDisplay);
}

float GetChainEndSizes(const ChainRecord& chain, float* width, float* depth) {
    // width and depth stay untouched here, so a caller that reads them must set them first.
    if (chain.entryCount < 3) return 0;
    const ChainLinkEntry& end = chain.links[chain.entryCount / 3 - 1];
    *width = end.width;
    *depth = end.depth;
    return end.length;
}

void SetChainValuesFromSizes(ChainRecord& chain, int firstValue) {
    const Vec& curvature = chain.curvature;
    // Rounds down to a whole link: firstValue 4 starts at link 1 and also rewrites value 3.
    for (int link = std::max(firstValue, 0) / 3; link < chain.entryCount / 3; ++link) {
        float* angles = chain.current.eulers + 3 * link;
        // Stored as x, z, y, which is why the call below passes the indices 2, 0, 1. A curvature.x
        // of 0.8 gives 0.2 in each link, whatever their number. The rotation is renewed with the
        // angles because both describe the same bend.
        angles[0] = curvature.x / 4;
        angles[1] = curvature.z / 4;
        angles[2] = curvature.y / 4;
        chain.current.rotations[link] = EulerTripleToQuat(angles[2], angles[0], angles[1],
                                                          chain.keys.eulerMode != 0, chain.keys.eulerOrder);
    }
}

void SetAllChainValuesFromSizes(ChainRecord& chain) {
    SetChainValuesFromSizes(chain, 0);
}

}  // namespace kavel
