/*
 * Finds the flow behind a window again and brings the open windows up to date after a change. A
 * FlowReference holds the rig weakly and asks it for its flow at every Get, so callers have to
 * test the result for null. The clip, transition and graph windows are reached through one
 * accessor each and may be showing another flow, which is why the MoFlow methods compare before
 * they close or retitle one.
 */
#include "kavel/motionflow/windows/flow_windows.h"

#include "kavel/motionflow/windows/clip_dialog.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/motionflow/windows/transition_editor.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/ui/held_control.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {

FlowReference::FlowReference(const MoFlow& flow) : rig(flow.master) {}

MoFlow* FlowReference::Get() const {
    auto* master = static_cast<KavMaster*>(rig.Get());
    return master ? master->sources.moflow.get() : nullptr;
}

void ShowChangedScript(MoFlow& flow) {
    flow.ShowChanges();
    if (flow.master) ExtendAnimRangeToMotion(*flow.master);
    RedrawNow();
}

void AddLine(HWND list, const std::string& line) {
    SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
}

void ShowSpinnerInRange(HWND dialog, int spinner, double low, double high, double value) {
    const HeldControl<ISpinnerControl> control(dialog, spinner);
    // A dialog without this spinner is left as it is.
    if (!control) return;
    control->SetRange(low, high, 0);
    control->ShowValue(value);
}

void MoFlow::CloseEditorWindows(bool post) {
    if (GetClipDialog().flow.Get() == this) CloseClipDialog(post);
    if (GetTransitionEditor().flow.Get() == this) CloseTransitionDialog(post);
    // While a clip is edited with graphEdit set, the graph stays open, as the button that ends the
    // edit is there.
    if (GetGraphWindow().flow.Get() == this && !(editing && graphEdit)) CloseGraphDialog(post);
}

// Everything that shows the flow, after it changed as a whole.
void MoFlow::RefreshDialogs() {
    if (GetFlowPage(*this)) {
        UpdateScriptCombo();
        UpdateScriptListBox(true, true);
        UpdateRolloutButtons();
        RefreshRolloutButtons();
        UpdateSharedButtonImage();
    }
    if (GetGraphWindow().flow.Get() == this) SetGraphTitle();
    UpdateGraph();
    UpdateGraphButtons();
    ShowClipAgain(*this);
    ShowTransitionAgain(*this);
}

}  // namespace kavel
