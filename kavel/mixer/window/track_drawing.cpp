/*
 * Draws a mixer's tracks on a PaneCanvas: row backgrounds, sources, clip boxes with their labels
 * and warps, transitions and weight curves. SetMixerColour and SetLayer come first, because the
 * other methods use the colours and the drag offset that these work out. RowAt then decides where
 * a row lies during a drag, and ForEachVisibleClip which clips are drawn and at which times; the
 * clip methods build on both. During a drag the picture is made in layers, which Draws divides
 * between selected and unselected items.
 */
#include "kavel/mixer/window/track_drawing.h"

#include <algorithm>
#include <cstdio>

#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/window/picking.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255), kBlack = RGB(0, 0, 0);
constexpr COLORREF kRow = RGB(192, 192, 192), kSelectedRow = RGB(216, 216, 216);
constexpr COLORREF kHighlight = RGB(240, 240, 240);
constexpr COLORREF kMissing = RGB(75, 75, 75), kMissingLines = RGB(100, 100, 100);
constexpr COLORREF kUnusedLines = RGB(176, 176, 176);
constexpr COLORREF kSource = RGB(144, 144, 144), kSourceOutline = RGB(96, 96, 96);
constexpr COLORREF kActiveCurve = RGB(255, 0, 0);

constexpr int kTextAboveBottom = 18, kTextMargin = 2, kTimesGap = 16;

// For lines that have to stand out on the mixer's colour.
COLORREF Contrast(COLORREF colour) {
    struct Stretch {
        int from, to, start, length;
    };
    // The last of them goes on where the circle of 256 hues ends.
    constexpr Stretch kHues[] = {{24, 35, 122, 60},  {36, 45, 183, 51}, {46, 121, 235, 43},
                                 {122, 182, 24, 11}, {183, 234, 36, 9}, {235, 278, 46, 75}};
    int hue, saturation, value;
    RGBtoHSV(colour, &hue, &saturation, &value);
    for (const Stretch& stretch : kHues) {
        if (hue < stretch.from || hue > stretch.to) continue;
        // Maps the hue evenly onto the other stretch: 40 in 36 to 45 gives 4 * 51 / 9 = 22, and so
        // hue 205.
        const int spread = (hue - stretch.from) * stretch.length / std::max(stretch.to - stretch.from, 1);
        // The remainder brings hues past the end of the circle round again: 121 gives 235 + 43 =
        // 278, which becomes 22.
        return HSVtoRGB((stretch.start + spread) % 256, saturation, value);
    }
    return colour;
}

// With two dots in place of what doesn't fit; empty when too little would be left.
std::string ShortenTextToWidth(const PaneCanvas& canvas, std::string text, int width) {
    constexpr std::size_t kShortest = 3;
    if (text.size() < kShortest) return "";
    // The dots take the place of the last two bytes, so even a text that would have fitted is
    // shortened. Call this only for one that doesn't fit.
    text.replace(text.size() - 2, 2, "..");
    // Takes away one character before the dots at a time: "Kick" becomes "Ki..", then "K..". Dots
    // alone are too short and give an empty text.
    while (text.size() >= kShortest && canvas.TextWidth(text) > width) {
        std::size_t last = text.size() - kShortest;
        while (last > 0 && (text[last] & 0xC0) == 0x80) --last;  // a whole character
        text.erase(last, text.size() - 2 - last);
    }
    return text.size() >= kShortest ? text : "";
}

}  // namespace

COLORREF Brighter(COLORREF colour, int by) {
    int hue, saturation, value;
    RGBtoHSV(colour, &hue, &saturation, &value);
    // A negative amount darkens. Hue and saturation are kept.
    return HSVtoRGB(hue, saturation, std::clamp(value + by, 0, 255));
}

// A clip as it is drawn: while its copy is dragged, in two places.
struct TrackDrawing::ShownClip {
    MXclip& clip;
    int start, end;
    bool isCopy;
    bool highlighted;
    // Worked out from the two times when the struct is filled, so start and end must be declared
    // before these.
    int left = TimeToScreenX(start), right = TimeToScreenX(end);
};

