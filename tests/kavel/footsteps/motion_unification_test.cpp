/*
 * Plays a user at the dialog for unifying motion and checks what is left in the parameters after
 * OK, Cancel and a closed window. The fixture holds the resource library for as long as a test
 * runs. Show hands over the user's actions, opens the dialog on params_, whose address goes in as
 * the LPARAM, and returns the dialog's result. As params_ outlives a call, a second Show in one
 * test starts from what the first left.
 */
#include "kavel/footsteps/motion_unification.h"

#include <filesystem>
#include <functional>

#include "kavel/footsteps/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/windows/dialog.h"
#include "platform/windows/module.h"
#include "tests/fixtures/host_test.h"

namespace kavel {
namespace {

class UnifyMotionDialog : public HostTest {
  protected:
    UnifyMotionDialog() {
        const auto program = std::filesystem::read_symlink("/proc/self/exe");
        resourceLibrary = LoadLibraryA((program.parent_path() / "kavrc.str").c_str());
    }
    ~UnifyMotionDialog() override {
        FreeLibrary(resourceLibrary);
        resourceLibrary = nullptr;
    }

    std::intptr_t Show(const std::function<void(HWND)>& play) {
        // Has to come first, as DialogBoxParam returns only when the dialog has ended.
        User::InDialog(unify_motion_dialog::Dialog, play);
        return DialogBoxParam(resourceLibrary, unify_motion_dialog::Dialog, nullptr, UnifyMotionDlgProc,
                              reinterpret_cast<LPARAM>(&params_));
    }

    UnifyMotionParams params_;
};

TEST_F(UnifyMotionDialog, KeepsWhatTheUserChangesAndSwitchesTheFieldsWithTheirBoxes) {
    EXPECT_EQ(Show([&](HWND dialog) {
                  EXPECT_TRUE(HostUser::TypeValue(dialog, unify_motion_dialog::KneeSpinner, "90"));
                  EXPECT_TRUE(HostUser::Spin(dialog, unify_motion_dialog::SpanSpinner, {1, 4}));
                  EXPECT_TRUE(HostUser::Spin(dialog, unify_motion_dialog::SpanSpinner, {50}, false));
                  EXPECT_TRUE(User::Press(dialog, unify_motion_dialog::FixKnees));
                  EXPECT_FALSE(HostUser::TypeValue(dialog, unify_motion_dialog::KneeSpinner, "10"))
                      << "switched off with its box";
                  EXPECT_TRUE(User::Press(dialog, IDOK));
              }),
              1);
    // The 90 typed in degrees is stored in radians, as pi / 2; the 10 typed later was refused.
    EXPECT_NEAR(params_.kneeLimit, 1.5707963, 1e-4);
    EXPECT_EQ(params_.transitionSpan, 10);
    EXPECT_EQ(params_.fixKnees, 0);
}

TEST_F(UnifyMotionDialog, CancelBringsBackTheBoxesOnly) {
    const auto change = [&](HWND dialog) {
        User::Press(dialog, unify_motion_dialog::KeyAllParts);
        User::Press(dialog, unify_motion_dialog::FixTransitionLegs);
        HostUser::TypeValue(dialog, unify_motion_dialog::KneeSpinner, "90");
    };
    EXPECT_EQ(Show([&](HWND dialog) {
                  change(dialog);
                  User::Press(dialog, IDCANCEL);
              }),
              0);
    EXPECT_EQ(params_.keyAllParts, 1);
    EXPECT_EQ(params_.fixTransitionLegs, 1);
    EXPECT_NEAR(params_.kneeLimit, 1.5707963, 1e-4);

    // After Cancel the box is back at 1, so the same press takes it to 0, and closing the window
    // leaves it there.
    EXPECT_EQ(Show([&](HWND dialog) {
                  change(dialog);
                  User::Close(dialog);
              }),
              -1);
    EXPECT_EQ(params_.keyAllParts, 0);
}

}  // namespace
}  // namespace kavel
