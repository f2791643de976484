// Delivering messages, painting, focus, activation, keys and the cursor.
#include <algorithm>
#include <cstdio>
#include <deque>
#include <map>
#include <utility>

#include "platform/windows/control_procedures.h"
#include "platform/windows/drawing_record.h"
#include "platform/windows/handle_table.h"
#include "platform/windows/resources.h"
#include "platform/windows/runtime.h"
#include "platform/windows/timer.h"
#include "platform/windows/user.h"
#include "platform/windows/window_record.h"

namespace {

struct Messages {
    std::deque<MSG> queue;
    void (*before)() = nullptr;
    void (*after)() = nullptr;
    bool painting = false;
    std::map<std::pair<HMODULE, int>, HCURSOR> cursors;
    // Starts as the arrow and also enters it in the map, so LoadCursor later answers this same
    // handle. The map must be declared before this member, because its initialiser uses it.
    HCURSOR cursor = cursors[{nullptr, IDC_ARROW}] = reinterpret_cast<HCURSOR>(NewHandle());
};

Messages& All() {
    static Messages& messages = *new Messages;
    return messages;
}

// Closes the frame of a procedure also when a script error passes through it.
struct ProcedureFrame {
    // Read when the frame opens, so a call of SetProcedureFrame during the procedure does not
    // change how this frame is closed.
    void (*after)() = All().after;
    ProcedureFrame() {
        if (All().before) All().before();
    }
    ~ProcedureFrame() {
        if (after) after();
    }
};

// What happens to a message that the procedure did not handle.
LRESULT HandleByDefault(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    switch (message) {
        case WM_SETTEXT:
            record->text = reinterpret_cast<const char*>(lParam);
            InvalidateRect(window, nullptr, 1);
            return 1;
        case WM_GETTEXT:
            return CopyText(reinterpret_cast<char*>(lParam), static_cast<int>(wParam), record->text);
        case WM_SETFONT: record->font = reinterpret_cast<HFONT>(wParam); return 0;
        case WM_GETFONT: return reinterpret_cast<LRESULT>(record->font);
        case WM_SETREDRAW:
            record->redraws = wParam != 0;
            // While redrawing is off Paint skips the window, so switching it on again asks for a
            // full repaint.
            if (wParam) InvalidateRect(window, nullptr, 1);
            return 0;
        case WM_MOUSEACTIVATE:
        case WM_MOUSEWHEEL:
            // The parent gets the message through SendMessage, so it climbs until a procedure
            // answers other than 0 or a floating window is reached.
            return record->floating ? 0 : SendMessage(record->parent, message, wParam, lParam);
        default: return 0;
    }
}

void Paint(HWND window) {
    auto record = FindWindowRecord(window);
    // A window that is hidden or has redrawing off keeps its invalid mark and is painted once that
    // changes. While one window paints, no other starts, so UpdateWindow inside WM_PAINT paints
    // nothing.
    if (All().painting || !record || !record->invalid || !record->redraws || !IsWindowVisible(window)) return;
    // The destructor resets the flag even when an exception leaves the procedure; otherwise
    // nothing would be painted again.
    struct Painting {
        Painting() { All().painting = true; }
        ~Painting() { All().painting = false; }
    } painting;
    record->invalid = false;  // what the procedure invalidates counts for the next time
    SendMessage(window, WM_PAINT, 0, 0);
}

// The windows to be active when this one is pressed, the outermost first.
std::vector<HWND> ActiveAround(HWND window) {
    std::vector<HWND> around;
    for (auto record = FindWindowRecord(window); record; record = FindWindowRecord(window)) {
        // Walks outwards and puts each find at the front. Only floating windows and those made
        // from a template count, so plain controls are passed over, and the first floating window
        // ends the walk.
        if (record->floating || record->templateId) around.insert(around.begin(), window);
        if (record->floating) break;
        window = record->parent;
    }
    return around;
}

void SetActive(std::vector<HWND> active, WPARAM how) {
    // The outermost window remembers the whole chain, so that TakeInputFrom can bring it back when
    // a window above it closes.
    if (!active.empty()) FindWindowRecord(active.front())->lastActive = active;
    // The new chain is in place before any message goes out, so handlers already see it.
    const std::vector<HWND> before = std::exchange(TheInput().active, active);
    auto stands = [](const std::vector<HWND>& list, HWND window) {
        return std::find(list.begin(), list.end(), window) != list.end();
    };
    // Windows leave from the innermost outwards and enter from the outermost inwards. Those in
    // both chains hear nothing: going from A, B to A, C tells B that it is inactive and then C
    // that it is active.
    for (auto window = before.rbegin(); window != before.rend(); ++window) {
        if (!stands(active, *window)) SendMessage(*window, WM_ACTIVATE, WA_INACTIVE, 0);
    }
    for (HWND window : active) {
        if (!stands(before, window)) SendMessage(window, WM_ACTIVATE, how, 0);
    }
}

}  // namespace

// --- Messages ---