// The visible times are worked out once, here. After a scroll or zoom a new TrackDrawing is
// needed.
TrackDrawing::TrackDrawing(PaneCanvas& canvas, const MixerMain& editor)
    : firstTime(ScreenXToTime(canvas.Visible().left)),
      lastTime(ScreenXToTime(canvas.Visible().right)),
      canvas(canvas),
      editor(editor) {}

void TrackDrawing::SetLayer(DragLayer newLayer) {
    const DragKind kind = editor.drag.dragKind;
    const bool movesRows =
        kind == DragKind::Mixers || kind == DragKind::Trackgroups || kind == DragKind::Tracks;
    layer = newLayer;
    // Only mixers, groups and tracks move by an offset; dragged clips get their row from RowAt.
    // The offset is fixed here, so SetLayer has to be called again when the mouse has moved.
    dragOffset =
        layer == DragLayer::Dragged && movesRows ? editor.drag.currentPoint.y - editor.drag.pressPoint.y : 0;
}

bool TrackDrawing::Draws(int itemSelected, DragKind kind) const {
    // Items are divided only if their own kind is being dragged. Otherwise they are drawn in every
    // layer.
    if (layer == DragLayer::All || layer == DragLayer::Copied || editor.drag.dragKind != kind) return true;
    // The Dragged layer takes the selected items, any other layer that comes this far the
    // unselected ones.
    return bool(itemSelected) == (layer == DragLayer::Dragged);
}

void TrackDrawing::SetMixerColour(COLORREF colour) {
    constexpr int kStep = 50;
    int hue, saturation, value;
    RGBtoHSV(colour, &hue, &saturation, &value);
    // Filled in the order in which the members are declared. The last is the same hue with a
    // quarter of the saturation, 200 becoming 50.
    colours = {colour, Brighter(colour, -kStep), Brighter(colour, kStep), Contrast(colour),
               HSVtoRGB(hue, saturation / 4, value)};
}

// ---- The row

void TrackDrawing::DrawRowBackground(const MXtrack& track) {
    const RECT& visible = canvas.Visible();
    canvas.Fill({visible.left, track.rowRect.top, visible.right, track.rowRect.bottom},
                track.selected ? kSelectedRow : kRow);
}

void TrackDrawing::DrawEmptyRows(const MXtrack& track) {
    constexpr int kRowHeight = 30, kShown = 26;
    const RECT& visible = canvas.Visible();
    // The room is the gap between the track's saved place and its present one further down, and it
    // is filled with blank rows from the bottom up. A gap of 70 gets two rows, one of 60 only one,
    // and a track that has not moved down none.
    const int top = track.rowRect.top, room = top - track.savedRowRect.top;
    for (int i = 1; room > kRowHeight * i; ++i)
        canvas.Fill({visible.left, top - kRowHeight * i, visible.right, top - kRowHeight * i + kShown}, kRow);
}

// Clips that are dragged to another row are drawn there.
TrackDrawing::RowDrawing TrackDrawing::RowAt(const MXtrack& track, const ClipRow& row, int number) const {
    // The track stays the clip's own even when the row is drawn elsewhere, so its type and weight
    // mode still come from there.
    RowDrawing drawn = {row, track, number, row.rect.top + dragOffset, row.rect.bottom + dragOffset};
    const EditorDrag& drag = editor.drag;
    const MXtrack* target = drag.dropTarget.track;
    if (layer != DragLayer::Dragged || drag.dragKind != DragKind::Clips || !drag.dragSource.track || !target)
        return drawn;
    // A drop on both rows lets each clip keep its row; otherwise all dragged clips go to the one
    // row under the mouse.
    const bool keepsRows = drag.dropTarget.rows == BothRows;
    drawn.number = keepsRows ? number : drag.dropTarget.rows;
    // A layer track has only row A, whatever row the clips came from.
    if (target->tracktype == kLayerTrack) drawn.number = IMXtrack::RowA;
    const RECT& place = drawn.number == IMXtrack::RowB ? target->rowB.rect : target->rowA.rect;
    drawn.top = place.top;
    drawn.bottom = place.bottom;
    return drawn;
}

