// What all rigs must know about the notification or edit in hand.
#pragma once

#include <utility>

namespace kavel {

struct NotificationState {
    int notifying = 0;  // a transform is being set, or the host is being told: rigs ignore their own messages
    int mouseCycleStarted = 0;
    int solvingWaits =
        0;  // keys that hold on to objects stay as they are: the host reads a scene, or saves one
};

inline NotificationState notificationState;

class SolvingWaits {
  public:
    SolvingWaits() : before(std::exchange(notificationState.solvingWaits, 1)) {}
    ~SolvingWaits() { notificationState.solvingWaits = before; }
    SolvingWaits(const SolvingWaits&) = delete;
    SolvingWaits& operator=(const SolvingWaits&) = delete;

  private:
    const int before;
};

}  // namespace kavel
