#include "kavel/engine/rig/footstep_frames.h"

#include <algorithm>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footprint_track.h"
#include "kavel/engine/rig/footstep_phases.h"

namespace kavel {

namespace {

void FootstepFrame(const FootprintTrack& track, int footstep, float frame[16]) {
    MatrixIdentity(frame);
    if (generatingFootstepMotion)  // on level ground, before it is laid onto the footsteps
        EulerToMatrix(track.headings[footstep], 0, 0, frame);
    else
        GetFootstepMatrix(track, footstep, frame);
    VecCopy(track.positions[footstep], frame + 12);
}

}  // namespace

void GetFootstepFrameAt(const FootprintTrack& track, int side, int time, float frame[16]) {
    if (track.sideLists[side].empty()) return;
    if (track.GetPhaseAt(side, time) < InAir)
        FootstepFrame(track, track.GetFootstepIndexAt(side, time), frame);
    else
        InterpolateFootstepFrame(track, side, time, frame);
}

void InterpolateFootstepFrame(const FootprintTrack& track, int side, int time, float frame[16]) {
    if (track.sideLists[side].empty()) return;
    int end = 0, start = 0, previous = 0, next = 0;
    track.GetSurroundingSteps(side, time, &end, &start, &previous, &next);
    if (previous == next) return FootstepFrame(track, previous, frame);

    const float f = start - end >= 1 ? float(time - end) / float(start - end) : 0;
    float from[16], to[16], a[4], b[4], rotation[4];
    FootstepFrame(track, previous, from);
    FootstepFrame(track, next, to);
    MatrixToQuat(from, a);
    MatrixToQuat(to, b);
    SlerpAligned(f, a, b, rotation);
    MatrixIdentity(frame);
    QuatToMatrix(rotation, frame);

    int steps[4] = {previous, previous, next, next};
    track.GetStepQuad(side, time, &steps[0], &steps[1], &steps[2], &steps[3]);
    CatmullRomVector(track.positions[steps[0]], track.positions[steps[1]], track.positions[steps[2]],
                     track.positions[steps[3]], f, frame + 12);
}

float GetLowerFootstepHeightAt(const FootprintTrack& track, int time) {
    float height = 0;
    bool found = false;
    for (int side = 0; side < 2; ++side) {
        if (track.sideLists[side].empty()) continue;
        float frame[16];
        MatrixIdentity(frame);
        GetFootstepFrameAt(track, side, time, frame);
        height = found ? std::min(height, frame[13]) : frame[13];
        found = true;
    }
    return height;
}

}  // namespace kavel
