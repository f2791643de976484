// Making, finding, placing and destroying windows.
#include "platform/windows/window.h"

#include <algorithm>
#include <map>
#include <utility>

#include "platform/windows/control_procedures.h"
#include "platform/windows/handle_table.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window_record.h"

namespace {

// A maximized window takes exactly this size, and GetSystemMetrics gives out the same numbers.
constexpr int screenWidth = 1920, screenHeight = 1080, scrollBarWidth = 17;

// Table and order must hold the same handles: MakeWindow adds to both and DestroyWindow removes
// from both. AllWindows looks up each handle in order and uses the record without a null check.
struct Windows {
    HandleTable<HWND, Window> table;
    std::vector<HWND> order;
    std::map<std::string, WNDPROC> classes = StandardClasses();
};

// Made at first use and never deleted, so destructors of static objects can still call the window
// functions while the program ends.
Windows& All() {
    static Windows& windows = *new Windows;
    return windows;
}

// The list that holds this window, or null for a floating window and for one without a living
// parent. It belongs to the parent's record, so don't keep the pointer across a message that could
// destroy the parent.
std::vector<HWND>* Siblings(const Window& record) {
    auto parent = record.floating ? nullptr : FindWindowRecord(record.parent);
    return parent ? &parent->children : nullptr;
}

void RemoveFromParent(HWND window, const Window& record) {
    if (auto* siblings = Siblings(record)) std::erase(*siblings, window);
}

POINT ScreenPlace(HWND window) {
    POINT place;
    // Adds up the offsets of the window and its parents. A child at (10, 20) in a floating window
    // at (100, 50) lies at (110, 70).
    for (auto record = FindWindowRecord(window); record; record = FindWindowRecord(record->parent)) {
        place.x += record->x;
        place.y += record->y;
        // A floating window's place is already on the screen, and its parent is only its owner, so
        // the sum stops once it has been added.
        if (record->floating) break;
    }
    return place;
}

// The windows that a floating window or a dialog in it owns.
std::vector<HWND> OwnedBy(HWND window) {
    std::vector<HWND> owned;
    // AllWindows leaves out dying windows, so one whose destruction has begun is not listed again.
    for (HWND other : AllWindows()) {
        auto record = FindWindowRecord(other);
        if (record && record->floating && record->parent == window) owned.push_back(other);
    }
    return owned;
}

}  // namespace

// The shared pointer keeps the record readable even when a message destroys the window meanwhile.
// A null handle gives null, which ends the walks up the parents.
std::shared_ptr<Window> FindWindowRecord(HWND window) {
    return window ? All().table.Find(window) : nullptr;
}

std::vector<HWND> AllWindows() {
    std::vector<HWND> windows;
    for (HWND window : All().order) {
        if (!FindWindowRecord(window)->dying) windows.push_back(window);
    }
    return windows;
}

// Negative sizes become 0. The normal rectangle holds width and height in its right and bottom
// fields, not edges. The window goes to the end of its parent's children, below those made before
// it.
HWND MakeWindow(std::shared_ptr<Window> record) {
    record->width = std::max(record->width, 0);
    record->height = std::max(record->height, 0);
    record->normal = {record->x, record->y, record->width, record->height};
    HWND window = All().table.Add(record);
    All().order.push_back(window);
    if (auto* siblings = Siblings(*record)) siblings->push_back(window);
    return window;
}

// A known name gets the new procedure. Windows made earlier keep theirs, since CreateWindow copied
// it into their records.
int RegisterClass(const char* name, WNDPROC procedure) {
    if (!name || !procedure) return 0;
    All().classes[name] = procedure;
    return 1;
}

WNDPROC ClassProcedure(const char* name) {
    auto found = All().classes.find(name ? name : "");
    return found == All().classes.end() ? nullptr : found->second;
}

