/*
 * Interpolates rotations between keys, four at a time. AddTurning collects addresses and weights
 * in lanes; when four are there, or Finish is called, Run takes the turns between neighbouring
 * keys, builds a control rotation for each inner key and blends the arc between the keys with the
 * arc between the controls. Calculation marks lanes whose turns exceed the range of the
 * polynomials, and FollowCurve computes those again singly. Keys must stay alive and unchanged
 * until Run has read them.
 */
#include "kavel/engine/keys/rotation_curves.h"

#include <cstdint>
#include <limits>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/math/four_floats.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/values.h"
#include "platform/host/base/quat.h"

namespace kavel {
namespace {

Quat ToQuat(const Rotation& q) {
    return {q.x, q.y, q.z, q.w};
}

Rotation ToRotation(const Quat& q) {
    return {q.x, q.y, q.z, q.w};
}

// How much of the turns before and after a key goes into its tangent: out for the first inner key,
// in for the second.
struct Weights {
    float outBefore, outAfter, inBefore, inAfter;
};

// One curve, whatever its turns: from the first inner key to the second, drawn towards a control rotation of
// each.
Rotation FollowCurve(const Rotation& q1, Rotation q0, Rotation q2, Rotation q3, const Weights& weights,
                     float u) {
    // A quaternion and its negative are the same rotation, but the logarithms below need the short
    // way. q3 is aligned last because it follows the sign that q2 has by then.
    q0 = Aligned(q0, q1);
    q2 = Aligned(q2, q1);
    q3 = Aligned(q3, q2);
    const Quat from = ToQuat(q1), to = ToQuat(q2);
    const Quat before = LnDif(ToQuat(q0), from), between = LnDif(from, to), after = LnDif(to, ToQuat(q3));
    const Quat start = before * weights.outBefore + between * weights.outAfter;
    const Quat end = between * weights.inBefore + after * weights.inAfter;
    // With all weights 0.5 and three equal turns, start and end equal between. Both controls are
    // then the keys themselves, and the curve is a plain Slerp.
    const Rotation outControl = ToRotation(from * Exp((start - between) * 0.5f));
    const Rotation inControl = ToRotation(to * Exp((between - end) * 0.5f));
    const Rotation outer = Slerp(q1, q2, u);
    const Rotation inner = Slerp(outControl, inControl, u);
    // The blend is 0 at u = 0 and u = 1, so the curve meets both keys; at u = 0.5 it is 0.5.
    return Slerp(outer, inner, 2 * u * (1 - u));
}

// The same curves with the usual turns, of less than a right angle between quaternions. One component of
// several rotations is computed with at once: both compilers turn this into vector instructions.
using Vector = FourFloats;
using Rotations = FourRotations;

Vector Fill(float value) {
    return Vector{value, value, value, value};
}

Rotations Gather(const Rotation* const from[4]) {
    // After transposing, x holds the x of all four rotations, and so on.
    return Transposed(LoadFour(*from[0]), LoadFour(*from[1]), LoadFour(*from[2]), LoadFour(*from[3]));
}

// Exact to the last digits of a float up to a right angle, where none of them is steep or divides by zero.

// Angle / sine, by 1 - cosine.
inline Vector AngleBySine(Vector x) {
    // At a right angle x is 1 and the terms add up to 1.5708, the angle over a sine of 1.
    constexpr float k[] = {1.0f,         0.333335381f,   0.133266572f,  0.0579778015f,  0.0201634898f,
                           0.030059176f, -0.0335529978f, 0.0509757585f, -0.0325916888f, 0.0111628242f};
    return Polynomial(k, x);
}
// Sine / angle and cosine, by the angle's square.
Vector SineByAngle(Vector x) {
    constexpr float k[] = {1.0f, -0.166666579f, 0.00833305017f, -0.000198090174f, 2.6051077e-06f};
    return Polynomial(k, x);
}
Vector Cosine(Vector x) {
    constexpr float k[] = {
        1.0f, -0.499999994f, 0.0416666362f, -0.00138883603f, 2.47601097e-05f, -2.60506581e-07f};
    return Polynomial(k, x);
}
// Just below the square of a right angle, 1.5708 * 1.5708 = 2.4674.
constexpr float kLargestSquare = 2.467f;

// Axes times angles, as in a rotation's logarithm.
struct Turns {
    Vector x, y, z;
};

// For unit quaternions; their angle is half that of the rotation between them.
Vector CosineBetween(const Rotations& a, const Rotations& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

// Computes with turns up to a right angle, and remembers which places had larger ones.
struct Calculation {
    using Bits [[gnu::vector_size(16)]] = std::int32_t;
    Bits signs = {};  // negative: too large

    // Only the sign bit matters, and OR keeps it once set. A negative zero counts as too large as
    // well, which merely sends that place to FollowCurve.
    void Expect(Vector positive) { signs |= reinterpret_cast<Bits>(positive); }
    bool IsExact(int place) const { return signs[place] >= 0; }

    // The great circle between two rotations: 1 - cosine of its angle, and angle / sine.
    struct Arc {
        Vector difference, bySine;
    };
    Arc ArcBetween(const Rotations& a, const Rotations& b) {
        const Vector cosine = CosineBetween(a, b);
        // b keeps its sign here, so an angle beyond a right one is marked instead of turned.
        Expect(cosine);
        return {1 - cosine, AngleBySine(1 - cosine)};
    }
    // The short way, for which b changes its sign where needed.
    static Arc AlignedArc(const Rotations& a, Rotations& b) {
        const Vector cosine = CosineBetween(a, b);
        // Isolates the sign bit, which XOR then applies to b and to the cosine: from -0.8, b is
        // negated and the difference becomes 1 - 0.8 = 0.2. No check is needed, as the cosine is
        // no longer negative.
        const Bits sign = reinterpret_cast<Bits>(cosine) & std::numeric_limits<std::int32_t>::min();
        const auto turned = [sign](Vector v) {
            return reinterpret_cast<Vector>(reinterpret_cast<Bits>(v) ^ sign);
        };
        b = {turned(b.x), turned(b.y), turned(b.z), turned(b.w)};
        return {1 - turned(cosine), AngleBySine(1 - turned(cosine))};
    }

    // The turn that leads from a to b.
    static Turns Between(const Rotations& a, const Rotations& b, const Arc& arc) {
        // The bracket is the vector part of a's conjugate times b. Its length is the sine, so
        // bySine scales it to axis times angle.
        return {(a.w * b.x - a.x * b.w - a.y * b.z + a.z * b.y) * arc.bySine,
                (a.w * b.y - a.y * b.w - a.z * b.x + a.x * b.z) * arc.bySine,
                (a.w * b.z - a.z * b.w - a.x * b.y + a.y * b.x) * arc.bySine};
    }

    Rotations Turned(const Rotations& a, const Turns& turn) {
        const Vector square = turn.x * turn.x + turn.y * turn.y + turn.z * turn.z;
        // Negative where the angle is beyond the polynomials' range. The place is still computed,
        // but its result is dropped later.
        Expect(kLargestSquare - square);
        const Vector s = SineByAngle(square), w = Cosine(square);
        const Vector x = turn.x * s, y = turn.y * s, z = turn.z * s;
        // The turn is multiplied from the right, matching Between: turning a by the turn from a to
        // b gives b.
        return {a.w * x + a.x * w + a.y * z - a.z * y, a.w * y + a.y * w + a.z * x - a.x * z,
                a.w * z + a.z * w + a.x * y - a.y * x, a.w * w - a.x * x - a.y * y - a.z * z};
    }

    // As Slerp of engine/math/quaternions.h.
    static Rotations Slerp(const Rotations& a, const Rotations& b, const Arc& arc, Vector t) {
        // difference * (2 - difference) is the sine squared, since (1 - cos)(1 + cos) = 1 - cos²;
        // times bySine squared it gives the angle squared.
        const Vector rest = 1 - t, square = arc.bySine * arc.bySine * arc.difference * (2 - arc.difference);
        const auto isCurved = arc.difference > Fill(0.0001f);
        // Equals sin(rest * angle) / sin(angle) without calling a sine. Tiny arcs take the linear
        // weights, chosen for each place.
        const Vector fromA = isCurved ? rest * SineByAngle(rest * rest * square) * arc.bySine : rest;
        const Vector fromB = isCurved ? t * SineByAngle(t * t * square) * arc.bySine : t;
        return {fromA * a.x + fromB * b.x, fromA * a.y + fromB * b.y, fromA * a.z + fromB * b.z,
                fromA * a.w + fromB * b.w};
    }
};

}  // namespace

void RotationCurves::AddTurning(const SegmentShape& shape, const Rotation& q0, const Rotation& q1,
                                const Rotation& q2, const Rotation& q3, Rotation& out) {
    const Rotation* rotations[4] = {&q0, &q1, &q2, &q3};
    // Only addresses are stored, so a key must not be a temporary that ends before Finish.
    for (int i = 0; i < 4; ++i) keys[i][count] = rotations[i];
    outs[count] = &out;
    outBefore[count] = shape.leaving.before;
    outAfter[count] = shape.leaving.after;
    inBefore[count] = shape.arriving.before;
    inAfter[count] = shape.arriving.after;
    fraction[count] = shape.u;
    // Running at once when full leaves a free lane for the next call.
    if (++count == kLanes) Run();
}

void RotationCurves::Run() {
    const int added = count;
    count = 0;
    // Unused lanes repeat lane 0, which is filled because Run is called only with count above 0.
    // Otherwise Gather would follow unset pointers.
    for (int lane = added; lane < kLanes; ++lane) {
        for (auto& key : keys) key[lane] = key[0];
        for (float* weights : {outBefore, outAfter, inBefore, inAfter, fraction}) weights[lane] = weights[0];
    }

    const Rotations q1 = Gather(keys[1]);
    Rotations q0 = Gather(keys[0]), q2 = Gather(keys[2]), q3 = Gather(keys[3]);
    Calculation with;
    // Order matters: q2 gets its sign from q1 before q3 is compared with it.
    const auto arcBefore = with.AlignedArc(q1, q0), arc = with.AlignedArc(q1, q2),
               arcAfter = with.AlignedArc(q2, q3);
    const Turns before = with.Between(q0, q1, arcBefore), between = with.Between(q1, q2, arc),
                after = with.Between(q2, q3, arcAfter);
    // FollowCurve's (start - between) / 2 and (between - end) / 2, sorted by turn. Weights of 0.5
    // give 0.25 and -0.25 for the first control.
    const Vector leavingBefore = LoadFour(outBefore) * 0.5f, leavingBetween = (LoadFour(outAfter) - 1) * 0.5f;
    const Vector arrivingBetween = (1 - LoadFour(inBefore)) * 0.5f, arrivingAfter = LoadFour(inAfter) * -0.5f;
    const Rotations outControl = with.Turned(q1, {before.x * leavingBefore + between.x * leavingBetween,
                                                  before.y * leavingBefore + between.y * leavingBetween,
                                                  before.z * leavingBefore + between.z * leavingBetween});
    const Rotations inControl = with.Turned(q2, {between.x * arrivingBetween + after.x * arrivingAfter,
                                                 between.y * arrivingBetween + after.y * arrivingAfter,
                                                 between.z * arrivingBetween + after.z * arrivingAfter});
    const Vector u = LoadFour(fraction);
    const Rotations outer = with.Slerp(q1, q2, arc, u);
    const Rotations inner = with.Slerp(outControl, inControl, with.ArcBetween(outControl, inControl), u);
    const Rotations found = with.Slerp(outer, inner, with.ArcBetween(outer, inner), 2 * u * (1 - u));
    // Transposes back: each.x is now the whole rotation of lane 0, not a row of x values.
    const Rotations each = Transposed(found.x, found.y, found.z, found.w);
    const Vector results[kLanes] = {each.x, each.y, each.z, each.w};
    // Stops at added, as repeated lanes have no out of their own.
    for (int i = 0; i < added; ++i) {
        if (with.IsExact(i))
            StoreFour(results[i], *outs[i]);
        else
            *outs[i] = FollowCurve(*keys[1][i], *keys[0][i], *keys[2][i], *keys[3][i],
                                   {outBefore[i], outAfter[i], inBefore[i], inAfter[i]}, fraction[i]);
    }
}

}  // namespace kavel
