// What all standard controls share, the buttons, and scroll bars.
#include "platform/windows/controls.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "platform/windows/control_procedures.h"
#include "platform/windows/dialog.h"

namespace {

// Several words share a window class and differ only in the procedure, so the class name alone
// can't tell a check box from a push button.
constexpr ControlKind kinds[] = {
    {"label", "Static", LabelProcedure},
    {"frame", "Button", FrameProcedure},
    {"button", "Button", PushButtonProcedure},
    {"check", "Button", CheckBoxProcedure},
    {"radio", "Button", RadioButtonProcedure},
    {"header", "Button", HeaderButtonProcedure},
    {"list", "ListBox", ListBoxProcedure},
    {"multilist", "ListBox", MultiListBoxProcedure},
    {"listview", "SysListView32", ListViewProcedure},
    {"droplist", "ComboBox", DropListProcedure},
    {"combo", "ComboBox", ComboBoxProcedure},
    {"trackbar", "msctls_trackbar32", TrackBarProcedure},
    {"progress", "msctls_progress32", ProgressBarProcedure},
    {"tabs", "SysTabControl32", TabsProcedure},
    {"scrollbar", "ScrollBar", ScrollBarProcedure},
};

// A press sets down, and the next release clears it wherever it happens. Only check boxes and
// radio buttons use check.
struct ButtonState : ControlState {
    bool down = false;
    int check = BST_UNCHECKED;
};

// The press and release that make a click, for every kind of button. Answers true once it is complete.
bool IsClick(HWND window, ButtonState& state, unsigned message, LPARAM lParam) {
    if (message == WM_LBUTTONDOWN) {
        state.down = true;
        // With the capture the release arrives here even when the mouse has left the button;
        // otherwise it would stay pressed.
        SetCapture(window);
        SetFocus(window);
        InvalidateRect(window, nullptr, 1);
    } else if (message == WM_LBUTTONUP && state.down) {
        state.down = false;
        ReleaseCapture();
        InvalidateRect(window, nullptr, 1);
        RECT area;
        const int x = GET_X_LPARAM(lParam), y = GET_Y_LPARAM(lParam);
        // A release outside the button cancels the click. At 50 pixels wide, x from 0 to 49
        // counts. A button without any size still takes a click at 0, 0.
        return GetClientRect(window, &area) && x >= 0 && y >= 0 && x < std::max(area.right, 1) &&
               y < std::max(area.bottom, 1);
    }
    return false;
}

// The result tells whether the message was one of the two, and the caller then returns the answer.
// BM_SETCHECK leaves that at the caller's 0 and notifies nobody, so setting a mark from code
// doesn't look like a click.
bool HandleCheck(HWND window, ButtonState& state, unsigned message, WPARAM wParam, LRESULT& answer) {
    if (message == BM_GETCHECK) {
        answer = state.check;
        return true;
    }
    if (message == BM_SETCHECK) {
        state.check = static_cast<int>(wParam);
        InvalidateRect(window, nullptr, 1);
        return true;
    }
    return false;
}

// Checks one radio button and clears the others of its group.
void CheckInGroup(HWND window) {
    auto record = FindWindowRecord(window);
    auto parent = record ? FindWindowRecord(record->parent) : nullptr;
    if (!parent) return;
    const std::vector<HWND>& children = parent->children;
    auto starts = [](HWND child) { return FindWindowRecord(child)->startsGroup; };
    auto self = std::find(children.begin(), children.end(), window);
    // A group runs from the nearest child at or before this one that starts a group up to, but
    // without, the next one that does. If A and D start groups among A, B, C and D, then C belongs
    // to A, B and C.
    auto first = self, last = self == children.end() ? self : self + 1;
    while (first != children.begin() && !starts(*first)) --first;
    while (last != children.end() && !starts(*last)) ++last;
    // Walks a copy, because a change to the parent's children during SendMessage would invalidate
    // iterators into its own list.
    for (const HWND child : std::vector<HWND>(first, last)) {
        // Other kinds of controls in the group are passed over. The comparison below doubles as
        // the new state: 1 for the clicked button, 0 for the rest.
        if (FindWindowRecord(child)->procedure == RadioButtonProcedure || child == window)
            SendMessage(child, BM_SETCHECK, child == window, 0);
    }
}

void PaintButton(HWND window, bool down) {
    ControlPaint paint(window);
    paint.Box(paint.area, down ? pressedColour : buttonColour);
    const std::string& text = FindWindowRecord(window)->text;
    SIZE size;
    GetTextExtentPoint32(paint.dc, text.c_str(), -1, &size);
    // Centred by the measured size: a text 40 wide in a button of 60 starts at 10.
    paint.Text((paint.area.right - size.cx) / 2, (paint.area.bottom - size.cy) / 2, text);
}

void PaintCheck(HWND window, int check, bool round) {
    constexpr int side = 11;
    ControlPaint paint(window);
    const int top = (paint.area.bottom - side) / 2;
    const COLORREF mark = IsWindowEnabled(window) ? markColour : disabledColour;
    if (round) {
        DrawDisc(paint.dc, {1, top, 1 + side, top + side}, fieldColour, borderColour);
        // The inner disc keeps 3 pixels from each side of the outer one, which runs from 1 to 12.
        if (check == BST_CHECKED) DrawDisc(paint.dc, {4, top + 3, side - 2, top + side - 3}, mark, mark);
    } else {
        // The third state has no tick, only a darker box.
        paint.Box({1, top, 1 + side, top + side}, check == BST_INDETERMINATE ? pressedColour : fieldColour);
        const POINT tick[] = {{3, top + 5}, {5, top + 7}, {10, top + 2}};
        // The tick is drawn a second time one pixel lower to make it thicker. The condition skips
        // the loop unless the box is checked.
        for (int below = 0; below < 2 && check == BST_CHECKED; ++below) {
            const POINT line[] = {{tick[0].x, tick[0].y + below},
                                  {tick[1].x, tick[1].y + below},
                                  {tick[2].x, tick[2].y + below}};
            DrawLines(paint.dc, line, 3, mark);
        }
    }
    paint.Text(side + 5, (paint.area.bottom - textHeight) / 2, FindWindowRecord(window)->text);
}

// A window keeps two bars. The vertical one has the second place; a control's bar shares the first
// with the horizontal one. The pointer leads into the window's record, so use it before any call
// that could destroy the window.
ScrollBar* FindBar(HWND window, int bar) {
    auto record = FindWindowRecord(window);
    return record ? &record->bars[bar == SB_VERT ? 1 : 0] : nullptr;
}

}  // namespace

