// Whether setting a value makes a key. Free functions: one switch serves the whole process.
#pragma once

int Animating();
void SetAnimating(int on);  // the user's button
int IsAnimateButtonOn();    // also while somebody has set the switch for himself

// Saves the state; ResumeAnimate puts it back. Nested to any depth.
void SuspendAnimate();
void ResumeAnimate();
void AnimateOn();
void AnimateOff();

// Sets the switch for the length of a block.
class AnimateScope {
  public:
    explicit AnimateScope(bool on) {
        SuspendAnimate();
        on ? AnimateOn() : AnimateOff();
    }
    ~AnimateScope() { ResumeAnimate(); }
    AnimateScope(const AnimateScope&) = delete;
    AnimateScope& operator=(const AnimateScope&) = delete;
};
