// A matrix of a link as four columns that stay in registers: what forward kinematics computes with. Axes and
// conventions are those of matrices.h; a fourth row says nothing here.
#pragma once

#include <cmath>
#include <cstring>

#include "kavel/engine/math/four_floats.h"

namespace kavel {

struct Frame {
    using Column = FourFloats;

    Column x, y, z, origin;
};

inline Frame LoadFrame(const float m[16]) {
    Frame frame;
    std::memcpy(&frame, m, sizeof frame);
    return frame;
}

inline void StoreFrame(const Frame& frame, float m[16]) {
    std::memcpy(m, &frame, sizeof frame);
}

// Gives a vector (w = 0) the length 1; a zero vector stays as it is.
inline Frame::Column Unit(Frame::Column v) {
    const Frame::Column squares = v * v;
    const float length = std::sqrt(squares[0] + squares[1] + squares[2]);
    return length > 0 ? v / length : v;
}

// y, z, x
inline Frame::Column NextAxes(Frame::Column v) {
    return __builtin_shufflevector(v, v, 1, 2, 0, 3);
}

// a x b, right-handed
inline Frame::Column Cross(Frame::Column a, Frame::Column b) {
    return NextAxes(a * NextAxes(b) - NextAxes(a) * b);
}

// A direction within the frame, as it is seen from outside.
inline Frame::Column Along(const Frame& frame, float x, float y, float z) {
    return frame.x * x + frame.y * y + frame.z * z;
}

// A matrix within the frame.
inline Frame Placed(const Frame& frame, const float m[16]) {
    return {Along(frame, m[0], m[1], m[2]), Along(frame, m[4], m[5], m[6]), Along(frame, m[8], m[9], m[10]),
            Along(frame, m[12], m[13], m[14]) + frame.origin};
}

// The frame after a turn in it, at the same place. The quaternion need not have length 1.
inline Frame Turned(const Frame& frame, const float quaternion[4]) {
    const Frame::Column q = LoadFour(quaternion);
    const auto sum = [](Frame::Column v) {
        v += __builtin_shufflevector(v, v, 2, 3, 0, 1);
        return v + __builtin_shufflevector(v, v, 1, 0, 3, 2);
    };
    const Frame::Column none = {}, squared = sum(q * q);
    const Frame::Column twice = q * (squared > none ? 2 / squared : none);
    const Frame::Column squares = q * twice, nextSquares = NextAxes(squares);  // xx, yy, zz; yy, zz, xx
    const Frame::Column same =
        1 - (nextSquares + NextAxes(nextSquares));                 // 1 - yy - zz, 1 - zz - xx, 1 - xx - yy
    const Frame::Column products = NextAxes(q) * twice;            // xy, yz, zx
    const Frame::Column turns = NextAxes(NextAxes(q)) * twice[3];  // wz, wx, wy
    const Frame::Column less = products - turns, more = products + turns;
    return {Along(frame, same[0], less[0], more[2]), Along(frame, more[0], same[1], less[1]),
            Along(frame, less[2], more[1], same[2]), frame.origin};
}

// The frame after a turn by an angle about its own z axis, right-handed.
inline Frame Bent(const Frame& frame, float angle) {
    const float cosine = std::cos(angle), sine = std::sin(angle);
    return {frame.x * cosine + frame.y * sine, frame.y * cosine - frame.x * sine, frame.z, frame.origin};
}

// As the host sees it: a point (x, y, z) is (x, -z, y) there.
inline Frame InHostAxes(const Frame& frame) {
    const auto turned = [](Frame::Column c) {
        return __builtin_shufflevector(c, c, 0, 2, 1, 3) * Frame::Column{1, -1, 1, 1};
    };
    return {turned(frame.x), turned(frame.y), turned(frame.z), turned(frame.origin)};
}

}  // namespace kavel