HWND CreateWindow(const char* windowClass, const char* text, unsigned style, int x, int y, int width,
                  int height, HWND parent, int id, HMODULE module) {
    WNDPROC procedure = ClassProcedure(windowClass);
    // With WS_POPUP the parent is only the owner: the window is not among its children, and x and
    // y count from the screen's corner.
    const bool floating = !parent || (style & WS_POPUP);
    if (!procedure || (parent && !IsWindow(parent))) return nullptr;
    auto record = std::make_shared<Window>();
    record->windowClass = windowClass;
    record->procedure = procedure;
    record->module = module;
    record->parent = parent;
    record->floating = floating;
    record->id = id;
    record->style = style;
    record->x = x;
    record->y = y;
    record->width = width;
    record->height = height;
    record->text = text ? text : "";
    // These style bits are read once, here. Afterwards ShowWindow and EnableWindow work on the
    // fields alone.
    record->shown = style & WS_VISIBLE;
    record->enabled = !(style & WS_DISABLED);
    record->startsGroup = style & WS_GROUP;
    HWND window = MakeWindow(record);
    SendMessage(window, WM_CREATE, 0, 0);
    // The procedure may destroy its window during WM_CREATE; the caller then gets null instead of
    // a dead handle. The answer to WM_CREATE itself is not looked at.
    return IsWindow(window) ? window : nullptr;
}

int DestroyWindow(HWND window) {
    auto record = FindWindowRecord(window);
    // A second call from within the window's own destruction ends here, so WM_DESTROY is not sent
    // again.
    if (!record || record->dying) return 0;
    for (HWND owned : OwnedBy(window)) DestroyWindow(owned);
    if (record->dying || !IsWindow(window)) return 1;  // one of them has done it
    // Comes before WM_DESTROY, so that input is withdrawn while the window is not yet marked as
    // dying.
    TakeInputFrom(window);
    record->dying = true;
    SendMessage(window, WM_DESTROY, 0, 0);
    // The list is read afresh each time, because handlers may change it. Erasing the child here
    // matters when it is already dying: if a child's WM_DESTROY handler destroys the parent, the
    // inner DestroyWindow answers 0 and leaves the child listed, and the loop would never end.
    while (!record->children.empty()) {
        HWND child = record->children.front();
        DestroyWindow(child);
        std::erase(record->children, child);
    }
    // The handle leaves the lists before the table, so a lookup through either list still finds a
    // record.
    RemoveFromParent(window, *record);
    std::erase(All().order, window);
    All().table.Remove(window);
    return 1;
}

// Still true for a dying window, until DestroyWindow takes it out of the table.
int IsWindow(HWND window) {
    return FindWindowRecord(window) != nullptr;
}

int GetClassName(HWND window, char* buffer, int size) {
    auto record = FindWindowRecord(window);
    return CopyText(buffer, size, record ? record->windowClass : "");
}

int EnumChildWindows(HWND window, int (*callback)(HWND, LPARAM), LPARAM value) {
    auto record = FindWindowRecord(window);
    if (!record || !callback) return 0;
    // A copy, since the callback may destroy, add or reorder children during the walk.
    const std::vector<HWND> children = record->children;
    for (HWND child : children) {
        if (!IsWindow(child)) continue;
        if (!callback(child, value)) return 0;
        // The child is checked again because the callback may have destroyed it. The call for a
        // dead handle answers 0, which would look like a wish to stop and end the whole walk.
        if (IsWindow(child) && !EnumChildWindows(child, callback, value)) return 0;
    }
    return 1;
}

// Siblings stand with the top one first, so GW_HWNDFIRST is the topmost and GW_HWNDNEXT goes
// downwards. A floating window has no siblings here, only an owner.
HWND GetWindow(HWND window, int relation) {
    auto record = FindWindowRecord(window);
    if (!record) return nullptr;
    if (relation == GW_CHILD) return record->children.empty() ? nullptr : record->children.front();
    if (relation == GW_OWNER) return record->floating ? record->parent : nullptr;
    const auto* siblings = Siblings(*record);
    if (!siblings || siblings->empty()) return nullptr;
    if (relation == GW_HWNDFIRST) return siblings->front();
    if (relation == GW_HWNDLAST) return siblings->back();
    auto place = std::find(siblings->begin(), siblings->end(), window);
    if (relation == GW_HWNDPREV) return place == siblings->begin() ? nullptr : *(place - 1);
    if (relation == GW_HWNDNEXT) return place + 1 >= siblings->end() ? nullptr : *(place + 1);
    return nullptr;
}

