// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mocap/capture_display.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/master_descriptor.h"

namespace kavel {

// The sections of the structure pages.

void KavMaster::LayoutStructureSections() {
    Unbuilt("KavMaster::LayoutStructureSections");
}

void KavMaster::OnTwistSpinner(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    Unbuilt("KavMaster::OnTwistSpinner");
}

// The parameter is a reference to an array of exactly 400 ints, so an array of another length or a
// plain pointer does not compile. Changing the number means changing the arrays of the callers
// with it.
void KavMaster::GetExistingParts(int (&present)[400]) {
    Unbuilt("KavMaster::GetExistingParts");
}

// The Xtras panel.

void KavMaster::InitXtrasPanel(HWND window) {
    Unbuilt("KavMaster::InitXtrasPanel");
}

void KavMaster::EnableXtrasPanel(HWND window) {
    Unbuilt("KavMaster::EnableXtrasPanel");
}

void KavMaster::XtrasPanelCommand(HWND window, WPARAM wParam, LPARAM lParam) {
    Unbuilt("KavMaster::XtrasPanelCommand");
}

void KavMaster::FillXtraListBox() {
    Unbuilt("KavMaster::FillXtraListBox");
}

void KavMaster::UpdateXtraControls() {
    Unbuilt("KavMaster::UpdateXtraControls");
}

void KavMaster::UpdateXtraCreateButtons() {
    Unbuilt("KavMaster::UpdateXtraCreateButtons");
}

void KavMaster::SyncXtraListFromScene() {
    Unbuilt("KavMaster::SyncXtraListFromScene");
}

void KavMaster::SelectXtraNodesInScene() {
    Unbuilt("KavMaster::SelectXtraNodesInScene");
}

void KavMaster::CreateXtraFromPanel(HWND window, int links) {
    Unbuilt("KavMaster::CreateXtraFromPanel");
}

void KavMaster::CreateOppositesFromPanel(HWND window) {
    Unbuilt("KavMaster::CreateOppositesFromPanel");
}

void KavMaster::DeleteSelectedXtras(HWND window) {
    Unbuilt("KavMaster::DeleteSelectedXtras");
}

void KavMaster::RenameCurrentXtra(HWND window) {
    Unbuilt("KavMaster::RenameCurrentXtra");
}

void KavMaster::AttachSelectedXtras(INode* node) {
    Unbuilt("KavMaster::AttachSelectedXtras");
}

// Drawing in the viewports.

int KavMaster::DrawRigExtras(int t, ViewExp* view, unsigned flags) {
    Unbuilt("KavMaster::DrawRigExtras");
    // The results of the three sources are gathered, so one source that drew nothing does not hide
    // that another did.
    int drawn = sources.moflow->DrawTransitionGhosts(t, view);
    // The figure from motion capture is drawn only while displayBuffer is set. GetNodeWorldBox
    // tests the same flag, and the two must stay alike, or the figure would be drawn outside the
    // box reported for it.
    if (display.displayBuffer) drawn |= DrawCaptureFigure(t, *view);
    // The mixer's call stands left of the || on purpose: with the operands swapped, a nonzero
    // drawn would skip it and its ghosts would not appear. The || also turns the result into 0 or
    // 1, whatever bits drawn held.
    return sources.mixer->DisplayTransitionGhosts(t, *view) || drawn;
}

int KavMaster::DrawNodeExtras(int part, int link, int t, INode* node, ViewExp* view, unsigned flags,
                              bool hitTest, bool* hit) {
    Unbuilt("KavMaster::DrawNodeExtras");
    return 0;
}

int KavMaster::DrawLimbPivotMarker(int part, int t, INode* node, ViewExp* view, unsigned flags) {
    Unbuilt("KavMaster::DrawLimbPivotMarker");
    return 0;
}

int KavMaster::DrawLegStateLabel(int part, int link, ViewExp* view, Box3* box) {
    Unbuilt("KavMaster::DrawLegStateLabel");
    return 0;
}

int KavMaster::GetNodeWorldBox(int part, int link, int t, INode* node, ViewExp* view, Box3& box) {
    Unbuilt("KavMaster::GetNodeWorldBox");
    // Ghosts belong to the rig as a whole, so only the node of part Horizontal takes them into its
    // box. For other parts the box stays as it was passed in.
    if (part == part::Horizontal) sources.moflow->GetTransitionGhostBounds(box);
    // This grows the box further and does not replace it, so it comes after the ghosts' bounds.
    // The box goes back through the reference; the returned 0 does not tell whether it grew.
    if (part == part::Horizontal && display.displayBuffer) GrowBoxByCaptureFigure(t, box);
    return 0;
}

int KavMaster::DrawLayerGhosts(int t, ViewExp* view, unsigned flags) {
    Unbuilt("KavMaster::DrawLayerGhosts");
    return 0;
}

void KavMaster::DrawLayerGhost(SkeletonRecord& layer, ViewExp* view, GraphicsWindow* window,
                               const Matrix3& world, int t, const Point3& colour) {
    Unbuilt("KavMaster::DrawLayerGhost");
}

void KavMaster::GetLayerGhostsBox(int t, INode* node, ViewExp* view, Box3& box) {
    Unbuilt("KavMaster::GetLayerGhostsBox");
}

}  // namespace kavel
