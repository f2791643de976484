// Extra tracks change what the rig's own animation gives its nodes.
#include "kavel/plugin/sub_anims.h"

#include "kavel/engine/skeleton_record.h"
#include "kavel/plugin/slave_control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/edit/animate.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Gives each test a fresh rig whose motion is free form and has one set of keys at time 0. The
// tests add tracks to that rig and compare world positions from before and after, so the reference
// places must be read before a track gets a value.
class SubAnims : public RigTest {
  protected:
    SubAnims() {
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        KeyAllParts(record, 0);
        // The record was written to directly, so the evaluation is marked invalid and nodes read
        // next are evaluated with these keys.
        rig.evaluation.evalValid = 0;
    }
    KavelSubAnims& TracksOf(int part, int link = 0) {
        // The cast is unchecked, so this is only for parts whose controller is a KavSlaveControl.
        return *static_cast<KavSlaveControl*>(rig.GetPartController(part, link))->subAnims;
    }
    Point3 Place(int part, int link, int t = 0) {
        return rig.GetNode(part, link)->WorldMatrix(t).Translation();
    }

    KavMaster& rig = MakeRig({});
    // The fixture owns both controllers, and the tests pass them on as raw pointers. They and rig
    // are initialized before the constructor body runs, which already needs rig.
    const std::unique_ptr<Control> position{CreateInterpPosition()}, scale{CreateInterpScale()};
};

TEST_F(SubAnims, AreThoseThatThePartHas) {
    struct Case {
        int part;
        std::vector<std::string> names;
    };
    const Case CASES[] = {{part::Turn, {"Rotation"}},
                          {part::Horizontal, {"Position"}},
                          {part::Vertical, {}},
                          {part::Spine, {"Scale", "Rotation", "Position"}}};
    // Names are compared as whole lists, so number and order count too. For Vertical no pass of
    // the inner loop runs, and the list must stay empty.
    for (const Case& expected : CASES) {
        KavelSubAnims& tracks = TracksOf(expected.part);
        std::vector<std::string> names;
        for (int i = 0; i < tracks.NumSubs(); ++i) {
            EXPECT_NE(tracks.SubAnim(i), nullptr);
            names.push_back(tracks.SubAnimName(i).Data());
        }
        EXPECT_EQ(names, expected.names) << expected.part;
    }
}

TEST_F(SubAnims, StretchLinksOverTime) {
    rig.CreateScaleSubAnims(scale.get(), false);
    const Point3 hip = Place(part::LeftLeg, 0), knee = Place(part::LeftLeg, 1);
    const Matrix3 still = rig.GetNode(part::RightLeg, 1)->WorldMatrix(0);
    // Scale along x is keyed as 1 at time 0 and as 2 at 1600. Halfway, at 800, the expected
    // stretch is 1 + 800 / 1600 = 1.5.
    for (int t : {0, 1600}) {
        rig.SetScaleSubAnim(ScaleValue(Point3(t ? 2 : 1, 1, 1)), t, rig.GetNode(part::LeftLeg, 0));
    }
    for (int t : {1600, 800, 0}) {
        const float stretch = 1 + t / 1600.0f;
        EXPECT_NEAR(Length(Place(part::LeftLeg, 1, t) - hip), Length(knee - hip) * stretch, 0.01f) << t;
        // The object on the node shows it, the nodes below don't inherit it.
        EXPECT_NEAR(Length(rig.GetNode(part::LeftLeg, 0)->WorldMatrix(t).Row(0)), stretch, 0.001f) << t;
        EXPECT_NEAR(Length(rig.GetNode(part::LeftLeg, 1)->WorldMatrix(t).Row(0)), 1, 0.001f) << t;
    }
    // The other leg got no scale keys, so it must stand at 1600 as it did at 0.
    EXPECT_TRUE(rig.GetNode(part::RightLeg, 1)->WorldMatrix(1600).Equals(still, 0.001f));

    // Checked at 1600, where the stretch was 2: with the switch off, the thigh must have its first
    // length again although its keys are still set.
    TracksOf(part::LeftLeg).SetScaleSubAnimParam(false);
    EXPECT_NEAR(Length(Place(part::LeftLeg, 1, 1600) - hip), Length(knee - hip), 0.01f) << "switched off";
}

TEST_F(SubAnims, MoveWhereALimbBegins) {
    rig.CreatePosSubAnims(position.get(), false);
    const Point3 hip = Place(part::LeftLeg, 0), other = Place(part::RightLeg, 0);
    rig.SetPosSubAnim(Point3(0, 5, 0), 0, rig.GetNode(part::LeftLeg, 0), false);
    EXPECT_NEAR(Length(Place(part::LeftLeg, 0) - hip), 5, 0.01f);
    EXPECT_NEAR(Length(Place(part::RightLeg, 0) - other), 0, 0.01f);
    // The other leg hangs on the same body, so it would show a shift of the centre of mass.
    rig.SetPosSubAnim(Point3(9, 9, 9), 0, rig.GetNode(part::Horizontal, 0), false);
    EXPECT_NEAR(Length(Place(part::RightLeg, 0) - other), 0, 0.01f) << "the centre of mass has none to set";
}

TEST_F(SubAnims, AreAddedOnceWhereAKindIsMissing) {
    // With true, a track is added only where the part has none of that kind, so the second call
    // changes nothing. With false, one is added each time.
    rig.CreatePosSubAnims(position.get(), true);
    rig.CreatePosSubAnims(position.get(), true);
    // Two of the subs are not counted as added tracks: after the first call NumSubs() is 3 and
    // count() gives 1.
    const auto count = [&] { return TracksOf(part::Head).positionTrack->NumSubs() - 2; };
    EXPECT_EQ(count(), 1);
    rig.CreatePosSubAnims(position.get(), false);
    EXPECT_EQ(count(), 2);
    // A scale controller is no position track, so it is not taken and the count stays at 2.
    rig.CreatePosSubAnims(scale.get(), false);
    EXPECT_EQ(count(), 2);
}

}  // namespace
