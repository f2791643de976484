/*
 * Stacks the sections of a page from top to bottom and folds them when their header is clicked.
 * Make creates the header and body windows and enters the object in OpenPages; the static
 * HeaderProc searches that list to find whose header got a message. A click flips isExpanded and
 * calls the layout callback, which has to call Layout to place the windows again. Forget must run
 * when the page goes, or the list would keep stale handles.
 */
#include "kavel/ui/page_sections.h"

#include <algorithm>
#include <utility>

#include "kavel/keytools/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/main_page.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

int HeightOf(HWND window) {
    RECT area = {};
    GetClientRect(window, &area);
    return area.bottom;
}

int Place(HWND window, int top) {
    RECT area = {};
    GetClientRect(window, &area);
    MoveWindow(window, 0, top, area.right, area.bottom, 1);
    ShowWindow(window, SW_SHOW);
    return top + area.bottom;
}

std::vector<PageSections*>& OpenPages() {
    static std::vector<PageSections*> pages;
    return pages;
}

}  // namespace

PageSections::PageSections(std::vector<Section> sections, void (*layout)(KavMaster& rig))
    : sections(std::move(sections)), layout(layout) {}

void PageSections::Make(HWND newPage, int newTop) {
    // Drops the entry for a former page, so that the list holds this object once. isExpanded isn't
    // touched, which is how sections stay open or closed from one page window to the next.
    Forget(page);
    page = newPage;
    top = newTop;
    OpenPages().push_back(this);
    for (Section& section : sections) {
        section.header = CreateDialogParam(resourceLibrary, section_header::Dialog, page, HeaderProc, 0);
        section.body = CreateDialogParam(resourceLibrary, section.dialog, page, section.procedure, 0);
    }
}

void PageSections::Forget(HWND gone) {
    // A late call for an older window must not clear the handles of the page made since.
    if (gone != page) return;
    std::erase(OpenPages(), this);
    for (Section& section : sections) section.header = section.body = nullptr;
    page = nullptr;
}

void PageSections::Layout() {
    constexpr int WIDTH = 196, BOTTOM_MARGIN = 5;
    int bottom = top;
    for (const Section& section : sections) {
        bottom = Place(section.header, bottom);
        if (section.isExpanded)
            bottom = Place(section.body, bottom);
        else
            ShowWindow(section.body, SW_HIDE);
    }
    RollupPages* pages = GetCOREInterface()->RollupWindow();
    const int index = pages->PageIndex(page);
    // The index is negative until the page is in the rollup; then the window is sized directly.
    if (index >= 0)
        pages->SetPageHeight(index, bottom + BOTTOM_MARGIN);
    else  // it is being made
        MoveWindow(page, 0, 0, WIDTH, bottom + BOTTOM_MARGIN, 0);
}

// With top 10, headers 20 high and an expanded first body of 100, the first header lies at 10, its
// body at 30 and the second header at 130, or at 30 + 0 if that body is closed. An unknown window
// gives 0.
int PageSections::Offset(HWND window) const {
    int offset = top;
    for (const Section& section : sections) {
        if (section.header == window) return offset;
        offset += HeightOf(section.header);
        if (section.body == window) return offset;
        if (section.isExpanded) offset += HeightOf(section.body);
    }
    return 0;
}

LRESULT PageSections::HeaderProc(HWND header, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetDlgFont(header);
        return 1;
    }
    // While CreateDialogParam runs, section.header is still null, so early messages match nothing
    // and end at the last return.
    for (PageSections* open : OpenPages()) {
        const auto section = std::ranges::find(open->sections, header, &Section::header);
        if (section == open->sections.end()) continue;
        KavMaster* master = GetMasterForSection(open->page, open->Offset(header), message, wParam, lParam);
        if (!master) return 0;
        if (message == WM_DRAWITEM)
            DrawRolloutSectionHeader(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam), section->isExpanded,
                                     section->title);
        if (message != WM_COMMAND || LOWORD(wParam) != section_header::Header) return 0;
        section->isExpanded = !section->isExpanded;
        open->layout(*master);
        InvalidateRect(GetDlgItem(header, section_header::Header), nullptr, 1);
        return 0;
    }
    return 0;
}

}  // namespace kavel
