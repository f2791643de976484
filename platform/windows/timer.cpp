/*
 * Keeps a millisecond clock and a table of timers that share one Clock. ClockMs reads it in real
 * or stepped mode, timeSetEvent files a timer under its due time, and RunTimers calls the
 * procedures that are due. In stepped mode each reading moves the clock, so the number of readings
 * matters.
 */
#include "platform/windows/timer.h"

#include <chrono>
#include <map>

namespace {

struct Timer {
    int delay;
    std::int64_t due;
    TimerProcedure procedure;
    std::uintptr_t user;
    bool periodic;
};

struct Clock {
    int step = 0;
    std::int64_t stepped = 0;
    std::int64_t offset = 0;  // keeps time from running backwards when real time returns
    unsigned lastId = 0;
    std::map<unsigned, Timer> timers;
};

Clock& TheClock() {
    static Clock& clock = *new Clock;
    return clock;
}

std::int64_t RealMs() {
    using namespace std::chrono;
    static const steady_clock::time_point start = steady_clock::now();
    return duration_cast<milliseconds>(steady_clock::now() - start).count();
}

}  // namespace

int ClockMs() {
    Clock& clock = TheClock();
    if (clock.step) return static_cast<int>(clock.stepped += clock.step);
    return static_cast<int>(RealMs() + clock.offset);
}

// Both modes go on from the present time. If the steps reached 1030 while real time is 1005, the
// offset becomes 25 and the next real reading is 1030.
void StepClockMs(int step) {
    Clock& clock = TheClock();
    std::int64_t now = clock.step ? clock.stepped : RealMs() + clock.offset;
    clock.step = step;
    clock.stepped = now;
    clock.offset = now - RealMs();
}

unsigned timeSetEvent(int delay, int, TimerProcedure procedure, std::uintptr_t user, bool periodic) {
    if (delay < 1 || !procedure) return 0;
    Clock& clock = TheClock();
    clock.timers[++clock.lastId] = {delay, ClockMs() + delay, procedure, user, periodic};
    return clock.lastId;
}

int timeKillEvent(unsigned id) {
    return TheClock().timers.erase(id) ? 0 : 97;
}  // 97: no such timer

void RunTimers() {
    Clock& clock = TheClock();
    if (clock.timers.empty()) return;
    // Read once: a reading per timer would move a stepped clock within the pass.
    const int now = ClockMs();
    // A procedure may start and stop any timer, its own too.
    for (auto next = clock.timers.begin(); next != clock.timers.end();) {
        const unsigned id = next->first;
        // A copy, because the procedure may erase the entry.
        const Timer timer = next->second;
        if (timer.due > now) {
            ++next;
            continue;
        }
        if (timer.periodic)
            next->second.due += timer.delay;
        else
            clock.timers.erase(next);
        timer.procedure(id, 0, timer.user, 0, 0);
        // Finds the same timer again while it is behind: with delay 10, due 100 and now 125 it is
        // called three times, then waits for 130.
        next = clock.timers.lower_bound(id);
    }
}