// The answer points into the constant table and stays valid as long as the program runs.
const ControlKind* FindControlKind(const std::string& word) {
    for (const ControlKind& kind : kinds) {
        if (word == kind.word) return &kind;
    }
    return nullptr;
}

// A class name without a dialog word gets the plainest kind: a push button, a list with single
// selection, a combo box without an edit field.
std::map<std::string, WNDPROC> StandardClasses() {
    return {{"Static", LabelProcedure},
            {"Button", PushButtonProcedure},
            {"ListBox", ListBoxProcedure},
            {"Edit", EditProcedure},
            {"ComboBox", DropListProcedure},
            {"SysListView32", ListViewProcedure},
            {"msctls_trackbar32", TrackBarProcedure},
            {"msctls_progress32", ProgressBarProcedure},
            {"SysTabControl32", TabsProcedure},
            {"ScrollBar", ScrollBarProcedure}};
}

// The control's id goes in the low word and the notification in the high word. SendMessage returns
// only after the parent has handled it, so the parent may have changed or destroyed the control by
// then.
LRESULT NotifyCommand(HWND control, int notification) {
    return SendMessage(GetParent(control), WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(control), notification),
                       reinterpret_cast<LPARAM>(control));
}

LRESULT NotifyParent(HWND control, int code, NMHDR& header) {
    // Fills the whole header, so callers needn't. The parent gets a pointer to it that holds only
    // during the call.
    header = {control, static_cast<std::uintptr_t>(GetDlgCtrlID(control)), code};
    return SendMessage(GetParent(control), WM_NOTIFY, header.idFrom, reinterpret_cast<LPARAM>(&header));
}

ControlPaint::ControlPaint(HWND window) : window(window) {
    dc = BeginPaint(window, &paint);
    // The painting code takes right and bottom of this area as the control's width and height, so
    // it relies on the rectangle starting at 0, 0 and covering the whole control.
    area = paint.rcPaint;
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, IsWindowEnabled(window) ? RGB(0, 0, 0) : disabledColour);
    if (auto record = FindWindowRecord(window)) SelectObject(dc, record->font);
}

