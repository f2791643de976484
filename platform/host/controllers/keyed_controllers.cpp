/*
 * Supplies the arithmetic with which one track class serves floats, points, rotations and scales.
 * Each kind is a table of functions for blending, relative edits, shifting, applying to a matrix
 * and checking loaded numbers, and KeyedTrack calls through it without knowing the type. The
 * tables are statics inside functions, so they are constructed on first use, even when a class
 * descriptor asks during static initialization. Tracks keep a reference to their table, which
 * therefore has to outlive them.
 */
#include "platform/host/controllers/keyed_controllers.h"

#include <cmath>

#include "platform/host/controllers/keyed_track.h"
#include "platform/host/core/class_desc.h"

namespace {

// --- Numbers and points

template <class T>
KeyedValue Between(const KeyedValue& a, const KeyedValue& b, float u) {
    // With u from 0 to 1 this runs from a to b: 10 and 20 at u = 0.25 give 12.5.
    return KeyedValue(a.As<T>() + (b.As<T>() - a.As<T>()) * u);
}

template <class T>
KeyedValue Added(const KeyedValue& old, const void* change) {
    // The change must point to a T, the same type as the track's value; nothing here can check
    // that.
    return KeyedValue(old.As<T>() + *static_cast<const T*>(change));
}

// Adds the same difference to whichever key is passed, so the shape of the curve stays: key 5 with
// from 2 and to 3 becomes 6.
template <class T>
KeyedValue Shifted(const KeyedValue& key, const KeyedValue& from, const KeyedValue& to) {
    return KeyedValue(key.As<T>() + (to.As<T>() - from.As<T>()));
}

// A relative GetValue calls apply for every kind, so a float needs a function that does nothing
// rather than a null pointer.
void NoPlace(const KeyedValue&, Matrix3&) {}

// The point goes through the old matrix first, so the offset runs along the axes of place. A zero
// offset would only give back the present translation and is skipped.
void ApplyPosition(const KeyedValue& value, Matrix3& place) {
    Point3 p = value.As<Point3>();
    if (p != Point3()) place.SetTranslation(p * place);
}

// One bad number rejects the whole value: (1, NaN, 3) becomes (0, 0, 0), because a default
// KeyedValue is all zeros. T has to consist of floats alone for the count to be right.
template <class T>
KeyedValue Finite(const KeyedValue& stored) {
    for (size_t i = 0; i < sizeof(T) / sizeof(float); ++i) {
        if (!std::isfinite(stored.numbers[i])) return KeyedValue();
    }
    return stored;
}

// --- Rotations

Quat Unit(const Quat& q) {
    float length = std::sqrt(q % q);
    if (std::fabs(length - 1) < 1e-6f) return q;  // so that what was saved comes back to the last digit
    // A zero, infinite or NaN length gives no direction to normalize to, so the result is identity
    // instead of a division by it.
    return std::isfinite(length) && length > 1e-6f ? q / length : Quat();
}

// q and -q are the same rotation. MakeClosest picks the sign nearer to the start; without it Slerp
// could go the long way round.
KeyedValue BetweenRotations(const KeyedValue& a, const KeyedValue& b, float u) {
    Quat from = a.As<Quat>();
    return KeyedValue(Slerp(from, MakeClosest(b.As<Quat>(), from), u));
}

// A relative edit comes as an AngAxis, while an absolute one comes as a Quat. Normalizing after
// the product keeps many small turns from drifting away from unit length.
KeyedValue Turned(const KeyedValue& old, const void* change) {
    const auto& turn = *static_cast<const AngAxis*>(change);
    return KeyedValue(Unit(QFromAngAxis(turn.angle, turn.axis) * old.As<Quat>()));
}

// Inverse(from) * to is the turn that leads from one to the other. It is multiplied on the right,
// so a key equal to from becomes exactly the rotation to, apart from rounding.
KeyedValue ShiftedRotation(const KeyedValue& key, const KeyedValue& from, const KeyedValue& to) {
    return KeyedValue(Unit(key.As<Quat>() * (Inverse(from.As<Quat>()) * to.As<Quat>())));
}

void ApplyRotation(const KeyedValue& value, Matrix3& place) {
    Quat q = value.As<Quat>();
    if (q != Quat()) PreRotateMatrix(place, q);
}

KeyedValue CheckedRotation(const KeyedValue& stored) {
    return KeyedValue(Unit(stored.As<Quat>()));
}

// --- Scales

bool IsUniform(const Point3& factors) {
    return factors.x == factors.y && factors.y == factors.z;
}

// Equal axes bypass Slerp and so pick up no rounding; the factors are blended linearly in either
// case.
KeyedValue BetweenScales(const KeyedValue& a, const KeyedValue& b, float u) {
    ScaleValue from = a.As<ScaleValue>(), to = b.As<ScaleValue>();
    Quat axes = from.q == to.q ? from.q : Slerp(from.q, MakeClosest(to.q, from.q), u);
    return KeyedValue(ScaleValue(from.s + (to.s - from.s) * u, axes));
}

KeyedValue Scaled(const KeyedValue& old, const void* change) {
    return KeyedValue(Combined(old.As<ScaleValue>(), *static_cast<const ScaleValue*>(change)));
}

// Factors move by difference, not by ratio: key 2 with from 1 and to 1.5 becomes 2.5. The axes
// turn only if the edit changed them.
KeyedValue ShiftedScale(const KeyedValue& key, const KeyedValue& from, const KeyedValue& to) {
    ScaleValue a = key.As<ScaleValue>(), b = from.As<ScaleValue>(), c = to.As<ScaleValue>();
    return KeyedValue(ScaleValue(a.s + (c.s - b.s), b.q == c.q ? a.q : Unit(a.q * (Inverse(b.q) * c.q))));
}

void ApplyScale(const KeyedValue& value, Matrix3& place) {
    ScaleValue scale = value.As<ScaleValue>();
    // With all factors 1 the axes make no difference, so place can stay untouched.
    if (scale.s == Point3(1, 1, 1)) return;
    if (scale.q == Quat()) {
        place.PreScale(scale.s);
    } else {
        // Scaling along turned axes needs a full matrix; it stands on the left so that it acts
        // before place.
        Matrix3 stretch;
        scale.MakeMatrix(stretch);
        place = stretch * place;
    }
}

// Factors and axes are checked separately: a NaN factor resets all three factors to 1 but keeps
// usable axes.
KeyedValue CheckedScale(const KeyedValue& stored) {
    ScaleValue scale = stored.As<ScaleValue>();
    bool finite = std::isfinite(scale.s.x) && std::isfinite(scale.s.y) && std::isfinite(scale.s.z);
    return KeyedValue(ScaleValue(finite ? scale.s : Point3(1, 1, 1), Unit(scale.q)));
}

// --- The kinds

constexpr uint32_t HOST_TRACKS = 0x7461764F;  // first word of the class ids

const TrackKind& FloatKind() {
    static const TrackKind kind{
        "Bezier Float", SUPER_CLASS_FLOAT, Class_ID(HOST_TRACKS, 1), 1,       KeyedValue(0.0f),
        Between<float>, Added<float>,      Shifted<float>,           NoPlace, Finite<float>};
    return kind;
}
const TrackKind& PositionKind() {
    static const TrackKind kind{"Bezier Position",
                                SUPER_CLASS_POSITION,
                                Class_ID(HOST_TRACKS, 2),
                                3,
                                KeyedValue(Point3()),
                                Between<Point3>,
                                Added<Point3>,
                                Shifted<Point3>,
                                ApplyPosition,
                                Finite<Point3>};
    return kind;
}
const TrackKind& RotationKind() {
    static const TrackKind kind{"Bezier Rotation",
                                SUPER_CLASS_ROTATION,
                                Class_ID(HOST_TRACKS, 3),
                                4,
                                KeyedValue(Quat()),
                                BetweenRotations,
                                Turned,
                                ShiftedRotation,
                                ApplyRotation,
                                CheckedRotation};
    return kind;
}
// Three factors and four quaternion numbers fill the seven floats of KeyedValue, so a kind with a
// larger value would need a larger array.
const TrackKind& ScaleKind() {
    static const TrackKind kind{"Bezier Scale",
                                SUPER_CLASS_SCALE,
                                Class_ID(HOST_TRACKS, 4),
                                7,
                                KeyedValue(ScaleValue()),
                                BetweenScales,
                                Scaled,
                                ShiftedScale,
                                ApplyScale,
                                CheckedScale};
    return kind;
}
// Shares its functions and size with the position kind. Super class and id keep the two apart, for
// instance when TrackPasteable compares a clip with a track.
const TrackKind& Point3Kind() {
    static const TrackKind kind{"Bezier Point3",
                                SUPER_CLASS_POINT3,
                                Class_ID(HOST_TRACKS, 5),
                                3,
                                KeyedValue(Point3()),
                                Between<Point3>,
                                Added<Point3>,
                                Shifted<Point3>,
                                ApplyPosition,
                                Finite<Point3>};
    return kind;
}

// The kind is a template argument, so each instance is a function without parameters that a class
// descriptor can be given.
template <const TrackKind& (*Kind)()>
ReferenceTarget* Make() {
    return new KeyedTrack(Kind());
}

HostClassDesc floatClass(FloatKind().name, FloatKind().superClass, FloatKind().id, Make<FloatKind>, true);
HostClassDesc positionClass(PositionKind().name, PositionKind().superClass, PositionKind().id,
                            Make<PositionKind>, true);
HostClassDesc rotationClass(RotationKind().name, RotationKind().superClass, RotationKind().id,
                            Make<RotationKind>, true);
HostClassDesc scaleClass(ScaleKind().name, ScaleKind().superClass, ScaleKind().id, Make<ScaleKind>, true);
HostClassDesc point3Class(Point3Kind().name, Point3Kind().superClass, Point3Kind().id, Make<Point3Kind>,
                          true);

}  // namespace

