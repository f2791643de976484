// The dialog in which a row of footsteps is set up: values that belong together change together, and Cancel
// leaves nothing behind.
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/resources.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

using namespace create_footsteps_dialog;

class RowDialog : public PanelTest {
  protected:
    // Opens the dialog on the rig and lets play act as its user while it is open. What to do has
    // to be handed over before the dialog is opened.
    static void InDialog(KavMaster& rig, std::function<void(HWND)> play) {
        bool wasShown = false;
        User::InDialog(create_footsteps_dialog::Dialog, [&](HWND dialog) {
            wasShown = true;
            play(dialog);
        });
        rig.MultipleFSDlg();
        // The checks stand inside play, so if no dialog came up none of them would run and the
        // test would pass without having tested anything.
        EXPECT_TRUE(wasShown);
    }
};

TEST_F(RowDialog, CreatesWhatItShows) {
    KavMaster& rig = MakeRig();
    InDialog(rig, [&](HWND dialog) {
        LeavePicture(dialog, "row");
        EXPECT_FALSE(User::Press(dialog, AtEnd)) << "there is nothing to append to";
        const float length = ReadSpinner(dialog, LengthSpinner1),
                    ground = ReadSpinner(dialog, GroundSpinner1);
        // Stride and length are two views of one value: 0.375 is half of the 0.75 shown at first,
        // so the length halves, and typing the old length brings 0.75 back.
        ASSERT_TRUE(HostUser::TypeValue(dialog, StrideSpinner1, "0.375"));
        EXPECT_NEAR(ReadSpinner(dialog, LengthSpinner1), length / 2, 0.01f * length);
        ASSERT_TRUE(HostUser::TypeValue(dialog, LengthSpinner1, std::to_string(length)));
        EXPECT_NEAR(ReadSpinner(dialog, StrideSpinner1), 0.75f, 0.001f);
        ASSERT_TRUE(HostUser::Spin(dialog, StrideSpinner1, {50}, false));
        EXPECT_NEAR(ReadSpinner(dialog, StrideSpinner1), 0.75f, 0.001f);
        EXPECT_FALSE(HostUser::TypeValue(dialog, GroundSpinner1, "20")) << "it follows from the cycle";
        EXPECT_FALSE(HostUser::TypeValue(dialog, StrideSpinner2, "2")) << "all strides are the same";
        // From here on the roles are swapped: the cycle can't be typed any more, and the time on
        // the ground can.
        ASSERT_TRUE(User::Press(dialog, TimesFromCycle));
        EXPECT_FALSE(HostUser::TypeValue(dialog, CycleSpinner1, "20"));
        ASSERT_TRUE(HostUser::TypeValue(dialog, GroundSpinner1, "21"));
        // Times are typed in frames, but the spinner holds ticks.
        EXPECT_EQ(ReadSpinner(dialog, GroundSpinner1), 21 * GetTicksPerFrame());
        EXPECT_NE(ReadSpinner(dialog, GroundSpinner1), ground);
        ASSERT_TRUE(HostUser::TypeValue(dialog, CountSpinner, "6"));
        // Button 1 is OK and button 2, further down, is Cancel, by the usual numbers of Windows.
        User::Press(dialog, 1);
    });
    const FootprintTrack& track = rig.records.record->footsteps;
    EXPECT_EQ(track.count, 6);
    EXPECT_EQ(track.EntryOf(4).duration, 21 * GetTicksPerFrame());

    InDialog(rig, [&](HWND dialog) {
        EXPECT_TRUE(IsDlgButtonChecked(dialog, AtEnd));
        EXPECT_TRUE(IsDlgButtonChecked(dialog, track.sides[5] ? RightFirst : LeftFirst)) << "the other foot";
        ASSERT_TRUE(HostUser::TypeValue(dialog, GroundSpinner1, "30"));
        ASSERT_TRUE(HostUser::TypeValue(dialog, WidthSpinner, "3"));
        User::Press(dialog, 2);
    });
    // The canceled 30 and 3 must not have reached the settings, which still hold what the first
    // dialog was closed with.
    EXPECT_EQ(FootstepTimingOf(Walking).ground, 21 * GetTicksPerFrame());
    EXPECT_EQ(GetMultFprintParams(Walking)->paramStrideWidth, 1);
    EXPECT_EQ(track.count, 6);
    // One undo removes the whole first row. Had the canceled dialog left a step of its own, this
    // undo would take back that one and six footsteps would remain.
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(track.count, 0);
}

}  // namespace
}  // namespace kavel
