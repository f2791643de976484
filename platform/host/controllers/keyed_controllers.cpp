#include "platform/host/controllers/keyed_controllers.h"

#include <cmath>

#include "platform/host/controllers/keyed_track.h"
#include "platform/host/core/class_desc.h"

namespace {

// --- Numbers and points

template <class T>
TrackValue Between(const TrackValue& a, const TrackValue& b, float u) {
    return TrackValue(a.As<T>() + (b.As<T>() - a.As<T>()) * u);
}

template <class T>
TrackValue Added(const TrackValue& old, const void* change) {
    return TrackValue(old.As<T>() + *static_cast<const T*>(change));
}

template <class T>
TrackValue Shifted(const TrackValue& key, const TrackValue& from, const TrackValue& to) {
    return TrackValue(key.As<T>() + (to.As<T>() - from.As<T>()));
}

void NoPlace(const TrackValue&, Matrix3&) {}

void ApplyPosition(const TrackValue& value, Matrix3& place) {
    Point3 p = value.As<Point3>();
    if (p != Point3()) place.SetTranslation(p * place);
}

template <class T>
TrackValue Finite(const TrackValue& stored) {
    for (size_t i = 0; i < sizeof(T) / sizeof(float); ++i) {
        if (!std::isfinite(stored.numbers[i])) return TrackValue();
    }
    return stored;
}

// --- Rotations

Quat Unit(const Quat& q) {
    float length = std::sqrt(q % q);
    if (std::fabs(length - 1) < 1e-6f) return q;  // so that what was saved comes back to the last digit
    return std::isfinite(length) && length > 1e-6f ? q / length : Quat();
}

TrackValue BetweenRotations(const TrackValue& a, const TrackValue& b, float u) {
    Quat from = a.As<Quat>();
    return TrackValue(Slerp(from, MakeClosest(b.As<Quat>(), from), u));
}

TrackValue Turned(const TrackValue& old, const void* change) {
    const auto& turn = *static_cast<const AngAxis*>(change);
    return TrackValue(Unit(QFromAngAxis(turn.angle, turn.axis) * old.As<Quat>()));
}

TrackValue ShiftedRotation(const TrackValue& key, const TrackValue& from, const TrackValue& to) {
    return TrackValue(Unit(key.As<Quat>() * (Inverse(from.As<Quat>()) * to.As<Quat>())));
}

void ApplyRotation(const TrackValue& value, Matrix3& place) {
    Quat q = value.As<Quat>();
    if (q != Quat()) PreRotateMatrix(place, q);
}

TrackValue CheckedRotation(const TrackValue& stored) { return TrackValue(Unit(stored.As<Quat>())); }

// --- Scales

bool IsUniform(const Point3& factors) { return factors.x == factors.y && factors.y == factors.z; }

TrackValue BetweenScales(const TrackValue& a, const TrackValue& b, float u) {
    ScaleValue from = a.As<ScaleValue>(), to = b.As<ScaleValue>();
    Quat axes = from.q == to.q ? from.q : Slerp(from.q, MakeClosest(to.q, from.q), u);
    return TrackValue(ScaleValue(from.s + (to.s - from.s) * u, axes));
}

TrackValue Scaled(const TrackValue& old, const void* change) {
    return TrackValue(Combined(old.As<ScaleValue>(), *static_cast<const ScaleValue*>(change)));
}

TrackValue ShiftedScale(const TrackValue& key, const TrackValue& from, const TrackValue& to) {
    ScaleValue a = key.As<ScaleValue>(), b = from.As<ScaleValue>(), c = to.As<ScaleValue>();
    return TrackValue(ScaleValue(a.s + (c.s - b.s), b.q == c.q ? a.q : Unit(a.q * (Inverse(b.q) * c.q))));
}

void ApplyScale(const TrackValue& value, Matrix3& place) {
    ScaleValue scale = value.As<ScaleValue>();
    if (scale.s == Point3(1, 1, 1)) return;
    if (scale.q == Quat()) {
        place.PreScale(scale.s);
    } else {
        Matrix3 stretch;
        scale.MakeMatrix(stretch);
        place = stretch * place;
    }
}

TrackValue CheckedScale(const TrackValue& stored) {
    ScaleValue scale = stored.As<ScaleValue>();
    bool finite = std::isfinite(scale.s.x) && std::isfinite(scale.s.y) && std::isfinite(scale.s.z);
    return TrackValue(ScaleValue(finite ? scale.s : Point3(1, 1, 1), Unit(scale.q)));
}

// --- The kinds

constexpr uint32_t HOST_TRACKS = 0x7461764F;  // first word of the class ids

const TrackKind& FloatKind() {
    static const TrackKind kind{"Bezier Float", SUPER_CLASS_FLOAT, Class_ID(HOST_TRACKS, 1), 1, TrackValue(0.0f),
                                Between<float>, Added<float>, Shifted<float>, NoPlace, Finite<float>};
    return kind;
}
const TrackKind& PositionKind() {
    static const TrackKind kind{"Bezier Position", SUPER_CLASS_POSITION, Class_ID(HOST_TRACKS, 2), 3,
                                TrackValue(Point3()), Between<Point3>, Added<Point3>, Shifted<Point3>,
                                ApplyPosition, Finite<Point3>};
    return kind;
}
const TrackKind& RotationKind() {
    static const TrackKind kind{"Bezier Rotation", SUPER_CLASS_ROTATION, Class_ID(HOST_TRACKS, 3), 4,
                                TrackValue(Quat()), BetweenRotations, Turned, ShiftedRotation, ApplyRotation,
                                CheckedRotation};
    return kind;
}
const TrackKind& ScaleKind() {
    static const TrackKind kind{"Bezier Scale", SUPER_CLASS_SCALE, Class_ID(HOST_TRACKS, 4), 7,
                                TrackValue(ScaleValue()), BetweenScales, Scaled, ShiftedScale, ApplyScale,
                                CheckedScale};
    return kind;
}
const TrackKind& Point3Kind() {
    static const TrackKind kind{"Bezier Point3", SUPER_CLASS_POINT3, Class_ID(HOST_TRACKS, 5), 3,
                                TrackValue(Point3()), Between<Point3>, Added<Point3>, Shifted<Point3>,
                                ApplyPosition, Finite<Point3>};
    return kind;
}

template <const TrackKind& (*Kind)()>
ReferenceTarget* Make() {
    return new KeyedTrack(Kind());
}

HostClassDesc floatClass(FloatKind().name, FloatKind().superClass, FloatKind().id, Make<FloatKind>, true);
HostClassDesc positionClass(PositionKind().name, PositionKind().superClass, PositionKind().id, Make<PositionKind>,
                            true);
HostClassDesc rotationClass(RotationKind().name, RotationKind().superClass, RotationKind().id, Make<RotationKind>,
                            true);
HostClassDesc scaleClass(ScaleKind().name, ScaleKind().superClass, ScaleKind().id, Make<ScaleKind>, true);
HostClassDesc point3Class(Point3Kind().name, Point3Kind().superClass, Point3Kind().id, Make<Point3Kind>, true);

}  // namespace

ScaleValue Combined(const ScaleValue& a, const ScaleValue& b) {
    if (IsUniform(b.s) || std::abs(a.q % b.q) > 0.999999f) return ScaleValue(a.s * b.s, a.q);
    if (IsUniform(a.s)) return ScaleValue(a.s * b.s, b.q);
    Matrix3 first, second;
    a.MakeMatrix(first);
    b.MakeMatrix(second);
    AffineParts parts;
    decomp_affine(first * second, &parts);
    return ScaleValue(parts.k * parts.f, parts.u);
}

Control* CreateInterpPosition() { return new KeyedTrack(PositionKind()); }
Control* CreateInterpRotation() { return new KeyedTrack(RotationKind()); }
Control* CreateInterpScale() { return new KeyedTrack(ScaleKind()); }
Control* CreateInterpFloat() { return new KeyedTrack(FloatKind()); }
Control* CreateInterpPoint3() { return new KeyedTrack(Point3Kind()); }
