/*
 * Acts as a user at the mouse and keyboard, so that a program can be driven through its own
 * windows. An action finds its control, checks with CanReach that a hand could use it, then sends
 * the messages that a click or key would cause; mouse actions pass through Deliver. Most actions
 * finish with ProcessMessages, so their effects are in place on return. Pressed keys, buttons,
 * cursor and capture live in TheInput. Answers for boxes, dialogs, file choices and menus are
 * queued in ThePlans beforehand, and Reset drops them.
 */
#include "platform/windows/user.h"

#include <algorithm>

#include "platform/windows/control_procedures.h"
#include "platform/windows/dialog.h"
#include "platform/windows/menu.h"
#include "platform/windows/modal.h"
#include "platform/windows/timer.h"
#include "platform/windows/window_record.h"

// Not freed, so the reference stays good while other statics are destroyed at exit.
std::vector<Shown>& User::log = *new std::vector<Shown>;

Plans& ThePlans() {
    static Plans& plans = *new Plans;
    return plans;
}

namespace {

constexpr int hitClient = 1;  // in WM_MOUSEACTIVATE

// Whether a hand could act on it: shown and enabled with all that is around it.
bool CanReach(HWND window) {
    if (!IsWindowVisible(window)) return false;
    for (auto record = FindWindowRecord(window); record; record = FindWindowRecord(record->parent)) {
        if (!record->enabled) return false;
        // A floating window does not depend on its parent being enabled: a dialog stays reachable
        // while the window that owns it is disabled.
        if (record->floating) break;
    }
    return true;
}

bool IsClass(HWND window, const char* name) {
    auto record = FindWindowRecord(window);
    return record && record->windowClass == name;
}

// Labels and frames let the mouse through, and so do disabled controls.
bool TakesMouse(const Window& record) {
    return record.shown && record.enabled && record.procedure != LabelProcedure &&
           record.procedure != FrameProcedure;
}

// The innermost window at a place, which becomes its own.
HWND Under(HWND window, int& x, int& y) {
    auto record = FindWindowRecord(window);
    for (HWND child : record->children) {
        auto part = FindWindowRecord(child);
        if (!TakesMouse(*part) || x < part->x || y < part->y || x >= part->x + part->width ||
            y >= part->y + part->height)
            continue;
        x -= part->x;
        y -= part->y;
        return Under(child, x, y);
    }
    return window;
}

WPARAM HeldKeys() {
    // Buttons come from the tracked input, Shift and Control from the key state, whose sign bit
    // tells that a key is held.
    WPARAM keys = TheInput().buttons;
    if (GetKeyState(VK_SHIFT) < 0) keys |= MK_SHIFT;
    if (GetKeyState(VK_CONTROL) < 0) keys |= MK_CONTROL;
    return keys;
}

struct ButtonMessages {
    unsigned down, up;
    WPARAM flag;
};
constexpr ButtonMessages buttons[] = {{WM_LBUTTONDOWN, WM_LBUTTONUP, MK_LBUTTON},
                                      {WM_RBUTTONDOWN, WM_RBUTTONUP, MK_RBUTTON},
                                      {WM_MBUTTONDOWN, WM_MBUTTONUP, MK_MBUTTON}};

// One mouse message to the window that the mouse is over, or to the one that holds the capture.
void Deliver(HWND window, unsigned message, int x, int y, int delta, WPARAM extraKeys = 0) {
    Input& input = TheInput();
    // The cursor is kept in screen coordinates; ClientToScreen converts it in place.
    input.cursor = {x, y};
    ClientToScreen(window, &input.cursor);
    const bool captured = IsWindow(input.capture);
    for (const ButtonMessages& button : buttons) {
        // The flags change before the message goes out, so a button's down message includes its
        // own flag and its up message does not.
        if (message == button.up) input.buttons &= ~button.flag;
        if (message != button.down) continue;
        input.buttons |= button.flag;
        // While a window holds the capture, a press neither activates a window nor moves the
        // focus.
        if (captured) continue;
        SendMessage(window, WM_MOUSEACTIVATE, reinterpret_cast<WPARAM>(RootOf(window)),
                    MAKELPARAM(hitClient, static_cast<int>(message)));
        Activate(window, WA_CLICKACTIVE);
        FocusByClick(window);
    }
    POINT place = input.cursor;
    const HWND target = captured ? input.capture : window;
    // The wheel message carries screen coordinates, the others those of the target's client area.
    // The wheel also packs its delta into the high word above the keys.
    if (message != WM_MOUSEWHEEL) ScreenToClient(target, &place);
    const WPARAM keys = HeldKeys() | extraKeys;
    SendMessage(target, message, message == WM_MOUSEWHEEL ? MAKEWPARAM(static_cast<int>(keys), delta) : keys,
                MAKELPARAM(place.x, place.y));
}

void ClickAt(HWND control, int x, int y, WPARAM extraKeys = 0) {
    Deliver(control, WM_LBUTTONDOWN, x, y, 0, extraKeys);
    Deliver(control, WM_LBUTTONUP, x, y, 0, extraKeys);
}

// An area of 80 by 20 is clicked at 40, 10.
void ClickMiddle(HWND control) {
    RECT area = {};
    GetClientRect(control, &area);
    ClickAt(control, area.right / 2, area.bottom / 2);
}

// Decides by exclusion, so a class that is not listed, such as a toolbar, counts as a button. The
// control must have a record.
bool IsButton(HWND control) {
    for (const char* other : {"Static", "ListBox", "ComboBox", "Edit", "SysListView32", "SysTabControl32",
                              "ScrollBar", "msctls_trackbar32", "msctls_progress32"}) {
        if (IsClass(control, other)) return false;
    }
    return FindWindowRecord(control)->procedure != FrameProcedure;
}

// Asks a control that holds several items, and then the dialog's other controls, until one knows the item.
LRESULT AskItems(HWND dialog, unsigned message, int id, LPARAM lParam) {
    auto record = FindWindowRecord(dialog);
    if (!record) return 0;
    if (LRESULT answer = SendMessage(dialog, message, static_cast<WPARAM>(id), lParam)) return answer;
    // A copy, because a control that handles the message may add or remove children during the
    // walk.
    const std::vector<HWND> children = record->children;
    for (HWND child : children) {
        if (!CanReach(child)) continue;
        if (LRESULT answer = SendMessage(child, message, static_cast<WPARAM>(id), lParam)) return answer;
    }
    return 0;
}

bool PressMenuBar(HWND window, int id) {
    const int state = GetMenuState(GetMenu(window), id, MF_BYCOMMAND);
    // A negative state means that the menu has no such item.
    if (state < 0 || state & (MF_GRAYED | MF_DISABLED)) return false;
    SendMessage(window, WM_COMMAND, static_cast<WPARAM>(id), 0);
    return true;
}

// The control that the user acts on next. The focus leaves another one first: taking what was typed there may
// change the dialog.
HWND GoTo(HWND dialog, int id) {
    if (!CanReach(dialog)) return nullptr;
    HWND control = GetDlgItem(dialog, id);
    FocusByClick(control ? control : dialog);
    // Looked up again, since the change of focus may have removed or replaced the control.
    return GetDlgItem(dialog, id);
}

bool PressAny(HWND dialog, int id) {
    HWND control = GoTo(dialog, id);
    // Losing the focus may also have closed or disabled the dialog.
    if (!CanReach(dialog)) return false;
    // A toolbar may bear the id of one of its buttons.
    if (control && CanReach(control) && IsButton(control)) {
        const LRESULT item = SendMessage(control, WM_PRESSITEM, static_cast<WPARAM>(id), 0);
        if (!item) ClickMiddle(control);
        // An answer of 0 means that the control knows no such item and was clicked as a whole; 1
        // means pressed, and any other answer is a refusal.
        return !item || item == 1;
    }
    if (control) return false;
    const LRESULT item = AskItems(dialog, WM_PRESSITEM, id, 0);
    return item ? item == 1 : PressMenuBar(dialog, id);
}

// A click on a row of a list box or list view, scrolled into view first.
void ClickRow(HWND list, int row, WPARAM keys) {
    const bool view = IsClass(list, "SysListView32");
    SendMessage(list, view ? LVM_ENSUREVISIBLE : LB_SETTOPINDEX, static_cast<WPARAM>(row), 0);
    // Near the end of a list the row may not come to the top, so the real top row is asked for.
    // With row 7 and top 5 the click lands one pixel into the third visible row.
    const LRESULT top = SendMessage(list, view ? LVM_GETTOPINDEX : LB_GETTOPINDEX, 0, 0);
    constexpr int besideCheckBox = 20;
    ClickAt(list, besideCheckBox, static_cast<int>(row - top) * rowHeight + 1, keys);
}

bool SelectRows(HWND list, const std::vector<int>& rows) {
    const bool view = IsClass(list, "SysListView32");
    // LB_GETSELCOUNT answers LB_ERR for a list box that allows a single selection; such a list
    // accepts exactly one row.
    const bool single = !view && SendMessage(list, LB_GETSELCOUNT, 0, 0) == LB_ERR;
    const int count = static_cast<int>(SendMessage(list, view ? LVM_GETITEMCOUNT : LB_GETCOUNT, 0, 0));
    if (single && rows.size() != 1) return false;
    // All rows are checked before the first click, so a bad one leaves the selection alone.
    for (int row : rows) {
        if (row < 0 || row >= count) return false;
    }
    // For rows 2 and 5, a plain click on 2 starts a new selection and a Control click on 5 adds to
    // it.
    for (std::size_t i = 0; i < rows.size(); ++i) ClickRow(list, rows[i], i ? MK_CONTROL : 0);
    // An empty request clears the selection: each row still selected gets a Control click.
    for (int row = 0; rows.empty() && row < count; ++row) {
        const bool selected =
            view ? SendMessage(list, LVM_GETITEMSTATE, static_cast<WPARAM>(row), LVIS_SELECTED) != 0
                 : SendMessage(list, LB_GETSEL, static_cast<WPARAM>(row), 0) > 0;
        if (selected) ClickRow(list, row, MK_CONTROL);
    }
    return true;
}

// The field that takes typed text: the control itself, or the edit field in a combo box.
HWND FieldOf(HWND control) {
    HWND child = GetWindow(control, GW_CHILD);
    return IsClass(child, "Edit") ? child : control;
}

// Turns UTF-8 into one code for each character, as WM_CHAR is sent once per character. The bytes
// C3 A9 give 3, then 3 shifted by 6 plus 29 hex, which is E9.
std::vector<WPARAM> Characters(const std::string& text) {
    std::vector<WPARAM> codes;
    for (unsigned char byte : text) {
        if ((byte & 0xC0) == 0x80 && !codes.empty())
            codes.back() = codes.back() << 6 | (byte & 0x3F);
        else
            codes.push_back(byte < 0x80   ? byte
                            : byte < 0xE0 ? byte & 0x1F
                            : byte < 0xF0 ? byte & 0x0F
                                          : byte & 0x07);
    }
    return codes;
}

// Enter and Escape are the dialog's when the control does not want them.
bool UseDialogKey(HWND focus, int key) {
    MSG message = {focus, WM_KEYDOWN, static_cast<WPARAM>(key), 0};
    if (SendMessage(focus, WM_GETDLGCODE, static_cast<WPARAM>(key), reinterpret_cast<LPARAM>(&message)))
        return false;
    HWND dialog = nullptr;
    for (auto record = FindWindowRecord(focus); record; record = FindWindowRecord(focus)) {
        // Later finds replace earlier ones, so the outermost dialog below the floating boundary is
        // used, not a page nested in it.
        if (record->templateId) dialog = focus;
        if (record->floating) break;
        focus = record->parent;
    }
    auto record = FindWindowRecord(dialog);
    if (!record) return false;
    if (key == VK_ESCAPE) {
        SendMessage(message.hwnd, WM_KEYDOWN, VK_ESCAPE, 0);  // a field drops what was typed
        SendMessage(dialog, WM_COMMAND, IDCANCEL, 0);
    } else if (HWND button = GetDlgItem(dialog, record->defaultButton);
               record->defaultButton && CanReach(button)) {
        NotifyCommand(button, BN_CLICKED);
    }
    // Enter counts as used even if the dialog has no default button or it cannot be reached, so
    // the control does not get it.
    return true;
}

// Every action ends with the messages that it caused.
template <class Answer>
Answer Done(Answer answer) {
    ProcessMessages();
    return answer;
}

}  // namespace

