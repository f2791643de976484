/*
 * Compares the computed path of a joint with the places where its node really is, frame by frame.
 * The tests change a rig, call UpdateTrajectories, read the stored path with GetTrajectory and
 * hold it against the node's world matrix at the same time. Paths are kept in a shared store, so
 * several tests ask whether an edit, an undo, another layer or another rig leaves outdated points
 * there. The last test draws a path in a view and picks a key's mark on it.
 */
#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/trajectories/trajectory.h"

#include <functional>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/plugin/trajectories/trajectory_drawing.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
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
    // The display options and the motion panel are shared by all tests of the program, so what the
    // constructor set is taken back here.
    ~Trajectories() override {
        displayOptions.trajectoriesShown = 0;
        GetMotionPanel().panelInterface = nullptr;
    }
    // Of the joint, for each frame of the motion.
    static void ExpectNodesPath(KavMaster& rig, int part, int link, const std::string& when) {
        // A failed ASSERT leaves only this helper, and the calling test goes on with its next
        // step.
        ASSERT_TRUE(UpdateTrajectories(rig));
        int first = 0, last = 0;
        GetTrajectoryFrameRange(rig, first, last);
        // The points are indexed by the frame itself and not by the distance from first, so the
        // range must begin at 0 or later and end within the points.
        const std::vector<Point3> points = GetTrajectory(rig, part, link, false)->points;
        // Only the greatest distance is checked, so a wrong path gives one failure instead of one
        // for each frame.
        float most = 0;
        for (int frame = first; frame <= last; ++frame) {
            const Point3 place = rig.GetNode(part, link)->WorldMatrix(frame * FRAME).Translation();
            most = std::max(most, Length(points[frame] - place));
        }
        EXPECT_LT(most, 0.01f) << when;
    }
};

TEST_F(Trajectories, GoWhereTheNodesGo) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 3, .shortThumb = 1});
    INode* thigh = rig.GetNode(part::LeftLeg, 0);
    UpdateTrajectories(rig);

    // The end of a link is where the next link begins: the end of the left thigh, link 0, is
    // compared with the node of link 1. The last link of a tail or finger has no next one, so a
    // dummy node marks its end.
    struct Place {
        int part, link;
        bool atEnd;
        INode* node;
    };
    for (Place place :
         {Place{part::LeftLeg, 0, false, thigh}, Place{part::LeftLeg, 0, true, rig.GetNode(part::LeftLeg, 1)},
          Place{part::LeftLeg, 2, false, rig.GetNode(part::LeftLeg, 2)},
          Place{part::Tail, 2, true, GetDummyNode(rig, 26, 0)},
          Place{part::Spine, 3, true, rig.GetNode(part::Neck, 0)},
          Place{part::RightFingers, 1, true, GetDummyNode(rig, 22, 0)},
          Place{part::RightFingers, 5, true, GetDummyNode(rig, 22, 1)},
          Place{part::Horizontal, 0, false, rig.GetNode(part::Horizontal, 0)}}) {
        SCOPED_TRACE(place.node->Name());
        const Trajectory* path = GetTrajectory(rig, place.part, place.link, place.atEnd);
        // There are 41 points. This has to hold before the loop reads up to index 30.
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
    // The cart is turned and moved after the rig was attached, so the rig is carried to a place
    // where its own and the world's axes differ.
    cart->SetWorldMatrix(0, place);
    SkeletonRecord& record = *rig.records.record;
    for (INode* object : {static_cast<INode*>(nullptr), AddBox("Object", {3, 4, 100})}) {
        SCOPED_TRACE(object ? "by an object" : "in the scene");
        // The first pass has no object and the second a box. The matrices of the objects are
        // updated after the reference changes and before the hand is held, so that the hold refers
        // to the current object.
        rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, object);
        UpdateIKObjectMatrices(rig, 0);
        HoldEnd(record, part::LeftArm);
        // Keys at both ends of the motion are set while the hand is held, so the frames between
        // them count as held too.
        for (int t : {0, 30 * FRAME}) KeyAllParts(record, t);
        rig.evaluation.evalValid = 0;
        UpdateTrajectories(rig);
        const Trajectory& path = *GetTrajectory(rig, part::LeftArm, 3, false);
        for (int frame : {0, 7, 30}) {
            const Point3 hand = rig.GetNode(part::LeftArm, 3)->WorldMatrix(frame * FRAME).Translation();
            EXPECT_TRUE(path.held[frame]);
            EXPECT_NEAR(Length(path.points[frame] - hand), 0, 0.01) << "at frame " << frame;
        }
    }
}

