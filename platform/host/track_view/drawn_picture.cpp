/*
 * Gives callers a memory device context to paint in, cleared to the panel colour, and writes its
 * bitmap out as a PNG with three bytes per pixel.
 */
#include "platform/host/track_view/drawn_picture.h"

#include <vector>

#include "platform/host/core/core_interface.h"
#include "platform/host/panels/look.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

DrawnPicture::DrawnPicture(int width, int height) : area{0, 0, width, height} {
    HWND window = GetCOREInterface()->MainWindow();
    HDC screen = GetDC(window);
    dc = CreateCompatibleDC(screen);
    // Made from the screen's context: a new memory context holds a monochrome bitmap, and one
    // compatible with that would lose the colours.
    bitmap = CreateCompatibleBitmap(screen, width, height);
    ReleaseDC(window, screen);
    SelectObject(dc, bitmap);
    FillRect(dc, &area, GetColorManager()->Brush(COLOUR_PANEL));
}

DrawnPicture::~DrawnPicture() {
    // The context goes first, because a bitmap cannot be deleted while selected into one.
    DeleteDC(dc);
    DeleteObject(bitmap);
}

bool DrawnPicture::Save(const std::string& path) const {
    Picture* picture = BitmapPicture(bitmap);
    if (!picture) return false;
    std::vector<unsigned char> bytes;
    bytes.reserve(picture->pixels.size() * 3);
    for (COLORREF pixel : picture->pixels) {
        for (int channel : {GetRValue(pixel), GetGValue(pixel), GetBValue(pixel)}) bytes.push_back(channel);
    }
    return WritePng(path, picture->width, picture->height, 3, bytes.data());
}
