// Undo of what is done to many tracks at once, and of the marks that it acted on.
#pragma once

#include <memory>

#include "platform/host/edit/hold.h"
#include "platform/host/scene/references.h"

namespace kavel {

class KavSlaveControl;
class OurBaseAnalysis;

// One step of the host's undo for the length of a block, whatever is held and accepted within.
class WorkbenchEdit {
  public:
    explicit WorkbenchEdit(int textId);
    ~WorkbenchEdit();
    WorkbenchEdit(const WorkbenchEdit&) = delete;
    WorkbenchEdit& operator=(const WorkbenchEdit&) = delete;

  private:
    int textId;
};

// Brings the marks of a track back. Its keys are the business of the rig's own record.
class FixerUndoRedo : public RestoreObj {
  public:
    explicit FixerUndoRedo(KavSlaveControl& track);  // which has marks
    ~FixerUndoRedo() override;

    void Restore(int isUndo) override;
    void Redo() override;

  private:
    void Show(const std::unique_ptr<OurBaseAnalysis>& result);

    WeakReference controller;
    std::unique_ptr<OurBaseAnalysis> undoResult, redoResult;
};

}  // namespace kavel
