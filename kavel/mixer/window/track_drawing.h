// How tracks look in the mixer window: their background, clips, transitions and weight curves. Only what is
// visible is looked at.
//
// During a drag the pane is drawn in two layers: first what stays, then what is dragged, at the place where
// it would be dropped.
#pragma once

#include "kavel/mixer/track.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/pane_canvas.h"

namespace kavel {

struct CurvePlace;

// Copied: what copies are dragged of stays in view.
enum class DragLayer { All, Copied, Staying, Dragged };

class TrackDrawing {
  public:
    TrackDrawing(PaneCanvas& canvas, const MixerMain& editor);

    void SetLayer(DragLayer newLayer);
    bool Draws(int itemSelected, DragKind kind) const;  // a mixer, trackgroup or track
    int DraggedBy() const { return dragOffset; }        // of these, how far down they are drawn
    void SetMixerColour(COLORREF colour);

    void DrawRowBackground(const MXtrack& track);
    void DrawEmptyRows(const MXtrack& track);  // that the drag of its trackgroup's edge would add
    void DrawSources(const MXtrack& track, bool outlined);  // all of the motion that trimmed clips come from
    void DrawTrack(MXtrack& track);

    void DrawWeightCurve(const WeightCurve& curve, CurvePlace place, bool active, int firstTime,
                         int lastTime);

    // Of the visible part.
    const int firstTime, lastTime;

  private:
    struct RowDrawing {
        const ClipRow& row;
        const MXtrack& track;
        int number;  // IMXtrack::Row
        int top, bottom;
    };
    struct ShownClip;

    RowDrawing RowAt(const MXtrack& track, const ClipRow& row, int number) const;
    template <class Action>
    void ForEachVisibleClip(const RowDrawing& row, Action action) const;
    void DrawRow(const RowDrawing& row);
    void DrawBox(const RowDrawing& row, const ShownClip& clip);
    void DrawUnused(const RowDrawing& row, const ShownClip& clip);
    void DrawTimeWarp(const RowDrawing& row, const ShownClip& clip);
    void DrawTransitionMarks(const RowDrawing& row, const ShownClip& clip);
    void DrawLabel(const RowDrawing& row, const ShownClip& clip);
    void UpdateTransitions(MXtrack& track) const;
    void DrawTransitions(const MXtrack& track);
    void DrawTimes(int left, int right, int y, int start, int end);

    PaneCanvas& canvas;
    const MixerMain& editor;
    DragLayer layer = DragLayer::All;
    int dragOffset = 0;

    struct {
        COLORREF track, dark, light, contrast, pale;
    } colours = {};
};

COLORREF Brighter(COLORREF colour, int by);  // by value, which stays in its range

}  // namespace kavel
