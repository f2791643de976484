// The function curves of one track of a rig, as the host's curve editor and the workbench show them.
#pragma once

class Interval;
class TimeMap;

namespace kavel {

class KavSlaveControl;

class TVCurveHandler {
  public:
    explicit TVCurveHandler(KavSlaveControl* control) : control(control) {}

    // Keys as the curve shows them. Kind 0 is the whole key, 1 to 3 one component of it, above 100 a handle.
    void SelectCurveKey(int t, int kind = 0);
    void DeselectCurveKey(int t, int kind = 0);
    bool IsCurveKeySelected(int t, int kind) const;
    void SelectAllCurveKeys();
    void DeselectAllCurveKeys();
    void SetCurveKeyTime(int from, int to);
    void InvalidateKeyAt(int t);  // a key was set there
    void InvalidateKeys(const Interval& range);
    void Invalidate();            // the curve is sampled anew
    void RefreshCurveLabel();     // the track's name changed

    // Keys are dragged in time. A selected handle of a range moves alone, through MapKeys. Else the curve stores
    // its values before, and hears afterwards through which track the keys went, whether unselected keys slid
    // along, where the earliest was, and in which order they went.
    bool IsRangeHandleSelected() const;
    void MapKeys(TimeMap& map, unsigned flags);
    void SnapshotKeyValues();
    void OnKeysMapped(KavSlaveControl& source, bool othersSlide, int earliest, bool firstToLast);

    void MouseCycleCompleted(int t);

    bool HasPendingEdit() const;  // a value curve was edited, and its drag has not ended

    KavSlaveControl* control;
    bool suspendNotify = false;  // the controller tells of its own edit: the curve stays
};

}  // namespace kavel
