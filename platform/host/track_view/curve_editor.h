// The curve editor: what it asks of a controller when the user works on its curve. There is no window; a test
// works on curves through `HostUser`.
#pragma once

#include <string>

class Control;
class Interval;

// The whole height of the curve, over that time.
bool SaveCurvePicture(Control& track, Interval range, const std::string& path);
