/*
 * Draws and measures text with GDI, and asks the current track view how many tracks are selected.
 * The functions share no state. Those that use a device context put its former font back before
 * they are done with it.
 */
#include "kavel/curves/curve_texts.h"

#include <algorithm>
#include <string>

#include "platform/host/core/core_interface.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/windows/controls.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {

void DrawCurveLabelText(HDC dc, int x, int y, const char* text) {
    if (!text) return;
    SetTextColor(dc, RGB(0, 0, 0));
    SetBkMode(dc, TRANSPARENT);
    const HGDIOBJ former = SelectObject(dc, GetCOREInterface()->ApplicationFont());
    TextOut(dc, x, y, text, int(std::string(text).size()));
    SelectObject(dc, former);
}

bool IsMultiTrackSelection() {
    auto* views = static_cast<TrackViews*>(GetCOREInterface(TRACK_VIEWS_INTERFACE));
    if (!views) return true;
    TrackView* view = views->Current();
    return view && view->SelectedCount() > 1;
}

int FitListBoxHorizontalExtent(HWND listBox, bool tabbed, const std::vector<int>& tabStops) {
    HDC dc = GetDC(listBox);
    const HGDIOBJ former =
        SelectObject(dc, reinterpret_cast<HGDIOBJ>(SendMessage(listBox, WM_GETFONT, 0, 0)));
    const auto widthOf = [&](const std::string& text) {
        if (tabbed) {
            // The low word is the width and the high word the height: 0x00100078 means 120 wide
            // and 16 high.
            return int(GetTabbedTextExtent(dc, text.c_str(), int(text.size()), int(tabStops.size()),
                                           tabStops.data()) &
                       0xFFFF);
        }
        SIZE size{};
        GetTextExtentPoint32(dc, text.c_str(), int(text.size()), &size);
        return int(size.cx);
    };
    int widest = 0;
    for (int i = 0, count = int(SendMessage(listBox, LB_GETCOUNT, 0, 0)); i < count; ++i) {
        const int length = int(SendMessage(listBox, LB_GETTEXTLEN, i, 0));
        // Passes over empty lines and also LB_ERR, which is negative.
        if (length <= 0) continue;
        // LB_GETTEXT writes a closing null too, hence one char more, which resize cuts off again.
        std::string text(length + 1, '\0');
        SendMessage(listBox, LB_GETTEXT, i, reinterpret_cast<LPARAM>(text.data()));
        text.resize(length);
        widest = std::max(widest, widthOf(text));
    }
    // Has to be measured while the list's own font is still selected.
    const int blank = widthOf(" ");
    SelectObject(dc, former);
    ReleaseDC(listBox, dc);
    return widest == 0 ? 0 : widest + GetSystemMetrics(SM_CXVSCROLL) + 2 * blank;
}

}  // namespace kavel
