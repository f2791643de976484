// The footsteps' row in the track view: a block for each, the left foot's above the right foot's, with
// numbers, times and the gaps between them.
#include <algorithm>
#include <cmath>
#include <string>

#include "kavel/engine/keys/step_lists.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/controllers/track_label.h"
#include "kavel/plugin/drawing_object.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"
#include "platform/host/track_view/track_view.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

// The wide band holds two lines of text. The footstep's number starts 14 pixels above the bottom
// and the times 13 above that, which is exactly the band's top: 27 - 14 - 13 = 0. The narrow band
// has room for the number alone, so times are left out there.
constexpr int BAND = 27, NARROW_BAND = 17;  // pixels; narrow while gaps are edited
constexpr int LABEL_HEIGHT = 14;
// A COLORREF has red in its lowest byte, so 0x00FFFF is yellow and 0xFF0000 below is blue.
constexpr COLORREF BLACK = 0, WHITE = 0xFFFFFF, GREY = 0x808080, YELLOW = 0x00FFFF;
constexpr COLORREF NEW_LEFT = 0xFF0000, NEW_RIGHT = 0x00FF00;  // without motion yet
constexpr COLORREF ACTIVE_LEFT = 0xF0CAA6, ACTIVE_RIGHT = 0xC0DCC0;

class TimeScale {
  public:
    TimeScale(float zoom, int scroll) : zoom(zoom), perPixel(1 / zoom), scroll(scroll) {}
    int ToPixel(int t) const { return int(std::floor(float(t) * zoom + 0.5f)) - scroll; }
    int ToTime(int x) const {
        return int(std::floor(double(x) * perPixel + double(scroll) * perPixel + 0.5));
    }

  private:
    float zoom, perPixel;
    int scroll;
};

// Starts from the system font's description, so that what isn't set here follows that font. A
// width of 0 lets Windows choose one to suit the height. The caller owns the font.
HFONT MakeFont(int weight) {
    LOGFONT description = {};
    GetObject(GetStockObject(SYSTEM_FONT), sizeof description, &description);
    description.lfHeight = LABEL_HEIGHT;
    description.lfWidth = 0;
    description.lfWeight = weight;
    GetStringBuf(text::LabelFont, description.lfFaceName, sizeof description.lfFaceName);
    return CreateFontIndirect(&description);
}

// From a footstep's end to the next one's start.
struct Gap {
    int start, end;
};
// False when footstep i has no such period, and then the gap must not be used. One frame is added
// to make the end exclusive: a period from frame 10 to frame 14 becomes a gap from 10 to 15, so
// that end - start is its length of 5 frames.
bool GetGap(const FootprintTrack& track, int i, Gap* gap) {
    int next = 0;
    if (!track.GetFreeFormPeriod(i, &gap->start, &gap->end, &next)) return false;
    gap->end += GetTicksPerFrame();
    return true;
}

struct Band {
    int top, bottom;
    int LabelLine() const { return bottom - LABEL_HEIGHT; }
};

// Made for a single paint, and holds the fonts and brushes for that long. It dereferences the
// control's track at once, so there has to be one. Fields are initialized in the order of their
// declaration: height has to stay before the bands, and pattern before the brush made from it.
class RowPainter {
  public:
    RowPainter(const FootprintControl& control, HDC dc, const RECT& paint, const TimeScale& scale)
        : control(control),
          track(*control.Track()),
          dc(dc),
          paint(paint),
          scale(scale),
          from(scale.ToTime(paint.left)),
          to(scale.ToTime(paint.right)),
          height(control.freeFormEdit ? NARROW_BAND : BAND),
          upper{paint.top, paint.top + height},
          lower{paint.bottom - height, paint.bottom} {}

    void Paint() {
        // Widths are measured with the font that is selected, so this one has to be in place
        // before any text is fitted.
        const HGDIOBJ fontBefore = SelectObject(dc, HGDIOBJ(HFONT(normal)));
        SetBkMode(dc, TRANSPARENT);
        if (control.master->records.record->freeForm) {
            constexpr int MARGIN = 100;
            Fill({paint.left + 1 - MARGIN, paint.top - 1, paint.right - 1 + MARGIN, paint.bottom}, freeForm);
        } else {
            // Blocks go first, as the numbers painted afterwards lie on top of them or between
            // them.
            PaintSide(1, upper);
            PaintSide(0, lower);
            if (!control.freeFormEdit && control.numberDisplay == footstep_track_dialog::BothFeetDown)
                PaintDoubleSupports();
            if (!control.freeFormEdit && control.showNoSupport) PaintGapLengths();
            PaintGaps();
        }
        SelectObject(dc, fontBefore);
    }

