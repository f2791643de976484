// Keys of the head, which hold the neck too.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainRecord;
struct HeadKeyList;
struct HeadKeyRecord;

// valueCount: three for each link of the neck.
void EvaluateHeadKeysAtTime(const HeadKeyList& list, int time, HeadKeyRecord& out, int valueCount);

void MirrorHeadKey(HeadKeyRecord& key);

// In motion of older versions the neck was measured from its figure pose.
void ApplyNeckReferenceRotations(const ChainRecord& neck, HeadKeyList& list);

// About y, then z, then x.
Rotation QuatFromYZXAngles(float y, float z, float x);

}  // namespace kavel
