/*
 * Writes a display mode into the shared curveDisplay and then brings the tracks of all rigs into
 * line with it. Most commands go through ForEachTrack(), which runs one step on each track's curve
 * handler, tells the track's dependents and at last updates the buttons. Modes that a curve keeps
 * as copies are handed over by ApplyDisplayModes(), while a new way to count angles rebuilds
 * samples. The switches for extra tracks go to a rig instead and only redraw.
 */
#include "kavel/workbench/display_modes.h"

#include "kavel/curves/base_curve.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

template <class Apply>
void ForEachTrack(Apply apply) {
    // The step comes before the notification, so that whoever reacts to it finds the curve already
    // changed.
    for (KavSlaveControl* track : CollectControllersOfRigs()) {
        apply(*track->curveHandler);
        track->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    }
    UpdateWorkbenchButtons();
}

void Toggle(bool& mode) {
    // The reference is to a member of curveDisplay, so the flip must come first:
    // ApplyDisplayModes() reads the new value from there.
    mode = !mode;
    ForEachTrack([](TVCurveHandler& handler) { ApplyDisplayModes(*handler.controller); });
}

// The rotations stay; they are shown as other angles.
void ShowAnglesAnew() {
    ForEachTrack([](TVCurveHandler& handler) {
        TVBaseCurve* curve = handler.GetCurve();
        // Only rotation curves show angles. Samples already marked as stale are not rebuilt here.
        if (curve && curve->GetCurveType() == ROTATION_CURVE && handler.state != SAMPLES_STALE)
            curve->RebuildSamples();
    });
}

void SetPositionSpace(PositionSpace space, PositionReferenceMode mode) {
    curveDisplay.positionSpace = space;
    ForEachTrack(
        [mode](TVCurveHandler& handler) { handler.SetReferenceSpace(mode, curveDisplay.ReferenceNode()); });
}

// Any of them changes the option that they share.
template <class Switch>
void SwitchForAllRigs(Switch change) {
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    // Without a rig there is no option to change, and rigs[0] would not exist.
    if (rigs.empty()) return;
    change(*rigs[0]);
    RedrawNow();
}

}  // namespace

void ApplyDisplayModes(KavSlaveControl& track) {
    TVBaseCurve* curve = track.curveHandler->GetCurve();
    if (!curve) return;
    curve->SetShowAxes(curveDisplay.showX, curveDisplay.showY, curveDisplay.showZ);
    curve->SetDrawDuringMove(curveDisplay.drawDuringMove);
    curve->SetLayerEdit(curveDisplay.layerEdit);
}

void ToggleShowX() {
    Toggle(curveDisplay.showX);
}

void ToggleShowY() {
    Toggle(curveDisplay.showY);
}

void ToggleShowZ() {
    Toggle(curveDisplay.showZ);
}

void ToggleLayerEdit() {
    Toggle(curveDisplay.layerEdit);
}

void ToggleDrawDuringMove() {
    Toggle(curveDisplay.drawDuringMove);
}

void ToggleLimit180() {
    curveDisplay.Limit180 = !curveDisplay.Limit180;
    ShowAnglesAnew();
}

void SetCurveKind(int kind) {
    curveDisplay.curveKind = kind;
    ForEachTrack([](TVCurveHandler& handler) {
        // Only handlers that already have a curve are asked; the others don't get one through
        // this.
        if (handler.GetCurve()) handler.EnsureCurve();
    });
}

void SetRotationOrder(int order) {
    curveDisplay.rotationOrder = order;
    ShowAnglesAnew();
}

void SwitchExtraTracks() {
    SwitchForAllRigs([](KavMaster& rig) { rig.SetEnableSubAnims(!rig.GetEnableSubAnims()); });
}

void SwitchExtraTrackEdits() {
    SwitchForAllRigs([](KavMaster& rig) { rig.SetManipSubAnims(!rig.GetManipSubAnims()); });
}

void SetPositionSpaceWorld() {
    SetPositionSpace(SPACE_WORLD, POSITION_IN_WORLD);
}

void SetPositionSpaceRigRoot() {
    SetPositionSpace(SPACE_RIG_ROOT, POSITION_FROM_RIG_ROOT);
}

void SetPositionSpaceNode(INode* node) {
    // Stored before the call below, which asks curveDisplay for the reference node for each track.
    curveDisplay.referenceNode = node ? WeakReference(node) : WeakReference();
    SetPositionSpace(SPACE_NODE, POSITION_FROM_NODE);
}

void UpdateWorkbenchButtons() {
    // The callback is empty as long as nobody has set it.
    if (workbenchWindow.modesChanged) workbenchWindow.modesChanged();
}

}  // namespace kavel
