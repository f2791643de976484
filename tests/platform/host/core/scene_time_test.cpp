/*
 * Tests the scene clock: who hears of a new time, which frame rates and ranges are accepted, and
 * how playback wraps. Callbacks and handlers record what reaches them. The core interface is
 * shared by the tests, so the last one puts time, range and rate back.
 */
#include "platform/host/core/scene_time.h"

#include <gtest/gtest.h>

#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"

namespace {

struct Listener : TimeChangeCallback {
    void TimeChanged(int t) override {
        times.push_back(t);
        // Removes another listener in the middle of a round.
        if (leavesAt == t) GetCOREInterface()->UnRegisterTimeChangeCallback(next);
    }
    std::vector<int> times;
    int leavesAt = -1;
    Listener* next = nullptr;
};

void Count(void* counter, NotifyRecord*) {
    ++*static_cast<int*>(counter);
}

TEST(SceneTime, TellsOfChangesOnly) {
    Interface* core = GetCOREInterface();
    Listener first, second;
    first.next = &second;
    first.leavesAt = 480;
    core->RegisterTimeChangeCallback(&first);
    core->RegisterTimeChangeCallback(&second);
    // The second 160 changes nothing and reaches nobody. At 480 the first listener drops the
    // second before its turn, so that one has heard 160 alone.
    for (int t : {160, 160, 480}) EXPECT_EQ(core->SetTime(t), 1);
    EXPECT_EQ(first.times, (std::vector<int>{160, 480}));
    EXPECT_EQ(second.times, (std::vector<int>{160}));
    core->UnRegisterTimeChangeCallback(&first);
    core->SetTime(0);
    EXPECT_EQ(first.times.size(), 2u);
}

TEST(SceneTime, FramesAndRange) {
    Interface* core = GetCOREInterface();
    EXPECT_EQ(core->GetAnimRange(), Interval(0, 16000));
    EXPECT_EQ(TimeToString(-170), "-1");
    int rateChanges = 0, rangeChanges = 0;
    RegisterNotification(Count, &rateChanges, NOTIFY_TICKS_PER_FRAME);
    RegisterNotification(Count, &rangeChanges, NOTIFY_ANIM_RANGE);
    // 24 frames a second give 200 ticks a frame, from 4800 ticks a second. The repeated 24 and the
    // three values after it neither change the rate nor notify, hence one count.
    for (int rate : {24, 24, 0, -30, 100000}) SetFrameRate(rate);
    EXPECT_EQ(GetTicksPerFrame(), 200);
    core->SetAnimRange(Interval(-400, 400));
    core->SetAnimRange(Interval());
    EXPECT_EQ(core->GetAnimStart(), -400);
    EXPECT_EQ(rateChanges, 1);
    EXPECT_EQ(rangeChanges, 1);
    UnRegisterNotification(Count, &rateChanges);
    UnRegisterNotification(Count, &rangeChanges);

    core->SetTime(200);
    // A frame is 200 ticks: 200 goes to 400, the end of the range, then wraps to -400 and goes on
    // to -200.
    core->Play(false);
    std::vector<int> shown;
    for (int i = 0; i < 3; ++i) {
        AdvancePlayback();
        shown.push_back(core->GetTime());
    }
    EXPECT_EQ(shown, (std::vector<int>{400, -400, -200}));
    core->Stop();
    AdvancePlayback();
    EXPECT_EQ(core->GetTime(), -200);
    core->SetTime(0);
    core->SetAnimRange(Interval(0, 16000));
    SetFrameRate(30);
}

}  // namespace
