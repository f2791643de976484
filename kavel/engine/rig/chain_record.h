// Chains of links: spine, neck, tail, ponytails and Xtras. A link runs along its y axis and ends at
// (0, length, 0).
#pragma once

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainLinkEntry {
    Matrix local;
    Matrix node;
    Matrix box;
    Matrix world;
    float length = 0;
    float width = 0;
    float depth = 0;
};

struct ChainRecord {
    int entryCount = 0;                          // 3 x links
    ChainLinkEntry entries[3 * kMaxChainLinks];  // entry 3k + 2 stands for link k
    ChainKeyRecord current;
    ChainKeyRecord second;  // figure pose
    ChainKeyList keys;
    Matrix baseOffset;  // base relative to its parent
    Matrix baseWorld;
    Matrix endWorld;
    Matrix accumulated;              // product of the links so far
    Vec curvature = {0, 0, 0};       // of the default pose
    Point centre;                    // mean of the link ends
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