HWND GetParent(HWND window) {
    auto record = FindWindowRecord(window);
    return record ? record->parent : nullptr;
}

HWND SetParent(HWND window, HWND parent) {
    auto record = FindWindowRecord(window);
    // A window can't go into itself or into something inside it: the parents would form a ring,
    // and walks up them would not end.
    if (!record || (parent && !IsWindow(parent)) || IsInside(parent, window)) return nullptr;
    RemoveFromParent(window, *record);
    // The position stays as it was in numbers and now counts from the new parent, or from the
    // screen without one. Null as answer can mean a refusal or that there was no parent before.
    HWND before = std::exchange(record->parent, parent);
    record->floating = !parent;
    // Goes on top of its new siblings, whereas MakeWindow puts a window at the bottom.
    if (auto* siblings = Siblings(*record)) siblings->insert(siblings->begin(), window);
    return before;
}

HWND GetDlgItem(HWND window, int id) {
    auto record = FindWindowRecord(window);
    if (!record) return nullptr;
    // Looks at direct children only. If several share an id, the topmost is found, so a change of
    // their order can change the answer.
    for (HWND child : record->children) {
        if (FindWindowRecord(child)->id == id) return child;
    }
    return nullptr;
}

int GetDlgCtrlID(HWND window) {
    auto record = FindWindowRecord(window);
    return record ? record->id : 0;
}

bool IsInside(HWND window, HWND outer) {
    for (auto record = FindWindowRecord(window); record; record = FindWindowRecord(window)) {
        // Asked before the floating test, so a floating window is inside itself but not inside its
        // owner.
        if (window == outer) return true;
        if (record->floating) return false;
        window = record->parent;
    }
    return false;
}

HWND RootOf(HWND window) {
    // Stops at a floating window, or where no living parent is left. A dead handle comes back
    // unchanged.
    for (auto record = FindWindowRecord(window); record && !record->floating && IsWindow(record->parent);
         record = FindWindowRecord(window)) {
        window = record->parent;
    }
    return window;
}

std::intptr_t GetWindowLong(HWND window, int index) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    switch (index) {
        case GWL_USERDATA: return record->userValue;
        case GWL_WNDPROC: return reinterpret_cast<std::intptr_t>(record->procedure);
        case GWL_STYLE: return record->style;
        case GWL_HINSTANCE: return reinterpret_cast<std::intptr_t>(record->module);
        case classValue: return record->classValue;
        default: return 0;
    }
}

std::intptr_t SetWindowLong(HWND window, int index, std::intptr_t value) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    // Read before the switch overwrites it. For an unknown index the answer is 0 and nothing
    // changes.
    const std::intptr_t before = GetWindowLong(window, index);
    switch (index) {
        case GWL_USERDATA: record->userValue = value; break;
        case GWL_WNDPROC: record->procedure = reinterpret_cast<WNDPROC>(value); break;
        // Changes the stored bits only: no message goes out, and the shown and enabled fields stay
        // as they are.
        case GWL_STYLE: record->style = static_cast<unsigned>(value); break;
        case GWL_HINSTANCE: record->module = reinterpret_cast<HMODULE>(value); break;
        case classValue: record->classValue = value; break;
    }
    return before;
}

std::intptr_t GetClassLong(HWND window, int index) {
    auto record = FindWindowRecord(window);
    return record && index == GCL_HICONSM ? record->smallIcon : 0;
}

// The icon is kept in the window's own record, so other windows of the same class don't get it.
std::intptr_t SetClassLong(HWND window, int index, std::intptr_t value) {
    auto record = FindWindowRecord(window);
    return record && index == GCL_HICONSM ? std::exchange(record->smallIcon, value) : 0;
}

// --- Place, state, text ---

