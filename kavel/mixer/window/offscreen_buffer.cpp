/*
 * Owns three images of equal size in memory, where a pane's picture is put together before it is
 * copied to the target in one step; Resize must run before any drawing.
 */
#include "kavel/mixer/window/offscreen_buffer.h"

#include "platform/windows/drawing.h"

namespace kavel {

void OffscreenBuffer::Resize(HDC dc, int newWidth, int newHeight) {
    Release();
    width = newWidth;
    height = newHeight;
    for (Image* image : {&background, &work, &spare}) {
        image->dc = CreateCompatibleDC(dc);
        // Compatible with the given dc, not with image->dc, whose initial monochrome bitmap would
        // give a picture without colours.
        image->bitmap = CreateCompatibleBitmap(dc, width, height);
        SelectObject(image->dc, image->bitmap);
        const RECT all = {0, 0, width, height};
        FillRect(image->dc, &all, HBRUSH(GetStockObject(image == &spare ? BLACK_BRUSH : WHITE_BRUSH)));
    }
}

void OffscreenBuffer::FillBackground(HBRUSH brush) {
    const RECT all = {0, 0, width, height};
    FillRect(background.dc, &all, brush);
    Restore();
}

void OffscreenBuffer::Present(HDC target, int y) {
    BitBlt(target, 0, y, width, height, work.dc, 0, 0, SRCCOPY);
    Restore();
}

void OffscreenBuffer::PresentWithOverlay(HDC target, int margin) {
    // Exclusive-or twice gives the old picture back, so the second call takes the lines off the
    // work image. Black in the spare image changes nothing.
    const auto layOver = [&] {
        BitBlt(work.dc, margin, margin, width - 2 * margin, height - 2 * margin, spare.dc, margin, margin,
               SRCINVERT);
    };
    layOver();
    BitBlt(target, 0, 0, width, height, work.dc, 0, 0, SRCCOPY);
    layOver();
}

void OffscreenBuffer::Restore() {
    BitBlt(work.dc, 0, 0, width, height, background.dc, 0, 0, SRCCOPY);
}

void OffscreenBuffer::Release() {
    for (Image* image : {&background, &work, &spare}) {
        // The DC goes first, because a bitmap can't be deleted while a DC has it selected.
        if (image->dc) DeleteDC(image->dc);
        if (image->bitmap) DeleteObject(image->bitmap);
        *image = {};
    }
    width = height = 0;
}

}  // namespace kavel
