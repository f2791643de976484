// The function curves of one track of a rig, as the host's curve editor and the workbench show them.
#pragma once

namespace kavel {

class KavSlaveControl;

class TVCurveHandler {
  public:
    explicit TVCurveHandler(KavSlaveControl* control) : control(control) {}

    // Keys as the curve shows them.
    void SelectCurveKey(int t);
    void DeselectCurveKey(int t);
    void SelectAllCurveKeys();
    void DeselectAllCurveKeys();
    void SetCurveKeyTime(int from, int to);
    void InvalidateKeyAt(int t);  // a key was set there
    void Invalidate();            // the curve is sampled anew

    void MouseCycleCompleted(int t);

    bool HasPendingEdit() const;  // a value curve was edited, and its drag has not ended

    KavSlaveControl* control;
    bool suspendNotify = false;  // the controller tells of its own edit: the curve stays
};

}  // namespace kavel
