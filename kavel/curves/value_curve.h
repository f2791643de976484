// A track as up to three values over time. The keys lie in the rig; the curve has samples of them, and knows
// what is selected.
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
    int mask = 0;  // 1 x, 2 y, 4 z; none of them where values of the key were selected on another curve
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
    PosTime samples;                                                               // what is drawn
    virtual Point3 GetValueAt(int t) const { return samples.GetSampleAtTime(t); }  // also between samples

    bool IsShown(int axis) const;
    int ColourOf(int axis) const { return colours[axis]; }  // 0 the one of x, 1 of y, 2 of z

    void ApplyValueOp(const ValueOp& op, ParamDimension* dimension, unsigned flags);
    void ApplyLayerOffset(const PosTime& rest, const PosTime& displaced, int middleTime);

    DisplayKind GetDisplayKind() const override { return displayKind; }
    void RebuildSamples() override;
    void RefreshAfterEdit() override;
    int Paint(const CurveView& view, HDC dc, const RECT& paint, unsigned flags) override;
    int HitTest(const CurveView& view, TrackHitTab& hits, RECT& hit, unsigned flags) override;
    int GetExtents(float& low, float& high) override;
    int GetShownValueAt(int t, float (&value)[3]) override;
    std::unique_ptr<GhostCurve> MakeGhost() const override;
    bool HasPendingEdit() const override { return edited; }
    void MoveValues(ParamDimension* dimension, float delta, unsigned flags) override;
    void ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) override;
    void MouseCycleCompleted(int t) override;
    int GetSelKeyValue(int t, float& value) override;
    void SetSelKeyValue(int t, float value, unsigned flags) override;
    int SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value,
                           unsigned flags) override;
    void MapKeys(TimeMap& map, unsigned flags) override { range.MapHandles(map, flags); }
    void SnapshotKeyValues() override;
    void OnKeysMapped() override;
    void SelectKey(int t, int code) override;
    void DeselectKey(int t, int code) override;
    bool IsKeySelected(int t, int code) const override;
    void LeaveKey(int t) override;
    void RetimeSelectedKey(int from, int to) override;
    void ClearKeySelection() override;
    bool IsRangeHandleSelected() const override { return range.IsAnyHandleSelected(); }
    void SetShowAxes(bool x, bool y, bool z) override;
    void SetDrawDuringMove(bool on) override { drawDuringMove = on; }
    bool GetDrawDuringMove() const override { return drawDuringMove; }
    void SetLayerEdit(bool on) override;
    bool GetLayerEdit() const override { return layerEdit; }

  protected:
    virtual void ReadSamples() = 0;  // from those of the rig
    // The axis that each colour stands for, of tracks whose links lie otherwise than the body.
    virtual void FindColours() {}
    // The nearest value to an edited one that the track can have.
    virtual Point3 Constrain(const Point3& edited, const Point3& before) const { return edited; }
    virtual void WriteValue(int t, const Point3& value, const Point3& before) = 0;  // into the rig

    // The tangent handles in a window of times and values.
    virtual int HitTestTangents(TrackHitTab& hits, int firstTime, int lastTime, float low, float high,
                                unsigned flags) {
        return CurveRequests::HIT_NO_CURVE;
    }
    virtual void PaintTangents(const CurveView& view, HDC dc, unsigned flags) {}

    bool HasKeyShown(
        int key) const;  // of the track, in the path of a held hand or foot only those that hold it

    DisplayKind displayKind;
    int colours[3] = {0, 1, 2};
    float extents[6] = {};  // lowest, then highest x, y and z
    // Copies of what the workbench shows; some are forced during an edit.
    bool showX, showY, showZ, drawDuringMove, layerEdit;

    bool edited = false;  // an edit waits for the end of the drag
    struct EditedValue {
        int time;
        Point3 value, before;
    };
    std::vector<EditedValue> editedValues;  // while the rig isn't written
    std::vector<Point3> moveSnapshot;       // values at the keys before these were dragged in time
    bool snapshotPending = false;           // keys are dragged

  private:
    void MeasureExtents();
    KeySelRecord* FindSelected(int t);
    void FollowKeySelection();  // the keys that are selected in the track, all of their values where the
                                // curve didn't know
    std::vector<EditedValue> FindEditedValues(const ValueOp& op, ParamDimension* dimension, unsigned flags);
    void WriteValues(const std::vector<EditedValue>& values);
    bool TakesWhatIsTyped();  // not for keys whose values are selected on other curves alone
    void TypeValues(const ValueOp& op, ParamDimension* dimension);
    void TypeTimes(TimeMap& map);

    bool DrawsKeyPolygon() const;  // an edit isn't in the rig yet
    Point3 ValueAtKey(int t, size_t shownBefore) const;
    void PaintLines(const CurveView& view, HDC dc, int first, int last);
    void PaintKeys(const CurveView& view, HDC dc, int first, int last, unsigned flags);
};

}  // namespace kavel
