// The window in which pivots of hands and feet are chosen.
#pragma once

namespace kavel {

class KavMaster;

class PivotFloater {
  public:
    static bool IsOpen();
    static void Open(KavMaster& master);
    static void Update(bool relayout);
    static void Close(bool post);
    static void ForgetPlace();
};

}  // namespace kavel
