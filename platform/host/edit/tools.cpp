// The standard tools, and the ready-made modes that do the same to a controller's sub-objects.
#include <memory>

#include "platform/host/base/points.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/edit/drag.h"
#include "platform/host/edit/hold.h"
#include "platform/host/edit/mode_state.h"
#include "platform/host/edit/selection.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/window.h"

namespace {

constexpr int PRESS_AND_RELEASE = 2;  // points of a cycle

// A click selects, a drag goes on with what is selected: one of several things that are can only be chosen
// with the tool that drags nothing.
class ToolMouse : public MouseCallBack {
  public:
    explicit ToolMouse(int tool) : tool(tool) {}

    // Every case leaves by break, so that the view from ViewOf is given back by the one
    // ReleaseView at the end. The result is 0 after an abort or without a view, otherwise 1.
    int proc(HWND window, int message, int point, int flags, IPoint2 mouse) override {
        Interface* core = GetCOREInterface();
        ViewExp* view = core->ViewOf(window);
        if (!view) return 0;
        int goesOn = 1;
        switch (message) {
            case MOUSE_POINT:
                if (point == 0) {
                    core->ActivateView(window);
                    pressedAt = mouse;
                    // Press stands first in the condition, so it selects for the select tool too,
                    // although that tool never drags.
                    canDrag = Press(view, flags, mouse) && tool != Interface::TOOL_SELECT;
                } else if (drag) {
                    drag->Accept();
                    drag.reset();
                }
                break;
            case MOUSE_MOVE:
                if (!canDrag) break;
                // The drag is made at the first move, so a click without movement starts none and
                // its release has nothing to accept.
                if (!drag) drag = NewDrag();
                // The change is measured from the pressed point, not from the last move: pressed
                // at 10, moves to 12 and 15 give 10 to 12 and then 10 to 15.
                drag->Step(drag->ChangeFor(view, pressedAt, mouse));
                break;
            case MOUSE_ABORT:
                // Before the first move there is no drag to abort. What Press selected stays,
                // since its hold was accepted right there.
                if (drag) drag->Abort();
                drag.reset();
                goesOn = 0;
                break;
        }
        core->ReleaseView(view);
        return goesOn;
    }

  protected:
    // Selects what was pressed; false when there is nothing to drag.
    virtual bool Press(ViewExp* view, int flags, IPoint2 mouse) {
        Interface* core = GetCOREInterface();
        INode* node = NodeUnderMouse(view, mouse, nullptr);
        pressed = node;
        bool add = flags & MK_CONTROL;
        // Pressing one of several selected nodes keeps them all, so the drag takes the whole
        // group. With the select tool the press goes on below and leaves only that node selected.
        if (node && node->Selected() && !add && tool != Interface::TOOL_SELECT) return true;
        theHold.Begin();
        if (!node) {
            if (!add) core->ClearSelection();
        } else if (add && node->Selected()) {
            core->Deselect(node);
        } else {
            core->Select(node, !add);
        }
        theHold.Accept("Select");
        // The node is asked again instead of relying on the branch taken: Ctrl may have deselected
        // it, or a locked selection may have refused it.
        return node && node->Selected();
    }

    virtual std::unique_ptr<ToolDrag> NewDrag() { return std::make_unique<ToolDrag>(tool, pressed); }

    int tool;

  private:
    std::unique_ptr<ToolDrag> drag;
    const INode* pressed = nullptr;  // only compared
    IPoint2 pressedAt;
    bool canDrag = false;
};

// Holds its mouse callback by value, because MouseProc hands out a pointer to it that must stay
// valid as long as the mode does.
class ToolMode : public CommandMode {
  public:
    ToolMode(int id, int modeClass) : id(id), modeClass(modeClass), mouse(id) {}
    int Class() override { return modeClass; }
    int ID() override { return id; }
    MouseCallBack* MouseProc(int* points) override {
        *points = PRESS_AND_RELEASE;
        return &mouse;
    }
    int ChangeFG(CommandMode*) override { return 0; }
    void EnterMode() override {}
    void ExitMode() override {}

  private:
    int id;
    int modeClass;
    ToolMouse mouse;
};

// The three ready-made scaling modes share CLASS_SCALE and therefore all drag with TOOL_SCALE. An
// unlisted class gets the tool that drags nothing.
int ToolOfClass(int modeClass) {
    switch (modeClass) {
        case CLASS_MOVE: return Interface::TOOL_MOVE;
        case CLASS_ROTATE: return Interface::TOOL_ROTATE;
        case CLASS_SCALE: return Interface::TOOL_SCALE;
        default: return Interface::TOOL_SELECT;
    }
}

// Looks among the selected nodes only. If several share the controller, the one selected first is
// taken.
INode* NodeDrivenBy(Control* control) {
    for (INode* node : SelectedNodes()) {
        if (node->Controller() == control) return node;
    }
    return nullptr;
}

}  // namespace

