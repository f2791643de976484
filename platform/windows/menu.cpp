/*
 * Builds menus from a module's templates, keeps the state of their items and plays a context menu
 * by sending a planned command to its owner. Each popup is a menu of its own in the same table,
 * and its item holds the handle. Reading and changing an item both go through one search, whose
 * pointer is good only until that menu is destroyed.
 */
#include "platform/windows/menu.h"

#include <memory>
#include <vector>

#include "platform/windows/handle_table.h"
#include "platform/windows/modal.h"
#include "platform/windows/resources.h"
#include "platform/windows/window_record.h"

namespace {

struct MenuItem {
    MenuTemplate::Kind kind;
    int id;
    unsigned state;
    HMENU popup;
};

struct Menu {
    std::vector<MenuItem> items;
};

HandleTable<HMENU, Menu>& All() {
    static auto& menus = *new HandleTable<HMENU, Menu>;
    return menus;
}

HMENU Make(const MenuTemplate& source) {
    auto menu = std::make_shared<Menu>();
    // Popups are built by recursion first, so their handles exist when their item is stored.
    for (const MenuTemplate& item : source.items)
        menu->items.push_back(
            {item.kind, item.id, 0, item.kind == MenuTemplate::Popup ? Make(item) : nullptr});
    return All().Add(menu);
}

// Lines and popups have no command.
MenuItem* Find(HMENU handle, int item, unsigned flags) {
    auto menu = All().Find(handle);
    if (!menu) return nullptr;
    // A position counts in this menu alone and does not reach into popups.
    if (flags & MF_BYPOSITION)
        return item >= 0 && item < static_cast<int>(menu->items.size()) ? &menu->items[item] : nullptr;
    for (MenuItem& each : menu->items) {
        if (each.kind == MenuTemplate::Item && each.id == item) return &each;
        // A popup is searched before the items after it, so the first match from the top wins when
        // a command occurs twice.
        if (MenuItem* inner = Find(each.popup, item, flags)) return inner;
    }
    return nullptr;
}

int Change(HMENU menu, int item, unsigned flags, unsigned mask) {
    MenuItem* found = Find(menu, item, flags);
    if (!found) return -1;
    const unsigned before = found->state & mask;
    // The mask keeps MF_BYPOSITION out of the stored state. Enabling passes 0 with mask 3: a state
    // of 9, checked and greyed, becomes 8, and the answer is 1.
    found->state = (found->state & ~mask) | (flags & mask);
    return static_cast<int>(before);
}

}  // namespace

HMENU LoadMenu(HMODULE module, int id) {
    const MenuTemplate* source = FindMenuTemplate(module, id);
    return source ? Make(*source) : nullptr;
}

int DestroyMenu(HMENU handle) {
    auto menu = All().Find(handle);
    if (!menu) return 0;
    // Popups go with their menu, so handles taken from GetSubMenu end here too.
    for (const MenuItem& item : menu->items) DestroyMenu(item.popup);
    return All().Remove(handle);
}

int SetMenu(HWND window, HMENU menu) {
    auto record = FindWindowRecord(window);
    if (!record) return 0;
    record->menu = menu;
    return 1;
}

HMENU GetMenu(HWND window) {
    auto record = FindWindowRecord(window);
    return record ? record->menu : nullptr;
}

HMENU GetSubMenu(HMENU menu, int position) {
    const MenuItem* item = Find(menu, position, MF_BYPOSITION);
    return item ? item->popup : nullptr;
}

int CheckMenuItem(HMENU menu, int item, unsigned flags) {
    return Change(menu, item, flags, MF_CHECKED);
}
int EnableMenuItem(HMENU menu, int item, unsigned flags) {
    return Change(menu, item, flags, MF_GRAYED | MF_DISABLED);
}

int GetMenuState(HMENU menu, int item, unsigned flags) {
    const MenuItem* found = Find(menu, item, flags);
    return found ? static_cast<int>(found->state) : -1;
}

int TrackPopupMenu(HMENU menu, unsigned, int, int, HWND owner) {
    if (!All().Find(menu) || !IsWindow(owner)) return 0;
    // Taken only after the checks, so a call with a bad menu or owner leaves the plan for the next
    // one.
    const auto planned = TakePlan(ThePlans().menus);
    const int state = planned ? GetMenuState(menu, *planned, MF_BYCOMMAND) : -1;
    const bool chosen = state >= 0 && !(state & (MF_GRAYED | MF_DISABLED));
    // Logged before the command is sent, so the menu stands in the log ahead of whatever the
    // command causes. A command that is absent or greyed is logged as -1.
    User::log.push_back({Shown::Menu, 0, "", "", chosen ? *planned : -1});
    if (chosen) SendMessage(owner, WM_COMMAND, static_cast<WPARAM>(*planned), 0);
    return 1;
}
