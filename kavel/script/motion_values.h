// Script values for a rig's motion flow and mixer.
#pragma once

class Control;
class Value;

namespace kavel {

class TSMoFlow {
  public:
    static Value* intern(Control* controller);
};

class TSMixer {
  public:
    static Value* intern(Control* controller);
};

}  // namespace kavel
