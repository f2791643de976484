#include "platform/host/views/view_window.h"

#include <algorithm>
#include <string>

#include "platform/host/core/core_interface.h"
#include "platform/host/scene/references.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/modal.h"
#include "platform/windows/window.h"

namespace {

struct Opened {
    ViewWindow* maker;
    HWND window;
};

struct ViewWindowState {
    std::vector<ViewWindow*> registered;
    std::vector<Opened> opened;
    HWND active = nullptr;  // a plug-in window that is active in place of the viewport
};

ViewWindowState& State() {
    static auto* state = new ViewWindowState;  // outlives the plug-in's static objects
    return *state;
}

std::vector<Opened>& OpenedWindows() {
    std::vector<Opened>& opened = State().opened;
    std::erase_if(opened, [](const Opened& one) { return !IsWindow(one.window); });
    return opened;
}

}  // namespace

const std::vector<ViewWindow*>& ViewWindows() {
    return State().registered;
}

HWND OpenViewWindow(ViewWindow* window, HWND viewport) {
    std::vector<Opened>& opened = OpenedWindows();
    RECT area{};
    if (!window || !GetClientRect(viewport, &area)) return nullptr;
    auto same =
        std::count_if(opened.begin(), opened.end(), [&](const Opened& one) { return one.maker == window; });
    PluginCall call;
    if ((window->HowMany() >= 0 && same >= window->HowMany()) || !window->MayCreate()) return nullptr;
    HWND made = window->Create(viewport, 0, 0, area.right, area.bottom);
    if (made) opened.push_back({window, made});
    return made;
}

void CloseViewWindow(HWND window) {
    std::vector<Opened>& opened = OpenedWindows();
    auto found =
        std::find_if(opened.begin(), opened.end(), [&](const Opened& one) { return one.window == window; });
    if (found == opened.end()) return;
    ViewWindow* maker = found->maker;
    opened.erase(found);
    PluginCall call;
    maker->Destroy(window);
}

void Interface::AddViewWindow(ViewWindow* window) {
    if (!window) return;
    RemoveViewWindow(window);
    State().registered.push_back(window);
}

void Interface::RemoveViewWindow(ViewWindow* window) {
    std::erase(State().registered, window);
}

// There is one viewport: only a plug-in window can have been active in its place.
int Interface::ActivateView(HWND window) {
    HWND active = State().active;
    if (!ViewOf(window)) return 0;
    State().active = nullptr;
    return IsWindow(active) ? 1 : 0;
}

void Interface::ActivateViewWindow(HWND window) {
    State().active = window;
}

// The menu of a viewport, or of the plug-in window that lies in it. Its commands are the registered views,
// counted from 1; the chosen one takes the place of what is there.
void Interface::ShowViewMenu(HWND window, POINT) {
    const std::vector<ViewWindow*>& views = State().registered;
    std::string names;
    for (ViewWindow* view : views) names += std::string(view->Name()) + "\n";
    int chosen = TakePlan(ThePlans().menus).value_or(-1);
    if (chosen < 1 || chosen > int(views.size())) chosen = -1;
    User::log.push_back({Shown::Menu, 0, "", names, chosen});
    if (chosen < 0) return;
    CloseViewWindow(window);
    ViewExp* view = ActiveView();
    OpenViewWindow(views[chosen - 1], view->Window());
    ReleaseView(view);
}
