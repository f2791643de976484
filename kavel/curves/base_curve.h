// What every curve can do for the handler that shows it: a rotation, a position or a derived value of one
// track. The handler owns the curve and replaces it when something else is shown.
#pragma once

#include <memory>
#include <string>

#include "kavel/curves/curve_view.h"

class TimeMap;

namespace kavel {

class GhostCurve;
class KavSlaveControl;

enum CurveType { ROTATION_CURVE = 1, POSITION_CURVE = 2, FLOAT_CURVE = 4 };
enum DisplayKind { SHOWS_POSITION = 2, SHOWS_ROTATION = 3, SHOWS_FLOAT = 4, SHOWS_EULER_ANGLES = 5 };

class TVBaseCurve {
  public:
    explicit TVBaseCurve(KavSlaveControl* controller) : controller(controller) {}
    virtual ~TVBaseCurve() = default;
    TVBaseCurve(const TVBaseCurve&) = delete;
    TVBaseCurve& operator=(const TVBaseCurve&) = delete;

    KavSlaveControl* controller;       // whose track it shows; it owns the handler, so it lives longer
    std::string label;                 // empty: none
    bool objectSpaceKeysOnly = false;  // the path of a held hand or foot

    virtual CurveType GetCurveType() const = 0;
    virtual DisplayKind GetDisplayKind() const = 0;
    virtual void BuildLabel() {}  // the track has another name

    // What it shows follows the rig's samples.
    virtual void RebuildSamples() {}      // these are new
    virtual void RefreshAfterEdit() = 0;  // samples the track where it is stale

    // The curve editor. Flags and answers are those of CurveRequests.
    virtual int Paint(const CurveView& view, HDC dc, const RECT& paint, unsigned flags) = 0;
    virtual int HitTest(const CurveView& view, TrackHitTab& hits, RECT& hit, unsigned flags) = 0;
    virtual int GetExtents(float& low, float& high) = 0;        // 0: nothing to show
    virtual int GetShownValueAt(int t, float (&value)[3]) = 0;  // writes the shown ones; 0 without samples
    virtual std::unique_ptr<GhostCurve> MakeGhost() const = 0;  // looks as the curve does now

    // Edits of what is selected.
    virtual void MoveValues(ParamDimension* dimension, float delta, unsigned flags) = 0;
    virtual void ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) {}
    virtual void AdjustTangents(TrackHit hit, const CurveView& view, int dx, int dy, unsigned flags) {}
    virtual void MouseCycleCompleted(int t) {}
    virtual bool HasPendingEdit() const { return false; }  // its drag has not ended
    virtual int GetSelKeyValue(int t, float& value) = 0;   // 8: exactly one value is selected there
    virtual void SetSelKeyValue(int t, float value, unsigned flags) {}
    virtual int SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value,
                                   unsigned flags) {
        return CurveRequests::EXPRESSION_NO_KEY;
    }

    // Keys are dragged in time.
    virtual void MapKeys(TimeMap& map, unsigned flags) {}
    virtual void SnapshotKeyValues() {}
    virtual void OnKeysMapped() {}

    // Selection. Code 0 is the whole key, 1 to 3 its x, y and z, above 100 a handle of the edited range.
    virtual void SelectKey(int t, int code) {}
    virtual void DeselectKey(int t, int code) {}
    virtual bool IsKeySelected(int t, int code) const { return false; }
    virtual void LeaveKey(int t) {
    }  // on another curve values of it were selected: none here, unless they are
    virtual void RetimeSelectedKey(int from, int to) {}
    virtual void ClearKeySelection() {}  // the handles too

    virtual bool IsRangeHandleSelected() const { return false; }

    // How it is shown and edited.
    virtual void SetShowAxes(bool x, bool y, bool z) {}
    virtual void SetDrawDuringMove(bool on) {}
    virtual bool GetDrawDuringMove() const { return false; }
    virtual void SetLayerEdit(bool on) {}
    virtual bool GetLayerEdit() const { return false; }
};

}  // namespace kavel
