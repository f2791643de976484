// Every spinner of the motion panel in the user's hands: a drag that is given up leaves nothing, and one that
// isn't is one step, which undo takes back.
#include <string>
#include <vector>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"
#include "tests/fixtures/rig_image.h"

namespace kavel {
namespace {

// Drags each usable spinner of a page twice, once given up and once let go, and compares the rig,
// the shown value and the number of undo steps with those before. Try does this for one page and
// returns how many spinners made a step. The tests bring a rig into a state in which the spinners
// of a page can be used, and check that number, so a spinner that no longer edits anything is
// noticed too.
class PanelSpinners : public PanelTest {
  protected:
    static std::vector<HWND> Usable(HWND page) {
        // The callback has no captures, so the list it fills is static. It is cleared for each
        // call, and the caller gets a copy.
        static std::vector<HWND> found;
        found.clear();
        EnumChildWindows(
            page,
            [](HWND window, LPARAM) {
                ISpinnerControl* spinner = Take<ISpinnerControl>(window);
                // Children of the page that aren't spinners give null here and are passed over.
                // The callback's 1 lets the enumeration go on.
                if (spinner && IsWindowVisible(window) && IsWindowEnabled(window)) found.push_back(window);
                Release(spinner);
                return 1;
            },
            0);
        return found;
    }
    static float Value(HWND window) {
        ISpinnerControl* spinner = Take<ISpinnerControl>(window);
        const float value = spinner->FloatValue();
        Release(spinner);
        return value;
    }
    static void Drag(HWND spinner, int way, bool isAccepted) {
        User::Mouse(spinner, WM_LBUTTONDOWN, 3, 3);
        // Upwards is towards smaller y: a way of 12 goes from 3 over -3 to -9.
        for (int moved : {way / 2, way}) User::Mouse(spinner, WM_MOUSEMOVE, 3, 3 - moved);
        // The right button goes down while the left is still held, which gives the drag up. Both
        // are then released, so that no button stays down for the next drag.
        if (!isAccepted) User::Mouse(spinner, WM_RBUTTONDOWN, 3, 3 - way);
        User::Mouse(spinner, WM_LBUTTONUP, 3, 3 - way);
        if (!isAccepted) User::Mouse(spinner, WM_RBUTTONUP, 3, 3 - way);
    }

    // Answers how many of a page have made a step. The others only set how something is shown or made.
    int Try(KavMaster& rig, MotionPage page) {
        const int time = core->GetTime();
        const std::size_t count = Usable(OpenPage(page)).size();
        int made = 0;
        for (std::size_t i = 0; i < count; ++i) {
            // Looked up anew by its index in each round, because a handle from before may be gone
            // once an edit or an undo has rebuilt the page.
            HWND spinner = Usable(Page(page)).at(i);
            SCOPED_TRACE("page " + std::to_string(page) + ", spinner " +
                         std::to_string(GetDlgCtrlID(spinner)));
            const RigImage before(rig);
            const float value = Value(spinner);
            const unsigned steps = theHold.StepsMade();
            Drag(spinner, 12, false);
            EXPECT_EQ(Value(spinner), value);
            EXPECT_EQ(theHold.StepsMade(), steps);
            ExpectSame(before, RigImage(rig));

            Drag(spinner, 12, true);
            // No step was made, so this spinner isn't one that edits the rig: there is nothing to
            // undo.
            if (theHold.StepsMade() == steps) continue;
            ++made;
            EXPECT_EQ(theHold.StepsMade(), steps + 1);
            Undo();
            for (int t : {time + 1600, time}) core->SetTime(t);  // a key may have taken it along
            // Lets the panel catch up with the undo and the change of time before its value is
            // read.
            ProcessMessages();
            EXPECT_EQ(Value(Usable(Page(page)).at(i)), value);
            ExpectSame(before, RigImage(rig));
        }
        return made;
    }
};

TEST_F(PanelSpinners, EditKeys) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 2});
    Open(rig, part::LeftArm, 3);
    rig.SetPlantedKey(0, rig.GetNode(part::LeftArm, 3));
    for (int time : {1600, 0}) core->SetTime(time);  // posed by the keys from now on
    OpenPage(PageKeyInfo);
    // Opens the sections of the page. Usable leaves out hidden spinners, so those of a closed
    // section would not be tried.
    for (int section = 0; section < 5; ++section)
        User::Press(User::Find(section_header::Dialog, section), section_header::Header);
    EXPECT_GE(Try(rig, PageKeyInfo), 9) << "time, five of the curve, three of the place";
    ASSERT_TRUE(HostUser::Click(rig.GetNode(part::Head, 0)));
    EXPECT_GE(Try(rig, PageKeyInfo), 7);
    ASSERT_TRUE(HostUser::Click(rig.GetNode(part::LeftArm, 1)));
    EXPECT_EQ(Try(rig, PageTwistPoses), 2);
    EXPECT_EQ(Try(rig, PageLinkModes), 1);
    EXPECT_EQ(Try(rig, PageKeyframingTools), 0) << "no key is selected where the path could bend";
    // Selected directly in the track, without a step. The spinner that had nothing to work on just
    // before now has a key.
    rig.records.record->horizontalKeys.track->keys.Edit(0).selected = true;
    EXPECT_EQ(Try(rig, PageKeyframingTools), 1);
}

TEST_F(PanelSpinners, EditFootsteps) {
    KavMaster& rig = MakeWalkingRig(6);
    Open(rig);
    rig.EnterMode(ModeFootstep, 1);
    FootprintTrack& track = rig.records.record->footsteps;
    // Both ends of the three footsteps are selected, and the panel has to be refreshed because it
    // isn't told of this.
    for (int step : {2, 3, 4}) track.startSelected.Set(step), track.endSelected.Set(step);
    RefreshPanel();
    EXPECT_EQ(Try(rig, PageFootstepOperations), 2);
    EXPECT_EQ(Try(rig, PageFootstepCreation), 0);
    EXPECT_EQ(Try(rig, PageDynamics), 1);
}

TEST_F(PanelSpinners, ShapeTheFigure) {
    KavMaster& rig = MakeMovingRig({.fingers = 2, .toes = 2, .toeLinks = 1});
    Open(rig);
    rig.EnterMode(ModeFigure, 1);
    EXPECT_GE(Try(rig, PageFigureStructure), 12);
}

}  // namespace
}  // namespace kavel
