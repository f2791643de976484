// Paints the panes of the mixer window. All of a pane's visible part is painted at once, in memory.
#include <algorithm>
#include <cmath>

#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_painting.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/mixer/window/track_drawing.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr COLORREF Grey(int level) {
    return RGB(level, level, level);
}
constexpr COLORREF kBlack = Grey(0), kWhite = Grey(255);
constexpr COLORREF kBackground = Grey(176), kOutOfRange = Grey(144), kRangeBar = Grey(64),
                   kGridLine = Grey(128);
constexpr COLORREF kBalanceRow = Grey(192), kLabel = Grey(176), kSelectedLabel = Grey(240);
constexpr COLORREF kBoxOff = Grey(208), kBoxOn = RGB(255, 255, 192), kLight = Grey(224);
constexpr COLORREF kTimeCursor = RGB(0, 128, 96);

// Asked of the host at each use, unlike BackgroundBrush, whose colour is fixed here.
HBRUSH PanelBrush() {
    return GetColorManager()->Brush(COLOUR_PANEL);
}

// The visible part of a pane while it is painted.
class PanePicture {
  public:
    // Starts the paint and fits the buffer to the visible part; the destructor shows the buffer
    // and ends the paint. The object must therefore live until the last drawing into the buffer is
    // done.
    PanePicture(HWND pane, OffscreenBuffer& buffer, const RECT& visible, HBRUSH background)
        : pane(pane), buffer(buffer), top(visible.top) {
        dc = BeginPaint(pane, &paint);
        // A visible part whose bottom lies above its top counts as empty, not as a negative
        // height.
        const int width = visible.right - visible.left, height = std::max(visible.bottom - visible.top, 0);
        // The buffer belongs to the editor and outlasts the paint, so at an unchanged size it is
        // used again and its background isn't filled anew.
        if (buffer.Width() == width && buffer.Height() == height) return;
        buffer.Resize(dc, width, height);
        buffer.FillBackground(background);
    }
    ~PanePicture() {
        // Has to come before EndPaint, after which the device context from BeginPaint is no longer
        // valid. The buffer holds just the visible part, so top says where in the pane it goes.
        buffer.Present(dc, top);
        EndPaint(pane, &paint);
    }
    // A copy would present the buffer and end the same paint a second time.
    PanePicture(const PanePicture&) = delete;
    PanePicture& operator=(const PanePicture&) = delete;

  private:
    HWND pane;
    OffscreenBuffer& buffer;
    int top;
    HDC dc;
    PAINTSTRUCT paint;
};

// Made at the first call and kept for as long as the program runs, so callers must not delete it.
HBRUSH BackgroundBrush() {
    static const HBRUSH brush = CreateSolidBrush(kBackground);
    return brush;
}

// The groups are stored from the bottom up, with the lowest in front, so going backwards visits
// them from the top.
template <class Action>
void ForEachFromTop(const std::vector<std::unique_ptr<MXtrackgroup>>& groups, Action action) {
    for (auto group = groups.rbegin(); group != groups.rend(); ++group) action(**group);
}

// ---- Rows, in every pane

void DrawGroove(PaneCanvas& canvas, int left, int right, int y) {
    // The groove takes three lines above y: for y = 100 they lie at 96, 97 and 98.
    if (!canvas.Shows(y - 4, y)) return;
    canvas.Across(left, right, y - 4, kLight);
    canvas.Across(left, right, y - 3, kBackground);
    canvas.Across(left, right, y - 2, kGridLine);
}

