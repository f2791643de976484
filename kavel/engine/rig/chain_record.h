// Chains of links: spine, neck, tail, ponytails and Xtras. A link runs along its y axis and ends at
// (0, length, 0).
#pragma once

#include <cstddef>
#include <vector>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainLinkEntry {
    Matrix node;
    Matrix box;
    Matrix world;
    float length = 0;
    float width = 0;
    float depth = 0;
};

// Most chains are short, and each rig has many: there is memory only for links that somebody has written to.
// The others read as new ones.
class ChainLinks {
  public:
    ChainLinkEntry& operator[](std::size_t link) {
        if (link >= links.size()) links.resize(link + 1);
        return links[link];
    }
    const ChainLinkEntry& operator[](std::size_t link) const {
        static constexpr ChainLinkEntry kNew;
        return link < links.size() ? links[link] : kNew;
    }

  private:
    std::vector<ChainLinkEntry> links;
};

struct ChainRecord {
    int entryCount = 0;  // 3 x links
    ChainLinks links;
    ChainKeyRecord current;
    ChainKeyRecord second;  // figure pose
    ChainKeyList keys;
    Matrix baseOffset;  // base relative to its parent
    Matrix baseWorld;
    Matrix endWorld;
    Matrix accumulated;         // product of the links so far
    Vec curvature = {0, 0, 0};  // of the default pose
    Point centre;               // mean of the link ends
};

// An extra chain that hangs from any node of the rig.
struct XtraRecord : ChainRecord {
    XtraRecord();  // has a track already

    int parentPart = 13;
    int parentLink = 0;
    int separateTracks = 0;
    int treeLevel = 1;      // deeper below other Xtras
    int side = 0;           // 0 no partner, 1 left, 2 right
    int oppositeIndex = 0;  // the partner; only with side
    char name[80] = "Xtra";
};

}  // namespace kavel