template <class Action>
void TrackDrawing::ForEachVisibleClip(const RowDrawing& row, Action action) const {
    if (!canvas.Shows(row.top, row.bottom)) return;
    const bool dragsClips = editor.drag.dragKind == DragKind::Clips;
    const bool dragsCopies = dragsClips && editor.drag.dragCopies;
    for (const auto& clip : row.row) {
        // The box and label code reads the source without a test, so a clip without one must not
        // get through.
        if (!clip->source) continue;
        if (!Draws(clip->selected, DragKind::Clips)) continue;
        // When copies are dragged, the Dragged layer shows the clips at the times of the copies,
        // and the highlight goes to these instead of the originals.
        const bool isCopy = dragsCopies && layer == DragLayer::Dragged;
        const int start = isCopy ? clip->snapshot.copyStart : clip->globstart;
        const int end = isCopy ? clip->snapshot.copyEnd : clip->globend;
        if (end >= firstTime && start <= lastTime)
            action(ShownClip{*clip, start, end, isCopy, clip->selected && (isCopy || !dragsCopies)});
    }
}

void TrackDrawing::DrawSources(const MXtrack& track, bool outlined) {
    const auto draw = [&](const ClipRow& clips, int number) {
        const RowDrawing row = RowAt(track, clips, number);
        if (!canvas.Shows(row.top, row.bottom)) return;
        for (const auto& clip : clips) {
            // An untrimmed clip covers its whole source, so there is nothing more to show.
            if (!clip->source || (clip->trimstart == clip->orgstart && clip->trimend == clip->orgend))
                continue;
            if (!Draws(clip->selected, DragKind::Clips)) continue;
            // The whole source in scene time, reaching past the clip wherever it is trimmed. One
            // is added because right edges are excluded.
            const RECT area = {TimeToScreenX(clip->LocalToGlobal(clip->orgstart)), row.top,
                               TimeToScreenX(clip->LocalToGlobal(clip->orgend)) + 1, row.bottom};
            // A fill covers whatever is already there, clip boxes too, so the filled form has to
            // come before DrawTrack. The outline can lie on top.
            outlined ? canvas.Frame(area, kSourceOutline) : canvas.Fill(area, kSource);
        }
    };
    draw(track.rowA, IMXtrack::RowA);
    if (track.tracktype == kTransitionTrack) draw(track.rowB, IMXtrack::RowB);
}

void TrackDrawing::DrawTrack(MXtrack& track) {
    // Clips dragged to another track may be in sight while their own is not, so the test by the
    // track's own place is left out for them. ForEachVisibleClip tests the row where they are
    // drawn. Transitions and the weight curve stay with the track and are not drawn in this case.
    const bool isDraggedAway = layer == DragLayer::Dragged && editor.drag.dragKind == DragKind::Clips;
    if (!isDraggedAway && !canvas.Shows(track.rowRect.top + dragOffset, track.rowRect.bottom + dragOffset))
        return;
    if (track.tracktype == kLayerTrack) {
        DrawRow(RowAt(track, track.rowA, IMXtrack::RowA));
        return;
    }
    if (!isDraggedAway) {
        // The transitions are found anew each time, before DrawTransitions reads them.
        UpdateTransitions(track);
        DrawTransitions(track);
    }
    DrawRow(RowAt(track, track.rowA, IMXtrack::RowA));
    DrawRow(RowAt(track, track.rowB, IMXtrack::RowB));
    // Drawn last, so that the curve lies over the clips of both rows. Its keys are in scene time,
    // hence the origin 0.
    if (mixerOptions.showWgtCurves && !isDraggedAway)
        DrawWeightCurve(track.weightCurve,
                        {track.rowA.rect.bottom + dragOffset, track.rowB.rect.top + dragOffset, 0},
                        track.weightMode, firstTime, lastTime);
}

// ---- Clips

