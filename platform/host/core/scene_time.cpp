/*
 * Keeps the scene's current time, animation range, frame length and playback state. Times are
 * stored in ticks; the frame length matters for showing them and for the step of playback. A
 * change of time goes through SetTime, which tells the callbacks and then redraws. Playback has no
 * timer of its own: it moves when AdvancePlayback is called.
 */
#include "platform/host/core/scene_time.h"

#include <algorithm>
#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/references.h"
#include "platform/windows/window_record.h"

namespace {

constinit int ticksPerFrame = TicksPerSecond / 30;

struct SceneTime {
    int now = 0;
    // Worked out when TheTime is first called, with the frame length of that moment.
    Interval range{0, 100 * ticksPerFrame};
    std::vector<TimeChangeCallback*> callbacks;
    bool playing = false;
    int speed = Interface::SPEED_NORMAL;
    int realTime = 0;
};

SceneTime& TheTime() {
    static SceneTime* time = new SceneTime;  // outlives every plug-in
    return *time;
}

}  // namespace

int GetTicksPerFrame() {
    return ticksPerFrame;
}

// Fields show times in frames.
static void ShowTimesAnew() {
    for (HWND window : AllWindows())
        if (ISpinnerControl* spinner = GetISpinner(window)) {
            spinner->ShowText();
            ReleaseISpinner(spinner);
        }
}

void SetFrameRate(int framesPerSecond) {
    // A rate above TicksPerSecond would give a frame of 0 ticks, by which TimeToString would
    // divide.
    if (framesPerSecond <= 0 || framesPerSecond > TicksPerSecond) return;
    int ticks = TicksPerSecond / framesPerSecond;
    if (ticks == ticksPerFrame) return;
    ticksPerFrame = ticks;
    ShowTimesAnew();
    BroadcastNotification(NOTIFY_TICKS_PER_FRAME);
}

// Takes over stored values without telling time callbacks or broadcasting. An empty range or a
// frame length out of bounds leaves the present one in force, while the time is taken in any case.
void RestoreSceneTime(int t, Interval range, int ticks) {
    SceneTime& time = TheTime();
    time.now = t;
    if (!range.IsEmpty()) time.range = range;
    if (ticks <= 0 || ticks > TicksPerSecond) return;
    ticksPerFrame = ticks;
    ShowTimesAnew();
}

void TellTime() {
    SceneTime& time = TheTime();
    const int t = time.now;
    PluginCall call;
    // Callbacks may come and go during the round: the copy keeps the loop valid, and the search
    // below skips those already removed. New ones wait for the next change.
    const std::vector<TimeChangeCallback*> called = time.callbacks;
    for (TimeChangeCallback* callback : called) {
        if (std::find(time.callbacks.begin(), time.callbacks.end(), callback) != time.callbacks.end()) {
            callback->TimeChanged(t);
        }
    }
}

// Whole frames, rounded towards zero: if a frame had 160 ticks, 400 would give "2" and -100 would
// give "0".
std::string TimeToString(int t) {
    return std::to_string(t / GetTicksPerFrame());
}

int Interface::GetTime() {
    return TheTime().now;
}

int Interface::SetTime(int t, int redraw) {
    if (TheTime().now != t) {
        TheTime().now = t;
        TellTime();
    }
    // Asks for the time again, since a callback may have set another. The redraw comes even when
    // the time was unchanged, and t is not limited to the animation range.
    if (redraw) Redraw(GetTime());
    return 1;
}

Interval Interface::GetAnimRange() {
    return TheTime().range;
}

void Interface::SetAnimRange(Interval range) {
    if (range.IsEmpty() || range == TheTime().range) return;
    // Stored before the broadcasts, so handlers that ask for the range get the new one. The
    // current time stays where it is, even if now outside.
    TheTime().range = range;
    BroadcastNotification(NOTIFY_TIME_FORMAT);
    BroadcastNotification(NOTIFY_ANIM_RANGE);
}

int Interface::GetAnimStart() {
    return TheTime().range.Start();
}
int Interface::GetAnimEnd() {
    return TheTime().range.End();
}

void Interface::RegisterTimeChangeCallback(TimeChangeCallback* callback) {
    auto& callbacks = TheTime().callbacks;
    if (callback && std::find(callbacks.begin(), callbacks.end(), callback) == callbacks.end()) {
        callbacks.push_back(callback);
    }
}

void Interface::UnRegisterTimeChangeCallback(TimeChangeCallback* callback) {
    std::erase(TheTime().callbacks, callback);
}

void Interface::ClearUndo() {
    theHold.ClearUndo();
}

void Interface::Play(bool selectedOnly) {
    TheTime().playing = true;
}
void Interface::Stop() {
    TheTime().playing = false;
}
bool Interface::IsPlaying() {
    return TheTime().playing;
}
int Interface::Speed() {
    return TheTime().speed;
}
void Interface::SetSpeed(int speed) {
    TheTime().speed = speed;
}
int Interface::RealTime() {
    return TheTime().realTime;
}
void Interface::SetRealTime(int on) {
    TheTime().realTime = on;
}

void AdvancePlayback() {
    SceneTime& time = TheTime();
    if (!time.playing) return;
    // Added in 64 bits, so a time near the largest int cannot overflow.
    int64_t next = int64_t(time.now) + GetTicksPerFrame();
    bool inside = next >= time.range.Start() && next <= time.range.End();
    // One frame per call, back to the start when the step leaves the range: with a range of 0 to
    // 16000 and 160 ticks per frame, 15840 goes to 16000, and 16000 to 0.
    GetCOREInterface()->SetTime(inside ? static_cast<int>(next) : time.range.Start());
}
