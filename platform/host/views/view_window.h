// A window of the plug-in that the host can show inside a viewport; the viewport menu offers it by name.
// Static objects, registered with the core interface by address.
#pragma once

#include <vector>

#include "platform/windows/handles.h"

class ViewWindow {
  public:
    virtual ~ViewWindow() = default;
    virtual void* GetInterface(unsigned long id) { return nullptr; }
    virtual const char* Name() = 0;
    virtual HWND Create(HWND parent, int x, int y, int width, int height) = 0;
    virtual void Destroy(HWND window) = 0;
    virtual bool MayCreate() { return true; }
    virtual int HowMany() { return -1; }  // -1 = no limit
};

const std::vector<ViewWindow*>& ViewWindows();

// Shows a registered view in place of the viewport's picture, as its menu does.
HWND OpenViewWindow(ViewWindow* window, HWND viewport);
void CloseViewWindow(HWND window);