void TrackDrawing::DrawRow(const RowDrawing& row) {
    int lastRight = -1;
    bool lastSelected = false, isFirst = true;
    ForEachVisibleClip(row, [&](const ShownClip& clip) {
        DrawBox(row, clip);
        // A box includes the column of its right edge, so clips that meet share a column and the
        // later frame hides the earlier one's edge. The line is drawn again, lit if either clip is
        // selected. This compares neighbours in the row's order only.
        if (!isFirst && clip.left == lastRight) {
            const bool isLit =
                (lastSelected || clip.clip.selected) && (clip.isCopy || !editor.drag.dragCopies);
            canvas.Down(clip.left, row.top, row.bottom - 1, isLit ? kHighlight : colours.dark);
        }
        isFirst = false;
        lastRight = clip.right;
        lastSelected = clip.clip.selected;
        // From here on each item covers the one before: warp, weight curve, brackets and, on top,
        // the label.
        if (mixerOptions.showTimeWarps && clip.clip.timeWarpActive) DrawTimeWarp(row, clip);
        // The origin is the start as shown, so the curve of a dragged copy moves along with it.
        if (mixerOptions.showWgtCurves && row.track.tracktype == kLayerTrack)
            DrawWeightCurve(clip.clip.weightCurve, {row.bottom, row.top, clip.start}, row.track.weightMode,
                            std::max(clip.start, firstTime), std::min(clip.end, lastTime));
        DrawTransitionMarks(row, clip);
        DrawLabel(row, clip);
    });
}

void TrackDrawing::DrawBox(const RowDrawing& row, const ShownClip& shown) {
    const MXclip& clip = shown.clip;
    const RECT area = {shown.left, row.top, shown.right + 1, row.bottom};
    const bool isTransitionTrack = row.track.tracktype == kTransitionTrack;
    COLORREF frame = colours.track;
    // A source that isn't loaded outweighs every other state of the clip.
    if (clip.source->unloaded) {
        canvas.Hatch(area, kMissingLines, kMissing);
        frame = kMissing;
    } else if (isTransitionTrack && (!clip.inTransitionList || clip.overlapMark)) {
        // No transition uses the clip, or it is marked for overlapping, so the whole box is
        // hatched.
        canvas.Hatch(area, kUnusedLines, colours.pale);
        frame = colours.pale;
    } else {
        canvas.Fill(area, colours.track);
        // The transition times belong to the place of the original, so a copy gets a plain box.
        if (isTransitionTrack && !shown.isCopy) DrawUnused(row, shown);
    }
    // The frame comes after the fill and the hatching, which would cover it.
    canvas.Frame(area, shown.highlighted ? kHighlight : frame);
}

// What the transitions leave out of the clip.
void TrackDrawing::DrawUnused(const RowDrawing& row, const ShownClip& shown) {
    MXclip& clip = shown.clip;
    // The transition times count from the clip's start: 300 in a clip that starts at 1000 lies at
    // scene time 1300.
    const auto x = [&](int time) { return TimeToScreenX(clip.globstart + time); };
    const int end = clip.transRolling ? clip.latestTransition : clip.transInpt;
    // A rolling transition leaves something out only if its latest time comes before the trimmed
    // end. The trim is brought to the clip's scale first, to compare like with like.
    if (!clip.transRolling || end < clip.LocalToScaledLocal(clip.trimend))
        canvas.Hatch({x(end), row.top, shown.right + 1, row.bottom}, kUnusedLines, colours.pale);
    // The same at the other end, by the transition that leads into the clip.
    const int start = clip.prevTransRolling ? clip.earliestTransition : clip.prevTransOutpt;
    if (!clip.prevTransRolling || start > clip.LocalToScaledLocal(clip.trimstart))
        canvas.Hatch({shown.left, row.top, x(start), row.bottom}, kUnusedLines, colours.pale);
}

