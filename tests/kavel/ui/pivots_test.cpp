// The point about which a hand or foot is held: clicked in the viewport, or chosen in the window beside it.
#include <functional>
#include <utility>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/ui/general_actions.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/ui/resources.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

// Checks how the pivots of hands and feet are numbered, how one is chosen, and what the choice
// does to the motion. Tests of the user's own choice start from OpenHeld, which leaves a planted
// key at time 0, then click in the viewport or press a button of the floater and compare
// GetCurrentPivotIndex with the index they expect. The other tests call SetLimbPivotAt directly
// and compare world positions of a hand or foot around the changed key.
class Pivots : public PanelTest {
  protected:
    // With a hand or foot that its key holds in the scene.
    KavMaster& OpenHeld(int part, const RigStructure& structure = {}) {
        // The last link of the limb is both opened and keyed, at the current time 0. The order
        // matters to the callers: they choose a pivot at the current time, and without a key there
        // the floater's buttons can't be pressed.
        KavMaster& rig = MakeMovingRig(structure);
        core->SetTime(0);
        Open(rig, part, GetPartLinkCount(rig, part) - 1);
        rig.SetPlantedKey(0, rig.GetNode(part, GetPartLinkCount(rig, part) - 1));
        return rig;
    }
    // Reads record 0 only, so it suits tests that work on the key at time 0. Leg 0 is the right
    // leg here.
    static int PivotOfKey(KavMaster& rig, int leg) {
        return rig.records.record->legs[leg].keys.records[0].solePivot;
    }
};

TEST_F(Pivots, AreCountedByJoints) {
    Point3 places[MAX_PIVOTS];
    KavMaster& rig = MakeMovingRig();
    EXPECT_EQ(GetPivotPositions(rig, part::LeftArm, places), 22);
    // With tracks of their own the fingers no longer give pivots to the arm: of the 22, the 15
    // finger joints go and 7 remain.
    rig.SetSeparateTracks(part::LeftFingers, 1);
    EXPECT_EQ(GetPivotPositions(rig, part::LeftArm, places), 7);
    KavMaster& shortThumb = MakeMovingRig({.fingers = 5, .fingerLinks = 4, .shortThumb = 1});
    // The short thumb has one joint less than the other fingers: 7 + 3 + 4 * 4 = 26.
    EXPECT_EQ(GetPivotPositions(shortThumb, part::RightArm, places), 26);
    EXPECT_EQ(GetPivotPositions(shortThumb, part::RightLeg, places), 22);
    // Digit 0 is the thumb, whose joints are 0 to 2 here, so joint 3 has no pivot and the answer
    // is -1. The next digit starts right after the thumb, at 7 + 3 = 10.
    EXPECT_EQ(GetDigitPivotIndex(shortThumb, part::RightArm, 0, 3), -1);
    EXPECT_EQ(GetDigitPivotIndex(shortThumb, part::RightArm, 1, 0), 10);
}

TEST_F(Pivots, AreClickedInTheViewport) {
    KavMaster& rig = OpenHeld(part::RightLeg);
    ASSERT_TRUE(HostUser::RunAction(GENERAL_ACTION_TABLE, rig_actions::ChoosePivot));
    ASSERT_TRUE(IsPivotSelectionActive());
    ViewExp* view = core->ActiveView();
    view->Frame(nullptr);
    Point3 places[MAX_PIVOTS];
    GetPivotPositions(rig, part::RightLeg, places);
    if (const char* folder = std::getenv("PICTURES"))
        view->SavePicture((folder + std::string("/pivots.png")).c_str(), 0, 900, 900);
    // Two different pivots are clicked in turn, so that the undo below has an earlier choice to
    // return to.
    for (int pivot : {3, 4}) {
        SCOPED_TRACE(pivot);
        GetPivotPositions(rig, part::RightLeg, places);
        // The positions are in world space, so a transform left over from drawing must not be
        // applied to them on the way to pixels.
        view->Graphics()->SetTransform(Matrix3());
        Point2 pixel;
        ASSERT_TRUE(view->Graphics()->ToPixel(places[pivot], pixel));
        User::Mouse(view->Window(), WM_LBUTTONDOWN, int(pixel.x), int(pixel.y));
        User::Mouse(view->Window(), WM_LBUTTONUP, int(pixel.x), int(pixel.y));
        EXPECT_EQ(PivotOfKey(rig, 0), pivot);
        EXPECT_EQ(GetCurrentPivotIndex(rig, part::RightLeg), pivot);
    }
    // Each click is a step of its own: one undo goes from pivot 4 back to 3, not to what the key
    // had at first.
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(PivotOfKey(rig, 0), 3);
    User::Mouse(view->Window(), WM_RBUTTONDOWN, 5, 5);
    User::Mouse(view->Window(), WM_RBUTTONUP, 5, 5);
    EXPECT_FALSE(IsPivotSelectionActive());
    EXPECT_EQ(rig.ik.selectedPivot.limb, -1);

    ASSERT_TRUE(HostUser::RunAction(GENERAL_ACTION_TABLE, rig_actions::ChoosePivot));
    // Ending is checked only after both the change of time and a mouse move, so the test doesn't
    // tell which of the two ends the mode.
    core->SetTime(1600);
    User::Mouse(view->Window(), WM_MOUSEMOVE, 5, 5);
    EXPECT_FALSE(IsPivotSelectionActive()) << "it was for another key";
    core->ReleaseView(view);
}