LRESULT CallWindowProc(WNDPROC procedure, HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (!procedure || !IsWindow(window)) return 0;
    // Lives until the procedure has returned, so the calls before and after it stay paired, also
    // when procedures nest.
    ProcedureFrame frame;
    return procedure(window, message, wParam, lParam);
}

LRESULT SendMessage(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    // An answer of 0 counts as not handled, so the default runs as well. It looks the window up
    // anew, as the procedure may have destroyed it.
    LRESULT answer = CallWindowProc(record->procedure, window, message, wParam, lParam);
    return answer ? answer : HandleByDefault(window, message, wParam, lParam);
}

int PostMessage(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (!IsWindow(window)) return 0;
    All().queue.push_back({window, message, wParam, lParam});
    return 1;
}

void ProcessMessages() {
    // Timers run first, so messages they post are delivered in the same call.
    RunTimers();
    std::deque<MSG>& queue = All().queue;
    while (!queue.empty()) {
        const MSG message = queue.front();
        // Removed before delivery, so a nested ProcessMessages does not deliver it twice. Messages
        // posted meanwhile join the queue and are handled in this loop too.
        queue.pop_front();
        SendMessage(message.hwnd, message.message, message.wParam, message.lParam);
    }
    // Painting waits until the queue is empty, so several changes to a window cost one repaint.
    for (HWND window : AllWindows()) Paint(window);
}

void SetProcedureFrame(void (*before)(), void (*after)()) {
    All().before = before;
    All().after = after;
}

void SetKeyHook(bool (*hook)(HWND focus, int key)) {
    TheInput().keyHook = hook;
}

int MessageBeep(unsigned type) {
    User::log.push_back({Shown::Beep, 0, "", "", static_cast<int>(type)});
    std::fprintf(stderr, "beep\n");
    return 1;
}

void OutputDebugString(const char* text) {
    User::log.push_back({Shown::DebugText, 0, "", text ? text : "", 0});
    std::fprintf(stderr, "%s\n", text ? text : "");
}

// --- Painting ---

Picture* WindowPicture(HWND window) {
    auto record = FindWindowRecord(window);
    if (!record) return nullptr;
    if (record->updatePicture) record->updatePicture();
    Picture& picture = record->picture;
    // The picture is brought to the window's size here, when it is asked for, and not at the
    // moment the window changes.
    if (picture.width != record->width || picture.height != record->height)
        picture.Resize(record->width, record->height, panelColour);
    return &picture;
}

void SetPictureUpdate(HWND window, void (*update)()) {
    if (auto record = FindWindowRecord(window)) record->updatePicture = update;
}

Picture PictureWithChildren(HWND window) {
    auto record = FindWindowRecord(window);
    if (!record) return {};
    Picture whole = *WindowPicture(window);
    // Frames lie behind what they surround.
    std::vector<HWND> children(record->children.rbegin(), record->children.rend());
    // The children were reversed, so the first child is copied last and ends on top. The partition
    // must be stable to keep that order among the frames and among the rest.
    std::stable_partition(children.begin(), children.end(), [](HWND child) {
        auto part = FindWindowRecord(child);
        return part && part->procedure == FrameProcedure;
    });
    for (HWND child : children) {
        auto part = FindWindowRecord(child);
        // A hidden child leaves out everything inside it as well.
        if (!part || !part->shown) continue;
        const Picture over = PictureWithChildren(child);
        // Only the part inside the parent is copied: a child 20 wide at x = -5 covers columns 0 to
        // 14, read from its own columns 5 to 19.
        const RECT area = Within(whole, {part->x, part->y, part->x + over.width, part->y + over.height});
        for (int y = area.top; y < area.bottom; ++y) {
            for (int x = area.left; x < area.right; ++x) {
                whole.pixels[std::size_t(y) * whole.width + x] =
                    over.pixels[std::size_t(y - part->y) * over.width + x - part->x];
            }
        }
    }
    return whole;
}

// Marks the whole window, whatever rectangle is given, and paints nothing yet. A wish to erase
// stays until BeginPaint, even if later calls pass 0.
int InvalidateRect(HWND window, const RECT*, int erase) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    record->invalid = true;
    record->erase |= erase != 0;
    return 1;
}

int UpdateWindow(HWND window) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    Paint(window);
    // Copied, because painting can run code that adds or removes children.
    const std::vector<HWND> children = record->children;
    for (HWND child : children) UpdateWindow(child);
    return 1;
}

HDC BeginPaint(HWND window, PAINTSTRUCT* paint) {
    auto record = FindWindowRecord(window);
    if (!record || !paint) return nullptr;
    // Erases once for each request; without one, the earlier picture stays and is painted over.
    if (std::exchange(record->erase, false)) {
        Picture* picture = WindowPicture(window);
        FillPixels(*picture, {0, 0, picture->width, picture->height}, panelColour);
    }
    record->invalid = false;
    *paint = {GetDC(window), 0, {0, 0, record->width, record->height}};
    return paint->hdc;
}