HWND User::Find(int templateId, int nth) {
    for (HWND window : AllWindows()) {
        // The count goes down only on a match, so nth 0 is the first window of that template and 1
        // the second. Template 0 finds nothing.
        if (templateId && FindWindowRecord(window)->templateId == templateId && nth-- == 0) return window;
    }
    return nullptr;
}

bool User::Press(HWND dialog, int id) {
    // Messages still waiting are handled first, so that the press meets the dialog in its settled
    // state.
    ProcessMessages();
    return Done(PressAny(dialog, id));
}

bool User::Select(HWND dialog, int id, std::vector<int> rows) {
    ProcessMessages();
    HWND control = GoTo(dialog, id);
    if (!CanReach(control)) return false;
    if (IsClass(control, "ListBox") || IsClass(control, "SysListView32"))
        return Done(SelectRows(control, rows));
    if (rows.size() != 1) return false;
    if (IsClass(control, "ComboBox")) {
        ClickMiddle(control);
        return Done(ChooseInCombo(control, rows[0]));
    }
    const int count = static_cast<int>(SendMessage(control, TCM_GETITEMCOUNT, 0, 0));
    // The range test also refuses an empty tab control, which keeps the division below from having
    // a zero divisor.
    if (!IsClass(control, "SysTabControl32") || rows[0] < 0 || rows[0] >= count) return false;
    RECT area = {};
    GetClientRect(control, &area);
    // The middle of the tab, taking all as equally wide: with width 300 and three tabs, row 1 is
    // clicked at 300 * 3 / 6 = 150.
    ClickAt(control, area.right * (2 * rows[0] + 1) / (2 * count), 1);
    return Done(true);
}