// The side panes leave out their outer edge.
void DrawSeparators(PaneCanvas& canvas, const MixerMain& editor, int left, int right) {
    const RECT& all = canvas.Visible();
    editor.ForEachMixer([&](BaseMixer& mixer) {
        const BaseMixer::Heights& heights = mixer.heights;
        // With headerBottom at 60 the band runs from 41 to 57. The groove starts at 56 and is
        // drawn afterwards, so it lies over the band's lower edge.
        canvas.Fill({all.left, heights.headerBottom - 19, all.right, heights.headerBottom - 3}, PanelBrush());
        DrawGroove(canvas, left, right, heights.headerBottom);
        if (!mixer.minimized) {
            const MXtrackgroup* lowest =
                mixer.trackgroups.empty() ? nullptr : mixer.trackgroups.front().get();
            for (const auto& group : mixer.trackgroups) {
                // The lowest group's separator runs across the whole pane, outer edge included,
                // unless the mixer has a valid mixdown, whose row gets a groove of its own.
                const bool isEnd = group.get() == lowest && !mixer.mixdownValid;
                DrawGroove(canvas, isEnd ? all.left : left, isEnd ? all.right : right,
                           group->heights.separatorY);
            }
            if (mixerOptions.showBalance && !mixer.IsTavoMixer())
                DrawGroove(canvas, left, right, heights.balanceRowTop + 26);
        }
        // Stands outside the test for minimized, because a folded mixer still shows its mixdown.
        if (mixer.mixdownValid) DrawGroove(canvas, left, right, heights.mixdownRowTop + 13);
    });
    // The light line belongs to the top of the content, so it is left out once the pane is
    // scrolled down.
    if (all.top == 0) canvas.Across(all.left, all.right, 0, kLight);
}

// Fills rows over the full visible width. The side panes call this first and then cover their edge
// strips.
void DrawRowBackgrounds(TrackDrawing& drawing, PaneCanvas& canvas, const MixerMain& editor) {
    editor.ForEachMixer([&](BaseMixer& mixer) {
        if (mixer.minimized) return;
        for (const auto& group : mixer.trackgroups)
            if (!group->minimized)
                for (const auto& track : group->tracks) drawing.DrawRowBackground(*track);
        const RECT& visible = canvas.Visible();
        if (mixerOptions.showBalance && !mixer.IsTavoMixer())
            canvas.Fill(
                {visible.left, mixer.heights.balanceRowTop, visible.right, mixer.heights.balanceRowBottom},
                kBalanceRow);
    });
}

// ---- Time

// Lines at whole steps that leave room for their times.
struct TimeSteps {
    // Counts the frames that fit in 100 pixels. At 4 pixels a frame that is 25, so minor lines
    // come every 2 frames and times every 20, which is 80 pixels apart. From 5 to 9 frames give
    // minor lines at each frame and times at every fifth. Below 5 each frame has its time and
    // minor stays 0, which means no minor lines.
    TimeSteps() {
        const int frames = int(100 / (GetMixerMain().view.pixelsPerTick * GetTicksPerFrame()));
        if (frames >= 10) {
            minor = frames / 10;
            labelled = 10 * minor;
        } else if (frames >= 5) {
            minor = 1;
            labelled = 5;
        }
    }
    template <class Action>
    static void ForEach(int step, int right, Action action) {
        const int frame = GetTicksPerFrame();
        // Starts up to 10 pixels left of the pane, so that a time whose line is just out of view
        // still shows its text. Rounding down matters for negative times: if -10 pixels is frame
        // -10 and the step is 4, then -2.5 becomes -3 and the first line is at -8. Cutting off the
        // fraction would start at -4 and lose one.
        const int first = int(std::floor(double(ScreenXToTime(-10)) / frame / step)) + 1;
        for (std::int64_t at = std::int64_t(first) * step * frame;; at += std::int64_t(step) * frame) {
            const int x = TimeToScreenX(int(at));
            if (x > right) return;
            action(x, int(at));
        }
    }
    int labelled = 1, minor = 0;
};

void DrawGrid(PaneCanvas& canvas) {
    const RECT& visible = canvas.Visible();
    // Takes the same labelled steps as the ruler, so grid lines stand under the times.
    TimeSteps::ForEach(TimeSteps().labelled, visible.right,
                       [&](int x, int) { canvas.Down(x, visible.top, visible.bottom, kGridLine); });
}

