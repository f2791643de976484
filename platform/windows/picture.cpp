// Pictures in memory, and as PNG files.
#include <png.h>

#include <algorithm>

#include "platform/windows/drawing_record.h"
#include "platform/windows/new_file.h"

// Keeps the top left part that both sizes share and gives the rest the fill colour; negative sizes
// become 0. From 4x3 to 6x2, two rows of four pixels are copied and the last two columns are fill.
void Picture::Resize(int newWidth, int newHeight, COLORREF fill) {
    newWidth = std::max(newWidth, 0);
    newHeight = std::max(newHeight, 0);
    std::vector<COLORREF> resized(std::size_t(newWidth) * newHeight, fill);
    for (int y = 0; y < std::min(height, newHeight); ++y) {
        std::copy_n(pixels.begin() + std::size_t(y) * width, std::min(width, newWidth),
                    resized.begin() + std::size_t(y) * newWidth);
    }
    // Changed after the loop, which needs the old width to find the old rows.
    width = newWidth;
    height = newHeight;
    pixels = std::move(resized);
}

bool WritePng(const std::string& path, int width, int height, int channels, const unsigned char* rows) {
    if (width < 1 || height < 1 || !rows || (channels != 3 && channels != 4)) return false;
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(width);
    image.height = static_cast<png_uint_32>(height);
    image.format = channels == 4 ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
    NewFile file(path.c_str());
    // A stride of 0 means tightly packed rows. Keep runs after a successful write, so a
    // half-written picture isn't put in place.
    return file.Stream() && png_image_write_to_stdio(&image, file.Stream(), 0, rows, 0, nullptr) &&
           file.Keep();
}

COLORREF Blend(COLORREF below, COLORREF above, int coverage) {
    // Coverage goes from 0, all below, to 255, all above. From 200 to 100 at 128 the step is
    // -12800 / 255, cut to -50, which gives 150.
    const auto mix = [coverage](int from, int to) { return from + (to - from) * coverage / 255; };
    return RGB(mix(GetRValue(below), GetRValue(above)), mix(GetGValue(below), GetGValue(above)),
               mix(GetBValue(below), GetBValue(above)));
}

// Without an overlap, left isn't before right or top isn't before bottom, and FillPixels then
// writes nothing.
RECT Within(const Picture& picture, const RECT& rectangle) {
    return {std::max(rectangle.left, 0), std::max(rectangle.top, 0), std::min(rectangle.right, picture.width),
            std::min(rectangle.bottom, picture.height)};
}

// The area must already lie inside the picture, as Within makes it; the bounds aren't checked
// here.
void FillPixels(Picture& picture, const RECT& area, COLORREF colour) {
    for (int y = area.top; y < area.bottom && area.left < area.right; ++y) {
        COLORREF* const row = &picture.pixels[std::size_t(y) * picture.width + area.left];
        // Forked processes go on sharing what isn't written.
        COLORREF* const end = row + (area.right - area.left);
        std::fill(std::find_if(row, end, [colour](COLORREF pixel) { return pixel != colour; }), end, colour);
    }
}

void PutPixel(Picture& picture, int x, int y, COLORREF colour, int drawMode) {
    if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) return;
    COLORREF& pixel = picture.pixels[std::size_t(y) * picture.width + x];
    // With either inverting mode, a second identical call restores the pixel.
    if (drawMode == R2_XORPEN)
        pixel ^= colour;
    else if (drawMode == R2_NOT)
        pixel ^= 0x00FFFFFF;
    else
        pixel = colour;
}
