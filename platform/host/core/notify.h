// Notifications of the host to whoever registered, in order of registration. Handlers may come and go during
// a broadcast: a removed one is not called any more, a new one waits for the next.
#pragma once

enum NotifyCode : int {
    NOTIFY_TIME_FORMAT = 1,      // time format or animation range changed; sent with NOTIFY_ANIM_RANGE
    NOTIFY_TICKS_PER_FRAME = 2,  // changed
    NOTIFY_BEFORE_RESET = 5,     // "before" codes come while the old scene is whole
    NOTIFY_AFTER_RESET = 6,
    NOTIFY_BEFORE_NEW = 7,
    NOTIFY_AFTER_NEW = 8,
    NOTIFY_BEFORE_OPEN = 9,  // the call parameter points to an int, 0 = scene
    NOTIFY_AFTER_OPEN = 10,
    NOTIFY_BEFORE_MERGE = 11,
    NOTIFY_AFTER_MERGE = 12,
    NOTIFY_BEFORE_SAVE = 13,
    NOTIFY_SELECTION = 18,  // node selection changed
    NOTIFY_HOST_CLOSING = 73,
    NOTIFY_HOST_READY = 80,
    NOTIFY_PANEL_SELECTION = 83,  // panel rebuilt for another selection or task; sent with NOTIFY_PANEL_TASK
    NOTIFY_PANEL_TASK = 84,
    NOTIFY_ICONS = 85,        // icons must be reloaded
    NOTIFY_AFTER_CLONE = 97,  // host-object mixers take up their tracks again
    NOTIFY_ANIM_RANGE = 112,
    NOTIFY_BEFORE_CLONE = 165,  // host-object mixers leave their tracks alone
    NOTIFY_NODE_RENAMED = 190,  // a track's name may have changed
    NOTIFY_ANIMATE = 200,       // the user has pressed the animate button
};

struct NotifyRecord {
    int code;
    void* callParameter;
};

using NotifyHandler = void (*)(void* parameter, NotifyRecord* record);

// One handler may serve many codes and parameters.
void RegisterNotification(NotifyHandler handler, void* parameter, int code);
void UnRegisterNotification(NotifyHandler handler, void* parameter);  // all codes
void UnRegisterNotification(NotifyHandler handler, void* parameter, int code);

void BroadcastNotification(int code, void* callParameter = nullptr);
