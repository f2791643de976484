// Script values that stand for one key, by its index from 0 in a controller's track.
#pragma once

class Control;
class Value;

namespace kavel {

class TSKavelKey {
  public:
    static Value* intern(Control* controller, int key);
};

class TSKavelFSKey {
  public:
    static Value* intern(Control* controller, int footstep);
};

}  // namespace kavel
