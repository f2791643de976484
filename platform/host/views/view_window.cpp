#include "platform/host/views/view_window.h"

#include <algorithm>

#include "platform/host/core/core_interface.h"

namespace {

std::vector<ViewWindow*>& Registered() {
    static auto* windows = new std::vector<ViewWindow*>;  // outlives the plug-in's static objects
    return *windows;
}

}  // namespace

const std::vector<ViewWindow*>& ViewWindows() { return Registered(); }

void Interface::AddViewWindow(ViewWindow* window) {
    if (!window) return;
    RemoveViewWindow(window);
    Registered().push_back(window);
}

void Interface::RemoveViewWindow(ViewWindow* window) { std::erase(Registered(), window); }
