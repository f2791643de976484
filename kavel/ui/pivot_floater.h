// The window in which pivots of hands and feet are chosen.
#pragma once

namespace kavel {

class KavMaster;

class PivotFloater {
  public:
    static bool IsOpen();
    static void OpenFor(KavMaster& master);    // unless the rig has no pivots to choose
    static void SetMaster(KavMaster& master);  // another rig, while it is open
    static void Update(bool relayout);
    static void Close(bool post);
    static void ForgetPlace();
};

}  // namespace kavel
