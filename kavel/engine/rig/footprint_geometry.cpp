/*
 * Converts footsteps between two forms: a position and heading in engine axes, and a host matrix
 * that can hold a tilt as well. Engine x, y, z are host x, z, -y. Neither form follows the other
 * by itself: after a change to positions or headings the matrices are rebuilt, and after a change
 * to a matrix UpdateFootstepHeading reads the rest back. The last two functions work on single
 * matrices without a track.
 */
#include "kavel/engine/rig/footprint_geometry.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/math/host_points.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/footprint_track.h"

namespace kavel {
namespace {

// The direction of the first row seen from above; its height is ignored, so a tilt doesn't disturb
// the heading.
float HeadingOf(const Matrix3& matrix) {
    return float(SafeAtan2(matrix.m[0][1], matrix.m[0][0]));
}

}  // namespace

void SetFootstepMatrices(FootprintTrack& track) {
    for (int i = 0; i < track.count; ++i) {
        track.matrices[i] = RotateZMatrix(track.headings[i]);
        track.matrices[i].SetTranslation(ToHostPoint(track.positions[i]));
    }
}

void RebuildFootstepMatrices(FootprintTrack& track) {
    for (int i = 0; i < track.count; ++i) {
        Matrix3& matrix = track.matrices[i];
        // Turns by the difference alone, about the upright axis, which keeps the tilt. The product
        // turns the translation too, so that is set afterwards.
        matrix = matrix * RotateZMatrix(track.headings[i] - HeadingOf(matrix));
        matrix.SetTranslation(ToHostPoint(track.positions[i]));
    }
}

void TiltFootstep(FootprintTrack& track, int footstep, const Vec& up) {
    const float heading = track.headings[footstep];
    const Point3 normal = ToHostPoint(up);
    const Point3 ahead = {std::cos(heading), std::sin(heading), 0};
    // Changes only the height of ahead until it lies in the slope, so the heading stays. For
    // heading 0 and normal (-0.6, 0, 0.8) it becomes (1, 0, 0.75), or (0.8, 0, 0.6) at unit
    // length. The normal must not be level, for its height is the divisor.
    const Point3 along = Normalize(ahead - Point3(0, 0, Dot(ahead, normal) / normal.z));
    track.matrices[footstep] =
        Matrix3(along, CrossProd(normal, along), normal, ToHostPoint(track.positions[footstep]));
}

bool IsTilted(const FootprintTrack& track, int footstep) {
    // The cosine of about 2.6 degrees; less tilt than that counts as level.
    constexpr float kLevel = 0.999f;
    return track.matrices[footstep].Row(2).z < kLevel;
}

void LayFootstepAs(FootprintTrack& track, int footstep, const FootprintTrack& former, int same) {
    track.positions[footstep] = former.positions[same];
    track.headings[footstep] = former.headings[same];
    track.matrices[footstep] = former.matrices[same];
}

Matrix GetFootstepMatrix(const FootprintTrack& track, int footstep) {
    const auto& host = track.matrices[footstep].m;
    const Matrix rotation = {{host[0][0], host[0][2], -host[0][1], 0},
                             {host[2][0], host[2][2], -host[2][1], 0},
                             {-host[1][0], -host[1][2], host[1][1], 0},
                             {0, 0, 0, 1}};
    return rotation;
}

void GetFootstepHeadingAndTilt(const FootprintTrack& track, int footstep, Matrix& heading, Matrix& tilt) {
    const Matrix whole = GetFootstepMatrix(track, footstep);
    heading = Matrix();
    SetTurn(heading, EulerToMatrix(track.headings[footstep], 0, 0));
    // Takes the heading off the whole, so that heading * tilt gives the whole again.
    tilt = InverseRigid(heading) * whole;
}

void UpdateFootstepHeading(FootprintTrack& track, int footstep) {
    const Matrix3& matrix = track.matrices[footstep];
    const Point3 place = matrix.Translation();
    track.headings[footstep] = HeadingOf(matrix);
    track.positions[footstep].x = place.x;
    track.positions[footstep].y = place.z;
    track.positions[footstep].z = -place.y;
}

void TransformFootsteps(FootprintTrack& track, const Matrix3& change, int behind) {
    for (int i = 0; i < track.count; ++i) {
        if (track.EntryOf(i).start <= behind) continue;
        // The change is applied behind the matrix, thus about the origin of the scene and not
        // about the footstep.
        track.matrices[i] = track.matrices[i] * change;
        UpdateFootstepHeading(track, i);
    }
}

float GetStartHeight(const FootprintTrack& track) {
    if (track.count == 0) return 0;
    const bool beginsOnBoth = track.count > 1 && track.EntryOf(1).start == track.EntryOf(0).start;
    // The bool serves as the index: 1 if both feet start together, otherwise 0 again.
    return std::min(track.positions[0].y, track.positions[beginsOnBoth].y);
}

bool IsFinite(const Matrix3& matrix) {
    return std::all_of(&matrix.m[0][0], &matrix.m[0][0] + 12, [](float x) { return std::isfinite(x); });
}

Matrix3 WithoutScale(const Matrix3& place) {
    constexpr float kSame = 1e-4f, kFlat = 1e-6f;
    const Point3 ahead = place.Row(0);
    Point3 up = place.Row(2);
    const bool isMirrored = Dot(CrossProd(ahead, place.Row(1)), up) < 0;
    if (isMirrored && up.z < 0) up = Point3() - up;  // the sole still lies on the ground
    const Point3 across = CrossProd(up, ahead);
    Matrix3 footprint;  // level, where the axes tell nothing
    // Relative to both lengths, so the scale doesn't matter. An axis of length zero fails the test
    // too and leaves the footprint level.
    if (Length(across) > kFlat * Length(up) * Length(ahead)) {
        const Point3 x = Normalize(ahead), y = Normalize(across);
        footprint = Matrix3(x, y, CrossProd(x, y), Point3());
    }
    footprint.SetTranslation(place.Translation());
    // A matrix that was already a plain footprint is returned as it came, without rounding from
    // the normalizing.
    return footprint.Equals(place, kSame) ? place : footprint;
}

}  // namespace kavel