void DrawRuler(PaneCanvas& canvas) {
    const RECT& all = canvas.Visible();
    const TimeSteps steps;
    if (steps.minor > 0)
        TimeSteps::ForEach(steps.minor, all.right, [&](int x, int) {
            // Keeps the short lines out of the text above them: in a ruler 25 high they start at
            // 18, not at 15.
            canvas.Down(x, std::max(all.top + 18, all.bottom - 10), all.bottom - 2, kBlack);
        });
    TimeSteps::ForEach(steps.labelled, all.right, [&](int x, int time) {
        canvas.Down(x, all.top, all.bottom - 2, kBlack);
        const std::string text = TimeToString(time);
        // A time that would be cut off at the right edge is left out, while its line stays.
        if (x + 3 + canvas.TextWidth(text) < all.right) canvas.Text(x + 3, all.top + 1, text, kBlack);
    });
    // The edges come last, so that the white one covers the upper ends of the long lines.
    canvas.Across(all.left, all.right, all.bottom - 1, kGridLine);
    canvas.Across(all.left, all.right, all.top, kWhite);
}

void ShadeOutsideAnimation(PaneCanvas& canvas) {
    const RECT& visible = canvas.Visible();
    const Interval range = GetCOREInterface()->GetAnimRange();
    // Without a range there is no outside, and nothing is shaded.
    if (range.IsEmpty()) return;
    canvas.Fill({visible.left, visible.top, TimeToScreenX(range.Start()), visible.bottom}, kOutOfRange);
    canvas.Fill({TimeToScreenX(range.End()), visible.top, visible.right, visible.bottom}, kOutOfRange);
}

// ---- The track pane

class TrackPanePainting {
  public:
    TrackPanePainting(PaneCanvas& canvas, const MixerMain& editor)
        : canvas(canvas), editor(editor), drawing(canvas, editor) {}
    void Paint();

  private:
    void DrawLayer(DragLayer newLayer);
    void DrawSources(BaseMixer& mixer);
    void DrawTracks(BaseMixer& mixer);
    void DrawAddedRows();
    void DrawMixdown(BaseMixer& mixer);
    void DrawBalance(BaseMixer& mixer);
    void DrawRangeBars(BaseMixer& mixer);
    void DrawRangeBar(const Interval& range, int y, RECT& bar);
    void Outline(int top, int bottom);
    template <class Action>
    void ForEachDrawnTrack(BaseMixer& mixer, Action action);

    PaneCanvas& canvas;
    const MixerMain& editor;
    TrackDrawing drawing;
    // The same value that drawing was given. It is kept here too, because range bars, balance and
    // mixdown are chosen by it.
    DragLayer layer = DragLayer::All;
};

// Paints from back to front, each step over the ones before. During a drag of mixers, trackgroups,
// tracks or clips there are two passes: first what belongs in place, then, above the separators,
// what is dragged.
void TrackPanePainting::Paint() {
    ShadeOutsideAnimation(canvas);
    DrawRowBackgrounds(drawing, canvas, editor);
    DrawAddedRows();
    DrawGrid(canvas);
    const EditorDrag& drag = editor.drag;
    // Relies on the order of DragKind, where Mixers to Clips stand together. Dragged weight keys,
    // time warp points and transition points lie after them and are painted in a single pass.
    const bool isDragging =
        drag.dragState == EditDrag && drag.dragKind >= DragKind::Mixers && drag.dragKind <= DragKind::Clips;
    DrawLayer(!isDragging ? DragLayer::All : drag.dragCopies ? DragLayer::Copied : DragLayer::Staying);
    const RECT& visible = canvas.Visible();
    DrawSeparators(canvas, editor, visible.left, visible.right);
    editor.ForEachMixer([&](BaseMixer& mixer) { DrawRangeBars(mixer); });
    if (isDragging) {
        DrawLayer(DragLayer::Dragged);
        // The layer is now Dragged, so this adds just the bars of the kind that is being dragged.
        editor.ForEachMixer([&](BaseMixer& mixer) { DrawRangeBars(mixer); });
    }
    canvas.Down(visible.left, visible.top, visible.bottom, kBlack);
    canvas.Down(visible.right - 1, visible.top, visible.bottom, kBlack);
}