// A band in the middle of the row. Its stripes are as long as five frames of the source take.
void TrackDrawing::DrawTimeWarp(const RowDrawing& row, const ShownClip& shown) {
    const TimeWarp& warp = shown.clip.timeWarps;
    if (!warp.IsUsable()) return;
    constexpr int kBand = 5;
    // The same middle band that IsOnTimeWarpLine tests. In a row 26 high the inset is 10, which
    // leaves 6 pixels.
    const int inset = (row.bottom - row.top - kBand) / 2;
    const int top = row.top + inset, bottom = row.bottom - inset;
    const auto x = [&](int time) {
        // Times out of sight are moved to the edge of the pane, which keeps the pixel places small
        // for long warps.
        return TimeToScreenX(std::clamp(time + shown.start, firstTime, lastTime));
    };
    const int first = warp.points.front().org, last = warp.points.back().org;
    // The stripes show only while time warps are edited and the track's weight mode is off.
    if (editor.tools.editTimeWarps && !row.track.weightMode) {
        canvas.Fill({x(first), top, x(last), bottom}, colours.light);
        const int step = 5 * GetTicksPerFrame();
        int seen = first;
        warp.ToOrg(std::clamp(firstTime - shown.start, first, last), seen);
        // Starts at a whole number of stripe pairs from the first point, so the stripes keep their
        // places while the view scrolls. With 160 ticks a frame a pair is 1600; from 0, with 5000
        // first in sight, it starts at 4800.
        for (int org = first + (seen - first) / (2 * step) * 2 * step; org < last; org += 2 * step) {
            int from = org, to = last;
            warp.ToWarped(org, from);
            // The org times go upwards, and once a stripe starts past the right edge the rest are
            // not worked out.
            if (from + shown.start > lastTime) break;
            if (org + step < last) warp.ToWarped(org + step, to);
            canvas.Fill({x(from), top - 1, x(to), bottom + 1}, colours.contrast);
        }
    }
    const int middle = top + 1 + (bottom - top - 1) / 2;
    for (const WarpPoint& point : warp.points) {
        const auto isVisible = [&](int time) {
            return time + shown.start >= firstTime && time + shown.start <= lastTime;
        };
        // Both ends must be in sight. The clamping in x would otherwise draw a marker at the
        // pane's edge, where there is none.
        if (!isVisible(point.org) || !isVisible(point.warp)) continue;
        const auto colour = [](int selected) { return selected ? kWhite : kBlack; };
        // Org times go in the lower half and warped ones in the upper, as the hit tests expect.
        canvas.Down(x(point.org), middle, bottom - 1, colour(point.orgSelected));
        canvas.DottedAcross(x(point.org), x(point.warp), middle,
                            colour(point.orgSelected || point.warpSelected));
        canvas.Down(x(point.warp), top + 1, middle + 1, colour(point.warpSelected));
    }
}

// Brackets between the two rows, where the transitions into the clip and out of it lie.
void TrackDrawing::DrawTransitionMarks(const RowDrawing& row, const ShownClip& shown) {
    constexpr int kNarrowest = 24, kBand = 25, kTick = 3;
    const bool isDropped = layer == DragLayer::Dragged && editor.drag.dragKind == DragKind::Clips;
    const MXtrack* target = isDropped ? editor.drag.dropTarget.track : nullptr;
    // Dropped clips follow the track under the mouse: they get brackets if that is a transition
    // track, whatever their own is.
    const MXtrack& track = target ? *target : row.track;
    if (track.tracktype != kTransitionTrack || shown.right - shown.left < kNarrowest) return;
    const bool isUpper = row.number == IMXtrack::RowB;
    // The upper row's brackets reach down from its bottom and the lower row's up from its top, 25
    // pixels into the space between.
    const int near = isUpper ? row.bottom : row.top - 1,
              far = isUpper ? row.bottom + kBand : row.top - 1 - kBand;
    const auto draw = [&](int time, int tick) {
        const int x = TimeToScreenX(shown.start + time);
        canvas.Down(x, near, far, kBlack);
        canvas.Across(x, x + tick, near, kBlack);
        canvas.Across(x, x + tick, isUpper ? far - 1 : far + 1, kBlack);
    };
    // The ticks point away from each other: to the left where the transition into the clip ends,
    // to the right where the one out of it begins.
    draw(shown.clip.prevTransOutpt, -kTick);
    draw(shown.clip.transInpt, kTick);
}

