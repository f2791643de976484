// Nodes have the host's axes, z up, where the engine has y up: a point (x, y, z) is (x, -z, y) there.
#pragma once

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/values.h"

namespace kavel {

inline void PointToHostAxes(Vec& p) {
    const float y = p.y;
    p.y = -p.z;
    p.z = y;
}
inline void PointToEngineAxes(Vec& p) {
    const float y = p.y;
    p.y = p.z;
    p.z = -y;
}

// The images of the link's own axes, and its place, as the host sees them; its own axes stay.
inline void TurnToHostAxes(Matrix& m) {
    for (int column = 0; column < 4; ++column) PointToHostAxes(m.Column(column));
}
inline void TurnToEngineAxes(Matrix& m) {
    for (int column = 0; column < 4; ++column) PointToEngineAxes(m.Column(column));
}

// How the nodes of some parts are turned on their links, so that x runs along the link as everywhere. Takes
// effect before the link's matrix.
const Matrix& ClavicleNodeMount();
const Matrix& HeadNodeMount();
const Matrix& PelvisNodeMount();

}  // namespace kavel
