// List boxes and tabs.
#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/windows/control_procedures.h"
#include "platform/windows/runtime.h"

namespace {

struct Row {
    std::string text;
    LPARAM data = 0;
    bool selected = false;  // of a list with several selected rows
};

struct ListState : ControlState {
    std::vector<Row> rows;
    int current = -1;  // the selected row; with several, the one clicked last
    int top = 0;
    int horizontalExtent = 0;
    bool multiple = false;

    int Count() const { return static_cast<int>(rows.size()); }
    bool Has(std::intptr_t row) const { return row >= 0 && row < Count(); }
};

void Click(HWND window, ListState& state, int row, WPARAM keys) {
    if (!state.Has(row)) return;
    if (!state.multiple) {
        state.current = row;
    } else if (keys & MK_CONTROL) {
        state.rows[row].selected = !state.rows[row].selected;
    } else {
        // With Shift the range runs from the current row to the clicked one: current 5 and a press
        // on 2 select rows 2 to 5. Without Shift, or without a current row, the range is the
        // clicked row alone. Ctrl is tested first and so wins over Shift.
        const int anchor = keys & MK_SHIFT && state.Has(state.current) ? state.current : row;
        for (int i = 0; i < state.Count(); ++i)
            state.rows[i].selected = i >= std::min(anchor, row) && i <= std::max(anchor, row);
    }
    // Shift leaves the current row in place, so the next Shift press stretches the range from the
    // same end.
    if (state.multiple && !(keys & MK_SHIFT)) state.current = row;
    InvalidateRect(window, nullptr, 1);
    // Sent after the state is complete, as the parent usually asks for the selection at once. It
    // also goes out when the same row is pressed again.
    NotifyCommand(window, LBN_SELCHANGE);
}

void PaintList(HWND window, const ListState& state) {
    ControlPaint paint(window);
    paint.Box(paint.area, fieldColour);
    // Leaves room for the place mark only when MarkPlaceInList will draw one, that is, when not
    // all rows fit.
    const int textEnd = paint.area.right - (state.Count() > CountShownRows(window) ? listMarkWidth : 0) - 6;
    for (int row = state.top, y = 1; row < state.Count() && y < paint.area.bottom; ++row, y += rowHeight) {
        const bool selected = state.multiple ? state.rows[row].selected : row == state.current;
        if (selected)
            DrawBox(paint.dc, {1, y, paint.area.right - 1, y + rowHeight}, selectedColour, selectedColour);
        paint.Text(3, y + 1, FitText(paint.dc, state.rows[row].text, textEnd));
    }
    MarkPlaceInList(paint, state.top, state.Count());
}

// Serves both kinds of list box; state.multiple decides where they differ. Messages for the other
// kind, such as LB_GETSELCOUNT to a single list, answer LB_ERR.
LRESULT HandleList(HWND window, ListState& state, unsigned message, WPARAM wParam, LPARAM lParam) {
    const std::intptr_t row = static_cast<std::intptr_t>(wParam);
    switch (message) {
        case LB_ADDSTRING:
            state.rows.push_back({reinterpret_cast<const char*>(lParam), 0, false});
            InvalidateRect(window, nullptr, 1);
            return state.Count() - 1;
        case LB_RESETCONTENT:
            state.rows.clear();
            // The indices must go with the rows, or they would point past the end of the empty
            // list.
            state.current = -1;
            state.top = 0;
            InvalidateRect(window, nullptr, 1);
            return 0;
        case LB_GETCOUNT: return state.Count();
        case LB_GETTEXTLEN:
            // The length leaves out the closing zero byte, which LB_GETTEXT writes as well.
            return state.Has(row) ? static_cast<LRESULT>(state.rows[row].text.size()) : LB_ERR;
        case LB_GETTEXT:
            if (!state.Has(row)) return LB_ERR;
            std::strcpy(reinterpret_cast<char*>(lParam), state.rows[row].text.c_str());
            return static_cast<LRESULT>(state.rows[row].text.size());
        case LB_GETITEMDATA: return state.Has(row) ? state.rows[row].data : LB_ERR;
        case LB_SETITEMDATA:
            if (!state.Has(row)) return LB_ERR;
            state.rows[row].data = lParam;
            return 0;
        case LB_GETCURSEL: return state.current;
        case LB_SETCURSEL: {
            const int chosen = static_cast<int>(row);
            // Any index outside the list, -1 included, clears the selection. Unlike a click, this
            // sends no LBN_SELCHANGE.
            state.current = state.Has(chosen) ? chosen : -1;
            if (state.current >= 0) state.top = KeepRowShown(window, state.top, state.current);
            InvalidateRect(window, nullptr, 1);
            return state.current;
        }
        case LB_SETSEL:
            // Here the row comes in lParam and the switch in wParam, the other way round from the
            // neighbouring messages. A row of -1 means every row.
            if (!state.multiple || (lParam != -1 && !state.Has(lParam))) return LB_ERR;
            for (int i = 0; i < state.Count(); ++i) {
                if (lParam == -1 || lParam == i) state.rows[i].selected = wParam != 0;
            }
            InvalidateRect(window, nullptr, 1);
            return 0;
        case LB_GETSEL:
            if (!state.Has(row)) return LB_ERR;
            return state.multiple ? state.rows[row].selected : row == state.current;
        case LB_GETSELCOUNT:
            if (!state.multiple) return LB_ERR;
            return std::count_if(state.rows.begin(), state.rows.end(),
                                 [](const Row& each) { return each.selected; });
        case LB_GETSELITEMS: {
            if (!state.multiple) return LB_ERR;
            int* indices = reinterpret_cast<int*>(lParam);
            int found = 0;
            // wParam is the room in the caller's array: with rows 1, 4 and 6 selected and room for
            // two, it writes 1 and 4 and answers 2.
            for (int i = 0; i < state.Count() && found < static_cast<int>(wParam); ++i) {
                if (state.rows[i].selected) indices[found++] = i;
            }
            return found;
        }
        case LB_GETTOPINDEX: return state.top;
        case LB_SETTOPINDEX: {
            // The highest top that still fills the control: 20 rows with 8 shown give 12, and a
            // list that fits gives 0.
            const int last = std::max(state.Count() - CountShownRows(window), 0);
            state.top = static_cast<int>(std::clamp<std::intptr_t>(row, 0, last));
            InvalidateRect(window, nullptr, 1);
            return 0;
        }
        case LB_GETHORIZONTALEXTENT: return state.horizontalExtent;
        case LB_SETHORIZONTALEXTENT: state.horizontalExtent = static_cast<int>(wParam); return 0;
        case WM_MOUSEWHEEL: state.top = TurnList(window, state.top, state.Count(), wParam); return 0;
        case WM_PAINT: PaintList(window, state); return 1;
        case WM_LBUTTONDOWN:
            // Focus comes first, so the parent hears LBN_SETFOCUS before LBN_SELCHANGE.
            SetFocus(window);
            Click(window, state, state.top + GET_Y_LPARAM(lParam) / rowHeight, wParam);
            return 0;
        case WM_LBUTTONDBLCLK: NotifyCommand(window, LBN_DBLCLK); return 0;
        case WM_SETFOCUS: NotifyCommand(window, LBN_SETFOCUS); return 0;
        case WM_KILLFOCUS: NotifyCommand(window, LBN_KILLFOCUS); return 0;
        default: return 0;
    }
}

struct TabsState : ControlState {
    std::vector<std::string> tabs;
    // Stays -1 only while there are no tabs; the first one inserted becomes current.
    int current = -1;
};

}  // namespace

