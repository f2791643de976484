// The controls of a row in the mixer window's right pane: a weight with its arrows, and the button that shows
// the row's weight curve.
#pragma once

#include "kavel/ui/held_control.h"
#include "platform/windows/handles.h"

class ICustButton;
class ISpinnerControl;

namespace kavel {

class RowControls {
  public:
    RowControls(HWND parent, int buttonText, int tooltip);
    ~RowControls();  // and its windows
    RowControls(const RowControls&) = delete;
    RowControls& operator=(const RowControls&) = delete;
    void Show(bool on);
    void Place(int y);

    HWND spinnerWindow = nullptr, editWindow = nullptr, buttonWindow = nullptr;
    HeldControl<ISpinnerControl> spinner;
    HeldControl<ICustButton> button;
    bool relativeEdit = false;  // selected keys differ: the spinner changes them all by the same amount

  private:
    bool shown = true;
    int placedAt = 0;
};

}  // namespace kavel
