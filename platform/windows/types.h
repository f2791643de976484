// Handles and small records that every part of the windows layer shares.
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

struct POINT {
    int x, y;
};

struct SIZE {
    int cx, cy;
};

struct RECT {
    int left, top, right, bottom;  // right and bottom are excluded
};
