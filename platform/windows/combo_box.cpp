// Edit fields, and combo boxes with and without one.
#include <algorithm>
#include <cstring>

#include "platform/windows/control_procedures.h"
#include "platform/windows/runtime.h"

namespace {

constexpr int editId = 1001;   // of the edit field in a combo box
constexpr int markWidth = 14;  // of the arrow that opens its list
// Counted in bytes, not characters. It is the limit of a new edit field, and EM_LIMITTEXT with 0
// brings it back.
constexpr std::size_t standardLimit = 30000;

// The text itself lives in the window record; only offsets into it are kept here. It can change
// without them, so Replace clamps both to its current length before it cuts.
struct EditState : ControlState {
    std::size_t start = 0, end = 0;  // the selected bytes
    std::size_t limit = standardLimit;
};

// The branches build everything but the last byte, which the final return appends from the low six
// bits. 0xE9 gives 0xC3 and then 0xA9; 0x20AC gives 0xE2, 0x82 and then 0xAC.
std::string Utf8(unsigned code) {
    std::string text;
    if (code < 0x80) return std::string(1, static_cast<char>(code));
    if (code < 0x800)
        text = {static_cast<char>(0xC0 | code >> 6)};
    else if (code < 0x10000)
        text = {static_cast<char>(0xE0 | code >> 12), static_cast<char>(0x80 | (code >> 6 & 0x3F))};
    else
        text = {static_cast<char>(0xF0 | (code >> 18 & 7)), static_cast<char>(0x80 | (code >> 12 & 0x3F)),
                static_cast<char>(0x80 | (code >> 6 & 0x3F))};
    return text + static_cast<char>(0x80 | (code & 0x3F));
}

// Puts a text in the place of what is selected, as typing does, and tells the parent.
void Replace(HWND window, EditState& state, const std::string& text) {
    auto record = FindWindowRecord(window);
    if (!record) return;
    std::string& whole = record->text;
    // Offsets left over from a longer text are pulled back, so the subtraction and the replacement
    // below stay within the string.
    const std::size_t start = std::min(state.start, whole.size()),
                      end = std::clamp(state.end, start, whole.size());
    // Without a change nobody is notified. An insertion that doesn't fit is refused whole, not
    // cut: with a limit of 10, 9 bytes of which 2 are selected take 3 more, but not 4.
    if ((text.empty() && start == end) || whole.size() - (end - start) + text.size() > state.limit) return;
    whole.replace(start, end - start, text);
    // The selection collapses behind the inserted text, so the next character typed follows it.
    state.start = state.end = start + text.size();
    // The text is already changed when the parent hears of it. In a combo box this first
    // notification also drops the current row, so a handler of the second one finds no row
    // selected.
    NotifyCommand(window, EN_UPDATE);
    InvalidateRect(window, nullptr, 1);
    NotifyCommand(window, EN_CHANGE);
}

// With nothing selected, the selection first grows over one whole character, backwards or
// forwards, and Replace then removes it. At the edge of the text it stays empty, and Replace
// returns without notifying.
void Erase(HWND window, EditState& state, bool before) {
    auto record = FindWindowRecord(window);
    if (!record) return;
    const std::string& text = record->text;
    if (state.start == state.end) {
        auto continues = [&text](std::size_t place) {
            // Bytes of the form 10xxxxxx continue a UTF-8 character. The end of the text doesn't
            // count as one, which stops the forward loop there.
            return place < text.size() && (text[place] & 0xC0) == 0x80;
        };
        if (before && state.start > 0) {
            // At least one byte is taken, then more until a lead byte is reached. Behind a
            // two-byte character at offset 2 the start goes to 1, a continuation byte, and on to
            // 0.
            do --state.start;
            while (state.start > 0 && continues(state.start));
        } else if (!before && state.end < text.size()) {
            do ++state.end;
            while (continues(state.end));
        }
    }
    Replace(window, state, "");
}

struct ComboState : ControlState {
    std::vector<std::string> rows;
    // Either -1 or a valid index into rows: SetCurrent checks it, and the rows are removed only
    // together with it.
    int current = -1;
    int itemHeight = rowHeight;
    HWND edit = nullptr;  // null in a list without one

