// Values of controllers, of whatever kind they are, and how two of them are mixed.
#pragma once

#include <variant>

#include "platform/host/base/matrix3.h"
#include "platform/host/controllers/control.h"

namespace kavel {

using TrackNumbers = std::variant<std::monostate, float, Point3, Quat, ScaleValue, Point4, Matrix3>;

// Of a controller that has values of this type.
template <class T>
T ReadValue(Control& control, int t) {
    T value{};
    Interval valid = Interval::AllTime();
    control.GetValue(t, &value, valid, METHOD_ABSOLUTE);
    return value;
}

TrackNumbers ReadController(Control& control, int t);  // nothing for a kind that can't be mixed
void WriteController(Control& control, int t, const TrackNumbers& value);

// From a to b, which are of one kind. Angles may go the shorter way round. A scale has the axes of its
// source, which is b.
TrackNumbers Blend(const TrackNumbers& a, const TrackNumbers& b, float weight, bool wrapAngles);

float BlendAngle(float a, float b, float weight, bool wrap);
Quat BlendQuat(const Quat& a, const Quat& b, float weight);  // the shorter way
Matrix3 BlendAffine(const Matrix3& a, const Matrix3& b, float weight);

}  // namespace kavel
