// Where everything lies in the mixer window. From the top each mixer has a header, its trackgroups from the
// last to the first, each with its tracks from the last to the first, then the rows of its balance and its
// mixdown.
#include <algorithm>
#include <utility>

#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/mixer_options.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// Turns the mixers into pixel positions. UpdateLayout sizes and scrolls the panes, then a
// RowLayout walks the mixers from the top, each starting at the y the last one returned, and
// stores rectangles and heights in the mixers, trackgroups and tracks themselves. The HeightOf
// functions measure the same rows beforehand for the content height, so a row that changes size
// has to change in both. How far the window is scrolled is read from where the track pane's host
// lies.
constexpr int kHeader = 18, kRangeBar = 13, kGroupGap = 7, kBalance = 26, kMixdown = 15;
constexpr int kLayerHeight = 30, kTransitionHeight = 80, kClipRow = 25;
constexpr int kSpaceBelow = 500;  // for rows that are added, and drops at the end

constexpr int kCurve = 40214, kBalanceCurve = 40234, kTrackTip = 40456, kBalanceTip = 40457;

RECT Box(int x, int y, int width, int height) {
    return {x, y, x + width, y + height};
}

int HeightOf(const MXtrack& track) {
    return track.tracktype == kTransitionTrack ? kTransitionHeight : kLayerHeight;
}

// Two layer tracks and a transition track under a range bar take 13 + 30 + 30 + 80 = 153. A group
// without tracks still takes a layer's height, 43 with the bar, and a minimized one takes 13 with
// or without the option.
int HeightOf(const MXtrackgroup& group) {
    if (group.minimized) return kRangeBar;
    int height = group.tracks.empty() ? kLayerHeight : 0;
    for (const auto& track : group.tracks) height += HeightOf(*track);
    return height + (mixerOptions.showTgRangebars ? kRangeBar : 0);
}

class RowLayout {
  public:
    RowLayout(HWND rightPane, int width) : rightPane(rightPane), width(width) {}
    int Place(BaseMixer& mixer, int y) const;  // returns where the next one begins

  private:
    void PlaceTracks(MXtrackgroup& group, int y) const;
    void PlaceTrack(MXtrack& track, int nameLeft, int top, bool isBelowName) const;
    void HideTracks(const BaseMixer& mixer) const;

    HWND rightPane;
    int width;
};

// A transition track at top 100 gets a row from 102 to 177: row B is its upper part, to 127, row A
// its lower, from 152, and the 25 pixels between belong to neither. In a layer track both have the
// same rectangle.
void RowLayout::PlaceTrack(MXtrack& track, int nameLeft, int top, bool isBelowName) const {
    track.rowRect = {0, top + 2, width, top + HeightOf(track) - 3};
    const RECT& row = track.rowRect;
    // In the topmost track without a range bar, the group's name lies over the row: it ends 12
    // below the group's top, so the boxes begin at 14.
    const int controlsY = (row.bottom - row.top) / 2 + row.top - 7,
              boxesY = isBelowName ? row.top + 11 : controlsY;
    track.muteRect = Box(nameLeft + 4, boxesY, 13, 13);
    track.soloRect = Box(nameLeft + 19, boxesY, 13, 13);
    track.rowA.rect = track.rowB.rect = row;
    if (track.tracktype == kTransitionTrack) {
        track.rowA.rect.top = row.bottom - kClipRow;
        track.rowB.rect.bottom = row.top + kClipRow;
    }
    track.controls->Place(controlsY);
}

void RowLayout::PlaceTracks(MXtrackgroup& group, int y) const {
    int top = y + 1 + (mixerOptions.showTgRangebars ? kRangeBar : 0);
    for (auto track = group.tracks.rbegin(); track != group.tracks.rend(); ++track) {
        if (!(*track)->controls)
            (*track)->controls = std::make_unique<RowControls>(rightPane, kCurve, kTrackTip);
        (*track)->controls->Show(!group.minimized);
        // Tracks of a minimized group keep the rectangles of the last time they were placed, so
        // rowRect counts only while the group is open.
        if (group.minimized) continue;
        const bool isBelowName = track == group.tracks.rbegin() && !mixerOptions.showTgRangebars;
        PlaceTrack(**track, group.nameRect.left, top, isBelowName);
        top += HeightOf(**track);
    }
}

// A minimized mixer never gets to PlaceTracks, so its tracks' controls would stay on the right
// pane. If it was minimized from the start they don't exist yet, hence the test.
void RowLayout::HideTracks(const BaseMixer& mixer) const {
    mixer.ForEachTrack([](const MXtrack& track) {
        if (track.controls) track.controls->Show(false);
    });
}

