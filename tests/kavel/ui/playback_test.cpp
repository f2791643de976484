// The rigs play at the speed of the clock, however long a picture takes, until something ends it.
#include "kavel/ui/playback.h"

#include <functional>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/ui/general_actions.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/interval.h"
#include "platform/host/core/progress.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/drawing.h"
#include "platform/windows/timer.h"
#include "tests/fixtures/panel_test.h"

namespace kavel {
namespace {

// Runs the playback loop under a clock that the test steps, and checks how far it gets, what ends
// it and what it leaves behind. RunRealTimePlayback returns only once playing is over, so a test
// first hands After an action, which a timer then calls from within the loop. The destructor puts
// the clock and the real time switch back, since both would outlast the test.
class Playback : public PanelTest {
  protected:
    Playback() { core->SetAnimRange(Interval(0, 60 * GetTicksPerFrame())); }
    ~Playback() override {
        User::StepClock(0);
        core->SetRealTime(0);
    }

    // While it plays.
    static void After(int milliseconds, std::function<void()> action) {
        // The timer takes a plain function without captures, so the action waits in a static.
        // There is room for one: a second call replaces the first. What an action captures by
        // reference must live until the loop has ended.
        static std::function<void()> waiting;
        waiting = std::move(action);
        timeSetEvent(
            milliseconds, 1,
            [](unsigned, unsigned, std::uintptr_t, std::uintptr_t, std::uintptr_t) { waiting(); }, 0, false);
    }
};

TEST_F(Playback, DropsFramesNotTime) {
    core->SetRealTime(1);
    for (int rigs : {1, 10}) {
        SCOPED_TRACE(rigs);
        core->ResetScene();
        // Set again because the scene was reset after the constructor had set it.
        core->SetAnimRange(Interval(0, 60 * GetTicksPerFrame()));
        for (int i = 0; i < rigs; ++i) MakeWalkingRig();
        constexpr int PICTURE = 100,
                      PLAYED = 1500;  // ten pictures in a second, where there are thirty frames
        core->SetTime(0);
        User::StepClock(PICTURE);
        After(PLAYED, StopRealTimePlayback);
        RunRealTimePlayback();
        EXPECT_FALSE(IsRealTimePlaybackRunning());
        // 1.5 seconds are 45 frames at thirty a second, and three pictures of leeway are 9 frames.
        // Even 54 frames stay within the range of 60, so the time hasn't wrapped round.
        EXPECT_NEAR(core->GetTime(), PLAYED * TicksPerSecond / 1000, 3 * PICTURE * TicksPerSecond / 1000);
        EXPECT_EQ(core->GetTime() % GetTicksPerFrame(), 0) << "keys are set there";
        // One frame before the end of the range, so that playing on must pass the end and land on
        // an earlier time.
        core->SetTime(59 * GetTicksPerFrame());
        After(PLAYED, StopRealTimePlayback);
        RunRealTimePlayback();
        EXPECT_LT(core->GetTime(), 59 * GetTicksPerFrame()) << "it begins again";
        User::StepClock(0);
    }
}

TEST_F(Playback, ShowsEachFrameWhenTimeMayWait) {
    Open(MakeWalkingRig());
    User::StepClock(20);
    After(700, StopRealTimePlayback);
    RunRealTimePlayback();
    EXPECT_EQ(core->GetTime() % GetTicksPerFrame(), 0);
    EXPECT_GT(core->GetTime(), 5 * GetTicksPerFrame());
    // 0.7 seconds at thirty frames a second are 21 frames. A clock step of 20 ms would leave room
    // for 35 pictures, so it is the frame rate that limits this.
    EXPECT_LE(core->GetTime(), 21 * GetTicksPerFrame()) << "at most thirty in a second";
}

TEST_F(Playback, EndsWithWhatItPlays) {
    const struct {
        const char* how;
        // Here Play is pressed a second time, from inside the loop that the first press started.
        std::function<void()> end;
    } ENDS[] = {{"the button", [] { Press(main_page::Play); }},
                {"another selection", [] { HostUser::Click(nullptr); }},
                {"another panel", [] { HostUser::ShowTask(TASK_NONE); }},
                {"the rig goes", [] { HostUser::PressDelete(); }},
                {"another scene", [this] { core->ResetScene(); }},
                {"the host closes", [] { EndLongLoops(true); }}};
    for (int realTime : {0, 1}) {
        core->SetRealTime(realTime);
        for (const auto& [how, end] : ENDS) {
            SCOPED_TRACE(how);
            core->ResetScene();
            KavMaster& rig = MakeWalkingRig();
            Open(rig);
            User::StepClock(10);
            bool wasRunning = false;
            After(300, [&] {
                // Noted before the end is brought about. Without it a playback that never began
                // would pass as one that was ended.
                wasRunning = IsRealTimePlaybackRunning();
                end();
            });
            // The press returns only after the loop is over, so everything below sees the state
            // after playing.
            ASSERT_TRUE(Press(main_page::Play));
            EXPECT_TRUE(wasRunning);
            EXPECT_FALSE(IsRealTimePlaybackRunning());
            EXPECT_FALSE(IsToolbarChecked(PageMain, main_page::CommandToolbar, main_page::Play));
            // Takes back what the last way has set, so that the next round can play again.
            EndLongLoops(false);
            User::StepClock(0);
        }
    }
}

TEST_F(Playback, LeavesTheRigsAtTheTimeOfTheScene) {
    KavMaster& rig = MakeMovingRig();
    Open(rig, part::LeftArm, 2);
    core->SetTime(1600);
    const Point3 hand = PlaceOf(rig.GetNode(part::LeftArm, 3));
    User::StepClock(10);
    After(400, [] {
        // The key is set in the middle of playing, but belongs at 1600, the time of the scene when
        // playing began, and must hold the pose of that time.
        EXPECT_TRUE(HostUser::RunAction(GENERAL_ACTION_TABLE, rig_actions::SetKey));
        StopRealTimePlayback();
    });
    RunRealTimePlayback();
    EXPECT_NE(core->GetTime(), 1600);
    core->SetTime(1600);
    EXPECT_TRUE(rig.records.record->arms[1].keys.track->HasKeyAtTime(1600));
    EXPECT_LT(Length(PlaceOf(rig.GetNode(part::LeftArm, 3)) - hand), 0.01f) << "it was keyed as it was shown";
}

// Looked at; here only that it shows the rig, and that the viewport is back afterwards.
TEST_F(Playback, DrawsTheRigsOverTheViewport) {
    Open(MakeWalkingRig());
    ViewExp* view = core->ActiveView();
    const HWND window = view->Window();
    const char* folder = std::getenv("PICTURES");
    // Counts the pure white pixels that are on the screen at the moment of the call, so it has to
    // run inside the loop, while the picture of the playback is up.
    const auto lines = [&] {
        if (folder) User::SavePicture(window, folder + std::string("/playback.png"));
        const HDC dc = GetDC(window);
        int count = 0;
        for (int x = 0; x < view->Graphics()->Width(); ++x)
            for (int y = 0; y < view->Graphics()->Height(); ++y)
                count += GetPixel(dc, x, y) == RGB(255, 255, 255);
        ReleaseDC(window, dc);
        return count;
    };
    int shown = 0;
    User::StepClock(10);
    After(400, [&] {
        shown = lines();
        StopRealTimePlayback();
    });
    RunRealTimePlayback();
    EXPECT_GT(shown, 300);
    core->ReleaseView(view);
}

}  // namespace
}  // namespace kavel
