// Base of the host's own controls. Such a control is a window, made by a dialog template or by its class; code takes
// an interface from the window and releases it once. An interface is counted and may outlive its window: its calls
// then do nothing.
//
// Messages go to the parent after the control has changed. A change by program sends nothing unless it is asked to.
#pragma once

#include "platform/windows/handles.h"

class CustomControl {
  public:
    CustomControl(const CustomControl&) = delete;
    CustomControl& operator=(const CustomControl&) = delete;

    HWND Window() const { return window; }  // null once the window is gone
    bool IsEnabled() const;
    void Enable(bool on = true);
    void Disable() { Enable(false); }

  protected:
    CustomControl() = default;
    virtual ~CustomControl() = default;
    virtual LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam);
    virtual void Paint(HDC dc, const RECT& area);
    void Repaint() const;
    void Tell(unsigned message, int high = 0) const;  // to the parent: low word the id, lParam the window

  private:
    friend CustomControl* TakeControl(HWND window);
    friend void Release(CustomControl* control);
    friend LRESULT CustomControlProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);

    HWND window = nullptr;
    int uses = 0;
};

// Null for a missing window and for one that is no such control.
CustomControl* TakeControl(HWND window);

void Release(CustomControl* control);

// Null also for a control of another kind.
template <class T>
T* Take(HWND window) {
    CustomControl* control = TakeControl(window);
    T* wanted = dynamic_cast<T*>(control);
    if (!wanted) Release(control);
    return wanted;
}