// The first call makes all four modes, whatever the id, and later calls return the same objects,
// so callers may compare the pointers. An unknown id gives null.
CommandMode* StandardTool(int id) {
    // Never freed: a mode may be current to the very end.
    static CommandMode* move = new ToolMode(Interface::TOOL_MOVE, CLASS_MOVE);
    static CommandMode* rotate = new ToolMode(Interface::TOOL_ROTATE, CLASS_ROTATE);
    static CommandMode* scale = new ToolMode(Interface::TOOL_SCALE, CLASS_SCALE);
    static CommandMode* select = new ToolMode(Interface::TOOL_SELECT, CLASS_SELECT);
    switch (id) {
        case Interface::TOOL_MOVE: return move;
        case Interface::TOOL_ROTATE: return rotate;
        case Interface::TOOL_SCALE: return scale;
        case Interface::TOOL_SELECT: return select;
        default: return nullptr;
    }
}

// Keeps the press and drag cycle of ToolMouse but selects sub-objects through the controller's hit
// test and drags the controller instead of a node. The controller is not owned and has to stay
// valid while the mode is in use.
class ApparatusMode::Mouse : public ToolMouse {
  public:
    Mouse(Control* control, int tool) : ToolMouse(tool), control(control) {}

  protected:
    bool Press(ViewExp* view, int flags, IPoint2 mouse) override {
        INode* node = NodeDrivenBy(control);
        if (!node) return false;
        Interface* core = GetCOREInterface();
        PluginCall call;
        auto hits = [&](int hitFlags) {
            // Hits gather in the view, so each search has to start from an empty list; otherwise
            // the second would return what an earlier one found.
            view->ClearHits();
            control->HitTest(core->GetTime(), node, HitRegion::POINT, 1, hitFlags, &mouse, view);
            return view->Hits();
        };
        bool add = flags & MK_CONTROL;
        // Selected sub-objects are searched first: where a selected and an unselected one overlap,
        // the press counts for the selected one and can drag all that are selected.
        HitRecord* hit = hits(HIT_SELECTED_ONLY | HIT_STOP_AT_FIRST);
        const bool isSelected = hit != nullptr;
        if (isSelected && !add && tool != Interface::TOOL_SELECT) return true;
        if (!isSelected) hit = hits(HIT_STOP_AT_FIRST);
        theHold.Begin();
        // Without Ctrl the old sub-object selection goes even when nothing was hit, so a click
        // beside everything clears it.
        if (!add) control->ClearHits(core->Level());
        // False only when Ctrl meets a selected sub-object, which is then deselected; in that case
        // the result below is false too and no drag follows.
        const bool selects = !add || !isSelected;
        if (hit) control->SelectHits(hit, selects, false, false);
        theHold.Accept("Select");
        core->RedrawAll();
        return hit && selects;
    }

    std::unique_ptr<ToolDrag> NewDrag() override { return std::make_unique<ToolDrag>(tool, control); }

  private:
    Control* control;
};

ApparatusMode::ApparatusMode(Control* control, Interface*, int modeClass, int id)
    : modeClass(modeClass), id(id), mouse(std::make_unique<Mouse>(control, ToolOfClass(modeClass))) {}

// Defined here, where Mouse is a complete type, because the unique_ptr has to delete it.
ApparatusMode::~ApparatusMode() = default;

MouseCallBack* ApparatusMode::MouseProc(int* points) {
    *points = PRESS_AND_RELEASE;
    return mouse.get();
}

int ApparatusMode::ChangeFG(CommandMode*) {
    return 0;
}

void ApparatusMode::EnterMode() {}

void ApparatusMode::ExitMode() {}

// Ids of the ready-made modes; nobody else's mode may have them.
enum { ID_MOVE = 201, ID_ROTATE, ID_NU_SCALE, ID_U_SCALE, ID_SQUASH, ID_SELECT };

MoveCtrlApparatusCMode::MoveCtrlApparatusCMode(Control* control, Interface* ip)
    : ApparatusMode(control, ip, CLASS_MOVE, ID_MOVE) {}

RotateCtrlApparatusCMode::RotateCtrlApparatusCMode(Control* control, Interface* ip)
    : ApparatusMode(control, ip, CLASS_ROTATE, ID_ROTATE) {}

// This mode and the next two have the same class and so the same dragging; only their ids 203, 204
// and 205 tell them apart.
NUScaleCtrlApparatusCMode::NUScaleCtrlApparatusCMode(Control* control, Interface* ip)
    : ApparatusMode(control, ip, CLASS_SCALE, ID_NU_SCALE) {}

UScaleCtrlApparatusCMode::UScaleCtrlApparatusCMode(Control* control, Interface* ip)
    : ApparatusMode(control, ip, CLASS_SCALE, ID_U_SCALE) {}

SquashCtrlApparatusCMode::SquashCtrlApparatusCMode(Control* control, Interface* ip)
    : ApparatusMode(control, ip, CLASS_SCALE, ID_SQUASH) {}

SelectCtrlApparatusCMode::SelectCtrlApparatusCMode(Control* control, Interface* ip)
    : ApparatusMode(control, ip, CLASS_SELECT, ID_SELECT) {}
