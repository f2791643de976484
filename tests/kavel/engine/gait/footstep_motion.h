// Measures of the motion on footsteps.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/structure_params.h"

namespace kavel {

enum class Path { Straight, Turned, UpStairs, DownStairs, Curve, Backwards };

// The parameter of the motion tests. The order of the fields matters, since the suite fills them
// by position and mostly leaves the leg links at their default.
struct Motion {
    std::vector<Gait> gaits;
    Path path;
    int legLinks = 3;
};

inline StructureParams Structure(const Motion& motion) {
    StructureParams structure;
    structure.height = 415;  // legs of 200 units
    structure.legLinks = motion.legLinks;
    structure.toes = 5;
    return structure;
}

// GoogleTest finds this by its name and argument type, and uses it to describe the parameter when
// a test fails.
inline void PrintTo(const Motion& motion, std::ostream* out) {
    *out << "gaits";
    for (Gait gait : motion.gaits) *out << " " << gait;
    *out << ", path " << int(motion.path) << ", " << motion.legLinks << " leg links";
}

// Leads the straight row of footsteps along the path.
inline void Lead(FootprintTrack& track, Path path) {
    constexpr float kRise = 20, kRadius = 1500, kTurn = 2;
    for (int i = 0; i < track.count; ++i) {
        Point& p = track.positions[i];
        // Copies, because the turn below overwrites p.x before it computes p.z from both.
        const float x = p.x, z = p.z;
        // The first two footsteps stay level and the rise starts with the third, so footstep 4 is
        // at 60.
        if (path == Path::UpStairs) p.y = kRise * std::max(i - 1, 0);
        if (path == Path::DownStairs) p.y = -kRise * std::max(i - 1, 0);
        if (path == Path::Backwards) p.x *= -0.6f;
        if (path == Path::Turned || path == Path::Curve) {
            const bool curve = path == Path::Curve;
            const float heading = curve ? x / kRadius : kTurn;
            // On the curve the distance walked becomes an angle: x = 1500 gives a heading of one
            // radian. Subtracting the radius afterwards keeps the path's beginning at its old
            // place. The turned path just rotates everything about the origin.
            const float ahead = curve ? 0 : x, across = curve ? kRadius + z : z;
            p.x = ahead * std::cos(heading) + across * std::sin(heading);
            p.z = across * std::cos(heading) - ahead * std::sin(heading) - (curve ? kRadius : 0);
            track.headings[i] = heading;
        }
    }
    // Comes last, so that the matrices are set from the moved positions and headings.
    SetFootstepMatrices(track);
}

inline float TurnBetween(const Rotation& a, const Rotation& b) {
    // A quaternion and its negative are the same rotation, hence the absolute value. The limit of
    // 1 keeps rounding from pushing acos out of its domain, which would give NaN.
    return float(2 * std::acos(std::min(std::abs(Dot(a, b)), 1.0)));
}

}  // namespace kavel
