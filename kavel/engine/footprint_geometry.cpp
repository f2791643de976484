/*
 * Turns the positions and headings of footsteps into host matrices and back. Height is the second
 * coordinate in the engine and the third in the host, so both directions have to agree on the swap
 * and the sign.
 */
#include "kavel/engine/footprint_geometry.h"

#include "kavel/core/scalars.h"
#include "kavel/footsteps/footprint_track.h"

namespace kavel {
namespace {

float HeadingOf(const Matrix3& matrix) {
    return float(SafeAtan2(matrix.m[0][1], matrix.m[0][0]));
}

// So (1, 2, 3) becomes (1, -3, 2).
Point3 HostPosition(const Point& position) {
    return {position[0], -position[2], position[1]};
}

}  // namespace

void SetFootstepMatrices(FootprintTrack& track) {
    for (int i = 0; i < track.count; ++i) {
        track.matrices[i] = RotateZMatrix(track.headings[i]);
        track.matrices[i].SetTranslation(HostPosition(track.positions[i]));
    }
}

void RebuildFootstepMatrices(FootprintTrack& track) {
    for (int i = 0; i < track.count; ++i) {
        Matrix3& matrix = track.matrices[i];
        // It turns by the difference alone, so that a tilt stays: by 20 degrees from 30 to 50.
        matrix = matrix * RotateZMatrix(track.headings[i] - HeadingOf(matrix));
        matrix.SetTranslation(HostPosition(track.positions[i]));
    }
}

void UpdateFootstepHeading(FootprintTrack& track, int footstep) {
    const Matrix3& matrix = track.matrices[footstep];
    const Point3 place = matrix.Translation();
    track.headings[footstep] = HeadingOf(matrix);
    track.positions[footstep][0] = place.x;
    track.positions[footstep][1] = place.z;
    track.positions[footstep][2] = -place.y;
}

}  // namespace kavel