void Place(HWND window, int x, int y, int width, int height, WPARAM sizeKind, bool repaint) {
    auto record = FindWindowRecord(window);
    if (!record) return;
    width = std::max(width, 0);
    height = std::max(height, 0);
    // Both comparisons need the old values and so stand before the assignments. A new size kind
    // counts as sizing even when width and height stay equal.
    const bool moved = x != record->x || y != record->y;
    const bool sized = width != record->width || height != record->height || sizeKind != record->sizeKind;
    record->x = x;
    record->y = y;
    record->width = width;
    record->height = height;
    record->sizeKind = sizeKind;
    // Only a restored window updates the normal rectangle; minimizing and maximizing leave it for
    // the way back.
    if (sizeKind == SIZE_RESTORED) record->normal = {x, y, width, height};
    if (sized || repaint) InvalidateRect(window, nullptr, 1);
    // The record is complete before the first message, so a handler that asks for the rectangle
    // gets the new one. Coordinates travel as 16 bits: -5 is packed as 0xFFFB, and GET_X_LPARAM
    // reads it as -5 again.
    if (moved) SendMessage(window, WM_MOVE, 0, MAKELPARAM(x, y));
    if (sized) SendMessage(window, WM_SIZE, sizeKind, MAKELPARAM(width, height));
}

int MoveWindow(HWND window, int x, int y, int width, int height, int repaint) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    // Moving a minimized window restores it. A maximized one stays maximized, so its normal
    // rectangle is not touched.
    Place(window, x, y, width, height, record->sizeKind == SIZE_MINIMIZED ? SIZE_RESTORED : record->sizeKind,
          repaint);
    return 1;
}

int SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, unsigned flags) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    if (!(flags & SWP_NOZORDER)) {
        if (auto* siblings = Siblings(*record)) {
            // Taken out before the search, so that the places found are valid for the insertion.
            // With children A, B, C, putting C after A leaves A, B and then gives A, C, B. If the
            // given window is no sibling, as with HWND_TOP, the window goes on top.
            std::erase(*siblings, window);
            auto place = after == HWND_BOTTOM ? siblings->end() : siblings->begin();
            if (auto other = std::find(siblings->begin(), siblings->end(), after); other != siblings->end())
                place = other + 1;
            siblings->insert(place, window);
        }
    }
    // The present values stand in for those not wanted, so Place sees no difference in them.
    if (flags & SWP_NOMOVE) {
        x = record->x;
        y = record->y;
    }
    if (flags & SWP_NOSIZE) {
        width = record->width;
        height = record->height;
    }
    MoveWindow(window, x, y, width, height, !(flags & SWP_NOREDRAW));
    // Only this step can activate the window, so SWP_NOACTIVATE matters only together with
    // SWP_SHOWWINDOW.
    if (flags & SWP_SHOWWINDOW) ShowWindow(window, flags & SWP_NOACTIVATE ? SW_SHOWNA : SW_SHOW);
    if (flags & SWP_HIDEWINDOW) ShowWindow(window, SW_HIDE);
    return 1;
}

int ShowWindow(HWND window, int command) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    const bool before = std::exchange(record->shown, command != SW_HIDE);
    if (command == SW_HIDE) {
        // A window that was already hidden has its input left alone.
        if (before) TakeInputFrom(window);
        return before;
    }
    // Right and bottom are width and height here. From {100, 50, 400, 300}, minimizing places the
    // window at (100, 50) with size 0 by 0, and restoring brings back 400 by 300. SW_SHOW leaves
    // place and size alone.
    const RECT normal = record->normal;
    if (command == SW_SHOWMINIMIZED || command == SW_MINIMIZE)
        Place(window, normal.left, normal.top, 0, 0, SIZE_MINIMIZED, false);
    else if (command == SW_SHOWMAXIMIZED)
        Place(window, 0, 0, screenWidth, screenHeight, SIZE_MAXIMIZED, true);
    else if ((command == SW_SHOWNORMAL || command == SW_RESTORE) && record->sizeKind != SIZE_RESTORED)
        Place(window, normal.left, normal.top, normal.right, normal.bottom, SIZE_RESTORED, true);
    // Only a floating window that was hidden becomes active; showing it again does not activate
    // it.
    if (record->floating && !before && command != SW_SHOWNA && command != SW_SHOWNOACTIVATE)
        Activate(window, WA_ACTIVE);
    return before;
}

