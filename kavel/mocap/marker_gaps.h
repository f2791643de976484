// Markers are lost from sight for a while, and a body part goes on without them.
#pragma once

namespace kavel {

struct Capture;

constexpr float kDropout = -800000;  // x of a marker that wasn't seen, in the file's own axes or the rig's

// A marker that was never seen stays so.
void FillMarkerGaps(Capture& capture);

}  // namespace kavel
