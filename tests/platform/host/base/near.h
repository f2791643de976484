// Comparison of values within rounding.
#pragma once

#include <gtest/gtest.h>

#include "platform/host/base/matrix3.h"

constexpr float degree = 0.017453292f;
constexpr float half = 0.70710678f;  // sine and cosine of 45 degrees

inline void ExpectNear(const Point3& a, const Point3& b, float tolerance = 1e-5f) {
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(a[i], b[i], tolerance) << "component " << i;
}
inline void ExpectNear(const Quat& a, const Quat& b, float tolerance = 1e-5f) {
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(a[i], b[i], tolerance) << "component " << i;
}
inline void ExpectNear(const Matrix3& a, const Matrix3& b, float tolerance = 1e-5f) {
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 3; ++j)
            EXPECT_NEAR(a.m[i][j], b.m[i][j], tolerance) << "row " << i << ", column " << j;
    }
}

// Either sign of a quaternion is the same turn.
inline void ExpectSameTurn(const Quat& a, const Quat& b, float tolerance = 1e-5f) {
    ExpectNear(MakeClosest(a, b), b, tolerance);
}