    // The comparison is signed, so that a row of -1 fails it instead of turning into a huge index.
    bool Has(std::intptr_t row) const { return row >= 0 && row < static_cast<std::intptr_t>(rows.size()); }
    std::string CurrentText() const { return Has(current) ? rows[current] : ""; }
};

// A row that doesn't exist clears the selection and empties the edit field. EditProcedure sends no
// EN_UPDATE for WM_SETTEXT, so the row set here stays current, as it wouldn't after typing. The
// parent isn't told either; ChooseInCombo does that.
void SetCurrent(HWND window, ComboState& state, std::intptr_t row) {
    state.current = state.Has(row) ? static_cast<int>(row) : -1;
    if (state.edit) SetWindowText(state.edit, state.CurrentText().c_str());
    InvalidateRect(window, nullptr, 1);
}

// What the edit field tells becomes the combo box's own notification.
void PassOn(HWND window, ComboState& state, int notification) {
    switch (notification) {
        case EN_UPDATE:
            // Typed text no longer stands for a row of the list, so CB_GETCURSEL answers -1 from
            // here on.
            state.current = -1;
            NotifyCommand(window, CBN_EDITUPDATE);
            break;
        case EN_CHANGE: NotifyCommand(window, CBN_EDITCHANGE); break;
        case EN_SETFOCUS: NotifyCommand(window, CBN_SETFOCUS); break;
        case EN_KILLFOCUS: NotifyCommand(window, CBN_KILLFOCUS); break;
    }
}

// Whoever sizes a combo box gives the height of its opened list. Closed it is one line high.
void KeepClosedHeight(HWND window) {
    constexpr int closedHeight = rowHeight + 6;
    // The height is only ever lowered: 120 becomes 20, while 16 stays 16.
    if (auto record = FindWindowRecord(window)) record->height = std::min(record->height, closedHeight);
}

// Serves both kinds of combo box. Whether state.edit is set decides who holds the text, takes the
// focus and reports it.
LRESULT HandleCombo(HWND window, ComboState& state, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Made signed again, since callers pass -1 for no row in an unsigned parameter.
    const std::intptr_t row = static_cast<std::intptr_t>(wParam);
    switch (message) {
        case CB_ADDSTRING:
            state.rows.push_back(reinterpret_cast<const char*>(lParam));
            return static_cast<LRESULT>(state.rows.size()) - 1;
        case CB_RESETCONTENT:
            // The rows go first; SetCurrent then also empties the edit field.
            state.rows.clear();
            SetCurrent(window, state, -1);
            return 0;
        case CB_GETCOUNT: return static_cast<LRESULT>(state.rows.size());
        case CB_GETCURSEL: return state.current;
        case CB_SETCURSEL: SetCurrent(window, state, row); return state.current;
        case CB_GETLBTEXTLEN: return state.Has(row) ? static_cast<LRESULT>(state.rows[row].size()) : CB_ERR;
        case CB_GETLBTEXT:
            if (!state.Has(row)) return CB_ERR;
            // The buffer must have room for the row and its closing zero, which CB_GETLBTEXTLEN
            // doesn't count.
            std::strcpy(reinterpret_cast<char*>(lParam), state.rows[row].c_str());
            return static_cast<LRESULT>(state.rows[row].size());
        case CB_SETITEMHEIGHT: state.itemHeight = static_cast<int>(lParam); return 0;
        case CB_GETITEMHEIGHT: return state.itemHeight;
        case CB_LIMITTEXT: return SendMessage(state.edit, EM_LIMITTEXT, wParam, 0);
        case CB_SETEDITSEL: {
            if (!state.edit) return CB_ERR;
            // Both ends come as signed 16-bit halves of one parameter. A low half of 0 and a high
            // half of 0xFFFF give 0 and -1, which selects the whole text.
            const int start = GET_X_LPARAM(lParam), end = GET_Y_LPARAM(lParam);
            SendMessage(state.edit, EM_SETSEL, static_cast<WPARAM>(start), end);
            return 1;
        }
        case CB_GETEDITSEL: return SendMessage(state.edit, EM_GETSEL, wParam, lParam);
        case WM_SETTEXT: return state.edit ? SendMessage(state.edit, message, wParam, lParam) : 1;
        case WM_GETTEXT:
            if (state.edit) return SendMessage(state.edit, message, wParam, lParam);
            return CopyText(reinterpret_cast<char*>(lParam), static_cast<int>(wParam), state.CurrentText());
        case WM_COMMAND:
            // The edit field is a child of the combo box, so its notifications arrive here and not
            // at the dialog. The code is in the high word.
            if (lParam == reinterpret_cast<LPARAM>(state.edit)) PassOn(window, state, HIWORD(wParam));
            return 1;
        case WM_CREATE: KeepClosedHeight(window); return 0;
        case WM_SIZE:
            // A new size again brings the height of the opened list, so it is cut before the edit
            // field is fitted to it.
            KeepClosedHeight(window);
            if (auto record = FindWindowRecord(window))
                MoveWindow(state.edit, 0, 0, record->width - markWidth, record->height, 1);
            return 0;
        case WM_ENABLE: EnableWindow(state.edit, static_cast<int>(wParam)); return 0;
        case WM_SETFOCUS:
            // The edit field answers the focus with EN_SETFOCUS, which PassOn turns into
            // CBN_SETFOCUS. Notifying here as well would tell the parent twice.
            if (state.edit)
                SetFocus(state.edit);
            else
                NotifyCommand(window, CBN_SETFOCUS);
            return 0;
        case WM_KILLFOCUS:
            // With an edit field the box loses the focus as soon as it hands it on, which isn't
            // worth telling. The field's own EN_KILLFOCUS reports the real loss.
            if (!state.edit) NotifyCommand(window, CBN_KILLFOCUS);
            return 0;
        case WM_LBUTTONDOWN: SetFocus(window); return 0;
        case WM_PAINT: {
            ControlPaint paint(window);
            const RECT& area = paint.area;
            const bool isEnabled = IsWindowEnabled(window);
            paint.Box(area, isEnabled ? fieldColour : panelColour);
            paint.Text(3, (area.bottom - textHeight + 2) / 2,
                       FitText(paint.dc, state.CurrentText(), area.right - markWidth - 5));
            paint.Box({area.right - markWidth, 0, area.right, area.bottom}, buttonColour);
            DrawArrow(paint.dc, area.right - markWidth / 2, area.bottom / 2, false,
                      isEnabled ? markColour : disabledColour);
            return 1;
        }
        default: return 0;
    }
}

}  // namespace

