// The list view with columns.
#include <algorithm>
#include <utility>

#include "platform/windows/control_procedures.h"
#include "platform/windows/runtime.h"

namespace {

constexpr int labelEditId = 1;
constexpr int checkBoxWidth = 14;

struct ListViewRow {
    std::vector<std::string> texts;  // by column
    unsigned state = 0;
    LPARAM data = 0;

    // A row may hold fewer texts than the list has columns. Missing ones read as one shared empty
    // string, which lets the answer be a reference.
    const std::string& Text(int column) const {
        static const std::string none;
        return column >= 0 && column < static_cast<int>(texts.size()) ? texts[column] : none;
    }
    // Widens the row on demand: column 3 of an empty row makes four texts, the first three empty.
    // The upper bound keeps a wild column number from growing the row without end. Null is stored
    // as an empty text.
    void SetText(int column, const char* text) {
        if (column < 0 || column > 255) return;
        if (column >= static_cast<int>(texts.size())) texts.resize(column + 1);
        texts[column] = text ? text : "";
    }
};

struct ListViewState : ControlState {
    std::vector<ListViewRow> rows;
    std::vector<int> columnWidths;
    unsigned extendedStyle = 0;
    // Set only while EditListViewLabel runs, null otherwise.
    HWND edit = nullptr;
    // Index of the first row painted; clicks are counted from it too.
    int top = 0;

    bool Has(std::intptr_t row) const { return row >= 0 && row < static_cast<std::intptr_t>(rows.size()); }
};

// Tells also of changes by program.
void SetState(HWND window, ListViewState& state, int row, unsigned value, unsigned mask) {
    ListViewRow& changed = state.rows[row];
    const unsigned before = changed.state;
    // Only the bits in mask change: state 5 with value 2 and mask 3 becomes 4 | 2 = 6.
    changed.state = (before & ~mask) | (value & mask);
    // Setting what is already set sends no notice, so a parent that answers a notice by setting
    // the same state again does not loop.
    if (changed.state == before) return;
    InvalidateRect(window, nullptr, 1);
    NMLISTVIEW notice = {{}, row, 0, changed.state, before, LVIF_STATE};
    // Comes last, because the parent's handler may insert or delete rows, after which the
    // reference to the changed row must not be used.
    NotifyParent(window, LVN_ITEMCHANGED, notice.hdr);
}

// The row must exist; the callers check or clamp iItem before. State is set last, as it can notify
// the parent, who then finds the new text and data in place.
void SetItem(HWND window, ListViewState& state, const LVITEM& item) {
    if (item.mask & LVIF_TEXT) state.rows[item.iItem].SetText(item.iSubItem, item.pszText);
    if (item.mask & LVIF_PARAM) state.rows[item.iItem].data = item.lParam;
    InvalidateRect(window, nullptr, 1);
    if (item.mask & LVIF_STATE) SetState(window, state, item.iItem, item.state, item.stateMask);
}

void Click(HWND window, ListViewState& state, int x, int row, WPARAM keys) {
    if (!state.Has(row)) return;
    const unsigned image = state.rows[row].state & LVIS_STATEIMAGEMASK;
    // A press on the check box flips it and leaves the selection alone.
    if (x < checkBoxWidth && state.extendedStyle & LVS_EX_CHECKBOXES) {
        // State image 2 is the checked one. Any other, also the 0 of a row made before the check
        // box style was set, turns into 2.
        const unsigned other = image == INDEXTOSTATEIMAGEMASK(2) ? 1 : 2;
        SetState(window, state, row, INDEXTOSTATEIMAGEMASK(other), LVIS_STATEIMAGEMASK);
        return;
    }
    for (int i = 0; i < static_cast<int>(state.rows.size()); ++i) {
        const bool was = state.rows[i].state & LVIS_SELECTED;
        // With Ctrl only the clicked row flips, since was != false keeps the others as they are.
        // Without it the clicked row alone stays selected. Each row that really changes sends its
        // own notice.
        const bool selected = keys & MK_CONTROL ? was != (i == row) : i == row;
        SetState(window, state, i, selected ? LVIS_SELECTED : 0, LVIS_SELECTED);
    }
}

void PaintRows(HWND window, const ListViewState& state) {
    ControlPaint paint(window);
    paint.Box(paint.area, fieldColour);
    // The last row may be cut off by the lower edge; rows below it are not visited.
    for (int i = state.top, y = 0; state.Has(i) && y < paint.area.bottom; ++i, y += rowHeight) {
        const ListViewRow& row = state.rows[i];
        if (row.state & LVIS_SELECTED)
            DrawBox(paint.dc, {1, y, paint.area.right - 1, y + rowHeight}, selectedColour, selectedColour);
        int x = 3;
        if (state.extendedStyle & LVS_EX_CHECKBOXES) {
            const bool on = (row.state & LVIS_STATEIMAGEMASK) == INDEXTOSTATEIMAGEMASK(2);
            paint.Box({2, y + 2, 12, y + 12}, on ? markColour : fieldColour);
            x = checkBoxWidth;
        }
        for (std::size_t column = 0; column < state.columnWidths.size(); ++column) {
            constexpr int kGap = 6;
            const int width = state.columnWidths[column];
            // The gap keeps a text off the next column: a column of 80 gives its text 74 pixels.
            paint.Text(x, y + 1, FitText(paint.dc, row.Text(static_cast<int>(column)), width - kGap));
            x += width;
        }
    }
    // Painted after the rows, so that it lies over their right end.
    MarkPlaceInList(paint, state.top, static_cast<int>(state.rows.size()));
}

}  // namespace