bool User::DoubleClick(HWND dialog, int id, int row) {
    ProcessMessages();
    HWND list = GoTo(dialog, id);
    if (!IsClass(list, "ListBox") || !CanReach(list) || !SelectRows(list, {row})) return false;
    // Not in the table of buttons, so Deliver neither changes the held buttons nor activates
    // again.
    Deliver(list, WM_LBUTTONDBLCLK, 1, 1, 0);
    return Done(true);
}

bool User::Type(HWND dialog, int id, const std::string& text) {
    ProcessMessages();
    // A combo box without an edit field comes back as itself and is refused below.
    HWND field = FieldOf(GetDlgItem(dialog, id));
    if (!CanReach(field) || IsClass(field, "ComboBox") || IsClass(field, "Static") ||
        IsClass(field, "Button"))
        return false;
    ClickMiddle(field);
    // With everything selected, the first character replaces the old text. An empty text types
    // none, so a backspace deletes the selection instead.
    SendMessage(field, EM_SETSEL, 0, -1);
    if (text.empty()) SendMessage(field, WM_CHAR, VK_BACK, 0);
    for (WPARAM character : Characters(text)) SendMessage(field, WM_CHAR, character, 0);
    return Done(true);
}

bool User::EditLabel(HWND dialog, int id, int row, const std::string& text) {
    HWND list = GoTo(dialog, id);
    if (!IsClass(list, "SysListView32") || !CanReach(list) || !SelectRows(list, {row})) return false;
    return Done(EditListViewLabel(list, row, text));
}

