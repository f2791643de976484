/*
 * Runs the picking of nodes as a command mode. StartPick leaves the callback in the one PickMode
 * and sets that mode; from then on proc turns mouse messages into calls of the callback, and
 * EndPick removes the mode. Hit tests made through PickNode end in NodeUnderMouse, where an aim
 * set by AimAt replaces the test at the mouse.
 */
#include "platform/host/base/points.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/edit/mode_state.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"

namespace {

constexpr int PICK_MODE_ID = 301;

struct AimState {
    // Kept apart from node, because aiming at null is an aim as well: no node passes then.
    bool aims = false;
    INode* node = nullptr;
    bool hit = false;
};

AimState aim;

class AimedNode : public PickNodeCallback {
  public:
    explicit AimedNode(PickNodeCallback* also) : also(also) {}
    bool Filter(INode* node) override { return node == aim.node && (!also || also->Filter(node)); }

  private:
    PickNodeCallback* also;
};

class PickMode : public CommandMode, public MouseCallBack {
  public:
    int Class() override { return CLASS_PICK; }
    int ID() override { return PICK_MODE_ID; }
    MouseCallBack* MouseProc(int* points) override {
        *points = 1;
        return this;
    }
    int ChangeFG(CommandMode*) override { return 0; }

    void EnterMode() override {
        // StartPick fills next rather than callback, so a pick that still runs keeps its callback
        // for its own ExitMode.
        callback = next;
        next = nullptr;
        if (callback) callback->EnterMode();
    }
    void ExitMode() override {
        PickModeCallback* left = callback;
        // Cleared first, so that IsPicking is already false while the callback's ExitMode runs.
        callback = nullptr;
        if (left) left->ExitMode();
    }

    int proc(HWND window, int message, int, int flags, IPoint2 mouse) override {
        switch (message) {
            case MOUSE_POINT: Click(window, flags, mouse); return 0;
            case MOUSE_PROPCLICK:
                if (callback && callback->RightClick()) GetCOREInterface()->EndPick();
                return 0;
            case MOUSE_FREEMOVE: ShowCursor(window, mouse); return 1;
            default: return 1;
        }
    }

    PickModeCallback* callback = nullptr;  // while the mode is entered
    PickModeCallback* next = nullptr;

  private:
    void Click(HWND window, int flags, IPoint2 mouse) {
        // Pick may start another pick. If it does, callback differs from picking, and the new pick
        // is left running even when Pick returns true.
        PickModeCallback* picking = callback;
        if (!picking || !picking->HitTest(window, mouse, flags)) return;
        Interface* core = GetCOREInterface();
        ViewExp* view = core->ViewOf(window);
        bool ends = picking->Pick(view);
        core->ReleaseView(view);
        // It has mostly chosen a tool itself, which ended the mode.
        if (ends && callback == picking) core->EndPick();
    }

    void ShowCursor(HWND window, IPoint2 mouse) {
        if (!callback) return;
        Interface* core = GetCOREInterface();
        bool over = core->PickNode(window, mouse, callback->Filter()) != nullptr;
        HCURSOR own = over ? callback->HitCursor() : callback->DefaultCursor();
        SetCursor(
            own ? own
                : core->HostCursor(over ? Interface::CURSOR_OVER_ITEM : Interface::CURSOR_OVER_NOTHING));
    }
};

PickMode& Mode() {
    static PickMode* mode = new PickMode;
    return *mode;
}

}  // namespace

void AimAt(INode* node) {
    aim = {true, node, false};
}

bool EndAim() {
    bool hit = aim.hit;
    aim = {};
    return hit;
}

INode* NodeUnderMouse(ViewExp* view, IPoint2 mouse, PickNodeCallback* filter) {
    int t = GetCOREInterface()->GetTime();
    if (!aim.aims) return view->HitNodes(t, HitRegion::POINT, 1, 0, &mouse, filter);
    RECT area{};
    GetClientRect(view->Window(), &area);
    // The mouse position plays no part here: in a view of 800 by 600 the rectangle runs from (0,
    // 0) to (800, 600), and the filter lets only the aimed node through.
    IPoint2 corners[] = {{area.left, area.top}, {area.right, area.bottom}};
    AimedNode aimed(filter);
    INode* node = view->HitNodes(t, HitRegion::RECTANGLE, 1, 0, corners, &aimed);
    // Stays true once set. Moving the mouse counts too, since ShowCursor comes here through
    // PickNode.
    aim.hit = aim.hit || node;
    return node;
}

bool IsPicking() {
    return Mode().callback != nullptr;
}

void Interface::StartPick(PickModeCallback* callback) {
    if (!callback) return EndPick();
    // Must come before SetMode, since EnterMode takes its callback from next.
    Mode().next = callback;
    SetMode(&Mode());
}

void Interface::EndPick() {
    RemoveMode(&Mode());
}

INode* Interface::PickNode(HWND window, IPoint2 point, PickNodeCallback* filter) {
    ViewExp* view = ViewOf(window);
    INode* node = view ? NodeUnderMouse(view, point, filter) : nullptr;
    ReleaseView(view);
    return node;
}
