// The dialog in which a row of footsteps is set up: values that belong together change together, and Cancel
// leaves nothing behind.
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

class RowDialog : public PanelTest {
  protected:
    ~RowDialog() override {
        ResetFootstepTimings();
        GetFootstepCreationSettings() = FootstepCreationSettings();
    }
    static void InDialog(KavMaster& rig, std::function<void(HWND)> play) {
        bool wasShown = false;
        User::InDialog(kMultipleFootstepsDialog, [&](HWND dialog) {
            wasShown = true;
            play(dialog);
        });
        rig.MultipleFSDlg();
        EXPECT_TRUE(wasShown);
    }
};

TEST_F(RowDialog, CreatesWhatItShows) {
    KavMaster& rig = MakeRig();
    InDialog(rig, [&](HWND dialog) {
        if (const char* folder = std::getenv("PICTURES"))
            User::SavePicture(dialog, folder + std::string("/row.png"));
        EXPECT_FALSE(User::Press(dialog, 1131)) << "there is nothing to append to";
        const float length = ReadSpinner(dialog, 1108), ground = ReadSpinner(dialog, 1097);
        ASSERT_TRUE(HostUser::TypeValue(dialog, 1093, "0.375"));
        EXPECT_NEAR(ReadSpinner(dialog, 1108), length / 2, 0.01f * length);
        ASSERT_TRUE(HostUser::TypeValue(dialog, 1108, std::to_string(length)));
        EXPECT_NEAR(ReadSpinner(dialog, 1093), 0.75f, 0.001f);
        ASSERT_TRUE(HostUser::Spin(dialog, 1093, {50}, false));
        EXPECT_NEAR(ReadSpinner(dialog, 1093), 0.75f, 0.001f);
        EXPECT_FALSE(HostUser::TypeValue(dialog, 1097, "20")) << "it follows from the cycle";
        EXPECT_FALSE(HostUser::TypeValue(dialog, 1111, "2")) << "all strides are the same";
        ASSERT_TRUE(User::Press(dialog, 1103));
        EXPECT_FALSE(HostUser::TypeValue(dialog, 1101, "20"));
        ASSERT_TRUE(HostUser::TypeValue(dialog, 1097, "21"));
        EXPECT_EQ(ReadSpinner(dialog, 1097), 21 * GetTicksPerFrame());
        EXPECT_NE(ReadSpinner(dialog, 1097), ground);
        ASSERT_TRUE(HostUser::TypeValue(dialog, 1089, "6"));
        User::Press(dialog, 1);
    });
    const FootprintTrack& track = rig.records.record->footsteps;
    EXPECT_EQ(track.count, 6);
    EXPECT_EQ(track.EntryOf(4).duration, 21 * GetTicksPerFrame());

    InDialog(rig, [&](HWND dialog) {
        EXPECT_TRUE(IsDlgButtonChecked(dialog, 1131));
        EXPECT_TRUE(IsDlgButtonChecked(dialog, track.sides[5] ? 1106 : 1107)) << "the other foot";
        ASSERT_TRUE(HostUser::TypeValue(dialog, 1097, "30"));
        ASSERT_TRUE(HostUser::TypeValue(dialog, 1095, "3"));
        User::Press(dialog, 2);
    });
    EXPECT_EQ(FootstepTimingOf(Walking).ground, 21 * GetTicksPerFrame());
    EXPECT_EQ(GetMultFprintParams(Walking)->paramStrideWidth, 1);
    EXPECT_EQ(track.count, 6);
    ASSERT_TRUE(theHold.Undo());
    EXPECT_EQ(track.count, 0);
}

}  // namespace
}  // namespace kavel