void TrackDrawing::DrawLabel(const RowDrawing& row, const ShownClip& shown) {
    MXclip& clip = shown.clip;
    std::string text = mixerOptions.showClipNames ? clip.source->name : "";
    if (mixerOptions.showClipScale) {
        char scale[32];
        std::snprintf(scale, sizeof scale, "%.02f", clip.GetScale());
        // The separator is left out without a name, giving "walk : 1.50" or just "1.50".
        text += (text.empty() ? "" : " : ") + std::string(scale);
    }
    // The limit keeps the subtraction in range for a clip that starts very far to the left.
    const int left = std::max(shown.left, -1000000), width = shown.right - left;
    const bool hasWarp = mixerOptions.showTimeWarps && clip.timeWarpActive;  // in the middle of the row
    // A warp band takes up the middle, so the label moves to the top of the row.
    const int y = hasWarp ? row.top - 1 : row.bottom - kTextAboveBottom;
    int timesWidth = 0, textLeft = left, textRight = shown.right;
    if (mixerOptions.showClipBounds) {
        const bool isGlobal = mixerOptions.showGlobal;
        const std::string start =
            TimeToString(isGlobal ? shown.start : clip.LocalToScaledLocal(clip.trimstart));
        const std::string end = TimeToString(isGlobal ? shown.end : clip.LocalToScaledLocal(clip.trimend));
        timesWidth = canvas.TextWidth(start) + canvas.TextWidth(end) + kTimesGap;
        // If the two times don't fit, nothing is written, not even the name. Times of 30 pixels
        // each need 30 + 30 + 16 = 76.
        if (timesWidth > width) return;
        textLeft += canvas.TextWidth(start) + kTimesGap / 2;
        textRight -= canvas.TextWidth(end) + kTimesGap / 2;
        canvas.Text(left + kTextMargin, y, start, kWhite);
        canvas.Text(shown.right - canvas.TextWidth(end) - kTextMargin, y, end, kWhite);
    }
    if (canvas.TextWidth(text) > width - timesWidth)
        text = ShortenTextToWidth(canvas, text, width - timesWidth);
    if (text.empty()) return;
    // In the middle of the clip, unless a long time is in the way.
    const int textWidth = canvas.TextWidth(text), middle = left + (width - textWidth) / 2;
    // Not over the end time, and above all not over the start time, which is applied last. In a
    // clip from 0 to 200 with times 80 and 20 wide, a text of 80 would start at 60 and is moved to
    // 88.
    canvas.Text(std::max(std::min(middle, textRight - textWidth), textLeft), y, text, kWhite);
}

// ---- Weight curves

void TrackDrawing::DrawWeightCurve(const WeightCurve& curve, CurvePlace place, bool active, int from,
                                   int to) {
    if (!canvas.Shows(place.oneRow, place.zeroRow)) return;
    const COLORREF colour = active ? kActiveCurve : kBlack;
    const RECT& visible = canvas.Visible();
    const int left = std::max(TimeToScreenX(from), visible.left),
              right = std::min(TimeToScreenX(to), visible.right);
    if (left > right) return;
    // Without two keys the weight is the same everywhere, so one line will do.
    if (curve.keys.size() < 2) {
        canvas.Across(left, right, WeightToRow(curve.GetWeightAtTime(0), place), colour);
    } else {
        std::vector<POINT> points;
        // One point for each visible column, so the work depends on the width in sight and not on
        // the number of keys.
        for (int x = left; x <= right; ++x)
            points.push_back({x, WeightToRow(curve.GetWeightAtTime(ScreenXToTime(x) - place.origin), place)});
        canvas.Lines(points, colour);
    }
    // While copies of keys are dragged, the keys themselves lose their highlight and the pending
    // places are drawn lit.
    const bool showPending = active && editor.drag.dragKind == DragKind::WeightKeys && editor.drag.dragCopies;
    const auto draw = [&](int time, float weight, bool isLit) {
        canvas.Diamond({TimeToScreenX(time + place.origin), WeightToRow(weight, place)},
                       isLit ? kWhite : colour);
    };
    for (const WeightKey& key : curve.keys) {
        // A key outside the stretch is left out, so a layer clip shows no keys beyond its own
        // ends.
        if (key.time + place.origin >= from && key.time + place.origin <= to)
            draw(key.time, key.weight, active && key.selected && !showPending);
        if (showPending && key.selected) draw(key.pendingTime, key.pendingWeight, true);
    }
}

// ---- Transitions

