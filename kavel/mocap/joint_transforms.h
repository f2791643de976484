// Where the joints of a recorded person are in one frame of a capture.
#pragma once

#include "kavel/mocap/solved_frame.h"

namespace kavel {

struct Capture;
struct CaptureTrack;
struct MarkerSolving;

// The rotation of a joint within the one that carries it; the channel that the file names first acts last.
Matrix3 JointRotationMatrix(const CaptureTrack& track, int frame);

// Frames outside the capture count as its first or last one. The solving is only asked for markers.
SolvedFrame ComputeJointTransforms(const Capture& capture, int frame, const MarkerSolving& solving);

}  // namespace kavel
