// What all rigs must know about the notification or edit in hand.
#pragma once

namespace kavel {

struct NotificationState {
    int notifying = 0;  // a transform is being set, or the host is being told: rigs ignore their own messages
    int mouseCycleStarted = 0;
    int solvingWaits =
        0;  // keys that hold on to objects stay as they are: the host reads a scene, or saves one
    int newScene = 0;      // from before the new scene until it has started
};

inline NotificationState notificationState;

}  // namespace kavel