  private:
    // The last frame the foot is down, since End() is one frame past it. A footstep from frame 0
    // with End() at 10 has 9 here.
    int Last(const StepEntry& step) const { return step.End() - frame; }
    int Width(const std::string& text) const { return DLGetTextExtent(dc, text.c_str()).cx; }
    void Write(int x, int y, const std::string& text, COLORREF colour) {
        SetTextColor(dc, colour);
        DLTextOut(dc, x, y, text.c_str());
    }
    void WriteAround(int x, int y, const std::string& text, COLORREF colour) {
        Write(x - Width(text) / 2, y, text, colour);
    }
    void Fill(const RECT& area, HBRUSH brush) { FillRect(dc, &area, brush); }

    // Side 1 is the left foot, but the rig's colours have the left one at index 0. A footstep that
    // isn't active keeps its own colour even when rig colours are switched on.
    COLORREF BlockColour(int side, bool isActive) const {
        if (!isActive) return side == 1 ? NEW_LEFT : NEW_RIGHT;
        if (displayOptions.rigColorsInTrackView)
            return control.master->display.footstepColors[side == 1 ? 0 : 1];
        return side == 1 ? ACTIVE_LEFT : ACTIVE_RIGHT;
    }

    // Rigs have colours of their own, and new footsteps a dark one.
    COLORREF TextColour(int side, bool isActive) const {
        const COLORREF block = BlockColour(side, isActive);
        // A weighted mean from 0 to 255, in which green counts most. The new left blue gives 255 /
        // 10 = 25 and so white text; the new right green gives 6 * 255 / 10 = 153 and black text.
        const int brightness = (3 * GetRValue(block) + 6 * GetGValue(block) + GetBValue(block)) / 10;
        return brightness < 110 ? WHITE : BLACK;
    }

    // Relies on the list being in order of time: it skips to the first footstep that reaches the
    // visible range and stops at the first one that starts after it.
    void PaintSide(int side, const Band& band) {
        const StepList& steps = track.sideLists[side];
        const auto first =
            std::find_if(steps.begin(), steps.end(), [&](const StepEntry& s) { return Last(s) >= from; });
        // The footstep just before the visible ones is kept, because the time in the air after it
        // may still be in view.
        const StepEntry* previous = first == steps.begin() ? nullptr : &first[-1];
        // That earlier footstep ends left of the view, so the room for the first air time is
        // counted from the left edge.
        int previousX = paint.left + 1;
        for (auto step = first; step != steps.end() && step->start <= to; ++step) {
            PaintBlock(*step, side, band);
            if (control.showAirDurations && previous && step->start != from)
                PaintAirTime(previousX, *previous, *step, band);
            previous = &*step;
            previousX = scale.ToPixel(step->End());
        }
    }

    void PaintBlock(const StepEntry& step, int side, const Band& band) {
        const int x0 = scale.ToPixel(step.start), x1 = scale.ToPixel(step.End());
        const int centre = x0 + (x1 - x0 + 1) / 2;
        // FillRect and FrameRect leave out the right edge, hence the added pixel: a block from
        // pixel 10 to pixel 50 covers both.
        const RECT area{x0, band.top, x1 + 1, band.bottom};
        const bool isActive = track.activeSteps.Test(step.step);
        const Drawing<HBRUSH> brush(CreateSolidBrush(BlockColour(side, isActive)));
        Fill(area, brush);
        if (!control.freeFormEdit) {
            // The marks sit inside the block at either end. They are hidden while gaps are edited,
            // when edges can't be picked either.
            if (track.endSelected.Test(step.step)) PaintEdgeMark(x1 - 9, band, isActive);
            if (track.startSelected.Test(step.step)) PaintEdgeMark(x0 + 1, band, isActive);
        }
        if (track.IsSelected(step.step)) FrameRect(dc, &area, HBRUSH(GetStockObject(WHITE_BRUSH)));

        const COLORREF colour = TextColour(side, isActive);
        if (!control.freeFormEdit) PaintTimes(step, x0, x1, centre, band.LabelLine() - 13, colour);
        // The number is bold. The normal font has to come back afterwards, as the next block's
        // times are measured and written with it.
        const HGDIOBJ before = SelectObject(dc, HGDIOBJ(HFONT(bold)));
        WriteAround(centre, band.LabelLine(), std::to_string(step.step), colour);
        SelectObject(dc, before);
    }