TEST_F(Trajectories, FollowEveryEditUndoAndRedo) {
    KavMaster& rig = MakeMovingRig();
    INode *spine = rig.GetNode(part::Spine, 1), *hand = rig.GetNode(part::LeftArm, 3);
    INode* cart = AddBox("Cart", {10, 0, 0});
    KavSlaveControl& arm = *GetTrackControl(rig, part::LeftArm, 0);
    ExpectNodesPath(rig, part::LeftArm, 3, "at first");
    // Each edit is redone at the end of its round, so the next one starts from the result of all
    // before it. The functions run only in the loop and read key times and matrices as they are by
    // then.
    const struct {
        const char* name;
        std::function<void()> run;
    } edits[] = {
        {"the spine leans",
         [&] {
             const AnimateScope setsKeys(true);
             spine->SetWorldMatrix(10 * FRAME, RotateXMatrix(0.5f) * spine->WorldMatrix(10 * FRAME));
         }},
        {"a key is deleted", [&] { arm.DeleteKeyAtTime(arm.GetKeyTime(1)); }},
        {"the motion gets longer",
         [&] {
             const AnimateScope setsKeys(true);
             // Frame 47 lies behind the last key, so the range that ExpectNodesPath asks for anew
             // must grow with it.
             hand->Move(47 * FRAME, Matrix3(), {3, 2, 5});
         }},
        {"a cart takes it along", [&] { cart->Attach(rig.GetNode(part::Horizontal, 0), true); }},
        {"and moves",
         [&] {
             cart->SetWorldMatrix(0, TranslationMatrix({50, 0, 0}));
         }},
        {"a layer leans",
         [&] {
             rig.CreateLayer(1, "Lean");
             const AnimateScope setsKeys(true);
             spine->SetWorldMatrix(5 * FRAME, RotateXMatrix(0.5f) * spine->WorldMatrix(5 * FRAME));
         }},
    };
    for (const auto& [name, run] : edits) {
        // Everything between Begin and Accept is one undo step, so a single Undo takes back the
        // whole edit, also where it makes a layer and sets a key.
        theHold.Begin();
        run();
        theHold.Accept(name);
        ExpectNodesPath(rig, part::LeftArm, 3, name);
        theHold.Undo();
        ExpectNodesPath(rig, part::LeftArm, 3, std::string("undone: ") + name);
        theHold.Redo();
        ExpectNodesPath(rig, part::LeftArm, 3, std::string("redone: ") + name);
    }
}

// Its keys tell where a foot is held.
TEST_F(Trajectories, AreThoseOfTheCurrentLayer) {
    KavMaster& rig = MakeWalkingRig(2);
    rig.CreateLayer(1, "Over");
    // The result is a copy, since auto drops the reference. It therefore stays valid when the
    // store is cleared below.
    const auto held = [&rig] {
        UpdateTrajectories(rig);
        return GetTrajectory(rig, part::LeftLeg, 2, false)->held;
    };
    // After the switch the path is read once as the store gives it, and once more after Clear,
    // when it must be computed anew. Equal results mean that the switch alone already renewed it.
    // Layer 1 comes twice, so that it is also entered from layer 0.
    for (int layer : {1, 0, 1}) {
        rig.SetCurrentLayer(layer);
        const std::vector<char> shown = held();
        GetTrajectoryStore().Clear();
        EXPECT_EQ(shown, held()) << "on layer " << layer;
    }
}

// A click on the mark of a key finds it, also after another rig's paths were computed.
TEST_F(Trajectories, ShowTheirKeys) {
    KavMaster &rig = MakeMovingRig(), &other = MakeMovingRig();
    core->Select(rig.GetNode(part::Spine, 0));
    UpdateTrajectories(rig);
    // The point is copied before the other rig's paths are computed, and it is the place where the
    // click goes.
    const Point3 place = GetTrajectory(rig, part::Spine, 0, true)->points[30];
    UpdateTrajectories(other);

    ViewExp* view = core->ActiveView();
    view->Frame(nullptr);
    GraphicsWindow& window = *view->Graphics();
    // The point is in world coordinates already, so the window must not apply a node's transform
    // to it.
    window.SetTransform(Matrix3());
    Point2 pixel;
    ASSERT_TRUE(window.ToPixel(place, pixel));
    const IPoint2 mouse{int(pixel.x), int(pixel.y)};
    HitRegion region;
    MakeHitRegion(region, HitRegion::POINT, 1, 4, &mouse);
    window.SetHitRegion(&region);
    // Picking is on only for this one drawing call. Painting is set again before the checks, as
    // Display below draws into the same window.
    window.SetRenderLimits(GraphicsWindow::LIMIT_PICK);
    bool hit = false;
    view->ClearHits();
    DrawTrajectory(rig, part::Spine, 0, 0, view, 0, true, &hit, rig.GetNode(part::Spine, 0));
    window.SetRenderLimits(GraphicsWindow::LIMIT_PAINT);
    EXPECT_TRUE(hit);
    ASSERT_TRUE(view->Hits());
    // The click is on the path at frame 30, and the hit must name key 1, not just report that
    // something was there.
    EXPECT_EQ(view->Hits()->info, 1);

    INode* spine = rig.GetNode(part::Spine, 0);
    EXPECT_TRUE(spine->Controller()->Display(0, spine, view, 0));
    core->Select(rig.GetNode(part::Head, 0));
    EXPECT_FALSE(spine->Controller()->Display(0, spine, view, 0)) << "only of what is selected";
    core->ReleaseView(view);
}

}  // namespace
