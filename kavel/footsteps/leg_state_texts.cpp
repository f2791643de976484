/*
 * Puts the footstep phase of each leg's current posture into words, with an optional side label
 * and mark.
 */
#include "kavel/footsteps/leg_state_texts.h"

#include <algorithm>

#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/filled_text.h"

namespace kavel {
namespace {

std::string Describe(const LimbRecord& leg, int label, bool marked, bool withLabel) {
    // The phase is an offset from the first text, so the texts must follow one another in the
    // order of the phases; clamping keeps an odd value within them.
    const int state = std::clamp(leg.current.footstepPhase, int(TouchDown), int(InAir));
    return (withLabel ? GetText(label) + " " : "") + GetText(text::LegTouches + state) + (marked ? " *" : "");
}

}  // namespace

LegStateTexts FormatLegStateTexts(const SkeletonRecord& record, bool markLeft, bool markRight,
                                  bool withLabels) {
    // Leg 1 is the left one and leg 0 the right one.
    return {Describe(record.legs[1], text::LeftLegLabel, markLeft, withLabels),
            Describe(record.legs[0], text::RightLegLabel, markRight, withLabels)};
}

}  // namespace kavel