// Painting ends when the object goes out of scope, so procedures can return early without ending
// it themselves.
ControlPaint::~ControlPaint() {
    EndPaint(window, &paint);
}

void ControlPaint::Text(int x, int y, const std::string& text) {
    TextOut(dc, x, y, text.c_str(), -1);
}

// --- Labels, frames, buttons ---

std::string FitText(HDC dc, const std::string& text, int width) {
    const auto fits = [&](const std::string& shown) {
        SIZE size;
        GetTextExtentPoint32(dc, shown.c_str(), static_cast<int>(shown.size()), &size);
        return size.cx <= width;
    };
    if (fits(text)) return text;
    std::size_t length = text.size();
    const std::size_t colon = text.find(": /");  // "File: /motions/walk.kav"
    // The first branch keeps the end of a path and any words before it; other texts keep their
    // beginning.
    if (text[0] == '/' || colon != std::string::npos) {
        // The path begins at its slash, two places after the colon. In the example above that is
        // 6, so "File: " stays in front of the dots and 17 bytes of path are left to shorten,
        // perhaps to "File: .../walk.kav".
        const std::size_t path = text[0] == '/' ? 0 : colon + 2;
        const std::string start = text.substr(0, path) + "...";
        length -= path;
        while (length > 0 && !fits(start + text.substr(text.size() - length))) --length;
        return start + text.substr(text.size() - length);
    }
    while (length > 0 && !fits(text.substr(0, length) + "...")) --length;
    // In a width too small for any of the text only the dots are left, even if they don't fit
    // either.
    return text.substr(0, length) + "...";
}

// Broken between words, or within one that is too long.
static std::vector<std::string> LinesOf(HDC dc, const std::string& text, int width) {
    std::vector<std::string> lines;
    // Running up to and including the size gives an empty text one empty line, and a text that
    // ends in a line break an empty last line.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t whole = std::min(text.find('\n', start), text.size());
        std::size_t end = whole;
        // Shortens the line until it fits but leaves at least one byte, so that the outer loop
        // moves on even in a tiny width.
        for (SIZE size; end > start + 1; --end) {
            GetTextExtentPoint32(dc, text.c_str() + start, static_cast<int>(end - start), &size);
            if (size.cx <= width) break;
        }
        // The search includes the place of the break itself, so a word that ends exactly there
        // stays whole.
        const std::size_t blank = text.rfind(' ', end);
        // Moves back to a blank only if the line had to be cut. A blank at or before the start
        // would give an empty line, so a long word is broken inside instead.
        if (end < whole && blank != std::string::npos && blank > start) end = blank;
        lines.push_back(text.substr(start, end - start));
        // Skips the line break or the blank at which the line ended, but nothing after a break
        // within a word. "one two three" with room for 8 bytes gives "one two", and the next line
        // starts at 8.
        start = end + (end == whole || text[end] == ' ');
    }
    return lines;
}

LRESULT LabelProcedure(HWND window, unsigned message, WPARAM, LPARAM) {
    if (message != WM_PAINT) return 0;
    ControlPaint paint(window);
    // The parent may set colours in the device context and answer with a brush for the background.
    // Without one nothing is filled.
    const LRESULT brush = SendMessage(GetParent(window), WM_CTLCOLORSTATIC,
                                      reinterpret_cast<WPARAM>(paint.dc), reinterpret_cast<LPARAM>(window));
    if (brush) FillRect(paint.dc, &paint.area, reinterpret_cast<HBRUSH>(brush));
    // Looked up only after the parent was asked, since its handler may have destroyed the label.
    auto record = FindWindowRecord(window);
    if (!record) return 1;
    // Below 28 pixels there is no room for two lines, so the text is drawn in one piece and isn't
    // broken.
    const std::vector<std::string> lines = paint.area.bottom < 2 * rowHeight
                                               ? std::vector{record->text}
                                               : LinesOf(paint.dc, record->text, paint.area.right);
    // A single line is centred vertically; several start at the top and follow each other at 14
    // pixels.
    int y = lines.size() > 1 ? 0 : (paint.area.bottom - textHeight) / 2;
    for (const std::string& line : lines) paint.Text(0, std::exchange(y, y + rowHeight), line);
    return 1;
}