void TrackPanePainting::DrawLayer(DragLayer newLayer) {
    layer = newLayer;
    // Must precede the calls of Draws and DraggedBy, whose answers are wanted for this layer.
    drawing.SetLayer(layer);
    editor.ForEachMixer([&](BaseMixer& mixer) {
        drawing.SetMixerColour(COLORREF(mixer.colour));
        if (!mixer.minimized && drawing.Draws(mixer.selected, DragKind::Mixers)) {
            // Sources come before the tracks, so that the clips are painted over them.
            if (editor.tools.rippleTrim) DrawSources(mixer);
            DrawTracks(mixer);
            // Balance and mixdown don't move with a drag. Leaving them out of the second pass
            // keeps them from covering what is dragged.
            if (layer != DragLayer::Dragged) DrawBalance(mixer);
        }
        // Tested apart from minimized, to match the groove that a folded mixer's mixdown gets.
        if (mixer.mixdownValid && layer != DragLayer::Dragged) DrawMixdown(mixer);
    });
}

template <class Action>
void TrackPanePainting::ForEachDrawnTrack(BaseMixer& mixer, Action action) {
    // Each level is asked with its own kind, and a group that isn't drawn in this layer takes its
    // tracks with it. DrawLayer has already asked for the mixer.
    ForEachFromTop(mixer.trackgroups, [&](MXtrackgroup& group) {
        if (group.minimized || !drawing.Draws(group.selected, DragKind::Trackgroups)) return;
        for (auto track = group.tracks.rbegin(); track != group.tracks.rend(); ++track)
            if (drawing.Draws((*track)->selected, DragKind::Tracks)) action(**track);
    });
}

void TrackPanePainting::DrawSources(BaseMixer& mixer) {
    // Goes through the tracks twice, so that plain sources of one track can't cover the outlined
    // ones of another.
    for (bool outlined : {false, true})
        ForEachDrawnTrack(mixer, [&](const MXtrack& track) { drawing.DrawSources(track, outlined); });
}

void TrackPanePainting::DrawTracks(BaseMixer& mixer) {
    ForEachDrawnTrack(mixer, [&](MXtrack& track) {
        drawing.DrawTrack(track);
        // An offset of 0 means that the row is where it belongs and needs no frame.
        if (drawing.DraggedBy() != 0) Outline(track.rowRect.top, track.rowRect.bottom);
    });
}

// Of what is dragged.
void TrackPanePainting::Outline(int top, int bottom) {
    const RECT& visible = canvas.Visible();
    canvas.Frame({visible.left, top + drawing.DraggedBy(), visible.right, bottom + drawing.DraggedBy()},
                 kBlack);
}

void TrackPanePainting::DrawAddedRows() {
    const EditorHit& hit = editor.hit;
    // New rows show only while the edge of a trackgroup is dragged.
    if (hit.hitKind != HitKind::TrackgroupEdge || editor.drag.dragState != EditDrag || !hit.hitTrackgroup)
        return;
    // The rows are placed by the group's last track, so an empty group shows none.
    if (!hit.hitTrackgroup->tracks.empty()) drawing.DrawEmptyRows(*hit.hitTrackgroup->tracks.back());
}

void TrackPanePainting::DrawMixdown(BaseMixer& mixer) {
    constexpr int kHeight = 10, kMargin = 10, kLift = 40;  // above the separator
    // For a mixdownRowTop of 200 the bar runs from 199 to 209, and the row's groove begins right
    // there, at 213 - 4.
    const int top = mixer.heights.mixdownRowTop - 1;
    const RECT bar = {TimeToScreenX(mixer.mixdownRange.Start()), top, TimeToScreenX(mixer.mixdownRange.End()),
                      top + kHeight};
    const COLORREF colour = COLORREF(mixer.colour);
    // A solid bar means that the mixer is in mixdown mode, a hatched one that the mixdown is there
    // but not in use.
    mixer.IsMixdownMode() ? canvas.Fill(bar, Brighter(colour, kLift))
                          : canvas.Hatch(bar, kBackground, colour);
    const std::string text = LoadResourceCStr(text::Mixdown).Data();
    const int width = canvas.TextWidth(text);
    // The text needs 10 pixels to spare: a text of 60 appears from a bar width of 70 on. In a bar
    // from 100 to 200 it starts at (300 - 60) / 2 = 120.
    if (bar.right - bar.left >= width + kMargin)
        canvas.Text((bar.left + bar.right - width) / 2, top - 1, text, kWhite);
}

