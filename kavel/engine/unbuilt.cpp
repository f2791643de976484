// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/euler_values.h"
#include "kavel/engine/footstep_phases.h"
#include "kavel/engine/skeleton_record.h"

namespace kavel {

SkeletonRecord::SkeletonRecord() {
    Unbuilt("SkeletonRecord::SkeletonRecord");
}

SkeletonRecord::~SkeletonRecord() = default;

bool IsFreeFormAtTime(const SkeletonRecord& record, int) {
    Unbuilt("IsFreeFormAtTime");
    return record.freeForm != 0;
}

void RefreshLimbEulerValues(const LimbKeyList&, LimbKeyRecord&, int) {
    Unbuilt("RefreshLimbEulerValues");
}

void RefreshDigitEulerValues(const LimbKeyList&, LimbKeyRecord&, int) {
    Unbuilt("RefreshDigitEulerValues");
}

void RefreshChainEulerValues(const ChainKeyList&, ChainKeyRecord&, int, int) {
    Unbuilt("RefreshChainEulerValues");
}

void RefreshHeadNeckEulerValues(const HeadKeyList&, HeadKeyRecord&, int) {
    Unbuilt("RefreshHeadNeckEulerValues");
}

void RefreshPelvisEulerValues(const PelvisKeyList&, PelvisKeyRecord&, int) {
    Unbuilt("RefreshPelvisEulerValues");
}

void RefreshTurnEulerValues(const TurnKeyList&, TurnKeyRecord&, int) {
    Unbuilt("RefreshTurnEulerValues");
}

}  // namespace kavel
