// A track as up to three values over time. The keys lie in the rig; the curve has samples of them, and knows what
// is selected.
#pragma once

#include <vector>

#include "kavel/curves/base_curve.h"
#include "kavel/curves/layer_edit_range.h"
#include "kavel/workbench/sample_arrays.h"

class Expr;

namespace kavel {

// A selected key.
struct KeySelRecord {
    Point3 value;  // where the next step of a drag starts
    int time = 0;
    int mask = 0;  // 1 x, 2 y, 4 z
};

// One step of an edit of the selected values.
struct ValueOp {
    enum Kind { OFFSET, SET, EXPRESSION, SCALE } kind;
    float operand = 0;  // offset, value or scale
    float origin = 0;   // of the scaling
    const Expr* expression = nullptr;
};

class ValueBaseCurve : public TVBaseCurve {
  public:
    ValueBaseCurve(KavSlaveControl* controller, DisplayKind displayKind);

    std::vector<KeySelRecord> selection;  // by time, each once
    LayerEditRange range;
    PosTime samples;  // what is drawn

    virtual void ApplyValueOp(const ValueOp& op, ParamDimension* dimension, unsigned flags) = 0;
    virtual void ApplyLayerOffset(const PosTime& rest, const PosTime& displaced, int middleTime) = 0;
    // Angles in degrees as the user may have edited them; they come back in the order in which they turn.
    virtual void ConstrainEditedAngles(float& x, float& y, float& z) {}

    DisplayKind GetDisplayKind() const override { return displayKind; }
    int HitTest(const CurveView& view, TrackHitTab& hits, RECT& hit, unsigned flags) override;
    int GetExtents(float& low, float& high) override;
    int CountShownAxes() override;
    int GetShownValueAt(int t, float (&value)[3]) override;
    std::unique_ptr<GhostCurve> MakeGhost() const override;
    bool HasPendingEdit() const override { return edited; }
    void MoveValues(ParamDimension* dimension, float delta, unsigned flags) override;
    void ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) override;
    int GetSelKeyValue(int t, float& value) override;
    void SetSelKeyValue(int t, float value, unsigned flags) override;
    int SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value, unsigned flags) override;
    void MapKeys(TimeMap& map, unsigned flags) override;
    void SnapshotKeyValues() override;
    void SelectKey(int t, int code) override;
    void DeselectKey(int t, int code) override;
    bool IsKeySelected(int t, int code) const override;
    bool GetKeySelectionAxes(int t, bool (&axes)[3]) const override;
    void RetimeSelectedKey(int from, int to) override;
    void ClearKeySelection() override;
    bool HasLayerRange() const override { return true; }
    bool IsRangeHandleSelected() const override;
    void SelectRangeHandle(int t, int code) override;
    void DeselectRangeHandle(int t, int code) override;
    void ClearRangeHandles() override;
    void SetShowAxes(bool x, bool y, bool z) override;
    void SetDrawDuringMove(bool on) override { drawDuringMove = on; }
    bool GetDrawDuringMove() const override { return drawDuringMove; }
    void SetLayerEdit(bool on) override;
    bool GetLayerEdit() const override { return layerEdit; }

  protected:
    // The tangent handles in a window of times and values.
    virtual int HitTestTangents(const CurveView& view, TrackHitTab& hits, const bool (&axes)[3], int firstTime,
                                int lastTime, float low, float high, unsigned flags) {
        return CurveRequests::HIT_NO_CURVE;
    }

    DisplayKind displayKind;
    float extents[6] = {};  // lowest, then highest x, y and z
    // Copies of what the workbench shows; some are forced during an edit.
    bool showX, showY, showZ, drawDuringMove, layerEdit;

    bool edited = false;  // an edit waits for the end of the drag
    struct EditedValue {
        int time;
        Point3 offset;
    };
    std::vector<EditedValue> editedValues;  // while the rig isn't written
    std::vector<Point3> moveSnapshot;       // values at the keys before these were dragged in time
    bool snapshotPending = false;           // keys are dragged
    bool keyChangedDuringEdit = false;      // others slide along
};

}  // namespace kavel
