// Curves of how fast a track moves.
#include "kavel/curves/float_curve.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/curve_sampling.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/key_writers.h"
#include "platform/host/track_view/track_view.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Reads curves of speed and its derivatives frame by frame and checks them in two ways: against
// the distances that a node really covers, and against the same curve derived wholly anew after a
// key was changed. The kind is set in the global curveDisplay before values are read, and the
// fixture resets it.
constexpr int FRAME = 160;

class FloatCurves : public RigTest {
  protected:
    ~FloatCurves() override { curveDisplay = {}; }
    // GetCurve is only used once the extents have been granted; without them the list stays empty.
    // Values run from the first key to the last, one per frame, and must lie within those extents.
    static std::vector<float> Values(KavSlaveControl& track) {
        float low = 0, high = 0;
        std::vector<float> values;
        if (!track.GetFCurveExtents(PlainDimension(), low, high, 0)) return values;
        for (int t = track.GetKeyTime(0); t <= track.GetKeyTime(track.NumKeys() - 1); t += FRAME) {
            float value[3] = {};
            track.curveHandler->GetCurve()->GetShownValueAt(t, value);
            values.push_back(value[0]);
            EXPECT_TRUE(value[0] >= low && value[0] <= high);
        }
        return values;
    }
};

TEST_F(FloatCurves, TellTheSpeedOfTheNode) {
    curveDisplay.curveKind = CURVES_POSITION_SPEED;
    KavMaster& rig = MakeWalkingRig();
    const std::vector<float> speeds = Values(*GetTrackControl(rig, part::Pelvis, 0));
    INode* pelvis = rig.GetNode(part::Pelvis, 0);
    const auto place = [pelvis](size_t frame) {
        return pelvis->WorldMatrix(int(frame) * FRAME).Translation();
    };
    ASSERT_GT(speeds.size(), 40u);
    for (size_t frame = 2; frame + 2 < speeds.size(); ++frame) {
        // The way over two frames is halved to give the speed at the middle one. It cuts corners,
        // so the tolerance grows with it: 0.35 at a way of 2.
        const float way = Length(place(frame + 1) - place(frame - 1)) / 2;
        EXPECT_NEAR(speeds[frame], way, 0.15f + way * 0.1f) << frame;
    }
}

TEST_F(FloatCurves, AreDerivedAnewAroundChangedKeysAsIfTheyWereNew) {
    KavMaster& rig = MakeWalkingRig(8);
    KavSlaveControl& spine = *GetTrackControl(rig, part::Spine, 1);
    for (int kind : {CURVES_ANGULAR_SPEED, CURVES_ANGULAR_JERK, CURVES_POSITION_ACCELERATION}) {
        SCOPED_TRACE(kind);
        curveDisplay.curveKind = kind;
        const std::vector<float> before = Values(spine);
        // The angle depends on the kind, so later rounds on this same rig still change the key.
        SetRotationKeyAtTime(spine.GetKeyTime(4), Quat(0.1f * float(kind), 0, 0, 1), spine);
        MarkChangedMotion(spine);
        EXPECT_EQ(spine.curveHandler->state, SAMPLES_STALE_AT_TIMES);
        const std::vector<float> after = Values(spine);
        EXPECT_NE(after, before);
        // The samples mended around the key are in after by now; this makes the next call derive
        // the whole curve.
        spine.curveHandler->MarkStale();
        const std::vector<float> anew = Values(spine);
        ASSERT_EQ(after.size(), anew.size());
        for (size_t frame = 0; frame < anew.size(); ++frame)
            EXPECT_NEAR(after[frame], anew[frame], 1e-3f) << frame;
    }
}

}  // namespace
}  // namespace kavel
