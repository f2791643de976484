/*
 * Gathers an edit of many tracks into one undo step, and brings analysis marks back on undo and
 * redo. The constructor and destructor of WorkbenchEdit open and close the host's hold in mirrored
 * order, so it must live around the whole edit.
 */
#include "kavel/workbench/fixer_undo.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/workbench/analyses.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/host/base/cstr.h"

namespace kavel {

WorkbenchEdit::WorkbenchEdit(int textId) : textId(textId) {
    theHold.SuperBegin();
    theHold.Begin();
}

WorkbenchEdit::~WorkbenchEdit() {
    const CStr text = LoadResourceCStr(textId);
    theHold.Accept(text.Data());
    theHold.SuperAccept(text.Data());
}

FixerUndoRedo::FixerUndoRedo(KavSlaveControl& track)
    : controller(&track), undoResult(track.curveHandler->GetAnalysisResult()->Clone()) {}

FixerUndoRedo::~FixerUndoRedo() = default;

void FixerUndoRedo::Restore(int isUndo) {
    const auto* track = static_cast<KavSlaveControl*>(controller.Get());
    if (isUndo && track) {
        // The marks for redo are known only now, after the edit; without any, redo leaves the
        // marks alone.
        const OurBaseAnalysis* present = track->curveHandler->GetAnalysisResult();
        redoResult = present ? present->Clone() : nullptr;
    }
    Show(undoResult);
}

void FixerUndoRedo::Redo() {
    Show(redoResult);
}

void FixerUndoRedo::Show(const std::unique_ptr<OurBaseAnalysis>& result) {
    auto* track = static_cast<KavSlaveControl*>(controller.Get());
    // A clone is handed over so that the stored result can serve the next undo.
    if (track && result) track->curveHandler->SetAnalysisResult(result->Clone());
    if (workbenchWindow.marksChanged) workbenchWindow.marksChanged();
}

}  // namespace kavel