    void PaintEdgeMark(int x, const Band& band, bool isActive) {
        const Drawing<HPEN> pen(CreatePen(PS_SOLID, 1, isActive ? BLACK : GREY));
        // Both old objects are put back before the end, because Windows doesn't delete a pen that
        // is still selected.
        const HGDIOBJ penBefore = SelectObject(dc, HGDIOBJ(HPEN(pen)));
        const HGDIOBJ brushBefore = SelectObject(dc, GetStockObject(WHITE_BRUSH));
        Ellipse(dc, x, band.bottom - 12, x + 8, band.bottom - 2);
        SelectObject(dc, brushBefore);
        SelectObject(dc, penBefore);
    }

    void PaintTimes(const StepEntry& step, int x0, int x1, int centre, int y, COLORREF colour) {
        const std::string start = TimeToString(step.start), end = TimeToString(step.End());
        if (control.numberDisplay == footstep_track_dialog::Duration)
            WriteAround(centre, y, TimeToString(step.duration), colour);
        if (control.numberDisplay != footstep_track_dialog::Start &&
            control.numberDisplay != footstep_track_dialog::StartAndEnd)
            return;
        Write(x0 + 2, y, start, colour);
        // The start is written whatever the width, but the end is added just where both fit with
        // their spacing. A block 60 pixels wide has room for 55, so two texts of 25 need 54 and
        // fit, while two of 26 need 56 and the end is dropped.
        const int room = x1 - x0 - 5;
        if (control.numberDisplay == footstep_track_dialog::StartAndEnd &&
            Width(start) + 2 + Width(end) + 2 <= room)
            Write(x1 - 2 - Width(end), y, end, colour);
    }

    void PaintAirTime(int previousX, const StepEntry& previous, const StepEntry& step, const Band& band) {
        const int air = step.start - previous.End(), x = scale.ToPixel(step.start);
        const std::string text = TimeToString(air);
        // No label for feet that follow on without a pause, nor where it would touch the blocks
        // beside it.
        if (air > 0 && Width(text) <= x - previousX - 5)
            WriteAround((previousX + x) / 2, band.LabelLine(), text, BLACK);
    }

    // How long both feet are down, on the left foot's blocks.
    void PaintDoubleSupports() {
        const int y = upper.LabelLine() - 13;
        const auto write = [&](const StepEntry& left, int start, int end) {
            // Both ends are frames with the feet down, so one frame is added. If the left foot is
            // down from frame 0 to 9 and the right from 7 to 16, the overlap runs from 7 to 9 and
            // is 3 frames long.
            const int length = end - start + frame;
            WriteAround(scale.ToPixel(start + length / 2), y, TimeToString(length),
                        TextColour(1, track.activeSteps.Test(left.step)));
        };
        for (int i = 0; i < track.count; ++i) {
            const StepEntry& left = track.EntryOf(i);
            if (track.sides[i] != 1 || left.End() < from) continue;
            // The entries are in order of start time, so no later one can be in view.
            if (left.start > to) break;
            // Looks back for footsteps still down when this one starts. A left one that has ended
            // is passed over, since a right one before it may last longer; the first right one
            // that has ended stops the search.
            for (int j = i - 1; j >= 0; --j) {
                const int last = Last(track.EntryOf(j));
                if (last >= left.start)
                    write(left, left.start, std::min(last, Last(left)));
                else if (track.sides[j] != 1)
                    break;
            }
            // Looks ahead for footsteps that start before this one lifts. Together the two loops
            // can write two numbers on one block, one near each end.
            for (int j = i + 1; j < track.count && track.EntryOf(j).start <= Last(left); ++j)
                write(left, track.EntryOf(j).start, std::min(Last(track.EntryOf(j)), Last(left)));
        }
    }

