// What message boxes, modal dialogs, file dialogs and context menus share: the answers that the test's user
// prepared, and the owner that waits. For the layer's own sources.
#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/windows/user.h"
#include "platform/windows/window.h"

struct DialogPlan {
    int templateId;
    std::function<void(HWND)> play;
};

struct FilePlan {
    std::vector<std::string> paths;
    int filter;
    std::function<void(HWND)> panel;
};

struct Plans {
    std::deque<int> boxes;
    std::deque<DialogPlan> dialogs;
    std::deque<FilePlan> files;
    std::deque<int> menus;
};
Plans& ThePlans();

// The next plan of a kind, if there is one.
template <class Plan>
std::optional<Plan> TakePlan(std::deque<Plan>& plans) {
    if (plans.empty()) return std::nullopt;
    std::optional<Plan> next(std::move(plans.front()));
    plans.pop_front();
    return next;
}

// Keeps the windows around an owner disabled while something modal is open, and gives the focus back.
class WaitingOwner {
  public:
    explicit WaitingOwner(HWND owner);
    ~WaitingOwner();
    WaitingOwner(const WaitingOwner&) = delete;
    WaitingOwner& operator=(const WaitingOwner&) = delete;

  private:
    HWND waiting;
    HWND focus;
};

// Makes a dialog; as a panel it lies in its parent whatever its template says.
HWND MakeDialog(HMODULE module, int templateId, HWND parent, WNDPROC procedure, LPARAM parameter,
                bool asPanel);