void TrackPanePainting::DrawBalance(BaseMixer& mixer) {
    // The same test as for the row's background, its groove and its box in the left pane; the four
    // have to agree.
    if (!mixerOptions.showBalance || mixer.IsTavoMixer()) return;
    drawing.DrawWeightCurve(mixer.balanceWeightCurve,
                            {mixer.heights.balanceRowBottom, mixer.heights.balanceRowTop, 0},
                            mixer.weightMode, drawing.firstTime, drawing.lastTime);
}

void TrackPanePainting::DrawRangeBars(BaseMixer& mixer) {
    // Takes y with the drag's offset, so that a bar dragged into view is painted and one dragged
    // out of it is not. In the Dragged layer, bars of other kinds are left out even if what they
    // belong to moves along.
    const auto draws = [&](int selected, DragKind kind, int y) {
        const bool isWanted = layer != DragLayer::Dragged || editor.drag.dragKind == kind;
        return isWanted && drawing.Draws(selected, kind) && canvas.Shows(y - 3, y + 3);
    };
    if (draws(mixer.selected, DragKind::Mixers, mixer.heights.rangeBarY + drawing.DraggedBy())) {
        // Painting brings the mixer's stored range and bar rectangle up to date. A bar that is
        // skipped keeps its earlier values.
        mixer.ComputeInterval(mixer.range, true);
        DrawRangeBar(mixer.range, mixer.heights.rangeBarY, mixer.rangeBarRect);
    }
    if (mixer.minimized) return;
    for (const auto& group : mixer.trackgroups) {
        // A minimized group shows no tracks, so its bar stays even when the option is off.
        if (!mixerOptions.showTgRangebars && !group->minimized) continue;
        if (!draws(group->selected, DragKind::Trackgroups, group->heights.rangeBarY + drawing.DraggedBy()))
            continue;
        // Emptied first, so that nothing of the earlier range can remain in it.
        group->range.SetEmpty();
        group->GetRange(group->range, true);
        DrawRangeBar(group->range, group->heights.rangeBarY, group->rangeBarRect);
    }
}

void TrackPanePainting::DrawRangeBar(const Interval& range, int y, RECT& bar) {
    // An empty range leaves a rectangle of zeros, so the place of an earlier bar isn't kept.
    bar = {};
    if (range.IsEmpty()) return;
    bar = {TimeToScreenX(range.Start()), y - 2, TimeToScreenX(range.End()), y + 2};
    if (bar.left == bar.right) return;
    // The stored bar stays without the drag's offset; just the painted one moves. For y = 50 the
    // bar is 48 to 52 and the painted one reaches 53, so side is 5 and both ends get a white
    // square of 5 by 5.
    RECT shown = {bar.left, bar.top + drawing.DraggedBy(), bar.right, bar.bottom + 1 + drawing.DraggedBy()};
    const int side = shown.bottom - shown.top;
    canvas.Fill(shown, kRangeBar);
    canvas.Fill({shown.left, shown.top, shown.left + side, shown.bottom}, kWhite);
    canvas.Fill({shown.right - side, shown.top, shown.right, shown.bottom}, kWhite);
}

// ---- Names and boxes

void DrawLabel(PaneCanvas& canvas, RECT& area, const std::string& text, bool selected, bool isGroup) {
    // Writes the width of the text back to the caller's rectangle: a text of 40 at left 20 gives a
    // right of 62. The stored name rectangle thus follows a changed name at the next paint.
    area.right = area.left + canvas.TextWidth(text) + 2;
    const RECT shown = {area.left, area.top, area.right, area.bottom + 1};
    // A group's name has a label of its own at any time, while a mixer's name stands out from the
    // panel only when selected.
    if (selected || isGroup)
        canvas.Fill(shown, selected ? kSelectedLabel : kLabel);
    else
        canvas.Fill(shown, PanelBrush());
    canvas.Text(area.left, area.top - 1, text, kBlack);
}

