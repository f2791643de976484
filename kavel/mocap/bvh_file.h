// Recorded skeletons: text files that first tell the joints, one within the other, and then for every frame
// how each is turned.
#pragma once

#include "kavel/mocap/capture_reading.h"

namespace kavel {

CaptureReading ReadBvhFile(const char* path, const CaptureReadingOptions& options);

}  // namespace kavel
