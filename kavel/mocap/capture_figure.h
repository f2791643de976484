// The figure of a recorded person: a rig that can take the recorded postures.
#pragma once

#include <memory>

namespace kavel {

struct Capture;
struct MarkerSolving;
struct ReferenceAngles;
struct SkeletonRecord;

// From what the capture has: the skeleton, or the markers of the first frame and those of the performer's
// measurements that the file tells. Markers also tell how far the hips lie below the waist.
std::unique_ptr<SkeletonRecord> BuildCaptureFigure(const Capture& capture, bool scaledDisplay,
                                                   MarkerSolving& solving);

}  // namespace kavel
