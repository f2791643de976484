/*
 * Reads a controller's value into one variant type, mixes two such values and writes the result
 * back. ReadController picks the type by the controller's super class, and Blend and
 * WriteController then go by the type held in the variant. An empty variant stands for a kind that
 * can't be mixed: it passes through Blend unchanged and is not written. Nothing is kept between
 * calls.
 */
#include "kavel/hostmixer/value_blending.h"

#include <cmath>
#include <numbers>
#include <type_traits>

#include "platform/host/controllers/part_transform_record.h"

namespace kavel {
namespace {

// The world's identity stands in for a parent.
Matrix3 ReadTransform(Control& control, int t) {
    Matrix3 place;
    Interval valid = Interval::AllTime();
    control.GetValue(t, &place, valid, METHOD_RELATIVE);
    return place;
}

}  // namespace

TrackNumbers ReadController(Control& control, int t) {
    switch (control.SuperClassID()) {
        case SUPER_CLASS_FLOAT: return ReadValue<float>(control, t);
        case SUPER_CLASS_POINT3:
        case SUPER_CLASS_POSITION: return ReadValue<Point3>(control, t);
        case SUPER_CLASS_ROTATION: return ReadValue<Quat>(control, t);
        case SUPER_CLASS_SCALE: return ReadValue<ScaleValue>(control, t);
        case SUPER_CLASS_POINT4: return ReadValue<Point4>(control, t);
        case SUPER_CLASS_TRANSFORM: return ReadTransform(control, t);
        default: return {};
    }
}

void WriteController(Control& control, int t, const TrackNumbers& value) {
    std::visit(
        [&](auto number) {
            using Number = decltype(number);
            // A transform is handed over inside a PartTransformRecord with the SET command, while
            // the other kinds are passed as the plain number. An empty value matches neither
            // branch and leaves the controller untouched.
            if constexpr (std::is_same_v<Number, Matrix3>) {
                PartTransformRecord change;
                change.command = PartTransformRecord::SET;
                change.axis = number;
                control.SetValue(t, &change, 1, METHOD_ABSOLUTE);
            } else if constexpr (!std::is_same_v<Number, std::monostate>) {
                control.SetValue(t, &number, 1, METHOD_ABSOLUTE);
            }
        },
        value);
}

float BlendAngle(float a, float b, float weight, bool wrap) {
    constexpr float kHalfTurn = std::numbers::pi_v<float>, kTurn = 2 * kHalfTurn;
    // Moves b by a full turn to get the shorter way. From 3 to -3 radians the gap is 6, so b
    // becomes about 3.28 and half weight gives about 3.14. At full weight b stays as it is, so the
    // end value is exact.
    if (wrap && weight < 1 && std::abs(b - a) > kHalfTurn) b += b < a ? kTurn : -kTurn;
    return float(a * (1.0 - weight) + double(weight) * b);
}

Quat BlendQuat(const Quat& a, const Quat& b, float weight) {
    // A quaternion and its negative are the same turn. Without the closest sign for b, Slerp could
    // go the long way round.
    return Slerp(a, MakeClosest(b, a), weight);
}

namespace {

template <class T>
T Mean(const T& a, const T& b, float weight) {
    return b * weight + a * (1 - weight);
}

}  // namespace

Matrix3 BlendAffine(const Matrix3& a, const Matrix3& b, float weight) {
    // Matrices mixed number by number would shear and shrink halfway through a turn. Each is
    // therefore split into stretch, rotation, mirroring and translation, which are mixed apart and
    // multiplied together again.
    AffineParts from, to;
    decomp_affine(a, &from);
    decomp_affine(b, &to);
    Matrix3 stretchAxes, rotation;
    BlendQuat(from.u, to.u, weight).MakeMatrix(stretchAxes);
    BlendQuat(from.q, to.q, weight).MakeMatrix(rotation);
    // The result is mirrored only when both sides are.
    const float mirrored = from.f < 0 && to.f < 0 ? -1.0f : 1.0f;
    return Inverse(stretchAxes) * ScaleMatrix(Mean(from.k, to.k, weight)) * stretchAxes * rotation *
           ScaleMatrix({mirrored, mirrored, mirrored}) * TranslationMatrix(Mean(from.t, to.t, weight));
}

TrackNumbers Blend(const TrackNumbers& a, const TrackNumbers& b, float weight, bool wrapAngles) {
    // The check keeps std::get below from throwing, as it needs both variants to hold the same
    // type.
    if (a.index() != b.index()) return a;
    return std::visit(
        [&](const auto& from) -> TrackNumbers {
            using Number = std::decay_t<decltype(from)>;
            const Number& to = std::get<Number>(b);
            if constexpr (std::is_same_v<Number, float>) {
                return BlendAngle(from, to, weight, wrapAngles);
            } else if constexpr (std::is_same_v<Number, Quat>) {
                return BlendQuat(from, to, weight);
            } else if constexpr (std::is_same_v<Number, ScaleValue>) {
                return ScaleValue(Mean(from.s, to.s, weight), to.q);
            } else if constexpr (std::is_same_v<Number, Matrix3>) {
                return BlendAffine(from, to, weight);
            } else if constexpr (std::is_same_v<Number, std::monostate>) {
                return from;
            } else {
                return Mean(from, to, weight);
            }
        },
        a);
}

}  // namespace kavel
