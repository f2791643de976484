// Where everything lies in the mixer window. From the top each mixer has a header, its trackgroups from the
// last to the first, each with its tracks from the last to the first, then the rows of its balance and its
// mixdown.
#include <algorithm>
#include <utility>

#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/right_pane.h"
#include "kavel/mixer/window/time_view.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int kHeader = 18, kRangeBar = 13, kGroupGap = 7, kBalance = 26, kMixdown = 15;
constexpr int kLayerHeight = 30, kTransitionHeight = 80, kClipRow = 25;
constexpr int kSpaceBelow = 500;  // for rows that are added, and drops at the end

RECT Box(int x, int y, int width, int height) {
    return {x, y, x + width, y + height};
}

// The space a track takes up, with the margins around its row. PlaceTrack draws the row 5 pixels
// lower than this in height, so 30 leaves 25.
int HeightOf(const MXtrack& track) {
    return track.tracktype == kTransitionTrack ? kTransitionHeight : kLayerHeight;
}

// Place and the height of the whole content both rely on this sum, so it must agree with the steps
// PlaceTracks takes. An empty group is as high as one layer track, which leaves room to drop on.
int HeightOf(const MXtrackgroup& group) {
    if (group.minimized) return kRangeBar;
    int height = group.tracks.empty() ? kLayerHeight : 0;
    for (const auto& track : group.tracks) height += HeightOf(*track);
    return height + (mixerOptions.showTgRangebars ? kRangeBar : 0);
}

// Places one mixer at a time, each where the one before ended. The row controls are made when a
// row is first laid out, and they must be shown and hidden here, since folding a row doesn't do
// it.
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

void RowLayout::PlaceTrack(MXtrack& track, int nameLeft, int top, bool isBelowName) const {
    track.rowRect = {0, top + 2, width, top + HeightOf(track) - 3};
    const RECT& row = track.rowRect;
    // Boxes and controls are centred in the row: a row from 102 to 127 puts them at 102 + 12 - 7 =
    // 107. The top track shares its place with the group's name when there are no range bars, so
    // its boxes move down to 113, just below the name.
    const int controlsY = (row.bottom - row.top) / 2 + row.top - 7,
              boxesY = isBelowName ? row.top + 11 : controlsY;
    track.muteRect = Box(nameLeft + 4, boxesY, 13, 13);
    track.soloRect = Box(nameLeft + 19, boxesY, 13, 13);
    track.rowA.rect = track.rowB.rect = row;
    // A transition track has two rows of clips with a space between. With top at 100 its row runs
    // from 102 to 177, rowB from 102 to 127 and rowA from 152 to 177.
    if (track.tracktype == kTransitionTrack) {
        track.rowA.rect.top = row.bottom - kClipRow;
        track.rowB.rect.bottom = row.top + kClipRow;
    }
    track.controls->Place(controlsY);
}

