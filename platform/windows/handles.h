// Handles of the windows half and the plain values that travel with them. This header includes nothing of
// the layer, so that every other header can name a window or a font without knowing how it works.
#pragma once

#include <cstdint>

// Opaque, never reused: a dead handle is as harmless as a null one.
using HWND = struct WindowHandle*;
using HDC = struct DeviceContextHandle*;
using HMENU = struct MenuHandle*;
using HMODULE = struct ModuleHandle*;
using HINSTANCE = HMODULE;
using HACCEL = struct KeyTableHandle*;
using HIMAGELIST = struct ImageListHandle*;
using HCURSOR = struct CursorHandle*;
using HICON = struct IconHandle*;

// Everything that SelectObject and DeleteObject take.
using HGDIOBJ = struct DrawingObjectHandle*;
using HPEN = HGDIOBJ;
using HBRUSH = HGDIOBJ;
using HFONT = HGDIOBJ;
using HBITMAP = HGDIOBJ;
using HPALETTE = HGDIOBJ;

using COLORREF = uint32_t;  // 0x00BBGGRR

using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

// Procedures of windows and of dialogs.
using WNDPROC = LRESULT (*)(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
using DLGPROC = WNDPROC;

struct POINT {
    int x = 0;
    int y = 0;
};

struct SIZE {
    int cx = 0;
    int cy = 0;
};

struct RECT {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
};