LRESULT EditProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto state = StateOf<EditState>(window);
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    switch (message) {
        // Only the selection is reset here, because old offsets mean nothing in a new text.
        case WM_SETTEXT: state->start = state->end = 0; return 0;
        case EM_LIMITTEXT: state->limit = wParam ? wParam : standardLimit; return 0;
        case EM_SETSEL: {  // start -1 clears the selection, end -1 is the end of the text
            const std::size_t size = record->text.size();
            // Narrowed to int so that a -1 passed as an unsigned parameter is seen as negative.
            if (static_cast<int>(wParam) < 0) {
                state->start = state->end;
                return 0;
            }
            state->start = std::min<std::size_t>(wParam, size);
            // The end can't lie before the start or behind the text. In 5 bytes, 2 and 9 select 2
            // to 5, and 4 and 1 give an empty selection at 4.
            state->end = lParam < 0 ? size : std::clamp<std::size_t>(lParam, state->start, size);
            return 0;
        }
        case EM_GETSEL:
            // Either pointer may be null for a caller who wants only one end or the packed answer.
            if (wParam) *reinterpret_cast<int*>(wParam) = static_cast<int>(state->start);
            if (lParam) *reinterpret_cast<int*>(lParam) = static_cast<int>(state->end);
            return MAKELPARAM(static_cast<int>(state->start), static_cast<int>(state->end));
        case WM_CHAR:
            // Backspace comes as a character, delete only as a key, hence the two messages. Other
            // control characters, such as Enter and Tab, are dropped.
            if (wParam == VK_BACK)
                Erase(window, *state, true);
            else if (wParam >= ' ')
                Replace(window, *state, Utf8(static_cast<unsigned>(wParam)));
            return 0;
        case WM_KEYDOWN:
            if (wParam == VK_DELETE) Erase(window, *state, false);
            return 0;
        case WM_LBUTTONDOWN: SetFocus(window); return 0;
        case WM_SETFOCUS: NotifyCommand(window, EN_SETFOCUS); return 0;
        case WM_KILLFOCUS: NotifyCommand(window, EN_KILLFOCUS); return 0;
        case WM_PAINT: {
            ControlPaint paint(window);
            paint.Box(paint.area, IsWindowEnabled(window) ? fieldColour : panelColour);
            paint.Text(3, (paint.area.bottom - textHeight + 2) / 2, record->text);
            return 1;
        }
        default: return 0;
    }
}

LRESULT DropListProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    // The temporary pointer lives until HandleCombo returns, so the state outlasts a notification
    // whose handler destroys the window.
    return HandleCombo(window, *StateOf<ComboState>(window), message, wParam, lParam);
}

LRESULT ComboBoxProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto state = StateOf<ComboState>(window);
    if (message == WM_CREATE) {
        // Comes before the edit field is made, which takes its height from the record.
        KeepClosedHeight(window);
        auto record = FindWindowRecord(window);
        state->edit = CreateWindow("Edit", "", WS_CHILD | WS_VISIBLE, 0, 0, record->width - markWidth,
                                   record->height, window, editId, record->module);
        // WM_ENABLE passes later changes on to the edit field, but a box that is disabled from the
        // start has to do it here.
        if (!record->enabled) EnableWindow(state->edit, 0);
        return 0;
    }
    return HandleCombo(window, *state, message, wParam, lParam);
}

bool ChooseInCombo(HWND combo, int row) {
    NotifyCommand(combo, CBN_DROPDOWN);  // may refill the list
    // The row is checked only after the parent had its chance to refill the list, so it counts in
    // the new rows.
    auto state = StateOf<ComboState>(combo);
    const bool there = state->Has(row);
    if (there) {
        // The row and the text are set before CBN_SELCHANGE, so a handler that asks for them gets
        // the new ones.
        SetCurrent(combo, *state, row);
        SendMessage(state->edit, EM_SETSEL, 0, -1);
        NotifyCommand(combo, CBN_SELCHANGE);
    }
    // Sent even when the row doesn't exist, so that each CBN_DROPDOWN has its counterpart.
    NotifyCommand(combo, CBN_CLOSEUP);
    return there;
}
