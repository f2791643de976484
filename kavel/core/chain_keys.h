// Keys of chains: their angles and their place in files.
#pragma once

namespace kavel {

struct ChainKeyList;
struct ChainKeyRecord;

// The three angles of a link. With useOrder they are those of the Euler order, and run on from the ones
// passed in.
void QuatToEulerAngles(float* x, float* y, float* z, const float rotation[4], bool useOrder, int order);

// Onto the other side of the body.
void MirrorChainKey(ChainKeyRecord& key, int valueCount, bool useOrder, int order);

void EulerTripleToQuat(float x, float y, float z, float rotation[4], bool useOrder, int order);
// From the angles of a key to its rotations.
void ChainKeyEulerToQuats(ChainKeyRecord& record, bool useOrder, int order);

// Multiplies one of the three angles, in every link of a key.
void ScaleChainKeyValues(ChainKeyList& list, int valueCount, float factor, int key, int component);

// valueCount: three for each link. A key of a chain with another number of links is fitted.
void WriteChainKeyRecord(const ChainKeyRecord& record, int valueCount);
void ReadChainKeyRecord(ChainKeyRecord& record, int valueCount, bool useOrder, int order);

}  // namespace kavel