// They follow the clips while these are dragged.
void TrackDrawing::UpdateTransitions(MXtrack& track) const {
    const ClipPlace &source = editor.drag.dragSource, &target = editor.drag.dropTarget;
    // True for the track that clips are moved out of, to another track or to the other row of the
    // same one. Copying doesn't count, because the originals stay.
    const bool isLeft = editor.drag.dragKind == DragKind::Clips && !editor.drag.dragCopies &&
                        source.track == &track && target.track &&
                        (target.track != &track || (source.rows != BothRows && source.rows != target.rows));
    // Drawing changes the track here: its list of transitions is that of the drag as it stands
    // now.
    track.FindTransitions(isLeft, layer != DragLayer::Staying);
    track.ComputeTransitionLimits();
}

void TrackDrawing::DrawTransitions(const MXtrack& track) {
    bool alternates = true;
    // Row B lies above row A, and the transitions fill the space between.
    const int top = track.rowB.rect.bottom + dragOffset, bottom = track.rowA.rect.top + dragOffset;
    // Adding to the index, rather than subtracting from the size, keeps this right for an empty
    // list.
    for (std::size_t i = 0; i + 1 < track.transitions.size(); ++i) {
        const auto &from = track.transitions[i], &to = track.transitions[i + 1];
        if (from.row == to.row) {
            // Two clips in a row on the same side have no transition between them, and all later
            // transitions of the track are hatched as well.
            alternates = false;
            continue;
        }
        const int start = from.clip->GlobalInpoint(), end = to.clip->GlobalOutpoint();
        // The end may lie before the start, so the test takes them in either order.
        if (std::max(start, end) < firstTime || std::min(start, end) > lastTime) continue;
        const int x0 = TimeToScreenX(start), x1 = TimeToScreenX(end);
        // At least one pixel wide, also when both times fall on the same column.
        const RECT area = {std::min(x0, x1), top, std::max({x0, x1, x0 + 1}), bottom};
        const COLORREF colour =
            IsTransitionShown(editor, track, *from.clip, *to.clip) ? colours.light : colours.dark;
        // Filled only if it runs forwards and the rows have alternated up to here.
        x0 < x1&& alternates ? canvas.Fill(area, colour) : canvas.Hatch(area, kUnusedLines, colour);
        canvas.Frame(area, colour);
        // The selection is kept in the clip that the transition leaves. The white frame starts one
        // pixel further in, so the first colour still shows at the left.
        if (from.clip->transitionSelected) canvas.Frame({area.left + 1, top, area.right, bottom}, kWhite);
        if (x1 <= x0) continue;
        if (mixerOptions.showGlobal) {
            DrawTimes(x0, x1, bottom - kTextAboveBottom, start, end);
            continue;
        }
        // Each clip's own times, beside its row.
        const bool fromIsUpper = from.row == IMXtrack::RowB;
        const MXclip &upper = fromIsUpper ? *from.clip : *to.clip,
                     &lower = fromIsUpper ? *to.clip : *from.clip;
        // With a start at 1200 and the upper clip starting at 1000, the upper time is 200. The
        // lower clip's times come from its own start.
        DrawTimes(x0, x1, top + 1, start - upper.globstart, end - upper.globstart);
        DrawTimes(x0, x1, bottom - 13, start - lower.globstart, end - lower.globstart);
    }
}

void TrackDrawing::DrawTimes(int left, int right, int y, int start, int end) {
    const std::string first = mixerOptions.showTransStart ? TimeToString(start) : "";
    const std::string last = mixerOptions.showTransEnd ? TimeToString(end) : "";
    const int lastWidth = canvas.TextWidth(last);
    // The gap is needed only when both times are shown.
    const int gap = first.empty() || last.empty() ? 0 : kTimesGap;
    // If they don't fit, both are left out. Two times of 30 pixels need more than 76.
    if (canvas.TextWidth(first) + lastWidth + gap >= right - left) return;
    if (!first.empty()) canvas.Text(left + kTextMargin, y, first, kWhite);
    if (!last.empty()) canvas.Text(right - lastWidth - kTextMargin, y, last, kWhite);
}

}  // namespace kavel