bool User::Slide(HWND dialog, int id, int position) {
    HWND control = GoTo(dialog, id);
    if (IsClass(control, "msctls_trackbar32") || IsClass(control, "ScrollBar")) {
        if (!CanReach(control)) return false;
        MoveBar(control, SB_CTL, position);
    } else {
        // Without a bar control of that id, SB_HORZ and SB_VERT mean the dialog's own scroll bars.
        if ((id != SB_HORZ && id != SB_VERT) || !CanReach(dialog)) return false;
        MoveBar(dialog, id, position);
    }
    return Done(true);
}

void User::Close(HWND window) {
    if (CanReach(window)) {
        // Takes the focus away first, so that a field can react to losing it before the window
        // closes.
        FocusByClick(nullptr);
        UseCloseBox(window);
    }
    ProcessMessages();
}

void User::Size(HWND window, int kind, int width, int height) {
    auto record = FindWindowRecord(window);
    if (!record || !CanReach(window)) return;
    // Only the size changes: left and top come from the record's normal place.
    Place(window, record->normal.left, record->normal.top, width, height, static_cast<WPARAM>(kind), true);
    ProcessMessages();
}

void User::Mouse(HWND window, int message, int x, int y, int delta) {
    if (!CanReach(window)) return;
    // With a capture, the place stays relative to the given window, and Deliver converts it for
    // the window that holds the capture.
    if (!IsWindow(GetCapture())) window = Under(window, x, y);
    Deliver(window, static_cast<unsigned>(message), x, y, delta);
    ProcessMessages();
}

