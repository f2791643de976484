// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/core/chain_keys.h"
#include "kavel/core/prop_keys.h"

namespace kavel {

// The parameters stay unnamed because only the operation's name is passed on, as in the functions
// below.
void WriteChainKeyRecord(const ChainKeyRecord&, int) {
    Unbuilt("WriteChainKeyRecord");
}

void ReadChainKeyRecord(ChainKeyRecord&, int, bool, int) {
    Unbuilt("ReadChainKeyRecord");
}

// The signatures repeat those in prop_keys.h exactly: with another parameter type this would be a
// separate overload, and callers of the declared function would fail to link.
void EvaluatePropAtTime(const PropKeyList&, int, PropKeyRecord&) {
    Unbuilt("EvaluatePropAtTime");
}

void GetPropPlacementForParent(const SkeletonRecord&, const PropKeyRecord&, int, float[4], float[4]) {
    Unbuilt("GetPropPlacementForParent");
}

void ComputePropParentOffsets(const SkeletonRecord&, PropKeyRecord&) {
    Unbuilt("ComputePropParentOffsets");
}

void ComputePropParentOffsetsEx(const SkeletonRecord&, PropKeyRecord&, bool) {
    Unbuilt("ComputePropParentOffsetsEx");
}

void RecomputePropKeyOffsets(SkeletonRecord&, PropKeyList&, int, int) {
    Unbuilt("RecomputePropKeyOffsets");
}

}  // namespace kavel
