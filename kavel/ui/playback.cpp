/*
 * Plays the scene's rigs as a line picture in a blocking loop, which lets the host handle its
 * messages between two drawings. RunRealTimePlayback gathers the rigs, picks one of two loops by
 * the host's real-time setting and stops playback when the loop returns. The loops and the stop
 * share one static Playback, since a message handled in between may stop playback or delete a rig;
 * each loop therefore asks GoesOn again before it draws.
 */
#include "kavel/ui/playback.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <thread>
#include <vector>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/ui/mode_buttons.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/playback_picture.h"
#include "platform/host/base/interval.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/timer.h"

namespace kavel {
namespace {

// Counts quarters of a frame, at least milliseconds.
class FrameTimer {
  public:
    // A quarter of a frame in whole milliseconds: at 30 frames a second 1000 / (4 * 30) gives 8.
    // Above 250 frames a second the division gives 0, which the lower bound turns into 1.
    FrameTimer() : period(std::max(GetTicksPerFrame() * 1000 / (4 * TicksPerSecond), 1)) {
        timeBeginPeriod(period);
        id = timeSetEvent(
            period, 1,
            [](unsigned, unsigned, std::uintptr_t timer, std::uintptr_t, std::uintptr_t) {
                // Runs on a thread of the timer's own, hence the atomic count. It is handed the
                // object's address, so the object must not be copied or moved.
                ++reinterpret_cast<FrameTimer*>(timer)->count;
            },
            reinterpret_cast<std::uintptr_t>(this), true);
    }
    ~FrameTimer() {
        if (id) timeKillEvent(id);
        timeEndPeriod(period);
    }
    FrameTimer(const FrameTimer&) = delete;
    FrameTimer& operator=(const FrameTimer&) = delete;

    bool Runs() const { return id != 0; }
    std::int64_t Ticks() const { return std::int64_t(count) * period * TicksPerSecond / 1000; }

  private:
    const int period;
    std::atomic<int> count = 0;
    unsigned id = 0;
};

struct Playback {
    bool isRunning = false;
    int time = 0;  // drawn last
    std::vector<KavMaster*> rigs;
    std::vector<WeakReference> living;  // the same: a message may delete them

    bool GoesOn() const {
        return isRunning &&
               std::all_of(living.begin(), living.end(), [](const auto& rig) { return rig.Get(); });
    }
};

Playback& GetPlayback() {
    static Playback playback;
    return playback;
}

void Show(PlaybackPicture& picture, int t) {
    GetPlayback().time = t;
    picture.Draw(GetPlayback().rigs, t);
}

// Draws as often as it can, and whatever time it is then.
void PlayByTheClock(PlaybackPicture& picture, Interval range) {
    const int start = GetCOREInterface()->GetTime(), length = range.End() - range.Start();
    const FrameTimer timer;
    while (timer.Runs() && GetPlayback().GoesOn()) {
        std::int64_t t = start + timer.Ticks();
        // With a range of 0 to 1000, a time of 1250 becomes 250. The test of the length keeps the
        // remainder from dividing by zero.
        if (t > range.End() && length > 0) t = range.Start() + (t - range.Start()) % length;
        Show(picture, int(t));
        if (!GetCOREInterface()->RunMessages()) return;
    }
}

// Draws every frame, at most one in 33 milliseconds.
void PlayEachFrame(PlaybackPicture& picture, Interval range) {
    constexpr int FRAME_MS = 33;
    int t = GetCOREInterface()->GetTime();
    // The due time moves on by a fixed step, not from the end of the drawing, so a late frame is
    // made up for: one that takes 50 ms leaves the next only 16 until its due time at 66.
    for (int due = ClockMs() + FRAME_MS; GetMotionPanel().pages[PageMain].window && GetPlayback().GoesOn();
         due += FRAME_MS) {
        Show(picture, t);
        t += GetTicksPerFrame();
        if (t > range.End()) t = range.Start();
        if (!GetCOREInterface()->RunMessages()) return;
        while (GetPlayback().isRunning && ClockMs() < due)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

}  // namespace

bool IsRealTimePlaybackRunning() {
    return GetPlayback().isRunning;
}

void RunRealTimePlayback() {
    Playback& playback = GetPlayback();
    if (playback.isRunning) return;
    playback.isRunning = true;
    playback.time = GetCOREInterface()->GetTime();
    playback.rigs = CollectSceneRigs();
    // This must come before living is filled, since StopRealTimePlayback pairs the two lists by
    // index.
    std::erase_if(playback.rigs, [](const KavMaster* rig) { return !rig->records.record; });
    playback.living.clear();
    for (KavMaster* rig : playback.rigs) playback.living.emplace_back(rig);
    UpdateModeButtons();
    PlaybackPicture picture(playback.rigs);
    const Interval range = GetCOREInterface()->GetAnimRange();
    GetCOREInterface()->RealTime() ? PlayByTheClock(picture, range) : PlayEachFrame(picture, range);
    StopRealTimePlayback();
}

void StopRealTimePlayback() {
    Playback& playback = GetPlayback();
    // RunRealTimePlayback still calls this after a message has stopped playback; that second call
    // ends here.
    if (!playback.isRunning) return;
    playback.isRunning = false;
    for (std::size_t i = 0; i < playback.rigs.size(); ++i) {
        if (!playback.living[i].Get()) continue;
        ForgetPose(*playback.rigs[i]);  // it was posed for another time
        TellCentreOfMassChanged(*playback.rigs[i]);
    }
    playback.rigs.clear();
    playback.living.clear();
    UpdateModeButtons();
    GetCOREInterface()->SetTime(RoundToFrame(playback.time));  // where the next keys are set
    GetCOREInterface()->RedrawAll();
}

}  // namespace kavel