LRESULT ListViewProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto state = StateOf<ListViewState>(window);
    // Row and item are plain casts made for every message. They mean something only in the cases
    // whose message carries a row in wParam or an LVITEM in lParam.
    const std::intptr_t row = static_cast<std::intptr_t>(wParam);
    auto* item = reinterpret_cast<LVITEM*>(lParam);
    switch (message) {
        case LVM_INSERTCOLUMN: {
            const auto* column = reinterpret_cast<const LVCOLUMN*>(lParam);
            // A place past the end appends: 9 with two columns becomes 2, which is also the
            // answer.
            const auto place = std::min<std::size_t>(wParam, state->columnWidths.size());
            state->columnWidths.insert(state->columnWidths.begin() + place, column->cx);
            return static_cast<LRESULT>(place);
        }
        case LVM_SETCOLUMNWIDTH:
            if (wParam >= state->columnWidths.size()) return 0;
            state->columnWidths[wParam] = static_cast<int>(lParam);
            return 1;
        case LVM_INSERTITEM: {
            // Works on a copy, so the caller's item keeps its index. The index is clamped: 1000 in
            // a list of three rows inserts at 3, a negative one at 0.
            LVITEM made = *item;
            made.iItem = std::clamp(made.iItem, 0, static_cast<int>(state->rows.size()));
            state->rows.insert(state->rows.begin() + made.iItem, ListViewRow());
            // A new row starts unchecked. This comes before SetItem, so a state image given with
            // the item wins.
            if (state->extendedStyle & LVS_EX_CHECKBOXES)
                state->rows[made.iItem].state = INDEXTOSTATEIMAGEMASK(1);
            SetItem(window, *state, made);
            return made.iItem;
        }
        case LVM_SETITEM:
            if (!state->Has(item->iItem)) return 0;
            SetItem(window, *state, *item);
            return 1;
        case LVM_GETITEM: {
            if (!state->Has(item->iItem)) return 0;
            const ListViewRow& found = state->rows[item->iItem];
            // Fills only the fields that the item's mask asks for.
            if (item->mask & LVIF_TEXT) CopyText(item->pszText, item->cchTextMax, found.Text(item->iSubItem));
            if (item->mask & LVIF_PARAM) item->lParam = found.data;
            if (item->mask & LVIF_STATE) item->state = found.state & item->stateMask;
            return 1;
        }
        case LVM_GETITEMTEXT:
            if (!state->Has(row)) return 0;
            return CopyText(item->pszText, item->cchTextMax, state->rows[row].Text(item->iSubItem));
        case LVM_SETITEMTEXT:
            if (!state->Has(row)) return 0;
            state->rows[row].SetText(item->iSubItem, item->pszText);
            InvalidateRect(window, nullptr, 1);
            return 1;
        case LVM_SETITEMSTATE:  // -1: every row
            for (int i = 0; i < static_cast<int>(state->rows.size()); ++i) {
                // The cast to int also catches a -1 that arrived as an unsigned 32-bit number.
                // SetState skips rows that already have the state.
                if (row == i || static_cast<int>(row) == -1)
                    SetState(window, *state, i, item->state, item->stateMask);
            }
            return 1;
        case LVM_GETITEMSTATE:
            return state->Has(row) ? state->rows[row].state & static_cast<unsigned>(lParam) : 0;
        case LVM_DELETEITEM:
            if (!state->Has(row)) return 0;
            state->rows.erase(state->rows.begin() + row);
            InvalidateRect(window, nullptr, 1);
            return 1;
        case LVM_DELETEALLITEMS:
            state->rows.clear();
            state->top = 0;
            InvalidateRect(window, nullptr, 1);
            return 1;
        case LVM_GETITEMCOUNT: return static_cast<LRESULT>(state->rows.size());
        case LVM_GETSELECTEDCOUNT:
            return std::count_if(state->rows.begin(), state->rows.end(),
                                 [](const ListViewRow& each) { return each.state & LVIS_SELECTED; });
        case LVM_GETNEXTITEM:
            // The search starts behind the given row, so -1 begins at the first one. Passing each
            // answer back in walks through the selected rows until -1 comes.
            for (int i = static_cast<int>(row) + 1; state->Has(i); ++i) {
                if (!(lParam & LVNI_SELECTED) || state->rows[i].state & LVIS_SELECTED) return i;
            }
            return -1;
        case LVM_SETEXTENDEDLISTVIEWSTYLE: {
            // A wParam of 0 stands for all bits, so lParam then replaces the whole style.
            const unsigned mask = wParam ? static_cast<unsigned>(wParam) : ~0u;
            const unsigned before = state->extendedStyle;
            state->extendedStyle = (before & ~mask) | (static_cast<unsigned>(lParam) & mask);
            return before;
        }
        case LVM_ENSUREVISIBLE: {
            if (!state->Has(row)) return 0;
            state->top = KeepRowShown(window, state->top, static_cast<int>(row));
            InvalidateRect(window, nullptr, 1);
            return 1;
        }
        case LVM_GETTOPINDEX: return state->top;
        case LVM_GETEDITCONTROL: return reinterpret_cast<LRESULT>(state->edit);
        case WM_COMMAND:
            return SendMessage(GetParent(window), message, wParam, lParam);  // of the label's editor
        case WM_LBUTTONDOWN:
            SetFocus(window);
            // A press below the last row gives an index that Click turns away.
            Click(window, *state, GET_X_LPARAM(lParam), state->top + GET_Y_LPARAM(lParam) / rowHeight,
                  wParam);
            return 0;
        case WM_MOUSEWHEEL:
            state->top = TurnList(window, state->top, static_cast<int>(state->rows.size()), wParam);
            return 0;
        case WM_PAINT: PaintRows(window, *state); return 1;
        // An answer of 0 lets SendMessage go on to the default handling, which serves text, font
        // and redrawing.
        default: return 0;
    }
}

