// Nodes have the host's axes, z up, where the engine has y up: a point (x, y, z) is (x, -z, y) there.
#pragma once

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/values.h"

namespace kavel {

inline void PointToHostAxes(float p[3]) {
    const float y = p[1];
    p[1] = -p[2];
    p[2] = y;
}
inline void PointToEngineAxes(float p[3]) {
    const float y = p[1];
    p[1] = p[2];
    p[2] = -y;
}

// The images of the link's own axes, and its place, as the host sees them; its own axes stay.
inline void TurnToHostAxes(float m[16]) {
    for (int column = 0; column < 16; column += 4) PointToHostAxes(m + column);
}
inline void TurnToEngineAxes(float m[16]) {
    for (int column = 0; column < 16; column += 4) PointToEngineAxes(m + column);
}

// How the nodes of some parts are turned on their links, so that x runs along the link as everywhere. Takes
// effect before the link's matrix.
const Matrix& ClavicleNodeMount();
const Matrix& HeadNodeMount();
const Matrix& PelvisNodeMount();

}  // namespace kavel
