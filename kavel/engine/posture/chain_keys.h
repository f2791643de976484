// Poses of chains. A link's rotation is kept twice, as a quaternion and as three angles; who changes one
// renews the other. The angles of a link are those of the list's Euler order, in its slots, or without an
// order turns about z, y and x.
//
// Value counts are three for each link.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainKeyList;
struct ChainKeyRecord;

// One link. With useOrder the angles run on from the ones passed in.
void QuatToEulerAngles(float* x, float* y, float* z, const Rotation& rotation, bool useOrder, int order);
Rotation EulerTripleToQuat(float x, float y, float z, bool useOrder, int order);

// All links of a key, and of all keys. Angles that give the rotation already stay as they are.
void ChainKeyEulerToQuats(ChainKeyRecord& record, bool useOrder, int order);
void ChainKeyQuatsToEuler(ChainKeyRecord& record, bool useOrder, int order);
void ChainKeyListQuatsToEuler(ChainKeyList& list);

// Onto the other side of the body.
void MirrorChainKey(ChainKeyRecord& key, int valueCount, bool useOrder, int order);

// Multiplies one of the three angles, in every link of a key.
void ScaleChainKeyValues(ChainKeyList& list, int valueCount, float factor, int key, int component);

// The same bend on another number of links.
void ResampleChainKey(ChainKeyRecord& key, int newCount, int oldCount, bool useOrder, int order);

// Draws b towards a, link by link as they stand in space, the less the farther up a link is. The last one
// always stays: at 1 the others are a's.
void BlendChainKeysProgressive(const ChainKeyRecord& a, ChainKeyRecord& b, int links, float t);

}  // namespace kavel
