// What track view and curve editor ask of a controller. Two bases of every controller, without data and with
// harmless defaults.
//
// Places: x(t) = floor(t * zoom + 0.5) - scroll, zoom in pixels per tick. In a curve graph of height h,
// y = h - value scroll - floor(display value * value zoom + 0.5).
#pragma once

#include "platform/windows/handles.h"

class Interface;
using IObjParam = Interface;
template <class T>
class Tab;

// Turns stored values into the user's units and back. Typed edits may pass none.
class ParamDimension {
  public:
    virtual ~ParamDimension() = default;
    virtual float ToDisplay(float value) = 0;
    virtual float FromDisplay(float value) = 0;
};

// A key that was hit, and which of its marks.
struct TrackHit {
    int index = 0;
    int kind = 0;
};
using TrackHitTab = Tab<TrackHit>;

enum TrackHitFlags { TRACK_HIT_SELECTED = 1, TRACK_HIT_UNSELECTED = 2, TRACK_HIT_FIRST = 4 };

class TrackRequests {
  public:
    virtual int HideFromTrackView() { return 0; }  // 1: no row
    virtual int HideFromTrackBar() { return 0; }
    virtual int RowLines() { return 1; }  // height in text lines: 1, 2 or 4

    // Paints the row; flag 1 shows the selection. 1 when it did.
    virtual int PaintTrack(ParamDimension* dimension, HDC dc, const RECT& track, const RECT& paint,
                           float zoom, int scroll, unsigned flags) {
        return 0;
    }
    // Appends the keys that lie in the hit rectangle; one below 11 x 11 pixels is a click, a larger one a
    // region.
    virtual int HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                         unsigned flags) {
        return 0;
    }

    virtual int TrackParamsKind() { return 0; }  // 2 = whole track: the user may open its parameters
    virtual void EditTrackParams(int t, ParamDimension* dimension, const char* name, HWND parent,
                                 IObjParam* ip, unsigned flags) {}

  protected:
    ~TrackRequests() = default;
};

class CurveRequests {
  public:
    enum PaintFlags { VALUE_LABELS = 2, TANGENTS_OF_SELECTED = 4, TANGENTS_OF_ALL = 0x800 };
    virtual int PaintFCurves(ParamDimension* dimension, HDC dc, const RECT& graph, const RECT& paint,
                             float timeZoom, int timeScroll, float valueZoom, int valueScroll,
                             unsigned flags) {
        return 0;
    }
    virtual int GetFCurveExtents(ParamDimension* dimension, float& low, float& high, unsigned flags) {
        return 0;  // nothing to show
    }

    // `TrackHitFlags` and these. The caller's hit rectangle may come back 4 pixels larger on each side.
    enum HitFlags { HIT_TANGENTS = 8, HIT_TANGENTS_OF_ALL = 32 };
    enum HitAnswer { HIT_NO_CURVE = 0, HIT_KEY = 1, HIT_CURVE = 2, HIT_TANGENT = 3, HIT_NOTHING = 4 };
    virtual int HitCurves(ParamDimension* dimension, TrackHitTab& hits, RECT& hit, const RECT& graph,
                          float timeZoom, int timeScroll, float valueZoom, int valueScroll, unsigned flags) {
        return HIT_NO_CURVE;
    }

    static constexpr unsigned SOFT_SELECTION = 0x80;  // weights come from `ISoftSelect`
    virtual void MoveValues(ParamDimension* dimension, float delta, unsigned flags) {}
    virtual void ScaleValues(ParamDimension* dimension, float origin, float scale, unsigned flags) {}
    virtual void AdjustTangents(TrackHit hit, ParamDimension* dimension, const RECT& graph, float timeZoom,
                                int timeScroll, float valueZoom, int valueScroll, int dx, int dy,
                                unsigned flags) {}

    virtual void SelectCurve(bool on) {}
    virtual int IsCurveSelected() { return 0; }

    enum SelectedKeys {
        SELECTED_NONE = 1,
        SELECTED_SEVERAL_TIMES = 2,
        SELECTED_ONE_TIME = 4,
        SELECTED_VALUE_VALID = 8
    };
    virtual int GetSelKeyValue(ParamDimension* dimension, int& t, float& value, unsigned flags) {
        return SELECTED_NONE;
    }
    enum SetWhat { SET_BOTH = 0, SET_TIME = 1, SET_VALUE = 2 };
    virtual void SetSelKeyValue(int t, float value, unsigned flags) {}
    enum ExpressionAnswer { EXPRESSION_NO_KEY = 0, EXPRESSION_BAD = 1, EXPRESSION_DONE = 2 };
    virtual int SetSelKeyValueExpr(ParamDimension* dimension, const char* time, const char* value,
                                   unsigned flags) {
        return EXPRESSION_NO_KEY;
    }

  protected:
    ~CurveRequests() = default;
};
