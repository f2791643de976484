// Euler angles: three right-handed turns in radians, in the order of the axes' names. Slot 0 belongs to the
// first-named axis, which turns first. The numbers of the orders are stored in files:
// 0 xyz, 1 xzy, 2 yzx, 3 yxz, 4 zxy, 5 zyx.
#pragma once

class Matrix3;
struct Quat;

void EulerToMatrix(const float angles[3], Matrix3& out, int order);

// The middle angle lies from -90 to 90 degrees; where only two angles count, the last is 0.
void MatrixToEuler(const Matrix3& m, float angles[3], int order);
void QuatToEuler(const Quat& q, float angles[3], int order, bool = false);

// Of all triples for q the one nearest to the angles passed in.
void ContinuousQuatToEuler(const Quat& q, float angles[3], int order);
