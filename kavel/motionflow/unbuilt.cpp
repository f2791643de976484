// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/random_motion.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

// The flow of one rig

std::vector<ScriptClip> MoFlow::GetScriptClips() const {
    Unbuilt("MoFlow::GetScriptClips");
    return {};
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

bool MoFlow::HasSelectedClip() {
    Unbuilt("MoFlow::HasSelectedClip");
    return false;
}

Interval MoFlow::GetSelectedClipRange() {
    Unbuilt("MoFlow::GetSelectedClipRange");
    return Interval(0, 0);
}

void MoFlow::EnumAuxFiles(AssetEnumCallback&, unsigned) {
    Unbuilt("MoFlow::EnumAuxFiles");
}

int MoFlow::GetStartFrame() {
    Unbuilt("MoFlow::GetStartFrame");
    return 0;
}

int MoFlow::GetEndFrame() {
    Unbuilt("MoFlow::GetEndFrame");
    return 0;
}

const char* MoFlow::GetClipNameAt(int) {
    Unbuilt("MoFlow::GetClipNameAt");
    return "";
}

void MoFlow::UpdateGraphTitleAfterRename() {
    Unbuilt("MoFlow::UpdateGraphTitleAfterRename");
}

void MoFlow::CloseEditorWindows(bool) {
    Unbuilt("MoFlow::CloseEditorWindows");
}

void MoFlow::TimeChanged(int) {
    Unbuilt("MoFlow::TimeChanged");
}

void MoFlow::ScrollScriptListToTime(int) {
    Unbuilt("MoFlow::ScrollScriptListToTime");
}

int MoFlow::GetDeleteKeyRequest() {
    Unbuilt("MoFlow::GetDeleteKeyRequest");
    return 0;
}

void MoFlow::DeleteSelection() {
    Unbuilt("MoFlow::DeleteSelection");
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

void RemoveAllSharedMoFlows() {
    Unbuilt("RemoveAllSharedMoFlows");
}

void FinishMergedSharedFlows() {
    Unbuilt("FinishMergedSharedFlows");
}

void MoFlow::EvaluateScriptAtTime(SkeletonRecord&, int) {
    Unbuilt("MoFlow::EvaluateScriptAtTime");
}

bool MoFlow::HasActiveScript() const {
    Unbuilt("MoFlow::HasActiveScript");
    return false;
}

void MoFlow::MoveScriptStart(const Point3&) {
    Unbuilt("MoFlow::MoveScriptStart");
}

void MoFlow::TurnScriptStart(float) {
    Unbuilt("MoFlow::TurnScriptStart");
}

void MoFlow::PutUndo(bool, bool) {
    Unbuilt("IMoFlow::PutUndo");
}

int MoFlow::NumSnippets() {
    Unbuilt("IMoFlow::NumSnippets");
    return 0;
}

int MoFlow::NumScripts() {
    Unbuilt("IMoFlow::NumScripts");
    return 0;
}

void MoFlow::DeleteAllScripts() {
    Unbuilt("IMoFlow::DeleteAllScripts");
}

int MoFlow::LoadSnippetFiles(bool, int, bool) {
    Unbuilt("IMoFlow::LoadSnippetFiles");
    return 0;
}

void MoFlow::SaveToScene(ISave&) {
    Unbuilt("MoFlow::SaveToScene");
}

bool MoFlow::LoadSceneChunk(ILoad&) {
    Unbuilt("MoFlow::LoadSceneChunk");
    return false;
}

int ConvertOldSharedMoFlowList() {
    Unbuilt("ConvertOldSharedMoFlowList");
    return 0;
}

int RepairSharedMoFlowsAfterLoad() {
    Unbuilt("RepairSharedMoFlowsAfterLoad");
    return 0;
}

void MoFlow::RefitClipsToFigure() {
    Unbuilt("MoFlow::RefitClipsToFigure");
}

void CheckSharedFigure(KavMaster&) {
    Unbuilt("CheckSharedFigure");
}

}  // namespace kavel
