// Recorded markers: text files that name the markers and then tell for every frame where each is. There are
// two layouts, one that begins with keywords and one that begins with the names of its fields.
#pragma once

#include "kavel/mocap/capture_reading.h"

namespace kavel {

CaptureReading ReadMarkerFile(const char* path, const CaptureReadingOptions& options);

}  // namespace kavel