    void PaintGapLengths() {
        Gap gap;
        // The last footstep has no next one and so no gap.
        for (int i = 0; i + 1 < track.count; ++i) {
            if (!GetGap(track, i, &gap)) continue;
            const std::string text = TimeToString(gap.end - gap.start);
            // The length is left out where it doesn't fit between the gap's ends with 4 pixels to
            // spare.
            if (Width(text) <= scale.ToPixel(gap.end) - scale.ToPixel(gap.start) - 4)
                WriteAround(scale.ToPixel(gap.start + (gap.end - gap.start) / 2), upper.LabelLine() - 13,
                            text, BLACK);
        }
    }

    // Free-form periods; while gaps are edited the others too.
    void PaintGaps() {
        const Drawing<HPEN> yellow(CreatePen(PS_SOLID, 1, YELLOW));
        const HGDIOBJ before = SelectObject(dc, HGDIOBJ(HPEN(yellow)));
        Gap gap;
        for (int i = 0; i + 1 < track.count; ++i) {
            if (!GetGap(track, i, &gap)) continue;
            // Gaps fill the strip between the two bands, which is taller while the bands are
            // narrow.
            const RECT area{scale.ToPixel(gap.start), upper.bottom, scale.ToPixel(gap.end) + 1, lower.top};
            if (track.freeFormSteps.Test(i)) {
                Fill(area, freeForm);
            } else if (control.freeFormEdit) {
                const POINT corners[] = {{area.left, area.top},
                                         {area.right, area.top},
                                         {area.right, area.bottom},
                                         {area.left, area.bottom},
                                         {area.left, area.top}};
                // Polyline doesn't close a shape by itself, so the first corner is given again as
                // the fifth. The inside stays unpainted, which tells these gaps from the free-form
                // ones.
                Polyline(dc, corners, int(std::size(corners)));
            }
        }
        // The yellow pen is deleted on return and must not be selected by then.
        SelectObject(dc, before);
    }

    const FootprintControl& control;
    const FootprintTrack& track;
    HDC dc;
    RECT paint;
    TimeScale scale;
    int from, to;
    int height;
    Band upper, lower;
    const int frame = GetTicksPerFrame();

    Drawing<HFONT> normal{MakeFont(0)}, bold{MakeFont(1000)};
    Drawing<HBITMAP> pattern{LoadBitmap(resourceLibrary, strip::FootstepPattern)};
    Drawing<HBRUSH> freeForm{CreatePatternBrush(pattern)};
};

// Picking. A click takes what is under its middle, a larger rectangle what lies inside it.
struct Picker {
    // Both sides count: 10 by 10 pixels is still a click, 11 by 2 is a rectangle.
    bool IsClick() const {
        constexpr int LARGEST_CLICK = 10;
        return hit.right - hit.left <= LARGEST_CLICK && hit.bottom - hit.top <= LARGEST_CLICK;
    }
    int X() const { return (hit.left + hit.right) / 2; }
    int Y() const { return (hit.top + hit.bottom) / 2; }
    // False when the search is over.
    bool Add(int index, int kind) {
        // The kind is 0 for a gap and 1, 2 or 3 for a footstep's start, end or whole. The index is
        // the footstep's, or for a gap that of the footstep before it.
        const TrackHit found{index, kind};
        hits.Append(1, &found);
        return !(flags & TRACK_HIT_FIRST);
    }

    TrackHitTab& hits;
    const RECT& hit;
    const RECT& row;
    const TimeScale& scale;
    unsigned flags;
};

// The nearest of start, end and middle.
int PartAt(int x, int x0, int x1) {
    enum { START_EDGE = 1, END_EDGE = 2, WHOLE = 3 };
    // For a block from 100 to 140 the middle is 120. At 108 the start is nearest (8 against 12),
    // and at 112 the whole footstep is hit (8 against 12). A tie goes to the edge, as at 110, and
    // a block without width gives its end.
    const int toStart = std::abs(x - x0), toEnd = std::abs(x - x1),
              toMiddle = std::abs(x - (x0 + (x1 - x0) / 2));
    if (toMiddle < toStart) return toMiddle < toEnd ? WHOLE : END_EDGE;
    return toStart < toEnd ? START_EDGE : END_EDGE;
}

