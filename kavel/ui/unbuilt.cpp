// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/plugin/master/master.h"
#include "kavel/ui/move_all_dialog.h"
#include "kavel/ui/pivot_floater.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/ui/playback.h"
#include "kavel/ui/toolbar_icons.h"

namespace kavel {

void EnterPivotSelection(KavMaster&) {
    Unbuilt("EnterPivotSelection");
}

void LeavePivotSelection() {
    Unbuilt("LeavePivotSelection");
}

// The result is -1 for any node, and nothing is drawn into the view.
int DisplayPivotMarkers(KavSlaveControl&, int, INode*, ViewExp*, bool) {
    Unbuilt("DisplayPivotMarkers");
    return -1;
}

// The array is taken by reference, so a caller has to pass one of exactly MAX_PIVOTS points. With
// the result 0 no point in it has been written.
int GetPivotPositions(KavMaster&, int, Point3 (&)[MAX_PIVOTS]) {
    Unbuilt("GetPivotPositions");
    return 0;
}

// The index is 0 for any rig and limb, so it says nothing about the time or the keys.
int GetCurrentPivotIndex(KavMaster&, int) {
    Unbuilt("GetCurrentPivotIndex");
    return 0;
}

void SetLimbPivotAtCurrentTime(KavMaster&, int, int, bool) {
    Unbuilt("SetLimbPivotAtCurrentTime");
}

// The box is left as the caller passed it, so it should be initialised beforehand.
void GetPivotMarkersBox(KavSlaveControl&, Box3&) {
    Unbuilt("GetPivotMarkersBox");
}

void ReopenMoveAllDialog(KavMaster&) {
    Unbuilt("ReopenMoveAllDialog");
}

// The answer is false even after Open, as no state is kept between the two.
bool PivotFloater::IsOpen() {
    Unbuilt("PivotFloater::IsOpen");
    return false;
}

void PivotFloater::Open(KavMaster&) {
    Unbuilt("PivotFloater::Open");
}

void PivotFloater::Update(bool) {
    Unbuilt("PivotFloater::Update");
}

void PivotFloater::Close(bool) {
    Unbuilt("PivotFloater::Close");
}

void PivotFloater::ForgetPlace() {
    Unbuilt("PivotFloater::ForgetPlace");
}

void LoadToolbarIcons() {
    Unbuilt("LoadToolbarIcons");
}

void ReloadToolbarIcons(void*, NotifyRecord*) {
    Unbuilt("ReloadToolbarIcons");
}

void RunRealTimePlayback(KavMaster&) {
    Unbuilt("RunRealTimePlayback");
}

// Reports false also right after RunRealTimePlayback, so a caller that waits for the end goes on
// at once.
bool IsRealTimePlaybackRunning() {
    Unbuilt("IsRealTimePlaybackRunning");
    return false;
}

void StopRealTimePlayback() {
    Unbuilt("StopRealTimePlayback");
}

// Stays false whatever ReopenMoveAllDialog was asked to do before.
bool IsMoveAllDialogOpen() {
    Unbuilt("IsMoveAllDialogOpen");
    return false;
}

void CloseMoveAllDialog(bool) {
    Unbuilt("CloseMoveAllDialog");
}

void UpdateMoveAllDialog(KavMaster&) {
    Unbuilt("UpdateMoveAllDialog");
}

}  // namespace kavel
