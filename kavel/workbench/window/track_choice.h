// Which tracks a page works on, and over what time.
#pragma once

#include <optional>
#include <vector>

#include "platform/host/base/interval.h"
#include "platform/windows/handles.h"

namespace kavel {

class KavSlaveControl;

struct TrackChoice {
    int trackScope = 0;                 // 0 those that are shown, 1 all that are listed
    int rangeMode = 0;                  // 0 the keys of each track, 1 the animation range, 2 the frames below
    int firstFrame = 0, lastFrame = 0;  // the animation range whenever the window opens

    std::vector<KavSlaveControl*> Tracks() const;  // none while none is shown
    std::optional<Interval> Range() const;         // none: the keys of each track
};

void OpenTrackChoice(HWND page, TrackChoice& choice);
void ShowTrackChoice(HWND page, TrackChoice& choice);
// What the user did to its controls. False for any other message.
bool ChangeTrackChoice(HWND page, TrackChoice& choice, unsigned message, WPARAM wParam);

}  // namespace kavel
