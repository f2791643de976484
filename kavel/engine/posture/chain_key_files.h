// Chain keys in motion files and scenes. Files hold the angles; the rotations are made of them.
#pragma once

namespace kavel {

struct ChainKeyRecord;
struct ChainRecord;

// valueCount: three for each link. A key of a chain with another number of links is fitted.
void WriteChainKeyRecord(const ChainKeyRecord& record, int valueCount);
void ReadChainKeyRecord(ChainKeyRecord& record, int valueCount, bool useOrder, int order);

// The keys only: read the track too and let the list check both.
void WriteChainKeyList(ChainRecord& chain);
void ReadChainKeyList(ChainRecord& chain);

}  // namespace kavel
