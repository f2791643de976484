/*
 * Shows a track's rotation as three angle curves. Quaternions from the rig's cache become angles
 * in ReadSamples, and WriteValue turns edited angles back into a quaternion for the key. Limit180
 * decides whether angles run on or jump at half a turn, and so how values between samples are
 * found.
 */
#include "kavel/curves/rotation_curve.h"

#include "kavel/curves/curve_angles.h"
#include "kavel/curves/curve_edits.h"
#include "kavel/curves/curve_label.h"
#include "kavel/curves/resources.h"
#include "kavel/curves/rig_sample_cache.h"
#include "kavel/curves/track_evaluators.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/curve_display.h"

namespace kavel {

FCurve::FCurve(KavSlaveControl* controller) : ValueBaseCurve(controller, SHOWS_ROTATION) {
    BuildLabel();
}

void FCurve::BuildLabel() {
    label = MakeCurveLabel(*controller, text::RotationCurve);
}

// Angles that go on past half a turn look like the motion.
void FCurve::ReadSamples() {
    samples.samples.clear();
    const QuatTime* rotations =
        controller->master->evaluation.curveRegistry->GetQuatSamples(controller->part, controller->link);
    if (!rotations) return;
    samples.start = rotations->start;
    samples.end = rotations->end;
    samples.frameTicks = rotations->frameTicks;
    samples.step = rotations->step;
    samples.samples.reserve(rotations->samples.size());
    for (const Quat& rotation : rotations->samples) {
        // Each angle is chosen near the one before, so 170 degrees can go on to 190 instead of
        // jumping to -170. The first sample has none before it.
        const bool goesOn = !curveDisplay.Limit180 && !samples.samples.empty();
        samples.samples.push_back(goesOn ? QuatToCurveAnglesNear(rotation, samples.samples.back())
                                         : QuatToCurveAngles(rotation));
    }
}

// Angles that jump at half a turn have no mean.
Point3 FCurve::GetValueAt(int t) const {
    // Without the limit the angles run on, and the base class can handle them as plain numbers.
    if (!curveDisplay.Limit180) return ValueBaseCurve::GetValueAt(t);
    const int i = samples.IndexAtTime(t);
    const Point3 before = samples.GetSample(i), after = samples.GetSample(i + 1);
    const float fraction = i < 0 ? 0 : float(t - samples.TimeOf(i)) / float(samples.step);
    // At a sample or before the first there is nothing to blend. With a step of 160, a time 80
    // after a sample gives 0.5 and goes on.
    if (!(fraction > 0 && fraction < 1)) return before;
    // Blends rotations, not numbers: halfway between 179 and -179 degrees lies 180, while the mean
    // of the numbers is 0.
    return QuatToCurveAngles(SampleBetween(CurveAnglesToQuat(before), CurveAnglesToQuat(after), fraction));
}

void FCurve::FindColours() {
    const int part = controller->part, link = controller->link;
    const SkeletonRecord& record = *controller->master->records.record;
    // Takes the colour of each axis directly, where PosCurve lists the axis of each colour. So
    // set(0, 2, 1) gives the second axis the colour of z.
    const auto set = [this](int x, int y, int z) {
        colours[0] = x;
        colours[1] = y;
        colours[2] = z;
    };
    if (part == part::Turn)
        set(1, 0, 2);
    else if (IsLimbPartId(part) && IsArmGroupPartId(part) && link == kHandLink)
        set(0, 2, 1);
    else if (IsLimbPartId(part) && IsLegGroupPartId(part) && link == GetLinkCount(record, part) - 1)
        set(1, 0, 2);
    else
        set(0, 1, 2);
}

Point3 FCurve::Constrain(const Point3& edited, const Point3& before) const {
    return ConstrainEditedAngles(edited, before);
}

// Only what was edited changes, also of a key between samples.
void FCurve::WriteValue(int t, const Point3& value, const Point3& before) {
    QuatTime key;
    // One sample at exactly t, taken from the track itself, as the curve's own samples may lie to
    // either side of it.
    key.LayOut({t, t}, 1);
    SampleQuatCurve(*controller, key, {t, t});
    // Angles near before count turns as the edit does, so the difference can be added: a key at
    // 30, edited from 29 to 39, becomes 40.
    const Point3 angles = QuatToCurveAnglesNear(key.GetSample(0), before);
    SetRotationKeyIfAllowed(t, *controller, CurveAnglesToQuat(angles + value - before));
}

}  // namespace kavel