// Counts whole rows only. The answer is at least 1 even in a tiny control, which KeepRowShown
// needs for its bounds.
int CountShownRows(HWND list) {
    RECT area = {};
    GetClientRect(list, &area);
    return std::max(area.bottom / rowHeight, 1);
}

// Moves the top as little as possible. With 8 rows shown, row 10 allows tops from 3 to 10: a top
// of 0 becomes 3, 12 becomes 10 and 5 stays. The row must not be negative, or the bounds of the
// clamp would cross.
int KeepRowShown(HWND list, int top, int row) {
    return std::clamp(top, std::max(row - CountShownRows(list) + 1, 0), row);
}

// Only the direction of the wheel counts, not how far it turned. The caller has to store the
// answer as its new top.
int TurnList(HWND list, int top, int count, WPARAM wheel) {
    constexpr int ROWS = 3;
    InvalidateRect(list, nullptr, 1);
    return std::clamp(top + (GET_WHEEL_DELTA_WPARAM(wheel) > 0 ? -ROWS : ROWS), 0,
                      std::max(count - CountShownRows(list), 0));
}

void MarkPlaceInList(ControlPaint& paint, int top, int count) {
    constexpr int SHORTEST = 10;
    const int height = paint.area.bottom, shown = std::max(height / rowHeight, 1);
    // This return also keeps count - shown above 0 for the division below.
    if (count <= shown) return;
    // The mark is as long in the control as the shown rows are in the list: height 100 with 5 of
    // 20 rows gives 25. The smaller of SHORTEST and height keeps the clamp's bounds in order in a
    // very low control.
    const int length = std::clamp(height * shown / count, std::min(SHORTEST, height), height);
    // Spreads the free height over the possible tops. In the same example the last top, 15, gives
    // 75 * 15 / 15 = 75, so the mark ends exactly at the bottom.
    const int place = (height - length) * top / (count - shown);
    const RECT bar = {paint.area.right - listMarkWidth, 0, paint.area.right, height};
    paint.Box(bar, fieldColour);
    paint.Box({bar.left, place, bar.right, place + length}, pressedColour);
}