void DrawBox(PaneCanvas& canvas, const RECT& box, const std::string& text, bool on) {
    // A box's right and bottom belong to it, hence the 1 that is added: a box from 10 to 20 is
    // filled up to 21.
    canvas.Fill({box.left, box.top, box.right + 1, box.bottom + 1}, on ? kBoxOn : kBoxOff);
    const POINT upper[] = {{box.right, box.top}, {box.left, box.top}, {box.left, box.bottom}};
    const POINT lower[] = {{box.left, box.bottom}, {box.right, box.bottom}, {box.right, box.top}};
    // Light above and dark below make a box look raised. One that is on has dark above and white
    // below, so it looks pressed in.
    canvas.Lines(upper, on ? kGridLine : kLight);
    canvas.Lines(lower, on ? kWhite : kGridLine);
    canvas.Text(box.left + (box.right - box.left - canvas.TextWidth(text)) / 2 + 1, box.top, text, kBlack);
}

void DrawNames(PaneCanvas& canvas, const MixerMain& editor) {
    // Loaded once for the whole paint, as every track on show needs both letters.
    const std::string mute = LoadResourceCStr(text::MuteLetter).Data(),
                      solo = LoadResourceCStr(text::SoloLetter).Data();
    const auto drawFold = [&](const RECT& box, bool minimized) {
        DrawBox(canvas, box, minimized ? "+" : "-", false);
    };
    editor.ForEachMixer([&](BaseMixer& mixer) {
        DrawLabel(canvas, mixer.nameRect, mixer.GetName(), mixer.selected, false);
        drawFold(mixer.expandRect, mixer.minimized);
        // What lies inside a folded mixer isn't drawn, and its stored rectangles stay as they
        // were.
        if (mixer.minimized) return;
        ForEachFromTop(mixer.trackgroups, [&](MXtrackgroup& group) {
            DrawLabel(canvas, group.nameRect, group.name, group.selected, true);
            drawFold(group.expandRect, group.minimized);
            if (group.minimized) return;
            for (const auto& track : group.tracks) {
                DrawBox(canvas, track->muteRect, mute, track->mute);
                DrawBox(canvas, track->soloRect, solo, track->solo);
            }
        });
        if (mixerOptions.showBalance && !mixer.IsTavoMixer())
            DrawBox(canvas, mixer.balanceBoxRect, mute, mixer.balanceMute);
    });
}

}  // namespace

void PaintTrackPane(MixerMain& editor) {
    // Comes before the painting, which follows the pointers in editor.hit, such as the trackgroup
    // in DrawAddedRows.
    ForgetLostItems(editor);
    const RECT visible = VisiblePart(editor, editor.windows.trackPane);
    // Made before the canvas and so destroyed after it, which is when the finished picture goes to
    // the screen.
    const PanePicture picture(editor.windows.trackPane, editor.trackPaneBuffer, visible, BackgroundBrush());
    PaneCanvas canvas(editor.trackPaneBuffer.Work(), visible);
    TrackPanePainting(canvas, editor).Paint();
    // TimeChanged takes the line away by inverting it at this x, so the value stored must be the
    // one painted here.
    editor.view.timeCursorX = TimeToScreenX(GetCOREInterface()->GetTime());
    canvas.Invert({editor.view.timeCursorX, visible.top, editor.view.timeCursorX + 1, visible.bottom},
                  kTimeCursor);
}

void PaintRuler(MixerMain& editor) {
    RECT all;
    // The ruler doesn't scroll vertically, so its whole client area is painted.
    GetClientRect(editor.windows.timeRuler, &all);
    const PanePicture picture(editor.windows.timeRuler, editor.rulerBuffer, all, PanelBrush());
    PaneCanvas canvas(editor.rulerBuffer.Work(), all);
    DrawRuler(canvas);
}

