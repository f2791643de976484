// Device contexts, pens, brushes, fonts, text and bitmaps.
//
// All drawing goes into pictures in memory; every window owns one. What is drawn stays until it is drawn
// over.
#pragma once

#include <string>
#include <vector>

#include "platform/windows/handles.h"

// --- Pictures: the pixels behind windows and bitmaps ---

struct Picture {
    int width = 0, height = 0;
    std::vector<COLORREF> pixels;  // top row first

    void Resize(int newWidth, int newHeight, COLORREF fill);  // keeps what lies in both sizes
};

// The picture to draw into directly; null for a dead handle. It holds until the window or bitmap goes.
Picture* WindowPicture(HWND window);
Picture* BitmapPicture(HBITMAP bitmap);
// For a window that draws only when somebody cares: called each time before its picture is given out.
void SetPictureUpdate(HWND window, void (*update)());

// Writes rows of bytes, top row first, as a PNG file: 3 channels are red, green and blue, a fourth is alpha.
bool WritePng(const std::string& path, int width, int height, int channels, const unsigned char* rows);

// --- Device contexts ---

struct PAINTSTRUCT {
    HDC hdc;
    int fErase;
    RECT rcPaint;
};

HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
int EndPaint(HWND window, const PAINTSTRUCT* paint);
HDC GetDC(HWND window);
int ReleaseDC(HWND window, HDC dc);

HDC CreateCompatibleDC(HDC dc);
int DeleteDC(HDC dc);
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);  // answers the object of that kind selected before
int DeleteObject(HGDIOBJ object);
constexpr int MM_TEXT = 1;
int GetMapMode(HDC dc);
int SetMapMode(HDC dc, int mode);

constexpr int R2_NOT = 6, R2_XORPEN = 7, R2_COPYPEN = 13;
int SetROP2(HDC dc, int mode);
int GetROP2(HDC dc);

// --- Bitmaps ---

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height);
HBITMAP LoadBitmap(HMODULE module, int id);  // a strip or its masks
constexpr unsigned SRCCOPY = 0x00CC0020, SRCINVERT = 0x00660046, PATCOPY = 0x00F00021;
int BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
           unsigned mode);
int PatBlt(HDC dc, int x, int y, int width, int height, unsigned mode);

struct BITMAPINFOHEADER {
    std::uint32_t biSize;
    std::int32_t biWidth;
    std::int32_t biHeight;
    std::uint16_t biPlanes;
    std::uint16_t biBitCount;  // 24
    std::uint32_t biCompression;
    std::uint32_t biSizeImage;
    std::int32_t biXPelsPerMeter;
    std::int32_t biYPelsPerMeter;
    std::uint32_t biClrUsed;
    std::uint32_t biClrImportant;
};
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
};
// Blue, green, red; bottom row first; each row filled up to 4 bytes.
int SetDIBits(HDC dc, HBITMAP bitmap, unsigned firstRow, unsigned rows, const void* bits,
              const BITMAPINFO* info, unsigned colourUse);

// --- Pens, brushes, colours ---

constexpr COLORREF RGB(int red, int green, int blue) {
    return static_cast<COLORREF>((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16);
}
constexpr int GetRValue(COLORREF colour) {
    return static_cast<int>(colour & 0xFF);
}
constexpr int GetGValue(COLORREF colour) {
    return static_cast<int>(colour >> 8 & 0xFF);
}
constexpr int GetBValue(COLORREF colour) {
    return static_cast<int>(colour >> 16 & 0xFF);
}

constexpr int PS_SOLID = 0, PS_DOT = 2;
HPEN CreatePen(int style, int width, COLORREF colour);
HBRUSH CreateSolidBrush(COLORREF colour);
constexpr int HS_BDIAGONAL = 3;
HBRUSH CreateHatchBrush(int style, COLORREF colour);
HBRUSH CreatePatternBrush(HBITMAP bitmap);

constexpr int WHITE_BRUSH = 0, LTGRAY_BRUSH = 1, GRAY_BRUSH = 2, DKGRAY_BRUSH = 3, BLACK_BRUSH = 4,
              NULL_BRUSH = 5;
constexpr int WHITE_PEN = 6, BLACK_PEN = 7, NULL_PEN = 8, SYSTEM_FONT = 13, DEFAULT_PALETTE = 15;
HGDIOBJ GetStockObject(int index);
struct PALETTEENTRY {
    unsigned char peRed, peGreen, peBlue, peFlags;
};
int GetPaletteEntries(HPALETTE palette, int first, int count, PALETTEENTRY* entries);

constexpr int TRANSPARENT = 1, OPAQUE = 2;
COLORREF SetTextColor(HDC dc, COLORREF colour);
COLORREF SetBkColor(HDC dc, COLORREF colour);
int SetBkMode(HDC dc, int mode);
int GetBkMode(HDC dc);

// --- Shapes: the last point of lines, and right and bottom of rectangles, are not drawn ---

int MoveToEx(HDC dc, int x, int y, POINT* before);
int LineTo(HDC dc, int x, int y);
int Polyline(HDC dc, const POINT* points, int count);
int Polygon(HDC dc, const POINT* points, int count);
int Rectangle(HDC dc, int left, int top, int right, int bottom);
int Ellipse(HDC dc, int left, int top, int right, int bottom);
int FillRect(HDC dc, const RECT* rectangle, HBRUSH brush);
int FrameRect(HDC dc, const RECT* rectangle, HBRUSH brush);
COLORREF SetPixel(HDC dc, int x, int y, COLORREF colour);
COLORREF GetPixel(HDC dc, int x, int y);  // 0xFFFFFFFF outside

// --- Text: one font of one size; all of a description is kept, only the weight shows ---

constexpr int textHeight = 12;  // of a line

struct LOGFONT {
    int lfHeight, lfWidth, lfEscapement, lfOrientation, lfWeight;
    unsigned char lfItalic, lfUnderline, lfStrikeOut, lfCharSet;
    unsigned char lfOutPrecision, lfClipPrecision, lfQuality, lfPitchAndFamily;
    char lfFaceName[32];
};
HFONT CreateFontIndirect(const LOGFONT* description);
int GetObject(HGDIOBJ font, int size, LOGFONT* description);  // answers the size written
int TextOut(HDC dc, int x, int y, const char* text, int length);
int GetTextExtentPoint32(HDC dc, const char* text, int length, SIZE* size);
// Width in the low word, height in the high word; stops are the distances of the tab stops, or null.
unsigned GetTabbedTextExtent(HDC dc, const char* text, int length, int stopCount, const int* stops);