LRESULT ListBoxProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    return HandleList(window, *StateOf<ListState>(window), message, wParam, lParam);
}

LRESULT MultiListBoxProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto state = StateOf<ListState>(window);
    // Set on every message, since the state starts out as that of a single list.
    state->multiple = true;
    return HandleList(window, *state, message, wParam, lParam);
}

LRESULT TabsProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto state = StateOf<TabsState>(window);
    const int count = static_cast<int>(state->tabs.size());
    RECT area = {};
    GetClientRect(window, &area);
    switch (message) {
        case TCM_INSERTITEM: {
            const char* text = reinterpret_cast<const TCITEM*>(lParam)->pszText;
            const int place = static_cast<int>(std::min<WPARAM>(wParam, state->tabs.size()));
            state->tabs.insert(state->tabs.begin() + place, text ? text : "");
            // Keeps the same tab current when one is inserted at or before it: current 1 becomes 2
            // after an insert at 0. The first tab lifts -1 to 0.
            if (state->current >= place || state->current < 0) ++state->current;
            InvalidateRect(window, nullptr, 1);
            return place;
        }
        case TCM_GETITEMCOUNT: return count;
        case TCM_GETCURSEL: return state->current;
        case TCM_SETCURSEL:
            if (wParam >= state->tabs.size()) return -1;
            InvalidateRect(window, nullptr, 1);
            // Answers the tab that was current before and, unlike a press, does not notify the
            // parent.
            return std::exchange(state->current, static_cast<int>(wParam));
        case WM_LBUTTONDOWN: {
            // Inverts the layout used for painting: at width 300 with three tabs, x = 150 gives
            // 450 / 300 = 1. A control without width would otherwise divide by zero.
            const int tab = area.right > 0 ? GET_X_LPARAM(lParam) * count / area.right : 0;
            if (tab < 0 || tab >= count || tab == state->current) return 0;
            state->current = tab;
            InvalidateRect(window, nullptr, 1);
            NMHDR header;
            // The new tab is already current here, so the parent can read it with TCM_GETCURSEL.
            NotifyParent(window, TCN_SELCHANGE, header);
            return 0;
        }
        case WM_PAINT: {
            ControlPaint paint(window);
            for (int i = 0; i < count; ++i) {
                // Both edges come from the same formula, so neighbours meet without a gap despite
                // rounding: width 100 with three tabs gives edges at 0, 33, 66 and 100.
                const int left = area.right * i / count;
                paint.Box({left, 0, area.right * (i + 1) / count, area.bottom},
                          i == state->current ? fieldColour : buttonColour);
                paint.Text(left + 3, (area.bottom - textHeight) / 2, state->tabs[i]);
            }
            return 1;
        }
        default: return 0;  // the tabs share the control's width, whatever size is set for them
    }
}