// Goes through both feet's footsteps in order of time, and ends early once one starts right of the
// row or the picker has enough.
void PickFootsteps(const FootprintTrack& track, Picker& picker) {
    constexpr int MARGIN = 5, WHOLE = 3;
    const RECT& row = picker.row;
    const int from = picker.scale.ToTime(row.left), to = picker.scale.ToTime(row.right);
    for (int i = 0; i < track.count; ++i) {
        const bool isSelected = track.IsSelected(i);
        // Holds for clicks and rectangles alike, whereas the flag for unselected footsteps is
        // looked at for rectangles alone.
        if (picker.flags & TRACK_HIT_SELECTED && !isSelected) continue;
        const StepEntry& step = track.EntryOf(i);
        const int x0 = picker.scale.ToPixel(step.start), x1 = picker.scale.ToPixel(step.End());
        const RECT block = track.sides[i] == 1
                               ? RECT{x0, row.top + MARGIN, x1, row.top + MARGIN + BAND}
                               : RECT{x0, row.bottom - MARGIN - BAND, x1, row.bottom - MARGIN};
        if (step.start > to) return;
        if (picker.IsClick()) {
            const int x = picker.X();
            const bool isHit = picker.Y() >= block.top && picker.Y() <= block.bottom && step.End() >= from &&
                               x >= x0 && x <= x1;
            if (isHit && !picker.Add(i, PartAt(x, x0, x1))) return;
        } else if (!(picker.flags & TRACK_HIT_UNSELECTED && isSelected) && RectInRect(block, picker.hit)) {
            if (!picker.Add(i, WHOLE)) return;
        }
    }
}

// Works on the strip between the narrow bands, so it suits the row as painted while gaps are
// edited. Gaps that end before the row's left edge are skipped, and the first that starts after
// its right edge ends the search.
void PickGaps(const FootprintTrack& track, Picker& picker) {
    constexpr int GAP = 0;
    const int top = picker.row.top + NARROW_BAND, bottom = picker.row.bottom - NARROW_BAND;
    const int from = picker.scale.ToTime(picker.row.left), to = picker.scale.ToTime(picker.row.right);
    Gap gap;
    for (int i = 0; i + 1 < track.count; ++i) {
        if (!GetGap(track, i, &gap) || gap.end < from) continue;
        if (gap.start > to) return;
        const int x0 = picker.scale.ToPixel(gap.start), x1 = picker.scale.ToPixel(gap.end);
        const bool isHit = picker.IsClick() ? picker.Y() >= top && picker.Y() <= bottom && picker.X() >= x0 &&
                                                  picker.X() <= x1
                                            : RectInRect({x0, top, x1, bottom}, picker.hit);
        if (isHit && !picker.Add(i, GAP)) return;
    }
}

}  // namespace

// A row with just a label takes two lines and a wholly free-form one takes one; two bands of
// blocks with the strip between them need four.
int FootprintControl::RowLines() {
    if (!EditableTrack()) return 2;
    return master->records.record->freeForm ? 1 : 4;
}

int FootprintControl::PaintTrack(ParamDimension*, HDC dc, const RECT& track, const RECT& paint, float zoom,
                                 int scroll, unsigned) {
    // Without a track nothing is painted. One that can't be edited now gets a label saying what
    // moves the rig instead of its blocks.
    if (!Track()) return 1;
    if (!EditableTrack())
        DrawTrackLabel(dc, track,
                       IsDrivenByMotionFlow(*master) ? text::MotionFlowMovesRig : text::MixerMovesRig);
    else if (zoom > 0)
        RowPainter(*this, dc, paint, TimeScale(zoom, scroll)).Paint();
    return 1;
}

int FootprintControl::HitTrack(TrackHitTab& hits, const RECT& hit, const RECT& track, float zoom, int scroll,
                               unsigned flags) {
    const FootprintTrack* steps = EditableTrack();
    // Written as a negation so that a zoom that is not a number is refused along with zero and
    // negative ones.
    if (!steps || master->records.record->freeForm || !(zoom > 0)) return 1;
    const TimeScale scale(zoom, scroll);
    Picker picker{hits, hit, track, scale, flags};
    if (!freeFormEdit)
        PickFootsteps(*steps, picker);
    else if (!(flags & TRACK_HIT_SELECTED))
        PickGaps(*steps, picker);
    return 1;
}

int FootprintControl::TrackParamsKind() {
    constexpr int WHOLE_TRACK = 2;
    return WHOLE_TRACK;
}

// Footsteps have no curves, so nothing is drawn.
int FootprintControl::PaintFCurves(ParamDimension*, HDC, const RECT&, const RECT&, float, int, float, int,
                                   unsigned) {
    return 1;
}

}  // namespace kavel