LRESULT FrameProcedure(HWND window, unsigned message, WPARAM, LPARAM) {
    if (message != WM_PAINT) return 0;
    ControlPaint paint(window);
    // The border begins 6 pixels down, so that it runs behind the title drawn at the top.
    paint.Box({0, 6, paint.area.right, paint.area.bottom}, panelColour);
    const std::string& title = FindWindowRecord(window)->text;
    if (title.empty()) return 1;
    // An opaque background in the panel's colour wipes out the border behind the title's letters.
    SetBkMode(paint.dc, OPAQUE);
    SetBkColor(paint.dc, panelColour);
    paint.Text(8, 0, title);
    return 1;
}

LRESULT PushButtonProcedure(HWND window, unsigned message, WPARAM, LPARAM lParam) {
    auto state = StateOf<ButtonState>(window);
    if (message == WM_PAINT) {
        PaintButton(window, state->down);
        return 1;
    }
    // The state pointer held above keeps the button's state alive even if the parent destroys the
    // window in answer to the click.
    if (IsClick(window, *state, message, lParam)) NotifyCommand(window, BN_CLICKED);
    return 0;
}

LRESULT CheckBoxProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto state = StateOf<ButtonState>(window);
    LRESULT answer = 0;
    if (HandleCheck(window, *state, message, wParam, answer)) return answer;
    if (message == WM_PAINT) {
        PaintCheck(window, state->check, false);
        return 1;
    }
    if (IsClick(window, *state, message, lParam)) {
        // Changed before the notification, so that a handler asking BM_GETCHECK sees the new
        // state. The third state becomes checked.
        state->check = state->check == BST_CHECKED ? BST_UNCHECKED : BST_CHECKED;
        NotifyCommand(window, BN_CLICKED);
    }
    return 0;
}

LRESULT RadioButtonProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto state = StateOf<ButtonState>(window);
    LRESULT answer = 0;
    if (HandleCheck(window, *state, message, wParam, answer)) return answer;
    if (message == WM_PAINT) {
        PaintCheck(window, state->check, true);
        return 1;
    }
    if (IsClick(window, *state, message, lParam)) {
        // This button's own mark is set here too, through the BM_SETCHECK that the group sends to
        // each of its radio buttons. It has to come before the notification, whose handler may ask
        // which one is checked.
        CheckInGroup(window);
        NotifyCommand(window, BN_CLICKED);
    }
    return 0;
}

LRESULT HeaderButtonProcedure(HWND window, unsigned message, WPARAM, LPARAM lParam) {
    auto state = StateOf<ButtonState>(window);
    if (message == WM_PAINT) {
        ControlPaint paint(window);
        const int id = GetDlgCtrlID(window);
        // The parent draws this button, in the device context opened above. It must finish within
        // the message, because painting ends when the procedure returns.
        DRAWITEMSTRUCT item = {id, state->down ? ODS_SELECTED : 0, window, paint.dc, paint.area};
        if (!IsWindowEnabled(window)) item.itemState |= ODS_DISABLED;
        SendMessage(GetParent(window), WM_DRAWITEM, static_cast<WPARAM>(id), reinterpret_cast<LPARAM>(&item));
        return 1;
    }
    if (IsClick(window, *state, message, lParam)) NotifyCommand(window, BN_CLICKED);
    return 0;
}

// --- Scroll bars ---

int SetScrollRange(HWND window, int which, int low, int high, int) {
    // A high end below the low one is raised to it, and the position is pulled into the new range:
    // at 80, a change from 0..100 to 0..50 moves it to 50.
    ScrollBar* bar = FindBar(window, which);
    if (!bar) return 0;
    *bar = {low, std::max(low, high), std::clamp(bar->position, low, std::max(low, high))};
    // Only a control of its own is repainted; for a window's own bars just the numbers change.
    if (which == SB_CTL) InvalidateRect(window, nullptr, 1);
    return 1;
}

int GetScrollRange(HWND window, int which, int* low, int* high) {
    const ScrollBar* bar = FindBar(window, which);
    // On failure the caller's variables stay untouched, which is why callers here set them to 0
    // beforehand.
    if (!bar || !low || !high) return 0;
    *low = bar->low;
    *high = bar->high;
    return 1;
}

int SetScrollPos(HWND window, int which, int position, int) {
    ScrollBar* bar = FindBar(window, which);
    if (!bar) return 0;
    if (which == SB_CTL) InvalidateRect(window, nullptr, 1);
    // Answers the position before the change, while the new one is clamped into the range.
    return std::exchange(bar->position, std::clamp(position, bar->low, bar->high));
}

