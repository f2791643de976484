// Command modes: one of them is current and gets the mouse in the viewports. The standard tools, the
// ready-made modes for sub-objects and the pick modes are command modes too. Modes belong to whoever made
// them; a mode may be deleted right after it was removed.
#pragma once

#include <memory>

#include "platform/windows/handles.h"

class Control;
class INode;
class Interface;
class ReferenceTarget;
class ViewExp;
struct IPoint2;

// Messages of a mouse cycle, which begins with a press and ends with an answer of 0 or with the last point
// that the mode asked for.
enum MouseMessage {
    MOUSE_ABORT = 0,      // right click or Escape within a cycle
    MOUSE_POINT = 1,      // point 0 button down, point 1 button up, and so on
    MOUSE_MOVE = 2,       // within a cycle
    MOUSE_INIT = 4,       // mode entered, and before each new cycle
    MOUSE_FREEMOVE = 6,   // outside a cycle
    MOUSE_PROPCLICK = 8,  // right click outside a cycle
};

class MouseCallBack {
  public:
    virtual ~MouseCallBack() = default;
    virtual int proc(HWND window, int message, int point, int flags, IPoint2 mouse) = 0;  // 1 go on, 0 end
};

enum CommandModeClass {
    CLASS_SELECT = 1,
    CLASS_MOVE = 2,
    CLASS_ROTATE = 3,
    CLASS_SCALE = 4,
    CLASS_CREATE = 9,
    CLASS_PICK = 12,
};

class CommandMode {
  public:
    virtual ~CommandMode() = default;
    virtual int Class() { return CLASS_CREATE; }
    virtual int SuperClass() { return 0; }
    virtual int ID() = 0;
    virtual MouseCallBack* MouseProc(int* points) = 0;
    virtual int ForegroundProc() { return 1; }  // without effect
    virtual int ChangeFG(CommandMode* oldMode) = 0;
    virtual void EnterMode() = 0;
    virtual void ExitMode() = 0;
};

// Told at every change of the current mode, also when the same one is set again.
class CommandModeChangedCallback {
  public:
    virtual ~CommandModeChangedCallback() = default;
    virtual void ModeChanged(CommandMode* oldMode, CommandMode* newMode) = 0;
};

// Told after a new coordinate system, axis limit or transform centre.
class AxisChangeCallback {
  public:
    virtual ~AxisChangeCallback() = default;
    virtual void proc(Interface* ip) = 0;
};

// Passes a viewport's mouse message on to the current mode; called by the viewport's window procedure.
LRESULT MouseInView(HWND view, unsigned message, WPARAM wParam, LPARAM lParam);

// Ends a running cycle as Escape does. False when none was running.
bool AbortMouseCycle();

// The modes a controller's sub-object level offers, in the order in which ActivateLevel fills them; null =
// tool not offered.
struct SubObjectModes {
    CommandMode* move = nullptr;
    CommandMode* rotate = nullptr;
    CommandMode* scale = nullptr;
    CommandMode* uniformScale = nullptr;
    CommandMode* squash = nullptr;
    CommandMode* select = nullptr;
};

// Ready-made modes that select and drag the sub-objects of a controller.
class ApparatusMode : public CommandMode {
  public:
    ApparatusMode(Control* control, Interface* ip, int modeClass, int id);
    ~ApparatusMode() override;
    int Class() override { return modeClass; }
    int ID() override { return id; }
    MouseCallBack* MouseProc(int* points) override;
    int ChangeFG(CommandMode* oldMode) override;
    void EnterMode() override;
    void ExitMode() override;

  private:
    class Mouse;

    int modeClass;
    int id;
    std::unique_ptr<Mouse> mouse;
};

class MoveCtrlApparatusCMode : public ApparatusMode {
  public:
    MoveCtrlApparatusCMode(Control* control, Interface* ip);
};

class RotateCtrlApparatusCMode : public ApparatusMode {
  public:
    RotateCtrlApparatusCMode(Control* control, Interface* ip);
};

class NUScaleCtrlApparatusCMode : public ApparatusMode {
  public:
    NUScaleCtrlApparatusCMode(Control* control, Interface* ip);
};

class UScaleCtrlApparatusCMode : public ApparatusMode {
  public:
    UScaleCtrlApparatusCMode(Control* control, Interface* ip);
};

class SquashCtrlApparatusCMode : public ApparatusMode {
  public:
    SquashCtrlApparatusCMode(Control* control, Interface* ip);
};

class SelectCtrlApparatusCMode : public ApparatusMode {
  public:
    SelectCtrlApparatusCMode(Control* control, Interface* ip);
};

// Decides which nodes a pick mode or a select dialog takes.
class PickNodeCallback {
  public:
    virtual ~PickNodeCallback() = default;
    virtual bool Filter(INode* node) = 0;
};

// A pick mode: the user clicks a node for the plug-in, which owns the callback. The host keeps no pointer to
// it after ExitMode.
class PickModeCallback {
  public:
    virtual ~PickModeCallback() = default;
    virtual void* GetInterface(unsigned long id) { return nullptr; }
    virtual bool HitTest(HWND window, IPoint2 point, int flags) = 0;  // true: Pick follows
    virtual bool Pick(ViewExp* view) = 0;                             // true ends the mode
    virtual bool AcceptsAnimatables() { return true; }
    virtual bool RightClick() { return true; }  // true ends the mode
    virtual void EnterMode() {}
    virtual void ExitMode() {}
    virtual HCURSOR DefaultCursor() { return nullptr; }  // null = the host's
    virtual HCURSOR HitCursor() { return nullptr; }
    virtual PickNodeCallback* Filter() { return nullptr; }
    virtual bool SeveralNodes() { return false; }
};

// Whether a pick mode waits for a click.
bool IsPicking();