int RowLayout::Place(BaseMixer& mixer, int y) const {
    const bool hasBalance = mixerOptions.showBalance && !mixer.IsTavoMixer();
    BaseMixer::Heights& heights = mixer.heights;
    mixer.nameRect = Box(15, y + 1, 100, 11);
    mixer.expandRect = Box(1, y + 1, 11, 11);
    int next = y + kHeader;
    // The values go in by position, so their order must follow the members of Heights. An open
    // mixer gets its balance and mixdown rows set again below.
    heights = {y + 7, next, next, y + 39, hasBalance && !mixer.minimized ? y + 44 : next};
    if (!mixer.controls)
        mixer.controls = std::make_unique<RowControls>(rightPane, kBalanceCurve, kBalanceTip);
    mixer.controls->Show(hasBalance && !mixer.minimized);
    if (mixer.minimized) {
        HideTracks(mixer);
        return next + (mixer.mixdownValid ? kMixdown : 0);
    }
    for (auto it = mixer.trackgroups.rbegin(); it != mixer.trackgroups.rend(); ++it) {
        MXtrackgroup& group = **it;
        group.expandRect = Box(18, next + 1, 11, 11);
        group.nameRect = Box(32, next + 1, 100, 11);
        group.heights = {next + HeightOf(group) + kGroupGap, next + 6};
        PlaceTracks(group, next);
        next = group.heights.separatorY;
    }
    heights.balanceRowTop = next;
    heights.balanceRowBottom = next + 21;
    heights.mixdownRowTop = next + (hasBalance ? kBalance : 0);
    if (hasBalance) {
        mixer.controls->Place(heights.balanceRowTop + 3);
        mixer.balanceBoxRect = Box(36, heights.balanceRowTop + 3, 13, 13);
    }
    return heights.mixdownRowTop + (mixer.mixdownValid ? kMixdown : 0);
}

// An upper bound, since balance and mixdown are counted whether they show or not: a minimized
// mixer counts 18 + 26 + 15 = 59 where Place uses 18 or 33.
int HeightOf(const BaseMixer& mixer) {
    int height = kHeader + kBalance + kMixdown;
    if (!mixer.minimized)
        for (const auto& group : mixer.trackgroups) height += HeightOf(*group) + kGroupGap;
    return height;
}

// ---- The toolbar row

struct ToolbarItem {
    int id, x, y, right, height;
};
constexpr ToolbarItem kToolbarItems[] = {{1529, 3, 3, 175, 24},
                                         {1008, 178, 5, 250, 21},
                                         {1593, 252, 5, 324, 21},
                                         {1530, 330, 3, 676, 24},
                                         {1661, 685, 5, 795, 22}};

// A window that doesn't change keeps its picture.
void MoveTo(HWND window, int x, int y, int width, int height) {
    WINDOWPLACEMENT now{};
    GetWindowPlacement(window, &now);
    const RECT& at = now.rcNormalPosition;
    if (at.left != x || at.top != y || at.right - at.left != width || at.bottom - at.top != height)
        MoveWindow(window, x, y, width, height, 1);
}

void PlaceToolbars(HWND window, int end) {
    constexpr int kKeyToolbar = 1541;
    for (const ToolbarItem& item : kToolbarItems) {
        const HWND control = GetDlgItem(window, item.id);
        // With end at 300 the control from 252 to 324 is cut to 290, and the one at 330 is hidden.
        // With end at 255 the cut gives 245, left of 252, so that one goes too.
        const int right = end <= item.right ? end - 10 : item.right;
        if (end > item.x && right > item.x) MoveTo(control, item.x, item.y, right - item.x + 1, item.height);
        ShowWindow(control, end > item.x && right > item.x ? SW_SHOW : SW_HIDE);
    }
    RECT own{};
    const HWND last = GetDlgItem(window, kKeyToolbar);
    GetClientRect(last, &own);
    MoveTo(last, end, 5, own.right, own.bottom);
}

}  // namespace

// ---- The window

// As wide as the names need it.
void MixerMain::FitLeftPane() {
    constexpr int kNarrowest = 70, kWidest = 200, kMargin = 6;
    const HDC dc = GetDC(windows.leftPane);
    SelectObject(dc, GetCOREInterface()->ApplicationFont());
    int width = kNarrowest;
    const auto fit = [&](int left, const char* name) {
        width = std::max(width, left + int(DLGetTextExtent(dc, name).cx) + kMargin);
    };
    ForEachMixer([&](BaseMixer& mixer) {
        fit(15, mixer.GetName());
        for (const auto& group : mixer.trackgroups) fit(32, group->GetName());
    });
    ReleaseDC(windows.leftPane, dc);
    view.leftPaneWidth = std::min(width, kWidest);
}

