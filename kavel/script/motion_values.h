// Script values for a rig's mixer.
#pragma once

class Control;
class Value;

namespace kavel {

class TSMixer {
  public:
    static Value* intern(Control* controller);
};

}  // namespace kavel