void User::Key(int key, bool down) {
    if (key < 0 || key > 255) return;
    Input& input = TheInput();
    input.keys[key] = down;
    // Without a focus the key goes to the first active window, if there is one.
    const HWND target = input.focus ? input.focus : input.active.empty() ? nullptr : input.active.front();
    const bool forDialog = down && (key == VK_RETURN || key == VK_ESCAPE);
    const bool forHost = down && input.keyHook && input.keyHook(target, key);
    // The order is host hook, dialog, then control. The first two see only presses, so the release
    // of Enter or Escape goes to the target even when the press did not.
    if (!forHost && CanReach(target) && !(forDialog && UseDialogKey(target, key)))
        SendMessage(target, down ? WM_KEYDOWN : WM_KEYUP, static_cast<WPARAM>(key), 0);
    ProcessMessages();
}

std::string User::Tooltip(HWND dialog, int id) {
    std::string text;
    HWND control = GetDlgItem(dialog, id);
    const LPARAM out = reinterpret_cast<LPARAM>(&text);
    const LRESULT known = control ? SendMessage(control, WM_ITEMTOOLTIP, static_cast<WPARAM>(id), out)
                                  : AskItems(dialog, WM_ITEMTOOLTIP, id, out);
    // An item that is known but has no text of its own is looked up through the dialog, as a
    // tooltip control would ask its parent with TTN_NEEDTEXT.
    if (text.empty() && (control || known)) {
        TOOLTIPTEXT request = {{control, static_cast<std::uintptr_t>(id), TTN_NEEDTEXT}, nullptr};
        SendMessage(dialog, WM_NOTIFY, static_cast<WPARAM>(id), reinterpret_cast<LPARAM>(&request));
        // Copied before Done handles messages, which could change the dialog's buffer.
        if (request.lpszText) text = request.lpszText;
    }
    return Done(text);
}

void User::AnswerBox(int button) {
    // Added at the end of the queue; nothing is pressed now.
    ThePlans().boxes.push_back(button);
}

void User::InDialog(int templateId, std::function<void(HWND)> play) {
    ThePlans().dialogs.push_back({templateId, std::move(play)});
}

void User::ChooseFile(std::vector<std::string> paths, int filter, std::function<void(HWND)> panel) {
    ThePlans().files.push_back({std::move(paths), filter, std::move(panel)});
}

void User::PickMenu(int command) {
    ThePlans().menus.push_back(command);
}

bool User::SavePicture(HWND window, const std::string& path) {
    // Brings pending painting into the picture before it is read.
    UpdateWindow(window);
    const Picture picture = PictureWithChildren(window);
    std::vector<unsigned char> rows;
    // Three bytes a pixel in the order red, green, blue, without padding: 4 by 2 pixels make 24
    // bytes.
    rows.reserve(picture.pixels.size() * 3);
    for (COLORREF pixel : picture.pixels) {
        for (int part : {GetRValue(pixel), GetGValue(pixel), GetBValue(pixel)})
            rows.push_back(static_cast<unsigned char>(part));
    }
    return WritePng(path, picture.width, picture.height, 3, rows.data());
}

void User::StepClock(int ms) {
    StepClockMs(ms);
}

// Clears plans, log, keys, buttons and capture, without sending release messages for keys or
// buttons. Windows stay open, and a step set by StepClock stays in force.
void User::Reset() {
    ThePlans() = {};
    log.clear();
    Input& input = TheInput();
    std::fill(std::begin(input.keys), std::end(input.keys), false);
    input.buttons = 0;
    ReleaseCapture();
}
