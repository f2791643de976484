/*
 * Shows, hides and places the parts of the workbench's window according to its size, its rigs, its
 * tracks and whether the panels are hidden. LayoutWorkbenchPanels puts the current page on the
 * left and gives the curve pane the rest. ScrollWorkbenchPanels shifts the pages when the window
 * is too low. Both share the scroll state below, which has to agree with where the pages' contents
 * really are.
 */
#include "kavel/workbench/window/panel_layout.h"

#include <algorithm>

#include "kavel/workbench/resources.h"
#include "kavel/workbench/window/sub_panels.h"
#include "kavel/workbench/window/workbench_toolbar.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int kFullHeight = 440;  // of a window whose pages need no scrolling

// The position runs from 0 to kFullHeight whatever the window's height; the offset is how far the
// pages' contents are shifted up at present.
int scrollPosition = 0, scrollOffset = 0;  // of kFullHeight; in pixels

void Show(HWND window, bool on) {
    ShowWindow(window, on ? SW_SHOW : SW_HIDE);
}

RECT SizeOf(HWND window) {
    RECT area{};
    GetClientRect(window, &area);
    return area;
}

void ShowPage(int page, int width, int height) {
    constexpr int kBelowTabs = 35;
    for (int i = 0; i < WORKBENCH_PAGE_COUNT; ++i) Show(workbenchWindow.pages[i], i == page);
    MoveWindow(workbenchWindow.pages[page], 0, kBelowTabs, width, height - kBelowTabs, 1);
    // Comes after the move, as it measures the page and its frame where they now are.
    PlaceSubPanels(page);
    if (page == PAGE_ANALYSE) ShowAnalyseSubPanel();
    if (page == PAGE_FIX) ShowFixSubPanel();
    if (page == PAGE_FILTER) ShowFilterSubPanel();
}

}  // namespace

void LayoutWorkbenchPanels() {
    constexpr int kToolbarHeight = 30, kGap = 5, kBarWidth = 15, kBarTop = 25;
    const WorkbenchWindow& shown = workbenchWindow;
    const HWND window = shown.window;
    const bool isComplete =
        window && shown.curvePane &&
        std::all_of(std::begin(shown.pages), std::end(shown.pages), [](HWND page) { return page; });
    // Parts are created and destroyed one by one, so a layout may be asked for while some of them
    // do not exist.
    if (!isComplete || shown.minimised) return;
    const RECT area = SizeOf(window);
    const HWND tabs = GetDlgItem(window, workbench_window::Tabs),
               bar = GetDlgItem(window, workbench_window::ScrollBar);
    const bool hasRigs = !GetWorkbenchRigs().rigs.empty(), hasTracks = !GetWorkbenchRigs().tracks.empty();
    const bool hasPages = hasRigs && !shown.panelsHidden, isLow = area.bottom < kFullHeight;
    Show(GetDlgItem(window, workbench_window::EmptyLabel), !hasTracks);
    Show(shown.toolbar, hasRigs);
    Show(shown.curvePane, hasTracks);
    Show(tabs, hasPages);
    Show(bar, hasPages && isLow);
    Show(shown.collapsedStrip, hasRigs && shown.panelsHidden);
    if (!hasPages) {
        for (HWND page : shown.pages) Show(page, false);
    }
    if (!hasRigs) return;
    // Once the window is high enough its bar is hidden, so contents still shifted are brought back
    // here. Position 0 gives offset 0 whatever the bar's height.
    if (!isLow && scrollOffset) ScrollWorkbenchPanels(SB_TOP, 0);

    // The pages keep their own width; it is read from the filter page and used for whichever one
    // is shown.
    const int width = hasPages ? SizeOf(shown.pages[PAGE_FILTER]).right : 1;
    if (hasPages) {
        ShowPage(shown.currentTab, width, area.bottom);
        if (isLow) MoveWindow(bar, width + 1, kBarTop, kBarWidth, area.bottom - kBarTop, 1);
    } else {
        MoveWindow(shown.collapsedStrip, 0, 0, width, area.bottom, 1);
    }
    PlaceWorkbenchToolbar(width + kGap, area.right - width - kGap, kToolbarHeight);
    // With a page 200 wide, the curve pane starts at 215 beside the scroll bar and at 205 without
    // it.
    const int left = width + (isLow ? kBarWidth : kGap);
    MoveWindow(shown.curvePane, left, kToolbarHeight, area.right - left, area.bottom - kToolbarHeight, 1);
    if (!shown.trackView) return;
    const RECT pane = SizeOf(shown.curvePane);
    SetWindowPos(shown.trackView->Window(), HWND_BOTTOM, 0, 0, pane.right, pane.bottom, 0);
    shown.trackView->SetOption(TrackView::OPTION_PLAIN, 1);
    shown.trackView->SetOption(TrackView::OPTION_WIDE, shown.trackViewOption);
}

void ScrollWorkbenchPanels(int command, int thumb) {
    constexpr int kPage = 10;
    const int paged = scrollPosition + (command == SB_PAGEUP ? -kPage : kPage);
    switch (command) {
        case SB_LINEUP: --scrollPosition; break;
        case SB_LINEDOWN: ++scrollPosition; break;
        case SB_PAGEUP:
        case SB_PAGEDOWN:
            // A page step that would leave the range is dropped, not shortened: from 435,
            // SB_PAGEDOWN would give 445, so the position stays 435. Single lines are clamped
            // below instead.
            if (paged >= 0 && paged <= kFullHeight) scrollPosition = paged;
            break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK: scrollPosition = thumb; break;
        case SB_TOP: scrollPosition = 0; break;
        case SB_BOTTOM: scrollPosition = kFullHeight; break;
        // Other commands, such as SB_ENDSCROLL, change nothing.
        default: return;
    }
    scrollPosition = std::clamp(scrollPosition, 0, kFullHeight);
    const HWND bar = GetDlgItem(workbenchWindow.window, workbench_window::ScrollBar);
    SetScrollPos(bar, SB_CTL, scrollPosition, 1);
    // Only the part that does not fit has to be scrolled. With a bar 300 high, 140 pixels are
    // hidden, so position 220, half of the range, gives an offset of 70.
    const int offset = int(float(kFullHeight - SizeOf(bar).bottom) * (float(scrollPosition) / kFullHeight));
    for (HWND page : workbenchWindow.pages) {
        // The contents already sit at the old offset, so they move by the difference: from 0 to 70
        // they go up by 70. All pages move, hidden ones too, since they share one offset.
        ScrollWindow(page, 0, scrollOffset - offset);
        UpdateWindow(page);
    }
    scrollOffset = offset;
}

// Moves no window, so it suits pages whose contents are unscrolled. The range set here makes the
// thumb's value usable directly as scrollPosition.
void ResetPanelScroll() {
    scrollPosition = scrollOffset = 0;
    const HWND bar = GetDlgItem(workbenchWindow.window, workbench_window::ScrollBar);
    SetScrollRange(bar, SB_CTL, 0, kFullHeight, 0);
    SetScrollPos(bar, SB_CTL, 0, 0);
}

}  // namespace kavel
