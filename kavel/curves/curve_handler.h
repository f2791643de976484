// The function curves of one track of a rig, as the host's curve editor and the workbench show them. One for
// each node controller, which owns it and hands it the requests of the host.
//
// Nobody tells it of edits. Before a paint or a question the rig's samples are compared with its motion, and
// what has changed is sampled anew: see rig_sample_cache.h.
#pragma once

#include <memory>

#include "kavel/engine/keys/changed_times.h"
#include "platform/host/scene/references.h"
#include "platform/host/track_view/track_requests.h"

class BitArray;
class INode;
class TimeMap;

namespace kavel {

class GhostCurve;
class KavSlaveControl;
class OurBaseAnalysis;
class TVBaseCurve;

// What a track's places are measured from.
enum PositionReferenceMode { POSITION_IN_WORLD = 0, POSITION_FROM_NODE = 2, POSITION_FROM_RIG_ROOT = 3 };

enum SampleState { SAMPLES_CURRENT = 0, SAMPLES_STALE = 1, SAMPLES_STALE_AT_TIMES = 2 };

class TVCurveHandler : public ReferenceMaker {
  public:
    explicit TVCurveHandler(KavSlaveControl* controller);
    ~TVCurveHandler() override;

    KavSlaveControl* controller = nullptr;  // reference 0, only watched

    int state = SAMPLES_STALE;
    ChangedTimes changedTimes;  // what is stale at SAMPLES_STALE_AT_TIMES; may reach beyond the track
    void MarkStale();           // all of it
    void MarkStale(const ChangedTimes& stretches);

    // The curve of what the workbench shows; null where the track has none.
    TVBaseCurve* GetCurve() const { return curve.get(); }
    void EnsureCurve();  // makes it, or another one when something else is shown by now
    bool IsCurveValidForMode() const;
    void SetCurve(std::unique_ptr<TVBaseCurve> made);
    void RefreshCurveLabel();     // the track's name changed
    bool HasPendingEdit() const;  // a value curve was edited, and its drag has not ended

    // What is drawn behind and over the curve.
    void CreateGhostCurves();  // of the curve as it was last shown, until it changes once more
    void DeleteGhostCurve();
    bool HasShownGhost() const { return ghost && isGhostShown; }
    OurBaseAnalysis* GetAnalysisResult() const { return analysisResult.get(); }
    void SetAnalysisResult(std::unique_ptr<OurBaseAnalysis> result);  // null: none from now on

    // What the track's places are measured from. Never null, and never the track's own node, which would
    // leave nothing.
    INode* GetReferenceNode() const;
    void SetReferenceSpace(PositionReferenceMode mode, INode* node);
    PositionReferenceMode GetPositionReferenceMode() const { return posRefMode; }

    // Keys as the curve shows them. Code 0 is the whole key, 1 to 3 one component of it, above 100 a handle.
    void SelectCurveKey(int t, int code = 0);
    void DeselectCurveKey(int t, int code = 0);
    void LeaveCurveKey(int t);  // values of it were selected on another curve: none here, unless they are
    bool IsCurveKeySelected(int t, int code) const;
    void ClearCurveKeySelection();  // the handles too

    // Keys are dragged in time. A selected handle of a range moves alone, through MapKeys. Else the curve
    // stores its values before, and hears of each step.
    bool IsRangeHandleSelected() const;
    void MapKeys(TimeMap& map, unsigned flags);
    void SnapshotKeyValues();
    void OnKeysMoved(int from, int to);
    void OnKeysMapped();

    // Requests of the curve editor, as the controller gets them.
    int PaintFCurves(ParamDimension* dimension, HDC dc, const RECT& graph, const RECT& paint, float timeZoom,
                     int timeScroll, float valueZoom, int valueScroll, unsigned flags);
    int GetFCurveExtents(ParamDimension* dimension, float& low, float& high, unsigned flags);
    int HitCurves(ParamDimension* dimension, TrackHitTab& hits, RECT& hit, const RECT& graph, float timeZoom,
                  int timeScroll, float valueZoom, int valueScroll, unsigned flags);
    void MoveValues(ParamDimension* dimension, float delta, unsigned flags);
    void ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags);
    void AdjustTangents(TrackHit hit, ParamDimension* dimension, const RECT& graph, float timeZoom,
                        int timeScroll, float valueZoom, int valueScroll, int dx, int dy, unsigned flags);
    void MouseCycleCompleted(int t);
    int GetSelKeyValue(int t, float& value);  // 8: exactly one value is selected there
    void SetSelKeyValue(int t, float value, unsigned flags);
    int SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value, unsigned flags);

    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;

  private:
    std::unique_ptr<TVBaseCurve> curve;
    struct {
        int curveKind = 0;
        bool isEuler = false;
    } shown;  // for which the curve was made
    std::unique_ptr<GhostCurve> ghost;
    bool isGhostShown = false;  // what has changed before was the edit that it belongs to
    std::unique_ptr<OurBaseAnalysis> analysisResult;

    PositionReferenceMode posRefMode = POSITION_FROM_RIG_ROOT;
    WeakReference posRefNode;
};

}  // namespace kavel
