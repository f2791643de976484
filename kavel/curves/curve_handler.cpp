/*
 * Stands between the host's curve editor and the curve object of one track. Painting and asking
 * for extents first make sure that the curve fits what the workbench shows, and try to make
 * another if it does not. The other requests go to the curve that is there; without one they do
 * nothing or answer that there is none. The handler also keeps the ghost, the analysis result, the
 * stale times and the node that places are measured from.
 */
#include "kavel/curves/curve_handler.h"

#include <utility>

#include "kavel/curves/base_curve.h"
#include "kavel/curves/curve_factory.h"
#include "kavel/curves/curve_sampling.h"
#include "kavel/curves/curve_texts.h"
#include "kavel/curves/ghost_curves.h"
#include "kavel/curves/shown_values.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/analyses.h"
#include "kavel/workbench/curve_display.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int DRAWN = 1;

// Undo keeps deleted nodes.
INode* InScene(const WeakReference& reference) {
    auto* node = static_cast<INode*>(reference.Get());
    return node && node->InScene() ? node : nullptr;
}

bool IsCentreOfMassTrack(int part) {
    return part == part::Turn || IsComPositionPart(part);
}

}  // namespace

TVCurveHandler::TVCurveHandler(KavSlaveControl* controller) {
    RestoreReference(0, controller);  // no undo record: it belongs to the controller from the start
}

TVCurveHandler::~TVCurveHandler() {
    DeleteAllRefsFromMe();
}

// ---- The curve.

bool TVCurveHandler::IsCurveValidForMode() const {
    // Compares the display with what was noted when the curve was made. A track that got no curve
    // is not valid either, so EnsureCurve tries again for it whenever it is called.
    return curve && controller && shown.curveKind == curveDisplay.curveKind &&
           shown.isEuler == IsEulerCurveTrack(*controller);
}

void TVCurveHandler::EnsureCurve() {
    if (!controller || IsCurveValidForMode()) return;
    // The old curve goes first: CreateCurve may return without setting another, and a curve of the
    // wrong kind must not stay.
    curve.reset();
    DeleteGhostCurve();
    CreateCurve(*controller);
}