int EndPaint(HWND window, const PAINTSTRUCT* paint) {
    return paint ? ReleaseDC(window, paint->hdc) : 0;
}

int ScrollWindow(HWND window, int dx, int dy) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    HDC dc = GetDC(window);
    BitBlt(dc, dx, dy, record->width, record->height, dc, 0, 0, SRCCOPY);
    ReleaseDC(window, dc);
    // Passes 0 for erase, so this call does not make BeginPaint wipe the picture that was just
    // shifted.
    InvalidateRect(window, nullptr, 0);
    const std::vector<HWND> children = record->children;
    for (HWND child : children) {
        if (auto part = FindWindowRecord(child))
            MoveWindow(child, part->x + dx, part->y + dy, part->width, part->height, 0);
    }
    return 1;
}

// --- Focus, activation, mouse, keys ---

Input& TheInput() {
    static Input& input = *new Input;
    return input;
}

HWND SetFocus(HWND window) {
    Input& input = TheInput();
    if (window && !IsWindow(window)) return nullptr;
    // The focus moves before the messages go out, so GetFocus answers the new window inside both
    // handlers.
    const HWND before = std::exchange(input.focus, window);
    if (before == window) return before;
    SendMessage(before, WM_KILLFOCUS, reinterpret_cast<WPARAM>(window), 0);
    // A handler of WM_KILLFOCUS may have moved the focus on. Then this window no longer has it and
    // must not be told that it does.
    if (input.focus == window) SendMessage(window, WM_SETFOCUS, reinterpret_cast<WPARAM>(before), 0);
    return before;
}

HWND GetFocus() {
    return TheInput().focus;
}

HWND SetCapture(HWND window) {
    // Anything that is not a window ends the capture, just as null does.
    return std::exchange(TheInput().capture, IsWindow(window) ? window : nullptr);
}
HWND GetCapture() {
    return TheInput().capture;
}
int ReleaseCapture() {
    return std::exchange(TheInput().capture, nullptr) != nullptr;
}

short GetKeyState(int key) {
    // The top bit makes the answer negative while the key is down, so callers can test for < 0.
    return key >= 0 && key < 256 && TheInput().keys[key] ? static_cast<short>(0x8000) : 0;
}

int GetCursorPos(POINT* point) {
    if (!point) return 0;
    *point = TheInput().cursor;
    return 1;
}

void Activate(HWND window, WPARAM how) {
    SetActive(ActiveAround(window), how);
}

void FocusByClick(HWND clicked) {
    const HWND focus = TheInput().focus;
    const auto record = FindWindowRecord(clicked);
    const bool isWithin =
        record && !record->templateId && IsInside(focus, clicked);  // a combo box's own field
    // Without a focus nothing happens. A press on a control that already holds the focus inside
    // leaves it there.
    if (focus && !isWithin) SetFocus(RootOf(clicked));
}

// Withdraws focus, capture and activation from a window and all inside it. Call it while the
// window still has its record, which tells whether it floats and who its parent is.
void TakeInputFrom(HWND window) {
    Input& input = TheInput();
    if (IsInside(input.focus, window)) SetFocus(nullptr);
    if (IsInside(input.capture, window))
        SendMessage(std::exchange(input.capture, nullptr), WM_CAPTURECHANGED, 0, 0);
    auto first = std::find_if(input.active.begin(), input.active.end(),
                              [window](HWND active) { return IsInside(active, window); });
    if (first == input.active.end()) return;
    auto record = FindWindowRecord(window);
    if (!record->floating) {  // a page leaves those around it active
        // The chain runs from the outermost inwards, so everything from the first match on is cut
        // off: removing B from A, B, C leaves A.
        SetActive({input.active.begin(), first}, WA_ACTIVE);
        return;
    }
    auto owner = FindWindowRecord(RootOf(record->parent));
    // A closing floating window hands activation back to the chain its owner last had, without
    // windows that are gone or about to go. If none remains, the chain is worked out afresh from
    // the parent.
    std::vector<HWND> next = owner ? owner->lastActive : std::vector<HWND>();
    std::erase_if(next, [](HWND active) { return !IsWindow(active) || FindWindowRecord(active)->dying; });
    SetActive(next.empty() ? ActiveAround(record->parent) : next, WA_ACTIVE);
}

// --- Cursors ---

HCURSOR LoadCursor(HMODULE module, int id) {
    const bool known = module ? HasCursor(module, id) : id == IDC_ARROW || id == IDC_WAIT;
    if (!known) return nullptr;
    // One handle for each module and id, so repeated loads can be compared. Unknown ids return
    // earlier and leave no empty entry in the map.
    HCURSOR& cursor = All().cursors[{module, id}];
    if (!cursor) cursor = reinterpret_cast<HCURSOR>(NewHandle());
    return cursor;
}

// Answers the cursor before, so that a caller can put it back afterwards.
HCURSOR SetCursor(HCURSOR cursor) {
    return std::exchange(All().cursor, cursor);
}
HCURSOR GetCursor() {
    return All().cursor;
}
