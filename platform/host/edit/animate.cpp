/*
 * Keeps the process-wide animate switch and a stack of saved states, which AnimateScope pushes and
 * pops around a block. SetAnimating notifies when the state changes; the other setters are silent.
 */
#include "platform/host/edit/animate.h"

#include <vector>

#include "platform/host/core/notify.h"

namespace {

struct Switch {
    int on = 0;
    std::vector<int> saved;
};

Switch& TheSwitch() {
    static Switch* theSwitch = new Switch;  // outlives every plug-in
    return *theSwitch;
}

}  // namespace

int Animating() {
    return TheSwitch().on;
}
void SetAnimating(int on) {
    if (TheSwitch().on == (on != 0)) return;
    TheSwitch().on = on != 0;
    BroadcastNotification(NOTIFY_ANIMATE);
}
int IsAnimateButtonOn() {
    const Switch& s = TheSwitch();
    // The oldest saved state is the button's: with it on, an AnimateScope(false) makes Animating 0
    // while this still gives 1.
    return s.saved.empty() ? s.on : s.saved.front();
}
void AnimateOn() {
    TheSwitch().on = 1;
}
void AnimateOff() {
    TheSwitch().on = 0;
}
void SuspendAnimate() {
    TheSwitch().saved.push_back(TheSwitch().on);
}

void ResumeAnimate() {
    Switch& s = TheSwitch();
    if (s.saved.empty()) return;
    s.on = s.saved.back();
    s.saved.pop_back();
}
