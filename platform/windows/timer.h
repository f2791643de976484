// The clock and the periodic timer. There is one thread: timers run in ProcessMessages.
#pragma once

#include <cstdint>

// Milliseconds of real time.
int ClockMs();
// From now on time moves only by this step at each reading; 0 returns to real time.
void StepClockMs(int step);

using TimerProcedure = void (*)(unsigned id, unsigned message, std::uintptr_t user, std::uintptr_t,
                                std::uintptr_t);

// Calls the procedure after each delay, or once. Answers an id, 0 on failure.
unsigned timeSetEvent(int delay, int resolution, TimerProcedure procedure, std::uintptr_t user,
                      bool periodic);
// No call follows it.
int timeKillEvent(unsigned id);
inline int timeBeginPeriod(int) {
    return 0;
}  // one resolution serves all
inline int timeEndPeriod(int) {
    return 0;
}

// One call for each period that has passed.
void RunTimers();