void MixerMain::UpdateLayout(bool moveChildren) {
    if (!windows.window) return;
    constexpr int kToolbarRow = 30, kScrollRow = 34;
    RECT client, outline;
    GetClientRect(windows.window, &client);
    const int width = client.right - client.left, height = client.bottom - client.top;
    if (!view.leftPaneSized) FitLeftPane();
    if (moveChildren)
        MoveTo(windows.outlinePane, 0, kToolbarRow, width, std::max(height - kToolbarRow - kScrollRow, 0));
    GetClientRect(windows.outlinePane, &outline);

    // The rows stay where the user sees them when others are added.
    const int scrolled = moveChildren ? view.vScrollPos * view.contentHeight / 1000 : ScrolledBy();
    // The old height is gone from here on, so scrolled had to be worked out first. Starting at 500
    // also keeps the height above 0 for the division below.
    view.contentHeight = kSpaceBelow;
    ForEachMixer([&](const BaseMixer& mixer) { view.contentHeight += HeightOf(mixer); });
    // In a narrow window the right pane stops at the left pane's edge, so trackWidth is 0 and not
    // negative.
    const int rightPaneX = std::max(width - view.rightPaneWidth, view.leftPaneWidth);
    const int trackWidth = rightPaneX - view.leftPaneWidth;
    const int top = -std::min(scrolled, view.contentHeight);
    MoveTo(windows.leftPane, 0, top, view.leftPaneWidth, view.contentHeight);
    MoveTo(windows.trackPaneHost, view.leftPaneWidth, top, trackWidth, view.contentHeight);
    MoveTo(windows.trackPane, 0, 0, trackWidth, view.contentHeight);
    MoveTo(windows.rightPane, rightPaneX, top, view.rightPaneWidth, view.contentHeight);
    // Thousandths of the new height: 500 pixels of 2000 were 250, and are 200 once added rows
    // bring the height to 2500.
    view.vScrollPos = -top * 1000 / view.contentHeight;
    SetScrollPos(windows.outlinePane, SB_VERT, view.vScrollPos, 1);
    MoveTo(windows.hScrollHost, view.leftPaneWidth + 1, height - kScrollRow - 1, trackWidth, kScrollRow);
    MoveTo(windows.timeRuler, 0, 0, trackWidth, kScrollRow);
    PlaceToolbars(windows.window, rightPaneX + 12);

    const RowLayout layout(windows.rightPane, trackWidth);
    int y = 0;
    ForEachMixer([&](BaseMixer& mixer) { y = layout.Place(mixer, y); });

    InvalidateTrackPane();
    InvalidateSidePanes();
    UpdateAtTime();
    if (moveChildren) UpdateHorizontalScroll();
    // The request stays pending while the tracks have no width, because && doesn't reach the
    // exchange then. It is cleared before the call, so a layout started from there wouldn't run it
    // again.
    if (trackWidth > 0 && std::exchange(windows.zoomExtentsPending, false)) FitViewToRange();
}

// ---- Vertical scrolling

int MixerMain::ScrolledBy() const {
    WINDOWPLACEMENT place{};
    GetWindowPlacement(windows.trackPaneHost, &place);
    return -place.rcNormalPosition.top;
}

void MixerMain::ApplyVerticalScroll(int newPosition) {
    view.vScrollPos = newPosition;
    SetScrollPos(windows.outlinePane, SB_VERT, newPosition, 1);
    // Moves the child panes by the difference between the old offset and the new. Scrolled by 300
    // and going to position 250 of a height of 2000, that is 300 - 500 = -200, so they go up.
    ScrollWindow(windows.outlinePane, 0, ScrolledBy() - int(newPosition * 0.001 * view.contentHeight));
    InvalidateTrackPane();
    InvalidateSidePanes();
}

// In the pane's own coordinates: scrolled by 500 under an outline pane 400 high, rows 500 to 900
// show, or fewer if the pane ends before that.
RECT MixerMain::VisiblePart(HWND pane) const {
    RECT part, outline;
    GetClientRect(pane, &part);
    GetClientRect(windows.outlinePane, &outline);
    part.top = ScrolledBy();
    part.bottom = std::min(part.top + outline.bottom - outline.top, part.bottom);
    return part;
}

}  // namespace kavel
