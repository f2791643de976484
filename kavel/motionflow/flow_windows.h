// What the windows of a motion flow have in common: whose flow they show, and how their commands become undo
// steps.
#pragma once

#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/command_texts.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/references.h"
#include "platform/windows/window.h"

namespace kavel {

// The flow of a rig, which may go while a window is open.
class FlowReference {
  public:
    FlowReference() = default;
    explicit FlowReference(const MoFlow& flow);
    MoFlow* Get() const;

  private:
    WeakReference rig;
};

// One command. Unless it is accepted, what it did is taken back.
class FlowEdit {
  public:
    explicit FlowEdit(MoFlow& flow, bool keepClipMotion = false) {
        theHold.Begin();
        flow.PutUndo(keepClipMotion, 0);
    }
    ~FlowEdit() {
        if (isOpen) theHold.Cancel();
    }
    FlowEdit(const FlowEdit&) = delete;
    FlowEdit& operator=(const FlowEdit&) = delete;
    void Accept(int undoText) {
        AcceptUndo(undoText);
        isOpen = false;
    }

  private:
    bool isOpen = true;
};

// A spinner from press to release, or a typed value, is one step. The change is told whether it is final.
class SpinnerDrag {
  public:
    static bool IsSpinnerMessage(unsigned message) {
        return message == SPINNER_CHANGED || message == SPINNER_BUTTON_DOWN || message == SPINNER_BUTTON_UP;
    }

    template <class Change>
    void Handle(MoFlow& flow, unsigned message, WPARAM wParam, bool placementOnly, int undoText,
                Change change) {
        const bool isTyped = message == SPINNER_CHANGED && !isDragged;
        if (message == SPINNER_BUTTON_DOWN || isTyped) {
            theHold.Begin();
            flow.PutUndo(0, placementOnly);
        }
        if (message != SPINNER_CHANGED) isDragged = message == SPINNER_BUTTON_DOWN;
        if (message == SPINNER_BUTTON_DOWN) return;
        if (message == SPINNER_BUTTON_UP && !HIWORD(wParam)) return theHold.Cancel();
        change(!isDragged);
        if (!isDragged) AcceptUndo(undoText);
    }

    bool IsDragged() const { return isDragged; }

  private:
    bool isDragged = false;
};

// After a command that changes what the active script plays.
void ShowChangedScript(MoFlow& flow);

void AddLine(HWND list, const std::string& line);

// Which scripts use what is selected in the graph; empty: none does. ask: whether they may be deleted.
bool TellScriptsUsingSelection(const std::string& names, bool ask);

}  // namespace kavel
