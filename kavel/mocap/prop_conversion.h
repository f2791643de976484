// Props that a performer carries: each wears three markers of its own.
#pragma once

namespace kavel {

struct Capture;
struct SkeletonRecord;

// Gives the figure the props whose markers the capture has, and their motion. It moves as the performer did.
void ConvertPropMarkers(const Capture& capture, SkeletonRecord& record);

}  // namespace kavel