void TVCurveHandler::SetCurve(std::unique_ptr<TVBaseCurve> made) {
    DeleteGhostCurve();
    curve = std::move(made);
    // Null just removes the curve. What was noted in shown may then stay as it is, because
    // IsCurveValidForMode asks for a curve first.
    if (!curve || !controller) return;
    // Noted for IsCurveValidForMode. The samples of a new curve count as stale throughout, so the
    // list of single times is emptied below.
    shown = {curveDisplay.curveKind, IsEulerCurveTrack(*controller)};
    state = SAMPLES_STALE;
    changedTimes.clear();
    TellChanged(controller);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

void TVCurveHandler::MarkStale() {
    state = SAMPLES_STALE;
    changedTimes.clear();
}

void TVCurveHandler::MarkStale(const ChangedTimes& stretches) {
    if (state == SAMPLES_STALE) return;
    state = SAMPLES_STALE_AT_TIMES;
    MergeChangedIntervals(changedTimes, stretches);
}

void TVCurveHandler::RefreshCurveLabel() {
    if (curve && curve->GetCurveType() == POSITION_CURVE) curve->BuildLabel();
}

bool TVCurveHandler::HasPendingEdit() const {
    return curve && curve->HasPendingEdit();
}

void TVCurveHandler::SetAnalysisResult(std::unique_ptr<OurBaseAnalysis> result) {
    analysisResult = std::move(result);
    // The redraw is needed for null as well, to take the former result off the graph.
    TellChanged(controller);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// ---- References.

INode* TVCurveHandler::GetReferenceNode() const {
    // The answer falls back to the scene root without a controller or master, if the chosen node
    // is no longer in the scene, or if it is the track's own. Tracks of the centre of mass get the
    // scene root in POSITION_FROM_RIG_ROOT too.
    KavMaster* master = controller ? controller->master : nullptr;
    INode* reference = nullptr;
    if (master && posRefMode == POSITION_FROM_NODE)
        reference = InScene(posRefNode);
    else if (master && posRefMode == POSITION_FROM_RIG_ROOT && !IsCentreOfMassTrack(controller->part))
        reference = master->GetNode(part::Horizontal, 0);
    return reference && reference != controller->GetNode() ? reference : GetCOREInterface()->Root();
}

void TVCurveHandler::SetReferenceSpace(PositionReferenceMode mode, INode* node) {
    // Without this test, setting the same space again would throw away the ghost and all samples.
    // Both were measured from the old space and so must go when it really changes.
    if (posRefMode == mode && posRefNode.Get() == node) return;
    posRefMode = mode;
    posRefNode = node ? WeakReference(node) : WeakReference();
    DeleteGhostCurve();
    MarkStale();
}

// ---- What the controller tells and asks.

void TVCurveHandler::SelectCurveKey(int t, int code) {
    if (curve) curve->SelectKey(t, code);
}

void TVCurveHandler::DeselectCurveKey(int t, int code) {
    if (curve) curve->DeselectKey(t, code);
}

void TVCurveHandler::LeaveCurveKey(int t) {
    if (curve) curve->LeaveKey(t);
}

bool TVCurveHandler::IsCurveKeySelected(int t, int code) const {
    return curve && curve->IsKeySelected(t, code);
}

void TVCurveHandler::ClearCurveKeySelection() {
    if (curve) curve->ClearKeySelection();
}

bool TVCurveHandler::IsRangeHandleSelected() const {
    return curve && curve->IsRangeHandleSelected();
}

void TVCurveHandler::MapKeys(TimeMap& map, unsigned flags) {
    if (curve) curve->MapKeys(map, flags);
}

void TVCurveHandler::SnapshotKeyValues() {
    if (curve) curve->SnapshotKeyValues();
}

void TVCurveHandler::OnKeysMoved(int from, int to) {
    DeleteGhostCurve();
    if (curve) curve->RetimeSelectedKey(from, to);
}

void TVCurveHandler::OnKeysMapped() {
    if (curve) curve->OnKeysMapped();
}

int TVCurveHandler::PaintFCurves(ParamDimension* dimension, HDC dc, const RECT& graph, const RECT& paint,
                                 float timeZoom, int timeScroll, float valueZoom, int valueScroll,
                                 unsigned flags) {
    EnsureCurve();
    const CurveView view{dimension, graph, timeZoom, timeScroll, valueZoom, valueScroll};
    bool isDrawn = true;
    if (curve) {
        if (ghost) curve->RefreshAfterEdit();  // the ghost goes if the curve looks otherwise now
        // Noted after the refresh, which may have dropped the ghost; HasShownGhost answers from
        // it.
        isGhostShown = ghost != nullptr;
        if (ghost) isDrawn = ghost->Draw(view, dc);
        // A paint may ask for the samples of the whole rig, and so replace this very curve.
        if (curve) isDrawn = curve->Paint(view, dc, paint, flags) && isDrawn;
        constexpr int LABEL_X = 15, LABEL_Y = 20;
        if (curve && !curve->label.empty() && !IsMultiTrackSelection())
            DrawCurveLabelText(dc, graph.left + LABEL_X, graph.top + LABEL_Y, curve->label.c_str());
    }
    // Drawn last, over the curve, and also when the track has no curve. Draw stands before the &&
    // so that it runs even if an earlier part failed.
    if (analysisResult) isDrawn = analysisResult->Draw(dc, graph, timeZoom, timeScroll) && isDrawn;
    return isDrawn ? DRAWN : 0;
}

int TVCurveHandler::GetFCurveExtents(ParamDimension*, float& low, float& high, unsigned) {
    EnsureCurve();
    return curve ? curve->GetExtents(low, high) : 0;
}

// Unlike a paint, this makes no curve: the mouse is tested against the one that is there already.
int TVCurveHandler::HitCurves(ParamDimension* dimension, TrackHitTab& hits, RECT& hit, const RECT& graph,
                              float timeZoom, int timeScroll, float valueZoom, int valueScroll,
                              unsigned flags) {
    const CurveView view{dimension, graph, timeZoom, timeScroll, valueZoom, valueScroll};
    return curve ? curve->HitTest(view, hits, hit, flags) : CurveRequests::HIT_NO_CURVE;
}

void TVCurveHandler::MoveValues(ParamDimension* dimension, float delta, unsigned flags) {
    if (!curve) return;
    curve->MoveValues(dimension, delta, flags);
    // A ghost lasts until the curve changes once more, and a moved value is such a change.
    DeleteGhostCurve();
}

void TVCurveHandler::ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) {
    if (!curve) return;
    curve->ScaleValues(dimension, origin, scale, flags);
    DeleteGhostCurve();
}

void TVCurveHandler::AdjustTangents(TrackHit hit, ParamDimension* dimension, const RECT& graph,
                                    float timeZoom, int timeScroll, float valueZoom, int valueScroll, int dx,
                                    int dy, unsigned flags) {
    if (curve)
        curve->AdjustTangents(hit, {dimension, graph, timeZoom, timeScroll, valueZoom, valueScroll}, dx, dy,
                              flags);
}

void TVCurveHandler::MouseCycleCompleted(int t) {
    if (curve) curve->MouseCycleCompleted(t);
}

int TVCurveHandler::GetSelKeyValue(int t, float& value) {
    return curve ? curve->GetSelKeyValue(t, value) : 0;
}

void TVCurveHandler::SetSelKeyValue(int t, float value, unsigned flags) {
    if (curve) curve->SetSelKeyValue(t, value, flags);
}

int TVCurveHandler::SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value,
                                       unsigned flags) {
    return curve ? curve->SetSelKeyValueExpr(dimension, time, value, flags)
                 : CurveRequests::EXPRESSION_NO_KEY;
}

// ---- The controller as a reference.

ReferenceTarget* TVCurveHandler::GetReference(int i) {
    return i == 0 ? controller : nullptr;
}

void TVCurveHandler::SetReference(int i, ReferenceTarget* target) {
    // A null target clears the pointer; EnsureCurve and GetReferenceNode then go without a
    // controller. Other indices are ignored, as there is just the one reference.
    if (i == 0) controller = static_cast<KavSlaveControl*>(target);
}

}  // namespace kavel