void RowLayout::PlaceTracks(MXtrackgroup& group, int y) const {
    int top = y + 1 + (mixerOptions.showTgRangebars ? kRangeBar : 0);
    for (auto track = group.tracks.rbegin(); track != group.tracks.rend(); ++track) {
        // Controls are made for folded groups too, because the next line shows or hides them in
        // either case.
        if (!(*track)->controls)
            (*track)->controls =
                std::make_unique<RowControls>(rightPane, text::WeightLetter, text::ShowWeightCurve);
        (*track)->controls->Show(!group.minimized);
        if (group.minimized) continue;
        const bool isBelowName = track == group.tracks.rbegin() && !mixerOptions.showTgRangebars;
        PlaceTrack(**track, group.nameRect.left, top, isBelowName);
        top += HeightOf(**track);
    }
}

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
    // These values serve a folded mixer. For an open one the rows of balance and mixdown are set
    // again below, once the trackgroups have been placed and their end is known.
    heights = {y + 7, next, next, y + 39, hasBalance && !mixer.minimized ? y + 44 : next};
    if (!mixer.controls)
        mixer.controls =
            std::make_unique<RowControls>(rightPane, text::BalanceLetter, text::ShowBalanceCurve);
    mixer.controls->Show(hasBalance && !mixer.minimized);
    if (mixer.minimized) {
        // The tracks aren't visited any further, so their controls would otherwise stay visible
        // over the rows that move up. A valid mixdown keeps its row even then: the next mixer
        // begins 33 pixels down instead of 18.
        HideTracks(mixer);
        return next + (mixer.mixdownValid ? kMixdown : 0);
    }
    for (auto it = mixer.trackgroups.rbegin(); it != mixer.trackgroups.rend(); ++it) {
        MXtrackgroup& group = **it;
        group.expandRect = Box(18, next + 1, 11, 11);
        group.nameRect = Box(32, next + 1, 100, 11);
        // The separator is also where the next group begins. At 18, with one layer track and no
        // range bars, it lies at 18 + 30 + 7 = 55.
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

// Counts the rows of balance and mixdown even when they aren't shown, so the content is at least
// as high as what Place uses. A folded mixer counts 59 and takes 33 at most.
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
constexpr ToolbarItem kToolbarItems[] = {{mixer_window::SelectionToolbar, 3, 3, 175, 24},
                                         {mixer_window::FirstStatus, 178, 5, 250, 21},
                                         {mixer_window::SecondStatus, 252, 5, 324, 21},
                                         {mixer_window::EditToolbar, 330, 3, 684, 24},
                                         {mixer_window::Names, 685, 5, 795, 22}};

// A window that doesn't change keeps its picture.
void MoveTo(HWND window, int x, int y, int width, int height) {
    WINDOWPLACEMENT now{};
    GetWindowPlacement(window, &now);
    const RECT& at = now.rcNormalPosition;
    if (at.left != x || at.top != y || at.right - at.left != width || at.bottom - at.top != height)
        MoveWindow(window, x, y, width, height, 1);
}

// The key toolbar keeps its size and goes to end; the others give way to it. At 500 the edit
// toolbar is cut to end at 490, and the names, which begin at 685, are hidden. An item that would
// have no width left is hidden as well.
void PlaceToolbars(HWND window, int end) {
    for (const ToolbarItem& item : kToolbarItems) {
        const HWND control = GetDlgItem(window, item.id);
        const int right = end <= item.right ? end - 10 : item.right;
        if (end > item.x && right > item.x) MoveTo(control, item.x, item.y, right - item.x + 1, item.height);
        ShowWindow(control, end > item.x && right > item.x ? SW_SHOW : SW_HIDE);
    }
    RECT own{};
    const HWND last = GetDlgItem(window, mixer_window::KeyToolbar);
    GetClientRect(last, &own);
    MoveTo(last, end, 5, own.right, own.bottom);
}

// Scrolling moves the panes up inside the outline pane, so the top of one of them, negated, is the
// distance in pixels. vScrollPos holds it only in thousandths of the content.
int ScrolledBy(const MixerMain& editor) {
    WINDOWPLACEMENT place{};
    GetWindowPlacement(editor.windows.trackPaneHost, &place);
    return -place.rcNormalPosition.top;
}

// As wide as the names need it.
void FitLeftPane(MixerMain& editor) {
    constexpr int kNarrowest = 70, kWidest = 200, kMargin = 6;
    const HDC dc = GetDC(editor.windows.leftPane);
    SelectObject(dc, GetCOREInterface()->ApplicationFont());
    int width = kNarrowest;
    // The left edges passed in, 15 and 32, are those that Place gives the names, and must change
    // along with them.
    const auto fit = [&](int left, const char* name) {
        width = std::max(width, left + int(DLGetTextExtent(dc, name).cx) + kMargin);
    };
    editor.ForEachMixer([&](BaseMixer& mixer) {
        fit(15, mixer.GetName());
        for (const auto& group : mixer.trackgroups) fit(32, group->GetName());
    });
    ReleaseDC(editor.windows.leftPane, dc);
    editor.view.leftPaneWidth = std::min(width, kWidest);
}

}  // namespace

// ---- The window