TEST_F(Pivots, OfARollingFootGiveWayToTheNext) {
    KavMaster& rig = MakeRig();
    rig.AddMultipleFootprints(*GetMultFprintParams(Walking));
    rig.NewFootprintKeys();
    constexpr int kHeel = 1;
    const SharedList<Key>& keys = rig.records.record->legs[0].keys.track->keys;
    // Link 2 of the leg is the foot, the same node that the walking test below follows.
    const auto height = [&rig](int time) {
        return rig.GetNode(part::RightLeg, 2)->WorldMatrix(time).Translation().z;
    };
    for (const bool rekeys : {false, true}) {
        SetLimbPivotAt(rig, keys[2].time, part::RightLeg, kHeel, rekeys);
        const int next = keys[3].time;
        // The foot must come down smoothly to the key after the changed one. A jump would show as
        // a difference in height between that key and the frame just before it.
        EXPECT_NEAR(height(next - GetTicksPerFrame()), height(next), 1);
        // Puts the former pivot back, so that the second round starts from the same keys as the
        // first.
        theHold.Undo();
    }
}

TEST_F(Pivots, OfAKeyLeaveTheWayThere) {
    constexpr int KEYED = 800, FINGERTIPS = 6;
    for (const bool rekeys : {false, true}) {
        KavMaster& rig = MakeMovingRig();
        INode* const hand = rig.GetNode(part::LeftArm, 3);
        for (const int time : {0, KEYED, 1600}) rig.SetSlidingKey(time, hand);
        // One frame before the middle key is where a changed pivot would show as a detour, since
        // the hand is then still on its way from the key at 0.
        const auto shortBefore = [&] { return hand->WorldMatrix(KEYED - GetTicksPerFrame()).Translation(); };
        const Point3 before = shortBefore();
        // Pivot 6 is set on top of pivot 1 without an undo, yet both are measured against the
        // place before any change, so small shifts can't add up unseen.
        for (const int pivot : {1, FINGERTIPS}) {
            SetLimbPivotAt(rig, KEYED, part::LeftArm, pivot, rekeys);
            EXPECT_LT(Length(shortBefore() - before), 2) << "pivot " << pivot << ", keyed again " << rekeys;
        }
    }
}

// The motion is made anew from its footsteps whenever the body is edited.
TEST_F(Pivots, LeaveTheFeetOfAWalkWhereTheyAre) {
    const std::pair<const char*, std::function<void(KavMaster&, int)>> CHANGES[] = {
        {"chosen",
         [](KavMaster& rig, int landing) { SetLimbPivotAt(rig, landing, part::LeftLeg, 8, false); }},
        {"left by toes with tracks of their own",
         [](KavMaster& rig, int) { rig.SetSeparateTracks(part::LeftToes, 1); }}};
    for (const auto& [how, change] : CHANGES) {
        KavMaster& rig = MakeWalkingRig();
        // The start of the second footstep in the list of side 1, which is the left side, like the
        // foot that is watched.
        const int landing = rig.records.record->footsteps.sideLists[1][1].start;
        const auto footAt = [&](int time) {
            return rig.GetNode(part::LeftLeg, 2)->WorldMatrix(time).Translation();
        };
        const Point3 start = footAt(0), landed = footAt(landing);
        change(rig, landing);
        UpdateFootstepMotion(*rig.records.record);
        // Drops the evaluated pose. Otherwise footAt could answer from the motion as it was before
        // the update.
        rig.evaluation.evalValid = 0;
        EXPECT_LT(Length(footAt(0) - start), 0.1f) << how;
        EXPECT_LT(Length(footAt(landing) - landed), 0.1f) << how;
    }
}

TEST_F(Pivots, AreChosenBesideIt) {
    const struct {
        int part;
        RigStructure structure;
        const char* picture;
    } LIMBS[] = {{part::LeftLeg, {.toes = 5, .toeLinks = 1}, "left_foot"},
                 {part::RightLeg, {.toes = 3, .toeLinks = 3}, "right_foot"},
                 {part::LeftArm, {}, "left_hand"},
                 {part::RightArm, {.fingers = 4, .fingerLinks = 2}, "right_hand"}};
    for (const auto& [part, structure, picture] : LIMBS) {
        SCOPED_TRACE(picture);
        core->ResetScene();
        KavMaster& rig = OpenHeld(part, structure);
        PivotFloater::OpenFor(rig);
        const HWND window = User::Find(pivots_window::Dialog);
        ASSERT_TRUE(window);
        LeavePicture(window, std::string("pivots_") + picture);
        // Buttons count digits and joints from one, the functions from zero: Digit2Joint1 is digit
        // 1, joint 0. In the same way Sole1 is pivot 0.
        ASSERT_TRUE(User::Press(window, pivots_window::Digit2Joint1));
        EXPECT_EQ(GetCurrentPivotIndex(rig, part), GetDigitPivotIndex(rig, part, 1, 0));
        ASSERT_TRUE(User::Press(window, pivots_window::Sole1));
        EXPECT_EQ(GetCurrentPivotIndex(rig, part), 0);
        int limb = 0, digits = 0;
        GetLimbGroupParts(part, &limb, &digits);
        rig.SetSeparateTracks(digits, 1);
        // The floater is told to look at the rig again after the call above. Then the digit's
        // button is refused, while those of the sole still work.
        PivotFloater::Update(false);
        EXPECT_FALSE(User::Press(window, pivots_window::Digit2Joint1)) << "they have tracks of their own";
        EXPECT_TRUE(User::Press(window, pivots_window::Sole2));
        core->SetTime(1600);
        EXPECT_FALSE(User::Press(window, pivots_window::Sole1)) << "there is no key";
        KavMaster& other = MakeMovingRig();
        HostUser::Click(other.GetNode(part::Spine, 0), true);
        EXPECT_FALSE(PivotFloater::IsOpen());
    }
}

}  // namespace
}  // namespace kavel
