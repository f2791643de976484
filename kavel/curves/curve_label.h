// What stands in the corner of a curve: what it shows, and of which node.
#pragma once

#include <string>

namespace kavel {

class KavSlaveControl;

// With the number of the text for what is shown. Empty for a track without a node.
std::string MakeCurveLabel(KavSlaveControl& track, int shown);

}  // namespace kavel
