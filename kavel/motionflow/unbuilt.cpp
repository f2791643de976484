// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/motionflow/graph_view.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/random_motion.h"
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

void MoFlow::BeginClipEdit(bool) {
    Unbuilt("MoFlow::BeginClipEdit");
}

void MoFlow::BeginGraphClipEdit(Snippet*) {
    Unbuilt("MoFlow::BeginGraphClipEdit");
}

void MoFlow::EndClipEdit(bool, bool) {
    Unbuilt("MoFlow::EndClipEdit");
}

void MoFlow::EndGraphClipEdit(bool, bool) {
    Unbuilt("MoFlow::EndGraphClipEdit");
}

void MoFlow::SetEditedClipFile(const char*) {
    Unbuilt("MoFlow::SetEditedClipFile");
}

bool MoFlow::IsEditedClipFile(const char*) {
    Unbuilt("MoFlow::IsEditedClipFile");
    return false;
}

void MoFlow::RefitClipsToFigure() {
    Unbuilt("MoFlow::RefitClipsToFigure");
}

void MoFlow::EnumAuxFiles(AssetEnumCallback&, unsigned) {
    Unbuilt("MoFlow::EnumAuxFiles");
}

void MoFlow::EditClip(Snippet&, int) {
    Unbuilt("MoFlow::EditClip");
}

bool MoFlow::WarnModifiedClips() {
    Unbuilt("WarnModifiedClips");
    return false;
}

void MoFlow::ComputeSharedAnimation() {
    Unbuilt("GlobalMoFlow::ComputeAnimation");
}

void MoFlow::TellMissingClipFiles() {
    Unbuilt("MissingClipFilesDlgProc");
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

void KavMaster::RunRandomMotionDialog(HWND parent) {
    Unbuilt("KavMaster::RunRandomMotionDialog");
}

void KavMaster::CreateRandomMotion(IParamBlock2* block, bool multiple, bool* askBeforeReplacing,
                                   const Matrix3& start, int startTime) {
    Unbuilt("KavMaster::CreateRandomMotion");
}

int KavMaster::GetRandomStartTime() {
    Unbuilt("KavMaster::GetRandomStartTime");
    return 0;
}

void KavMaster::GetRandomStartTransform(Matrix3& transform, IParamBlock2* block) {
    Unbuilt("KavMaster::GetRandomStartTransform");
}

int KavMaster::IsReadyForCrowdComputation(int mode) {
    Unbuilt("KavMaster::IsReadyForCrowdComputation");
    return 0;
}

bool KavMaster::IsTimeInLastScriptItem(int t) {
    Unbuilt("KavMaster::IsTimeInLastScriptItem");
    return false;
}

void EDAccessor::Set(Value&, ReferenceMaker*, int, int) {
    Unbuilt("EDAccessor::Set");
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

}  // namespace kavel
