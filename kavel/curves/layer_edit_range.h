// Three handles that bend a curve between two times.
#pragma once

#include "kavel/curves/curve_view.h"
#include "kavel/workbench/sample_arrays.h"
#include "platform/host/base/points.h"

class TimeMap;

namespace kavel {

class ValueBaseCurve;

// Where the handles are; undo keeps a copy. A time of -1: never placed.
struct LayerRangeState {
    int startTime = -1, endTime = -1, middleTime = -1;
    Point3 startValue, endValue;
    Point3 middleValue;  // as dragged, else the curve's own
    Point3 middleRest;   // the curve's own
};

class LayerEditRange {
  public:
    LayerRangeState handles;
    bool startSelected = false, endSelected = false;
    bool middleSelected[3] = {false, false, false};

    void SetEnabled(bool on);
    void SelectHandle(int t, int code);
    void DeselectHandle(int t, int code);
    bool IsHandleSelected(int t, int code) const;
    bool IsAnyHandleSelected() const {
        return startSelected || endSelected || middleSelected[0] || middleSelected[1] || middleSelected[2];
    }
    bool IsMiddleSelected() const {  // and can be dragged
        return state == ACTIVE && (middleSelected[0] || middleSelected[1] || middleSelected[2]);
    }
    void ClearHandles();

    int HitTestHandles(const CurveView& view, TrackHitTab& hits, RECT& hit, unsigned flags);
    void MapHandles(TimeMap& map, unsigned flags);
    void DragMiddle(ParamDimension* dimension, float delta, unsigned flags);
    void Rebuild();
    void BringUpToDate() {
        if (dirty) Rebuild();
    }
    void FitToWindow(int first, int last);

    ValueBaseCurve* curve = nullptr;  // its owner
    bool enabled = false;
    bool fitPending = false;  // the next paint puts the handles into the window
    enum { START_PLACED, ENDS_PLACED, ACTIVE, IDLE } state = IDLE;
    bool dirty = true;                  // the two curves
    PosTime displacedCurve, restCurve;  // one sample for each frame
};

}  // namespace kavel
