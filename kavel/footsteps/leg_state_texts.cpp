#include "kavel/footsteps/leg_state_texts.h"

#include <algorithm>

#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/resource_texts.h"

namespace kavel {
namespace {

constexpr int kLeftLabel = 160, kRightLabel = 161, kFirstState = 162;

std::string Describe(const LimbRecord& leg, int label, bool marked, bool withLabel) {
    const int state = std::clamp(leg.current.footstepPhase, int(TouchDown), int(InAir));
    return (withLabel ? GetText(label) + " " : "") + GetText(kFirstState + state) + (marked ? " *" : "");
}

}  // namespace

LegStateTexts FormatLegStateTexts(const SkeletonRecord& record, bool markLeft, bool markRight,
                                  bool withLabels) {
    return {Describe(record.legs[1], kLeftLabel, markLeft, withLabels),
            Describe(record.legs[0], kRightLabel, markRight, withLabels)};
}

}  // namespace kavel
