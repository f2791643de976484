/*
 * Supplies what a value curve needs to show a track's places or Euler angles: its label, samples,
 * colours and the way back into the keys. Samples come from the rig's cache, where others fill
 * them in, and edits go to the track as offsets.
 */
#include "kavel/curves/position_curve.h"

#include "kavel/curves/curve_edits.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/curves/curve_label.h"
#include "kavel/curves/resources.h"
#include "kavel/curves/rig_sample_cache.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/workbench/curve_display.h"
#include "platform/host/base/cstr.h"

namespace kavel {

PosCurve::PosCurve(KavSlaveControl* controller, DisplayKind displayKind)
    : ValueBaseCurve(controller, displayKind) {
    // Has to be set before BuildLabel, which adds a note to the label when it is true.
    objectSpaceKeysOnly = displayKind == SHOWS_POSITION && controller->IsEulerHandFootLink();
    BuildLabel();
}

void PosCurve::BuildLabel() {
    if (displayKind == SHOWS_EULER_ANGLES) {
        label = MakeCurveLabel(*controller, controller->UsesEulerCurves() ? text::EulerAngles : text::Angles);
        return;
    }
    label = MakeCurveLabel(*controller, text::PositionCurve);
    // An empty label stays empty, without the additions below.
    if (label.empty()) return;
    if (IsXtraId(controller->part) && controller->link == 0)
        label = LoadResourceCStr(text::Base).Data() + (" " + label);
    if (objectSpaceKeysOnly) label += std::string(" ") + LoadResourceCStr(text::WhileItIsHeld).Data();
}

void TakePositionSpace(TVCurveHandler& handler) {
    constexpr PositionReferenceMode MODES[] = {POSITION_IN_WORLD, POSITION_FROM_RIG_ROOT, POSITION_FROM_NODE};
    const int space = curveDisplay.positionSpace;
    // The value itself is the index, so MODES must keep the order of the spaces, with SPACE_WORLD
    // as 0. Outside of these the handler keeps its present space.
    if (space >= SPACE_WORLD && space <= SPACE_NODE)
        handler.SetReferenceSpace(MODES[space], curveDisplay.ReferenceNode());
}

void PosCurve::ReadSamples() {
    // Cleared first, so that a part without curves ends up with no samples instead of old ones.
    // What is found is copied, and later changes in the cache show after the next read.
    samples.samples.clear();
    KavMaster& master = *controller->master;
    if (const PosTime* known =
            master.evaluation.curveRegistry->GetPosSamples(controller->part, controller->link))
        samples = *known;
}

void PosCurve::FindColours() {
    constexpr int UPPER_ARM = 1;
    const int part = controller->part, link = controller->link;
    const SkeletonRecord& record = *controller->master->records.record;
    // The axes that have the colours of x, y and z.
    int axes[] = {0, 1, 2};
    const auto set = [&axes](int x, int y, int z) {
        axes[0] = x;
        axes[1] = y;
        axes[2] = z;
    };
    if (displayKind == SHOWS_EULER_ANGLES && controller->UsesEulerCurves()) {
        const bool isArm = IsLimbPartId(part) && IsArmGroupPartId(part),
                   isLeg = IsLimbPartId(part) && IsLegGroupPartId(part);
        if (part == part::Turn || (isArm && link == kHandLink))
            set(1, 2, 0);
        else if ((isArm && link == UPPER_ARM) ||
                 (isLeg && (link == 0 || link == GetLinkCount(record, part) - 1)) || IsFingersPartId(part))
            set(1, 0, 2);
    }
    // Turns the table round, from the axis of each colour to the colour of each axis. After set(1,
    // 2, 0), axis 1 has the colour of x, axis 2 that of y and axis 0 that of z. Each set must name
    // all three axes, or one would get no colour.
    for (int colour = 0; colour < 3; ++colour) colours[axes[colour]] = colour;
}

void PosCurve::WriteValue(int t, const Point3& value, const Point3& before) {
    // Passes on the change, not the value: from 10 to 12 writes 2.
    WriteCurveOffset(t, *controller, value - before);
}

}  // namespace kavel
