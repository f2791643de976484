// New times of keys, given by a script.
#pragma once

#include <functional>

class Control;

namespace kavel {

// To the rig this is a drag in the track view. At its end keys are put in order and the motion follows them,
// or all is taken back. An undo step of its own, unless one is open.
void EditKeyTimes(Control& controller, const std::function<void()>& change);

}  // namespace kavel
