#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/trajectories/trajectory.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/motion_panel.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/trajectories/trajectory_drawing.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/views/view_exp.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

constexpr int FRAME = 160;

class Trajectories : public RigTest {
  protected:
    Trajectories() {
        displayOptions.trajectoriesShown = 1;
        GetMotionPanel().panelInterface = core;
    }
    ~Trajectories() override {
        displayOptions.trajectoriesShown = 0;
        GetMotionPanel().panelInterface = nullptr;
    }
    static void ClearMarks(KavMaster& rig) {
        for (int part = 0; part < part::StandardCount; ++part) {
            for (int link = 0; link < kMaxLinks; ++link) SetLinkDirty(rig, part, link, 0);
        }
    }
    static int CountMarks(KavMaster& rig) {
        int marks = 0;
        for (int part = 0; part < part::StandardCount; ++part) {
            for (int link = 0; link < kMaxLinks; ++link) marks += IsLinkDirty(rig, part, link);
        }
        return marks;
    }
};

TEST_F(Trajectories, ChangeWithWhateverCarriesThem) {
    KavMaster& rig = MakeRig();
    struct Case {
        int part, link, marks, alsoMoves;
    };
    for (Case test :
         {Case{part::RightLeg, 2, 23 + 25, part::RightToes}, Case{part::LeftArm, 0, 50, part::LeftFingers},
          Case{part::Neck, 0, 50, part::Head}, Case{part::LeftToes, 24, 1, part::LeftToes},
          Case{part::Horizontal, 0, 550, part::Prop3}, Case{part::Spine, 3, 550, part::Tail}}) {
        SCOPED_TRACE(test.part);
        ClearMarks(rig);
        InvalidatePart(rig, test.part, test.link);
        EXPECT_EQ(CountMarks(rig), test.marks);
        EXPECT_EQ(IsLinkDirty(rig, test.alsoMoves, 24), 1);
    }
}

TEST_F(Trajectories, GoWhereTheNodesGo) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 3});
    EXPECT_EQ(UpdateSelectedTrajectories(rig), 0) << "nothing is selected";
    INode* thigh = rig.GetNode(part::LeftLeg, 0);
    core->Select(thigh);
    EXPECT_EQ(UpdateSelectedTrajectories(rig), 1);
    EXPECT_EQ(UpdateSelectedTrajectories(rig), 0) << "nothing has changed since";

    struct Place {
        int part, link;
        bool atEnd;
        INode* node;
    };
    for (Place place :
         {Place{part::LeftLeg, 0, false, thigh}, Place{part::LeftLeg, 0, true, rig.GetNode(part::LeftLeg, 1)},
          Place{part::LeftLeg, 2, false, rig.GetNode(part::LeftLeg, 2)},
          Place{part::Tail, 2, true, GetDummyNode(rig, 26, 0)},
          Place{part::RightFingers, 5, true, GetDummyNode(rig, 22, 1)},
          Place{part::Horizontal, 0, false, rig.GetNode(part::Horizontal, 0)}}) {
        SCOPED_TRACE(place.node->Name());
        const Trajectory* path = GetTrajectory(rig, place.part, place.link, place.atEnd);
        ASSERT_EQ(path->points.size(), 30u + 11);
        for (int frame : {0, 7, 30}) {
            const Point3 away = path->points[frame] - place.node->WorldMatrix(frame * FRAME).Translation();
            EXPECT_NEAR(Length(away), 0, 0.01) << "at frame " << frame;
        }
    }
}

TEST_F(Trajectories, GoWithHeldHandsOfARigThatIsCarried) {
    KavMaster& rig = MakeMovingRig();
    INode* cart = AddBox("Cart", {10, 0, 0});
    cart->Attach(rig.GetNode(part::Horizontal, 0), true);
    Matrix3 place = RotateZMatrix(0.7f);
    place.SetTranslation(Point3(30, 5, 0));
    cart->SetWorldMatrix(0, place);
    SkeletonRecord& record = *rig.records.record;
    for (INode* object : {static_cast<INode*>(nullptr), AddBox("Object", {3, 4, 100})}) {
        SCOPED_TRACE(object ? "by an object" : "in the scene");
        rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, object);
        UpdateIKObjectMatrices(rig, 0);
        HoldEnd(record, part::LeftArm);
        for (int t : {0, 30 * FRAME}) KeyAllParts(record, t);
        rig.evaluation.evalValid = 0;
        RecomputeTrajectory(rig, true, 0, 0);
        const Trajectory& path = *GetTrajectory(rig, part::LeftArm, 3, false);
        for (int frame : {0, 7, 30}) {
            const Point3 hand = rig.GetNode(part::LeftArm, 3)->WorldMatrix(frame * FRAME).Translation();
            EXPECT_TRUE(path.held[frame]);
            EXPECT_NEAR(Length(path.points[frame] - hand), 0, 0.01) << "at frame " << frame;
        }
    }
}

TEST_F(Trajectories, GetLongerWithTheMotion) {
    KavMaster& rig = MakeMovingRig();
    RecomputeTrajectory(rig, true, 0, 0);
    KeyPosture(*rig.records.record, 37 * FRAME);
    rig.evaluation.evalValid = 0;
    RecomputeTrajectory(rig, false, 2, 3);
    const Point3 end = GetTrajectory(rig, part::Head, 0, false)->points[37];
    EXPECT_NEAR(Length(end - rig.GetNode(part::Head, 0)->WorldMatrix(37 * FRAME).Translation()), 0, 0.01);
}

// A click on the mark of a key finds it, also after another rig's paths were computed.
TEST_F(Trajectories, ShowTheirKeys) {
    KavMaster &rig = MakeMovingRig(), &other = MakeMovingRig();
    core->Select(rig.GetNode(part::Spine, 0));
    RecomputeTrajectory(other, true, 0, 0);
    RecomputeTrajectory(rig, true, 0, 0);
    const Point3 place = GetTrajectory(rig, part::Spine, 0, true)->points[30];
    RecomputeTrajectory(other, true, 0, 0);

    ViewExp* view = core->ActiveView();
    view->Frame(nullptr);
    GraphicsWindow& window = *view->Graphics();
    window.SetTransform(Matrix3());
    Point2 pixel;
    ASSERT_TRUE(window.ToPixel(place, pixel));
    const IPoint2 mouse{int(pixel.x), int(pixel.y)};
    HitRegion region;
    MakeHitRegion(region, HitRegion::POINT, 1, 4, &mouse);
    window.SetHitRegion(&region);
    window.SetRenderLimits(GraphicsWindow::LIMIT_PICK);
    bool hit = false;
    view->ClearHits();
    DrawTrajectory(rig, part::Spine, 0, 0, view, 0, true, &hit, rig.GetNode(part::Spine, 0));
    window.SetRenderLimits(GraphicsWindow::LIMIT_PAINT);
    EXPECT_TRUE(hit);
    ASSERT_TRUE(view->Hits());
    EXPECT_EQ(view->Hits()->info, 1);
    core->ReleaseView(view);
}

}  // namespace
