// Plays a short stretch of the scene through the host's own playback, and puts range, speed and selection
// back afterwards. The editors of transitions share one, whose controls stand in their dialogs.
#pragma once

#include <functional>
#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/scene/references.h"
#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

// Whether the editors draw their postures and balances in the viewports.
inline int ShowTransitionDisplay = 1;

class RangePreview {
  public:
    void Begin(Interval range, KavMaster& rig);
    void End();
    bool IsPlaying() const;   // begun, or the host plays anyway
    bool HasStopped() const;  // begun, but the user stopped the host's playback
    // These begin a preview anew that plays. What the user plays himself goes on as it is.
    void RestartWithRange(Interval range);
    void SetSpeed(int code);
    void SetRigOnly(int on);

    // The controls in an editor's dialog. What isn't theirs is answered with 0.
    void InitControls(HWND dialog);
    void ReleaseControls();
    static bool IsSpinnerId(int id);
    void OnSpinner(unsigned message, WPARAM wParam,
                   const std::function<Interval()>& range);  // that then plays
    int OnCommand(HWND dialog, int id);

    // Ticks before and after the stretch that an editor wants to show.
    int TimeBefore() const { return timeBefore; }
    int TimeAfter() const { return timeAfter; }

  private:
    template <class Change>
    void ChangeWhilePlaying(Change change);
    void SelectRigNodes();

    bool active = false;
    bool restarting = false;  // stopped by itself, and about to go on
    Interval savedRange;
    int savedSpeed = 0;
    std::vector<WeakReference> savedSelection;
    WeakReference rig;
    bool rigSelected = false;

    int speed = 1;
    int rigOnly = 0;
    int displayOption = 0;
    int timeBefore, timeAfter;
    HWND controls = nullptr;

    RangePreview();
    friend RangePreview& GetRangePreview();
};

RangePreview& GetRangePreview();  // made on first use

}  // namespace kavel
