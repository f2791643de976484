// Small services for dialogs.
#pragma once

#include "platform/host/panels/host_dialogs.h"
#include "platform/windows/handles.h"

class CustomControl;

namespace kavel {

// Moves a floating window next to the mouse pointer, and keeps it on the screen.
void PlaceWindowNearCursor(HWND window);
// Puts it below the pointer, or above where there is no room below.
void PlaceWindowBelowCursor(HWND window);

// A list that drops down becomes as high as its entries need.
void FitDropList(HWND list);

// At once, or once what is being done now is done.
void CloseDialog(HWND dialog, bool post);

// Typing into a list runs no shortcuts: `focused` and `left` are the notifications of its kind.
void SwitchAccelerators(int notification, int focused, int left);

// Shows the wait cursor as long as it lives.
class WaitCursor {
  public:
    explicit WaitCursor(bool show = true);
    ~WaitCursor();
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;

  private:
    bool shown;
    HCURSOR former = nullptr;
};

// Enables or disables a host control only when that changes something, so that it is not drawn in vain.
void SetCustomControlEnabled(CustomControl* control, int enable);

// The select-by-name dialog with this plug-in's texts, loaded when the dialog first asks for them.
class SelectObjectsInTAVO : public HitByNameDlgCallback {
  public:
    const char* Title() override;
    const char* ButtonText() override;

  private:
    void LoadStrings();

    char title[32] = "";
    char buttonText[32] = "";
};

}  // namespace kavel
