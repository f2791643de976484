// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/shared_flows.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

// The flow of one rig.

ClipList& MoFlow::Clips() {
    if (sharedFlow) Unbuilt("GlobalMoFlow::clips");
    return ownClips;
}

void MoFlow::ComputeSharedAnimation() {
    Unbuilt("GlobalMoFlow::ComputeAnimation");
}

void MoFlow::RecomputeScriptAnimationAt(int) {
    Unbuilt("MoFlow::RecomputeScriptAnimationAt");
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

void ShowSharedMoFlowDialog(HWND, KavMaster&) {
    Unbuilt("ShowSharedMoFlowDialog");
}

std::string GlobalMoFlow::GetName() const {
    Unbuilt("GlobalMoFlow::GetName");
    return "";
}

void GlobalMoFlow::RemoveParticipant(KavMaster&) {
    Unbuilt("GlobalMoFlow::RemoveParticipant");
}

void GlobalMoFlow::DeleteGraphSelection() {
    Unbuilt("GlobalMoFlow::DeleteGraphSelection");
}

void GlobalMoFlow::ReportScriptsUsingSelection() {
    Unbuilt("GlobalMoFlow::ReportScriptsUsingSelection");
}

void GlobalMoFlow::PutUndo(int) {
    Unbuilt("GlobalMoFlow::PutUndo");
}

}  // namespace kavel
