// Props that a performer carries: each wears three markers of its own.
#pragma once

namespace kavel {

class KavMaster;
struct Capture;

// Gives the rig the props whose markers the capture has, and their motion.
void ConvertPropMarkers(const Capture& capture, KavMaster& master);

}  // namespace kavel