int IsWindowVisible(HWND window) {
    auto record = FindWindowRecord(window);
    while (record && record->shown) {
        // Reaching a floating window settles it: whether its owner is shown doesn't matter.
        if (record->floating || !record->parent) return 1;
        record = FindWindowRecord(record->parent);
    }
    return 0;
}

int EnableWindow(HWND window, int enable) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    const bool wasDisabled = !record->enabled;
    // Without a change there is no repaint and no WM_ENABLE. The answer tells whether the window
    // was disabled before, not whether the call worked.
    if (wasDisabled == !enable) return wasDisabled;
    record->enabled = enable;
    // Covers a focused control inside the window too, not just the window itself.
    if (!enable && IsInside(GetFocus(), window)) SetFocus(nullptr);
    InvalidateRect(window, nullptr, 1);
    SendMessage(window, WM_ENABLE, enable != 0, 0);
    return wasDisabled;
}

// Tells the window's own state only; a disabled parent is not taken into account, unlike in
// IsWindowVisible.
int IsWindowEnabled(HWND window) {
    auto record = FindWindowRecord(window);
    return record && record->enabled;
}

int SetWindowText(HWND window, const char* text) {
    // The text goes through the procedure, so a control can react to it or refuse it. Null becomes
    // an empty text.
    return SendMessage(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text ? text : "")) != 0;
}

int GetWindowText(HWND window, char* buffer, int size) {
    if (!buffer || size <= 0) return 0;
    // Ends the buffer beforehand, so it holds an empty text if nobody answers WM_GETTEXT.
    buffer[0] = 0;
    return static_cast<int>(
        SendMessage(window, WM_GETTEXT, static_cast<WPARAM>(size), reinterpret_cast<LPARAM>(buffer)));
}

int GetClientRect(HWND window, RECT* rectangle) {
    auto record = FindWindowRecord(window);
    if (!record || !rectangle) return 0;
    *rectangle = {0, 0, record->width, record->height};
    return 1;
}

int GetWindowRect(HWND window, RECT* rectangle) {
    // The client rectangle starts at 0, so its right and bottom serve as width and height: 400 by
    // 300 at (100, 50) gives {100, 50, 500, 350}.
    if (!GetClientRect(window, rectangle)) return 0;
    const POINT place = ScreenPlace(window);
    *rectangle = {place.x, place.y, place.x + rectangle->right, place.y + rectangle->bottom};
    return 1;
}

int GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement) {
    auto record = FindWindowRecord(window);
    if (!record || !placement) return 0;
    // Indexed by the size kind, so the order must follow SIZE_RESTORED, SIZE_MINIMIZED,
    // SIZE_MAXIMIZED, which are 0, 1 and 2.
    constexpr int commands[] = {SW_SHOWNORMAL, SW_SHOWMINIMIZED, SW_SHOWMAXIMIZED};
    placement->showCmd = record->shown ? commands[record->sizeKind] : SW_HIDE;
    const RECT& normal = record->normal;
    // Turns the stored width and height into edges, as callers expect of a RECT.
    placement->rcNormalPosition = {normal.left, normal.top, normal.left + normal.right,
                                   normal.top + normal.bottom};
    return 1;
}

// Windows have no frame, so the window's corner on the screen is also the origin of its client
// area. ScreenToClient subtracts the same offset.
int ClientToScreen(HWND window, POINT* point) {
    if (!IsWindow(window) || !point) return 0;
    const POINT place = ScreenPlace(window);
    *point = {point->x + place.x, point->y + place.y};
    return 1;
}

int ScreenToClient(HWND window, POINT* point) {
    if (!IsWindow(window) || !point) return 0;
    const POINT place = ScreenPlace(window);
    *point = {point->x - place.x, point->y - place.y};
    return 1;
}

int GetSystemMetrics(int index) {
    switch (index) {
        case SM_CXSCREEN: return screenWidth;
        case SM_CYSCREEN: return screenHeight;
        case SM_CXVSCROLL:
        case SM_CYHSCROLL: return scrollBarWidth;
        default: return 0;
    }
}
