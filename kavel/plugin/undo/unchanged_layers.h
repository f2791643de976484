// Whether an edit has left a rig as it was.
#pragma once

class BitArray;

namespace kavel {

struct SkeletonRecord;

bool HaveSameBits(const BitArray& a, const BitArray& b);

// All layers have the same motion, figure, selection and posture: a scene would hold the same.
bool AreLayersUnchanged(SkeletonRecord& before, SkeletonRecord& now);

}  // namespace kavel
