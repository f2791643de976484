// One of the host's own controls (a button, a field, a spinner) for as long as it is used.
#pragma once

#include <memory>

#include "platform/host/panels/custom_control.h"
#include "platform/windows/dialog.h"

namespace kavel {

// Holds nothing when the window is missing, or is a control of another kind.
template <class T>
class HeldControl {
  public:
    HeldControl() = default;
    explicit HeldControl(HWND window) : control(Take<T>(window)) {}
    HeldControl(HWND dialog, int id) : HeldControl(GetDlgItem(dialog, id)) {}
    explicit HeldControl(T* taken) : control(taken) {}  // that somebody has handed out, such as a toolbar

    explicit operator bool() const { return control != nullptr; }
    T* operator->() const { return control.get(); }
    T& operator*() const { return *control; }

  private:
    struct LetGo {
        void operator()(T* held) const { Release(held); }
    };
    std::unique_ptr<T, LetGo> control;
};

}  // namespace kavel
