// Where the joints of a recorded person are in one frame of a capture.
#pragma once

#include "kavel/mocap/solved_frame.h"

namespace kavel {

struct Capture;
struct CaptureTrack;
struct MarkerSolving;

// The rotation of a joint within the one that carries it; the channel that the file names first acts last.
Matrix3 JointRotationMatrix(const CaptureTrack& track, int frame);
// The other way round: degrees about the axes that follow each other in the file.
Point3 AnglesAbout(const int axes[3], const Matrix3& rotation);

// Frames outside the capture count as its first or last one. The solving is only asked for markers.
SolvedFrame ComputeJointTransforms(const Capture& capture, int frame, const MarkerSolving& solving);

}  // namespace kavel
