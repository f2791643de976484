// A track as places, or as the angles that its keys hold. Such keys have tangents, which the user can pull.
#pragma once

#include "kavel/curves/value_curve.h"

namespace kavel {

class TVCurveHandler;
struct KeyTangents;

// Measures the track's places from what the workbench has chosen.
void TakePositionSpace(TVCurveHandler& handler);

class PosCurve : public ValueBaseCurve {
  public:
    PosCurve(KavSlaveControl* controller, DisplayKind displayKind);

    CurveType GetCurveType() const override { return POSITION_CURVE; }
    void BuildLabel() override;
    void AdjustTangents(TrackHit hit, const CurveView& view, int dx, int dy, unsigned flags) override;

  protected:
    void ReadSamples() override;
    void FindColours() override;
    void WriteValue(int t, const Point3& value, const Point3& before) override;
    int HitTestTangents(TrackHitTab& hits, int firstTime, int lastTime, float low, float high,
                        unsigned flags) override;
    void PaintTangents(const CurveView& view, HDC dc, unsigned flags) override;

  private:
    // One handle, where the curve shows it. Tracks keep it relative to the key, in their own units.
    struct TangentHandle {
        int key;
        int axis;
        bool isOut;
        int type;
        int component;        // of the tangents
        const float* offset;  // time and value
        float scale;          // from the track's value to the curve's

        int Code() const { return axis + (isOut ? 3 : 0); }
    };
    std::vector<TangentHandle> FindTangentHandles(bool ofAllKeys);
    bool ShowsWholeTangents() const;
    const KeyTangents* GetTangentsOf(int key) const;
    TangentHandle GetTangentHandle(int key, int axis, bool isOut);
};

}  // namespace kavel