// Plays a whole label edit in one call: opens the editor, asks the parent to begin, enters the
// text, asks again at the end and closes the editor. The answer is false without the row or when
// the parent refuses the beginning; it stays true when the parent turns down the finished text.
bool EditListViewLabel(HWND list, int row, const std::string& text) {
    auto state = StateOf<ListViewState>(list);
    if (!state->Has(row)) return false;
    std::string label = state->rows[row].Text(0);
    RECT area = {};
    GetClientRect(list, &area);
    // Made before LVN_BEGINLABELEDIT, so the parent can already reach the editor through
    // LVM_GETEDITCONTROL while it handles that notice.
    state->edit =
        CreateWindow("Edit", label.c_str(), WS_CHILD | WS_VISIBLE, 0, (row - state->top) * rowHeight,
                     area.right, rowHeight, list, labelEditId, nullptr);
    NMLVDISPINFO notice = {};
    notice.item.mask = LVIF_TEXT | LVIF_PARAM;
    notice.item.iItem = row;
    notice.item.lParam = state->rows[row].data;
    // Points into a local copy, which stays valid even if the parent changes the rows meanwhile.
    notice.item.pszText = label.data();
    const bool refused = NotifyParent(list, LVN_BEGINLABELEDIT, notice.hdr) != 0;
    if (!refused) {
        SetFocus(state->edit);
        SetWindowText(state->edit, text.c_str());
        std::string typed = text;
        notice.item.pszText = typed.data();
        // The row is checked again, because the parent may have deleted rows during the notices.
        // What gets stored is the buffer the notice pointed to, with any change made in it.
        if (NotifyParent(list, LVN_ENDLABELEDIT, notice.hdr) && state->Has(row)) {
            state->rows[row].SetText(0, typed.c_str());
            InvalidateRect(list, nullptr, 1);
        }
        SetFocus(list);
    }
    // The field is emptied before the window is destroyed, so messages sent during the destruction
    // no longer find the editor there.
    DestroyWindow(std::exchange(state->edit, nullptr));
    return !refused;
}
