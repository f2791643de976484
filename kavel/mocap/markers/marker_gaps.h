// Markers are lost from sight for a while, and a body part goes on without them.
#pragma once

namespace kavel {

struct Capture;

// A marker that was never seen stays so.
void FillMarkerGaps(Capture& capture);

}  // namespace kavel
