// Time, animation range and playback. Time is an int of ticks. What belongs to the core interface is declared
// there; these are the free functions and the callback.
#pragma once

#include <string>

class Interval;

int GetTicksPerFrame();  // 160 at 30 frames per second; always positive
void SetFrameRate(int framesPerSecond);
std::string TimeToString(int t);  // the frame number

// Told of each change of the current time. The list may change during a call.
class TimeChangeCallback {
  public:
    virtual ~TimeChangeCallback() = default;
    virtual void TimeChanged(int t) = 0;
};

// One frame on, while playing. Called each time the host delivers waiting messages.
void AdvancePlayback();

// The times of a scene that is being opened: nobody is told until TellTime.
void RestoreSceneTime(int t, Interval range, int ticksPerFrame);
void TellTime();  // calls the time callbacks with the current time
