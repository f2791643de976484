// Menus, as a window's bar and as context menus. Items are found by command, in nested popups too, or by
// position from 0, where lines count.
#pragma once

#include "platform/windows/handles.h"

HMENU LoadMenu(HMODULE module, int id);
int DestroyMenu(HMENU menu);
int SetMenu(HWND window, HMENU menu);
HMENU GetMenu(HWND window);
HMENU GetSubMenu(HMENU menu, int position);

constexpr unsigned MF_BYCOMMAND = 0, MF_BYPOSITION = 0x400;
constexpr unsigned MF_ENABLED = 0, MF_GRAYED = 1, MF_DISABLED = 2;
constexpr unsigned MF_UNCHECKED = 0, MF_CHECKED = 8;
// Both answer the state before, -1 without such an item.
int CheckMenuItem(HMENU menu, int item, unsigned flags);
int EnableMenuItem(HMENU menu, int item, unsigned flags);
int GetMenuState(HMENU menu, int item, unsigned flags);  // MF_GRAYED, MF_DISABLED, MF_CHECKED; -1 without it

// Takes the command that User::PickMenu prepared, unless it is greyed or absent, and sends it to the owner.
int TrackPopupMenu(HMENU menu, unsigned flags, int x, int y, HWND owner);
