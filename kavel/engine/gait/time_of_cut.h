// When a part is cut where strides are cut out of a motion, so that an animator's poses stay whole.
#pragma once

#include "kavel/engine/keys/footstep_timing.h"

namespace kavel {

struct CutGap;
struct KeyTrack;

constexpr int kLongestWay = 12 * kGaitFrame;  // to a pose, and on from there, that matters

// Strides are alike, so that a part may be cut a little earlier or later as well. What an animator posed over
// the footsteps that are gone goes with them. All else stays whole, and keeps its ways.
int GetTimeOfCut(const KeyTrack& track, int time, const CutGap& gap, int earliest, int latest);

// Whether an animator posed the part there, the end not included.
bool IsPosed(const KeyTrack& track, int from, int to);

// Whether poses go of which others stay right beside them: a hand would leap there.
bool CutsPosesApart(const KeyTrack& track, int from, int to);

// Whether an animator's poses lie densely beyond both ends of what is joined behind a cut: those between can
// go.
bool GoOnBehind(const KeyTrack& track, int from, int until);

}  // namespace kavel