void UpdateLayout(MixerMain& editor, bool moveChildren) {
    if (!editor.windows.window) return;
    constexpr int kToolbarRow = 30, kScrollRow = 34;
    RECT client, outline;
    GetClientRect(editor.windows.window, &client);
    const int width = client.right - client.left, height = client.bottom - client.top;
    if (!editor.view.leftPaneSized) FitLeftPane(editor);
    if (moveChildren)
        MoveTo(editor.windows.outlinePane, 0, kToolbarRow, width,
               std::max(height - kToolbarRow - kScrollRow, 0));
    GetClientRect(editor.windows.outlinePane, &outline);

    // The rows stay where the user sees them when others are added.
    const int scrolled =
        moveChildren ? editor.view.vScrollPos * editor.view.contentHeight / 1000 : ScrolledBy(editor);
    // The distance scrolled has to be worked out before this, as vScrollPos refers to the old
    // height.
    editor.view.contentHeight = kSpaceBelow;
    editor.ForEachMixer([&](const BaseMixer& mixer) { editor.view.contentHeight += HeightOf(mixer); });
    // In a narrow window the right pane stops at the edge of the left one, so the track width can
    // reach 0 but not go below it.
    const int rightPaneX = std::max(width - editor.view.rightPaneWidth, editor.view.leftPaneWidth);
    const int trackWidth = rightPaneX - editor.view.leftPaneWidth;
    const int top = -std::min(scrolled, editor.view.contentHeight);
    MoveTo(editor.windows.leftPane, 0, top, editor.view.leftPaneWidth, editor.view.contentHeight);
    MoveTo(editor.windows.trackPaneHost, editor.view.leftPaneWidth, top, trackWidth,
           editor.view.contentHeight);
    MoveTo(editor.windows.trackPane, 0, 0, trackWidth, editor.view.contentHeight);
    MoveTo(editor.windows.rightPane, rightPaneX, top, editor.view.rightPaneWidth, editor.view.contentHeight);
    // The same distance is another share of a new height: 300 pixels are 300 thousandths of 1000,
    // but 200 of 1500.
    editor.view.vScrollPos = -top * 1000 / editor.view.contentHeight;
    SetScrollPos(editor.windows.outlinePane, SB_VERT, editor.view.vScrollPos, 1);
    MoveTo(editor.windows.hScrollHost, editor.view.leftPaneWidth + 1, height - kScrollRow - 1, trackWidth,
           kScrollRow);
    MoveTo(editor.windows.timeRuler, 0, 0, trackWidth, kScrollRow);
    PlaceToolbars(editor.windows.window, rightPaneX + 12);

    const RowLayout layout(editor.windows.rightPane, trackWidth);
    int y = 0;
    editor.ForEachMixer([&](BaseMixer& mixer) { y = layout.Place(mixer, y); });

    InvalidateTrackPane(editor);
    InvalidateSidePanes(editor);
    UpdateAtTime(editor);
    if (moveChildren) UpdateHorizontalScroll(editor);
    // The width is tested first, so the pending fit isn't used up while the track pane has no
    // width.
    if (trackWidth > 0 && std::exchange(editor.windows.zoomExtentsPending, false)) FitViewToRange(editor);
}

// While RunningRecords() holds, the layout is handed to WhenRestored instead of being done at
// once. The function refers to the editor without owning it, so the editor must still exist when
// it runs.
void ShowOtherRows(MixerMain& editor) {
    const auto show = [&editor] { UpdateLayout(editor, false); };
    theHold.RunningRecords() ? theHold.WhenRestored(show) : show();
}

// ---- Vertical scrolling

void ApplyVerticalScroll(MixerMain& editor, int newPosition) {
    editor.view.vScrollPos = newPosition;
    SetScrollPos(editor.windows.outlinePane, SB_VERT, newPosition, 1);
    // ScrollWindow moves the child panes as well, and ScrolledBy reads the new distance from them
    // afterwards. With a content of 2000, going from 0 to position 250 gives 0 - 500, which is 500
    // pixels up.
    ScrollWindow(editor.windows.outlinePane, 0,
                 ScrolledBy(editor) - int(newPosition * 0.001 * editor.view.contentHeight));
    InvalidateTrackPane(editor);
    InvalidateSidePanes(editor);
}

// The result is in the pane's own coordinates. Scrolled by 500 in an outline pane 600 high, it
// runs from 500 to 1100, or to the end of the pane if that comes first. The pane has to be one
// that scrolls along with trackPaneHost.
RECT VisiblePart(const MixerMain& editor, HWND pane) {
    RECT part, outline;
    GetClientRect(pane, &part);
    GetClientRect(editor.windows.outlinePane, &outline);
    part.top = ScrolledBy(editor);
    part.bottom = std::min(part.top + outline.bottom - outline.top, part.bottom);
    return part;
}

}  // namespace kavel