int GetScrollPos(HWND window, int which) {
    const ScrollBar* bar = FindBar(window, which);
    return bar ? bar->position : 0;
}

LRESULT ScrollBarProcedure(HWND window, unsigned message, WPARAM, LPARAM) {
    if (message != WM_PAINT) return 0;
    ControlPaint paint(window);
    const bool enabled = IsWindowEnabled(window);
    paint.Box(paint.area, enabled ? fieldColour : panelColour);
    if (!enabled) return 1;  // there is nothing to move
    const ScrollBar& bar = *FindBar(window, SB_CTL);
    const bool upright = paint.area.bottom > paint.area.right;
    // These are references into the area, so that moving them turns the rectangle of the whole bar
    // into that of its thumb, in either direction.
    int& first = upright ? paint.area.top : paint.area.left;
    int& end = upright ? paint.area.bottom : paint.area.right;
    constexpr int thumb = 8;
    // Here end is still the length of the bar. The 64-bit numbers keep the product and the span
    // from overflowing, and the lower bound of 1 avoids dividing by zero in an empty range. With a
    // length of 108 and position 25 in 0..100 the thumb runs from 25 to 33.
    first = static_cast<int>(std::int64_t(std::max(end - thumb, 0)) * (std::int64_t(bar.position) - bar.low) /
                             std::max<std::int64_t>(std::int64_t(bar.high) - bar.low, 1));
    end = first + thumb;
    paint.Box(paint.area, buttonColour);
    return 1;
}

void MoveBar(HWND window, int which, int position) {
    auto record = FindWindowRecord(window);
    if (!record) return;
    const bool own = which != SB_CTL;
    const bool trackBar = record->windowClass == "msctls_trackbar32";
    const bool upright = own ? which == SB_VERT : record->height > record->width;
    int low = 0, high = 0;
    GetScrollRange(window, which, &low, &high);
    position = std::clamp(position, low, high);
    // A window's own bar reports to the window itself with a null handle; a control reports to its
    // parent and names itself.
    const HWND target = own ? window : record->parent;
    const LPARAM control = own ? 0 : reinterpret_cast<LPARAM>(window);
    const unsigned message = upright && !trackBar ? WM_VSCROLL : WM_HSCROLL;
    // A track bar moves by itself, a scroll bar waits for its owner to set the new position.
    if (trackBar) SetScrollPos(window, SB_CTL, position, 1);
    // Owners may react to the movement or only to the final position, so both are sent, in the
    // order of a real drag, and then the end.
    SendMessage(target, message, MAKEWPARAM(SB_THUMBTRACK, position), control);
    SendMessage(target, message, MAKEWPARAM(SB_THUMBPOSITION, position), control);
    SendMessage(target, message, SB_ENDSCROLL, control);
}

// --- Track bar, progress bar ---

LRESULT TrackBarProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    int low = 0, high = 0;
    // Each of the two range messages changes one end only and needs the present value of the
    // other. If the ends cross, SetScrollRange raises the high one: a minimum of 200 on 0..100
    // gives 200..200.
    GetScrollRange(window, SB_CTL, &low, &high);
    switch (message) {
        case TBM_GETPOS: return GetScrollPos(window, SB_CTL);
        case TBM_SETPOS: SetScrollPos(window, SB_CTL, static_cast<int>(lParam), 1); return 0;
        case TBM_SETRANGEMIN: SetScrollRange(window, SB_CTL, static_cast<int>(lParam), high, 1); return 0;
        case TBM_SETRANGEMAX: SetScrollRange(window, SB_CTL, low, static_cast<int>(lParam), 1); return 0;
        default: return ScrollBarProcedure(window, message, wParam, lParam);
    }
}

LRESULT ProgressBarProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM) {
    if (message == PBM_GETPOS) return GetScrollPos(window, SB_CTL);
    if (message == PBM_SETPOS) return SetScrollPos(window, SB_CTL, static_cast<int>(wParam), 1);
    if (message != WM_PAINT) return 0;
    ControlPaint paint(window);
    paint.Box(paint.area, fieldColour);
    // The position counts as a percentage here, whatever the range is: 25 fills 50 of 200 pixels.
    // This narrows the area itself, so the background has to be painted before it.
    paint.area.right = paint.area.right * GetScrollPos(window, SB_CTL) / 100;
    paint.Box(paint.area, selectedColour);
    return 1;
}
