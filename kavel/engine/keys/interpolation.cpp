/*
 * Computes values between two keys in two ways. For TCB keys, the parameters become factors, a
 * SegmentShape turns those into tangent weights, and a cubic Bezier runs through control points
 * made from four neighbouring values. For keys with Bezier handles, the curve parameter is first
 * solved from the time, then used on the values. Vectors and Euler angles go through the scalar
 * functions one component at a time, while rotations are passed to RotationCurves.
 */
#include "kavel/engine/keys/interpolation.h"

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "platform/host/base/euler.h"
#include "platform/host/base/matrix3.h"

namespace kavel {
namespace {

// Weights for the differences to the key before and the key after. Full tension makes both 0,
// which puts the control point on the key; with a factor of 1 and the rest 0 both are 0.5.
TangentWeights ArrivingAt(const TCBFactors& f) {
    const float slack = f.inFactor * (1 - f.tension) / 2;
    return {slack * (1 + f.bias) * (1 - f.continuity), slack * (1 - f.bias) * (1 + f.continuity)};
}

// Continuity has the opposite sign here from ArrivingAt, so the two tangents part at a key: at
// continuity 1, with a factor of 1 and no tension or bias, arriving weighs 0 and 1, leaving 1 and
// 0.
TangentWeights Leaving(const TCBFactors& f) {
    const float slack = f.outFactor * (1 - f.tension) / 2;
    return {slack * (1 + f.bias) * (1 + f.continuity), slack * (1 - f.bias) * (1 - f.continuity)};
}

// From a key to its control point, on the side behind it; the other lies against it.
float ToControlPoint(const TangentWeights& weights, float previous, float key, float next) {
    // A control point of a cubic Bezier lies a third of the tangent away from its end. Values 0, 3
    // and 9 with weights of 0.5 give 4.5 / 3 = 1.5.
    return (weights.before * (key - previous) + weights.after * (next - key)) * 0.33333334f;
}

// Repeated linear blending, which gives exactly p0 at u = 0 and p3 at u = 1.
float Bezier(float p0, float c1, float c2, float p3, float u) {
    const float v = 1 - u;
    const float middle = v * c1 + u * c2;
    return v * (v * (v * p0 + u * c1) + u * middle) + u * (v * middle + u * (v * c2 + u * p3));
}

// The curve parameter at which a cubic Bezier of times, all relative to its start, reaches a time that lies
// this fraction of the way to its end.
double ParameterAtTime(double c1, double c2, double end, double time, double fraction) {
    const double cubic = end + 3 * c1 - 3 * c2;
    const double quadratic = 3 * (c2 - 2 * c1);
    // Handles at one and two thirds of the way make time linear in the parameter. This test also
    // keeps an equation without higher terms away from the cubic solver.
    if (cubic == 0 && quadratic == 0) return fraction;
    if (time <= 0) return 0;
    if (time >= end) return 1;
    // Lowest power first. The curve starts at 0, so the constant term is just the time that is
    // looked for, negated.
    const double coefficients[4] = {-time, 3 * c1, quadratic, cubic};
    double roots[3];
    const int count = SolveCubic(coefficients, roots);
    if (count == 1) return std::clamp(roots[0], 0.0, 1.0);

    // Of several the last one on the curve, or where rounding left none there the nearest to it.
    double best = fraction, bestDistance = 1e30, bestRoot = -1e30;
    for (int i = 0; i < count; ++i) {
        const double inside = std::clamp(roots[i], 0.0, 1.0);
        const double distance = std::abs(roots[i] - inside);
        if (distance < bestDistance || (distance == bestDistance && roots[i] > bestRoot)) {
            best = inside;
            bestDistance = distance;
            bestRoot = roots[i];
        }
    }
    // If the solver finds no root, this is still the plain fraction.
    return best;
}

float InterpolateAlongHandles(const KeyTrack& track, float v1, float v2, int link, int component,
                              const KeySegment& segment, bool wholeKey, bool wholeType, int sign) {
    constexpr int kStep = 2;
    // A step on either side of the segment holds the first value until the next key is reached.
    if (track.GetKeyTangentType(segment.first, link, false, wholeType) == kStep ||
        track.GetKeyTangentType(segment.second, link, true, wholeType) == kStep)
        return v1;
    const float* out = track.GetKeyTangent(segment.first, link, component, false, wholeKey);
    const float* in = track.GetKeyTangent(segment.second, link, component, true, wholeKey);
    const double length = double(track.keys[segment.second].time) - track.keys[segment.first].time;
    const double u = segment.fraction;
    // Handles are offsets from their own keys, time first and value second. For a length of 1000,
    // an outgoing 300 and an incoming -400 put the control times at 300 and 600.
    const double s = ParameterAtTime(out[0], length + in[0], length, u * length, u);
    // The sign turns the handles' values only; v1 and v2 have to come with it applied.
    const double c1 = double(v1) + double(sign) * out[1], c2 = double(v2) + double(sign) * in[1];
    return float(v1 + 3 * s * (c1 - v1) + 3 * s * s * (c2 - 2 * c1 + v1) +
                 s * s * s * (v2 - v1 + 3 * c1 - 3 * c2));
}

}  // namespace

TCBFactors KeyTrack::GetTCBFactors(int previous, int key, int next, int linkTrack) const {
    const TCBParams params = separateTracks ? GetLinkKeyTCB(key, linkTrack) : keys[key].tcb;
    // Stored parameters run about a neutral 25: 0 becomes -1, 25 becomes 0 and 50 becomes 1.
    const auto toHost = [](float value) { return (value - 25) * 0.04f; };
    TCBFactors factors;
    factors.tension = toHost(params.tension);
    factors.bias = toHost(params.bias);
    factors.continuity = toHost(params.continuity);

    const double before = double(keys[key].time) - keys[previous].time;
    const double after = double(keys[next].time) - keys[key].time;
    // Where the neighbours are at the key's own time there is no spacing to adjust to, and the
    // factors keep their defaults.
    if (before + after > 0) {
        // A break in continuity also breaks the adjustment to uneven times.
        const float broken = std::abs(factors.continuity);
        // Without a break the factor stays as it is; a full break of 1 makes it 1.
        const auto blend = [broken](double factor) { return float(factor + broken - factor * broken); };
        // Scales both sides so that they average 1: 100 ticks before and 300 after give 0.5 and
        // 1.5.
        const double perTick = 2 / (before + after);
        factors.inFactor = blend(before * perTick);
        factors.outFactor = blend(after * perTick);
    }
    return factors;
}

SegmentShape::SegmentShape(const TCBFactors& first, const TCBFactors& second, float u)
    : leaving(Leaving(first)), arriving(ArrivingAt(second)), u(u) {}

// The first key is weighed between previous and second, the second between first and following, so
// a segment depends on the times of four keys.
SegmentShape::SegmentShape(const KeyTrack& track, int link, const KeySegment& s)
    : SegmentShape(track.GetTCBFactors(s.previous, s.first, s.second, link),
                   track.GetTCBFactors(s.first, s.second, s.following, link), s.fraction) {}

float InterpolateTCB(const KeyTrack& track, float v0, float v1, float v2, float v3, int link,
                     const KeySegment& segment) {
    return InterpolateTCB(SegmentShape(track, link, segment), v0, v1, v2, v3);
}

float InterpolateTCB(const SegmentShape& shape, float v0, float v1, float v2, float v3) {
    // The arriving offset is subtracted because its control point lies before the second key. v0
    // has an effect only through the leaving side, v3 only through the arriving one.
    return Bezier(v1, v1 + ToControlPoint(shape.leaving, v0, v1, v2),
                  v2 - ToControlPoint(shape.arriving, v1, v2, v3), v2, shape.u);
}

Vec InterpolateTCBVector(const KeyTrack& track, const Vec& v0, const Vec& v1, const Vec& v2, const Vec& v3,
                         int link, const KeySegment& segment) {
    return InterpolateTCBVector(SegmentShape(track, link, segment), v0, v1, v2, v3);
}

Vec InterpolateTCBVector(const SegmentShape& shape, const Vec& v0, const Vec& v1, const Vec& v2,
                         const Vec& v3) {
    Vec out;
    for (int i = 0; i < 3; ++i) out[i] = InterpolateTCB(shape, v0[i], v1[i], v2[i], v3[i]);
    return out;
}

void InterpolateTCBQuat(const KeyTrack& track, const Rotation& q0, const Rotation& q1, const Rotation& q2,
                        const Rotation& q3, int link, const KeySegment& segment, Rotation& out) {
    InterpolateTCBQuat(SegmentShape(track, link, segment), q0, q1, q2, q3, out);
}

void InterpolateTCBQuat(const SegmentShape& shape, const Rotation& q0, const Rotation& q1, const Rotation& q2,
                        const Rotation& q3, Rotation& out) {
    RotationCurves curves;
    curves.Add(shape, q0, q1, q2, q3, out);
}

Vec CatmullRomVector(const Vec& v0, const Vec& v1, const Vec& v2, const Vec& v3, float u) {
    Vec out;
    // Default factors take no account of key times, so uneven spacing isn't adjusted for.
    const SegmentShape neutral({}, {}, u);
    for (int i = 0; i < 3; ++i) out[i] = InterpolateTCB(neutral, v0[i], v1[i], v2[i], v3[i]);
    return out;
}

float InterpolateKeysBezier(const KeyTrack& track, float v1, float v2, int link, int component,
                            const KeySegment& segment, bool wholeKey) {
    return InterpolateAlongHandles(track, v1, v2, link, component, segment, wholeKey, wholeKey, 1);
}

float InterpolateKeysBezierEx(const KeyTrack& track, float v1, float v2, int link, int component,
                              const KeySegment& segment, bool wholeKey, int sign) {
    // Tangent types are looked up with wholeType false here, whatever wholeKey says;
    // InterpolateKeysBezier uses wholeKey for both.
    return InterpolateAlongHandles(track, v1, v2, link, component, segment, wholeKey, false, sign);
}

RotationByAngles InterpolateEulerKeysBezier(const KeyTrack& track, const EulerAngles& e1,
                                            const EulerAngles& e2, int order, int link,
                                            const KeySegment& segment) {
    EulerAngles angles;
    Vec from = SwapEulerAxes(e1);
    Vec to = SwapEulerAxes(e2);
    for (int slot = 0; slot < 3; ++slot) {
        // The slot picks the angle, but the handle comes from the axis that the rotation order
        // puts there, with the sign that goes with it.
        const EulerComponent component = ReorderEulerComponents(slot, order);
        angles[slot] = InterpolateKeysBezierEx(track, from[slot], to[slot], link, component.axis, segment,
                                               false, component.sign);
    }
    angles = SwapEulerAxes(angles);
    Matrix3 m;
    ::EulerToMatrix(angles.Floats(), m, order);
    const Quat rotation(m);
    // The angles are returned beside the rotation because they can count more than one turn, which
    // a quaternion can't tell.
    return {angles, {rotation.x, rotation.y, rotation.z, rotation.w}};
}

}  // namespace kavel
