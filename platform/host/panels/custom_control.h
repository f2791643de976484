// Base of the host's own controls. Such a control is a window, made by a dialog template or by its class;
// code takes an interface from the window and releases it once. An interface is counted and may outlive its
// window: its calls then do nothing.
//
// Messages go to the parent after the control has changed: low word of wParam the control's id, lParam its
// window. A change by program sends nothing unless it is asked to.
#pragma once

#include <string>

#include "platform/windows/handles.h"

class CustomControl {
  public:
    CustomControl(const CustomControl&) = delete;
    CustomControl& operator=(const CustomControl&) = delete;

    HWND Window() const { return window; }  // null once the window is gone
    bool IsEnabled() const;
    void Enable(bool on = true);
    void Disable() { Enable(false); }
    std::string Text() const;
    void SetText(const char* text);

  protected:
    CustomControl() = default;
    virtual ~CustomControl() = default;
    virtual LRESULT Handle(unsigned message, WPARAM wParam, LPARAM lParam);  // 0 leaves it to the window
    virtual void Paint(HDC dc, const RECT& area);
    void Repaint() const;
    int Id() const;
    void Tell(unsigned message, int high = 0) const;  // the parent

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