void PaintLeftPane(MixerMain& editor) {
    constexpr int kEdge = 15, kRows = 32;
    const RECT visible = VisiblePart(editor, editor.windows.leftPane);
    const PanePicture picture(editor.windows.leftPane, editor.leftPaneBuffer, visible, BackgroundBrush());
    PaneCanvas canvas(editor.leftPaneBuffer.Work(), visible);
    TrackDrawing drawing(canvas, editor);
    DrawRowBackgrounds(drawing, canvas, editor);
    // The row backgrounds span the pane, so the strips for the boxes and the edge go over them: 0
    // to 32 in the background colour, then 0 to 15 in that of the panel.
    canvas.Fill({0, visible.top, kRows, visible.bottom}, kBackground);
    canvas.Fill({0, visible.top, kEdge, visible.bottom}, PanelBrush());
    DrawSeparators(canvas, editor, kEdge, visible.right);
    canvas.Down(visible.right - 1, visible.top, visible.bottom, kGridLine);
    DrawNames(canvas, editor);
}

void PaintRightPane(MixerMain& editor) {
    constexpr int kEdge = 15, kRows = 20;
    const RECT visible = VisiblePart(editor, editor.windows.rightPane);
    const PanePicture picture(editor.windows.rightPane, editor.rightPaneBuffer, visible, BackgroundBrush());
    PaneCanvas canvas(editor.rightPaneBuffer.Work(), visible);
    TrackDrawing drawing(canvas, editor);
    DrawRowBackgrounds(drawing, canvas, editor);
    // The left pane's strips mirrored, measured from the right: in a pane 100 wide the background
    // starts at 80 and the panel's colour at 85.
    canvas.Fill({visible.right - kRows, visible.top, visible.right, visible.bottom}, kBackground);
    canvas.Fill({visible.right - kEdge, visible.top, visible.right, visible.bottom}, PanelBrush());
    DrawSeparators(canvas, editor, 0, visible.right - kEdge);
    canvas.Down(0, visible.top, visible.bottom, kGridLine);
}

// ---- Lines that are drawn between two paints, and taken away by drawing them again

namespace {

// Draws straight to the window, outside a paint and past the buffer. Of line just left and right
// count; the height comes from visible.
void InvertInPane(HWND pane, const RECT& visible, const RECT& line, COLORREF colour) {
    const HDC dc = GetDC(pane);
    RECT whole;
    GetClientRect(pane, &whole);
    PaneCanvas(dc, whole).Invert({line.left, visible.top, line.right, visible.bottom}, colour);
    ReleaseDC(pane, dc);
}

}  // namespace

void DrawTimeCursor(MixerMain& editor, int x) {
    // One pixel wide and in the colour that PaintTrackPane uses, since a line painted there is
    // taken away here.
    InvertInPane(editor.windows.trackPane, VisiblePart(editor, editor.windows.trackPane), {x, 0, x + 1, 0},
                 kTimeCursor);
}

// From the left pane, whose x is negative, to the track pane.
void MoveSplitterFeedback(MixerMain& editor, int x, bool isFirst) {
    constexpr int kNarrowest = 70, kHalfWidth = 2;
    const auto draw = [&](int at) {
        // The sign of x chooses the pane. With a left pane 120 wide, -30 is drawn there at 90, and
        // -80 would be 40 but stops at 70. In the track pane the line stops at the last visible
        // pixel.
        const HWND pane = at >= 0 ? editor.windows.trackPane : editor.windows.leftPane;
        const RECT visible = VisiblePart(editor, pane);
        const int place =
            at >= 0 ? std::min(at, visible.right - 1) : std::max(editor.view.leftPaneWidth + at, kNarrowest);
        // Two pixels to either side make a line of five: for 90 it covers 88 to 92.
        InvertInPane(pane, visible, {place - kHalfWidth, 0, place + kHalfWidth + 1, 0}, kWhite);
    };
    // The first call of a drag has no line to take away, and inverting at an old place would leave
    // one behind. Later calls find the old line again because splitterX keeps x as it came and
    // draw limits it in the same way both times.
    if (!isFirst) draw(editor.splitterX);
    editor.splitterX = x;
    draw(editor.splitterX);
}

}  // namespace kavel
