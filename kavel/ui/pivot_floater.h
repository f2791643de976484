// The window in which pivots of hands and feet are chosen.
#pragma once

namespace kavel {

class PivotFloater {
  public:
    static void Close(bool post);
    static void ForgetPlace();
};

}  // namespace kavel