// A uniform scale has no preferred axes, so the other operand's axes can be kept and the factors
// multiplied: (2, 1, 1) with (3, 3, 3) gives (6, 3, 3) on a's axes. The same holds for nearly
// equal axes; the absolute value lets q and -q count as equal.
ScaleValue Combined(const ScaleValue& a, const ScaleValue& b) {
    if (IsUniform(b.s) || std::abs(a.q % b.q) > 0.999999f) return ScaleValue(a.s * b.s, a.q);
    if (IsUniform(a.s)) return ScaleValue(a.s * b.s, b.q);
    Matrix3 first, second;
    a.MakeMatrix(first);
    b.MakeMatrix(second);
    AffineParts parts;
    // Different axes need the product taken apart again. k holds the factors and u their axes; f
    // is the sign of the determinant, and without it a mirroring would vanish.
    decomp_affine(first * second, &parts);
    return ScaleValue(parts.k * parts.f, parts.u);
}

Control* CreateInterpPosition() {
    return new KeyedTrack(PositionKind());
}
Control* CreateInterpRotation() {
    return new KeyedTrack(RotationKind());
}
Control* CreateInterpScale() {
    return new KeyedTrack(ScaleKind());
}
Control* CreateInterpFloat() {
    return new KeyedTrack(FloatKind());
}
Control* CreateInterpPoint3() {
    return new KeyedTrack(Point3Kind());
}
