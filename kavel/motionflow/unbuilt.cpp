// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/motionflow/flow_page.h"
#include "kavel/motionflow/graph_view.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

// Clips and transitions.

void Transition::UpdateUI(bool) {
    Unbuilt("Transition::UpdateUI");
}

void Snippet::UpdateUI() {
    Unbuilt("Snippet::UpdateUI");
}

// The flow of one rig.

ClipList& MoFlow::Clips() {
    if (sharedFlow) Unbuilt("GlobalMoFlow::clips");
    return ownClips;
}

void MoFlow::UpdateGraph() {
    Unbuilt("IMoFlow::UpdateGraph");
}

void MoFlow::RefreshDialogs() {
    Unbuilt("IMoFlow::RefreshDialogs");
}

void MoFlow::ComputeSharedAnimation() {
    Unbuilt("GlobalMoFlow::ComputeAnimation");
}

void MoFlow::RecomputeScriptAnimationAt(int) {
    Unbuilt("MoFlow::RecomputeScriptAnimationAt");
}

void MoFlow::UpdateScriptListBox(bool, bool) {
    Unbuilt("MoFlow::UpdateScriptListBox");
}

void MoFlow::UpdateScriptCombo() {
    Unbuilt("MoFlow::UpdateScriptCombo");
}

void MoFlow::UpdateRolloutButtons() {
    Unbuilt("MoFlow::UpdateRolloutButtons");
}

void MoFlow::RefreshRolloutButtons() {
    Unbuilt("MoFlow::RefreshRolloutButtons");
}

void MoFlow::UpdateSharedButtonImage() {
    Unbuilt("MoFlow::UpdateSharedButtonImage");
}

void MoFlow::UpdateGraphButtons() {
    Unbuilt("MoFlow::UpdateGraphButtons");
}

void MoFlow::UpdateGraphTitleAfterRename() {
    Unbuilt("MoFlow::UpdateGraphTitleAfterRename");
}

void MoFlow::DropClipboardOfSelectedClips() {
    Unbuilt("MoFlow::DropClipboardOfSelectedClips");
}

void MoFlow::CloseEditorWindows(bool) {
    Unbuilt("MoFlow::CloseEditorWindows");
}

void MoFlow::UpdateGhosts(int) {
    Unbuilt("MoFlow::UpdateGhosts");
}

int MoFlow::DrawTransitionGhosts(int, ViewExp*) {
    Unbuilt("MoFlow::DrawTransitionGhosts");
    return 0;
}

void MoFlow::GetTransitionGhostBounds(Box3&) {
    Unbuilt("MoFlow::GetTransitionGhostBounds");
}

Script* MoFlow::PickScript(HWND) {
    Unbuilt("MoFlow::PickScript");
    return nullptr;
}

int MoFlow::ValidateTransition(const Transition&, bool) {
    Unbuilt("MoFlow::ValidateTransition");
    return 1;
}

void MoFlow::ScrollScriptListToTime(int) {
    Unbuilt("MoFlow::ScrollScriptListToTime");
}

int MoFlow::UpdateDeleteKeyState() {
    Unbuilt("MoFlow::UpdateDeleteKeyState");
    return 0;
}

void MoFlow::DeleteGraphSelection() {
    Unbuilt("MoFlow::DeleteGraphSelection");
}

bool MoFlow::GetTransitionScriptRange(Interval&) {
    Unbuilt("MoFlow::GetTransitionScriptRange");
    return false;
}

// Random motion and crowds.

int KavMaster::IsReadyForCrowdComputation(int mode) {
    Unbuilt("KavMaster::IsReadyForCrowdComputation");
    return 0;
}

bool KavMaster::IsTimeInLastScriptItem(int t) {
    Unbuilt("KavMaster::IsTimeInLastScriptItem");
    return false;
}

void UpdateMotionFlowGraph() {
    Unbuilt("UpdateMotionFlowGraph");
}

void RemoveAllSharedMoFlows() {
    Unbuilt("RemoveAllSharedMoFlows");
}

void FinishMergedSharedFlows() {
    Unbuilt("FinishMergedSharedFlows");
}

int ConvertOldSharedMoFlowList() {
    Unbuilt("ConvertOldSharedMoFlowList");
    return 0;
}

int RepairSharedMoFlowsAfterLoad() {
    Unbuilt("RepairSharedMoFlowsAfterLoad");
    return 0;
}

void CheckSharedFigure(KavMaster&) {
    Unbuilt("CheckSharedFigure");
}

LRESULT MotionFlowRolloutProc(HWND, unsigned, WPARAM, LPARAM) {
    Unbuilt("MotionFlowRolloutProc");
    return 0;
}

}  // namespace kavel
