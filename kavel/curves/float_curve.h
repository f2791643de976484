// How fast a track moves, or how that changes: one line, which follows from the keys and can't be edited
// itself.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kavel/curves/base_curve.h"
#include "kavel/engine/keys/changed_times.h"
#include "platform/host/base/interval.h"

namespace kavel {

class DerivativeCallback;

class BasicFloatCurve : public TVBaseCurve {
  public:
    // The order is that of the derivative: 0 speed, 1 acceleration, 2 jerk.
    BasicFloatCurve(KavSlaveControl* controller, std::string label,
                    std::unique_ptr<DerivativeCallback> calculator, int order);
    ~BasicFloatCurve() override;

    CurveType GetCurveType() const override { return FLOAT_CURVE; }
    DisplayKind GetDisplayKind() const override { return SHOWS_FLOAT; }
    void RebuildSamples() override;
    void RefreshAfterEdit() override;

    int Paint(const CurveView& view, HDC dc, const RECT& paint, unsigned flags) override;
    int HitTest(const CurveView& view, TrackHitTab& hits, RECT& hit, unsigned flags) override;
    int GetExtents(float& low, float& high) override;
    int GetShownValueAt(int t, float (&value)[3]) override;
    std::unique_ptr<GhostCurve> MakeGhost() const override;
    int GetSelKeyValue(int t, float& value) override;

    void MoveValues(ParamDimension* dimension, float delta, unsigned flags) override {}

  private:
    std::vector<float> Derive(const Interval& times);
    const float* ValueAt(int t) const;  // null outside of what is sampled

    std::unique_ptr<DerivativeCallback> calculator;
    int order;
    ChangedTimes changed;       // while only these are stale
    std::vector<float> values;  // one for each step from the start
    int start = 0, step = 1;
};

}  // namespace kavel
