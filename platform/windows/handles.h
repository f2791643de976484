// Handles of windows and drawing objects and the plain values that travel with them. This header includes
// nothing of the layer, so that every other header can name a window or a font without knowing how it works.
//
// A handle is a number that is never used again: calls with a dead or null handle do nothing and answer 0.
#pragma once

#include <cstdint>

using HWND = struct WindowTag*;
using HDC = struct DeviceContextTag*;
using HPEN = struct PenTag*;
using HBRUSH = struct BrushTag*;
using HFONT = struct FontTag*;
using HBITMAP = struct BitmapTag*;
using HPALETTE = struct PaletteTag*;
using HGDIOBJ = void*;  // any of pen, brush, font, bitmap, palette
using HMENU = struct MenuTag*;
using HCURSOR = struct CursorTag*;
using HICON = struct IconTag*;
using HIMAGELIST = struct ImageListTag*;
using HACCEL = struct KeyTableTag*;
using HMODULE = struct ModuleTag*;
using HINSTANCE = HMODULE;

using COLORREF = std::uint32_t;  // 0x00BBGGRR
using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;

// Procedures of windows and of dialogs. The answer is the message's; nonzero also means handled.
using WNDPROC = LRESULT (*)(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
using DLGPROC = WNDPROC;

struct POINT {
    int x = 0, y = 0;
};

struct SIZE {
    int cx = 0, cy = 0;
};

struct RECT {
    int left = 0, top = 0, right = 0, bottom = 0;  // right and bottom are excluded
};
