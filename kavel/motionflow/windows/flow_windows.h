// What the windows of a motion flow have in common: whose flow they show, and how their commands become undo
// steps.
#pragma once

#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/command_texts.h"
#include "platform/host/edit/hold.h"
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

// After a command that changes what the active script plays.
void ShowChangedScript(MoFlow& flow);

void AddLine(HWND list, const std::string& line);
void ShowSpinnerInRange(HWND dialog, int spinner, double low, double high, double value);

// Which scripts use what is selected in the graph; empty: none does. ask: whether they may be deleted.
bool TellScriptsUsingSelection(const std::string& names, bool ask);

}  // namespace kavel
