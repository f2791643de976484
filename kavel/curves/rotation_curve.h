// A track that turns freely, as three angles in degrees. Its keys hold rotations: the angles are those of the
// order of turns that the workbench shows.
#pragma once

#include "kavel/curves/value_curve.h"

namespace kavel {

class FCurve : public ValueBaseCurve {
  public:
    explicit FCurve(KavSlaveControl* controller);

    CurveType GetCurveType() const override { return ROTATION_CURVE; }
    void BuildLabel() override;
    Point3 GetValueAt(int t) const override;

  protected:
    void ReadSamples() override;
    void FindColours() override;
    Point3 Constrain(const Point3& edited, const Point3& before) const override;
    void WriteValue(int t, const Point3& value, const Point3& before) override;
};

}  // namespace kavel
