// Device contexts, the objects selected into them, and transfers between pictures.
#include "platform/windows/drawing.h"

#include <algorithm>
#include <functional>
#include <map>
#include <string>
#include <utility>

#include "platform/windows/drawing_record.h"
#include "platform/windows/handle_table.h"
#include "platform/windows/icons.h"
#include "platform/windows/resources.h"

namespace {

// Two sides of this length make 2^28 pixels, a count that still fits an int.
constexpr int largestSide = 16384;

// Owns all contexts and objects behind the handles. The stock array is indexed directly by the
// stock constants, and places for which nothing is made stay null.
struct Drawing {
    HandleTable<HDC, DeviceContext> contexts;
    HandleTable<HGDIOBJ, DrawingObject> objects;
    HGDIOBJ stock[DEFAULT_PALETTE + 1] = {};
    HGDIOBJ stockBitmap = nullptr;

    HGDIOBJ AddStock(DrawingObject object) {
        // The mark makes DeleteObject refuse, since these handles are shared by all contexts.
        object.stock = true;
        return objects.Add(std::make_shared<DrawingObject>(std::move(object)));
    }

    Drawing() {
        constexpr COLORREF greys[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0x000000};
        // The index serves both arrays, which relies on WHITE_BRUSH being 0 and the five brushes
        // following one another from white to black.
        for (int i = WHITE_BRUSH; i <= BLACK_BRUSH; ++i) {
            DrawingObject brush{DrawingObject::Brush};
            brush.colour = greys[i];
            stock[i] = AddStock(brush);
        }
        DrawingObject none{DrawingObject::Brush};
        none.fill = DrawingObject::Hollow;
        stock[NULL_BRUSH] = AddStock(none);
        // The same hollow object turned into a pen; only its kind differs.
        none.kind = DrawingObject::Pen;
        stock[NULL_PEN] = AddStock(none);
        DrawingObject pen{DrawingObject::Pen};
        stock[BLACK_PEN] = AddStock(pen);
        pen.colour = 0xFFFFFF;
        stock[WHITE_PEN] = AddStock(pen);
        DrawingObject font{DrawingObject::Font};
        font.description.lfHeight = 12;
        font.description.lfWeight = 400;
        // Seven characters: the six letters and the closing zero.
        std::copy_n("System", 7, font.description.lfFaceName);
        stock[SYSTEM_FONT] = AddStock(font);
        stock[DEFAULT_PALETTE] = AddStock({DrawingObject::Palette});
        DrawingObject bitmap{DrawingObject::Bitmap};
        // A memory context draws into this single pixel until a bitmap of its own is selected.
        bitmap.picture.Resize(1, 1, 0);
        stockBitmap = AddStock(bitmap);
    }
};

Drawing& All() {
    // Made at first use and never destroyed, so handles remain usable while other static objects
    // are torn down.
    static Drawing& drawing = *new Drawing;
    return drawing;
}

// The twenty fixed colours of the default palette.
constexpr PALETTEENTRY defaultPalette[] = {
    {0, 0, 0, 0},       {128, 0, 0, 0},     {0, 128, 0, 0},     {128, 128, 0, 0},   {0, 0, 128, 0},
    {128, 0, 128, 0},   {0, 128, 128, 0},   {192, 192, 192, 0}, {192, 220, 192, 0}, {166, 202, 240, 0},
    {255, 251, 240, 0}, {160, 160, 164, 0}, {128, 128, 128, 0}, {255, 0, 0, 0},     {0, 255, 0, 0},
    {255, 255, 0, 0},   {0, 0, 255, 0},     {255, 0, 255, 0},   {0, 255, 255, 0},   {255, 255, 255, 0},
};

// Sizes and places come from sums of times and sizes: far outside is outside, never an overflow.
RECT Area(int x, int y, int width, int height) {
    // With places and sizes held to 2^28, the right and lower edges reach 2^29 at most, well
    // within an int. A negative size becomes 0 and gives an empty area.
    constexpr int farthest = 1 << 28;
    x = std::clamp(x, -farthest, farthest);
    y = std::clamp(y, -farthest, farthest);
    return {x, y, x + std::clamp(width, 0, farthest), y + std::clamp(height, 0, farthest)};
}

HGDIOBJ AddObject(DrawingObject object) {
    return All().objects.Add(std::make_shared<DrawingObject>(std::move(object)));
}

// Sets a field and answers its former value, which callers use to restore it; an unknown context
// gives a zero value and changes nothing.
template <class Value>
Value Exchange(HDC dc, Value DeviceContext::*field, Value value) {
    auto context = FindContext(dc);
    return context ? std::exchange((*context).*field, value) : Value{};
}

template <class Value>
Value Read(HDC dc, Value DeviceContext::*field) {
    auto context = FindContext(dc);
    return context ? (*context).*field : Value{};
}

}  // namespace

std::shared_ptr<DeviceContext> FindContext(HDC dc) {
    return All().contexts.Find(dc);
}
std::shared_ptr<DrawingObject> FindDrawingObject(HGDIOBJ object) {
    return All().objects.Find(object);
}

Picture* DeviceContext::Target() const {
    // The window's picture is looked up at each use and can be null, so callers have to check. A
    // context without a window always has a bitmap, because NewContext selects one.
    if (window) return WindowPicture(window);
    const auto& bitmap = objects[DrawingObject::Bitmap];
    return &bitmap->picture;
}

HDC NewContext(HWND window) {
    auto context = std::make_shared<DeviceContext>();
    context->window = window;
    // Has to be in the table before the loop, since SelectObject finds the context by its handle.
    // The defaults also give the first SelectObject of a caller an old handle to put back.
    HDC dc = All().contexts.Add(context);
    for (HGDIOBJ object : {All().stock[BLACK_PEN], All().stock[WHITE_BRUSH], All().stock[SYSTEM_FONT],
                           All().stock[DEFAULT_PALETTE], All().stockBitmap}) {
        SelectObject(dc, object);
    }
    return dc;
}

HDC GetDC(HWND window) {
    // Each call makes a fresh context with default settings; nothing set in an earlier one carries
    // over.
    return WindowPicture(window) ? NewContext(window) : nullptr;
}
int ReleaseDC(HWND, HDC dc) {
    return All().contexts.Remove(dc);
}

HDC CreateCompatibleDC(HDC) {
    // The given context is not used, so null will do.
    return NewContext(nullptr);
}
int DeleteDC(HDC dc) {
    return All().contexts.Remove(dc);
}

HGDIOBJ SelectObject(HDC dc, HGDIOBJ handle) {
    auto context = FindContext(dc);
    auto object = FindDrawingObject(handle);
    if (!context || !object) return nullptr;
    // The object's kind picks the slot, so a pen replaces only a pen. The context shares
    // ownership: an object deleted while selected lives on here until it is replaced or the
    // context goes.
    context->objects[object->kind] = object;
    return std::exchange(context->handles[object->kind], handle);
}

int DeleteObject(HGDIOBJ handle) {
    auto object = FindDrawingObject(handle);
    // Removes the handle only; contexts that have the object selected keep their share of it.
    return object && !object->stock && All().objects.Remove(handle);
}

int GetMapMode(HDC dc) {
    // Answers 0 for an unknown context, which is how SetMapMode reports one as well.
    return FindContext(dc) ? MM_TEXT : 0;
}
int SetMapMode(HDC dc, int) {
    return GetMapMode(dc);
}  // there is one mode only

int SetROP2(HDC dc, int mode) {
    return Exchange(dc, &DeviceContext::drawMode, mode);
}
int GetROP2(HDC dc) {
    return Read(dc, &DeviceContext::drawMode);
}
COLORREF SetTextColor(HDC dc, COLORREF colour) {
    return Exchange(dc, &DeviceContext::textColour, colour);
}
COLORREF SetBkColor(HDC dc, COLORREF colour) {
    return Exchange(dc, &DeviceContext::backColour, colour);
}
int SetBkMode(HDC dc, int mode) {
    return Exchange(dc, &DeviceContext::backMode, mode);
}
int GetBkMode(HDC dc) {
    return Read(dc, &DeviceContext::backMode);
}

// --- Pens, brushes, fonts ---

HPEN CreatePen(int style, int width, COLORREF colour) {
    DrawingObject pen{DrawingObject::Pen};
    pen.style = style;
    // A width of 0 or less still draws one pixel.
    pen.width = std::clamp(width, 1, 100);
    pen.colour = colour;
    return static_cast<HPEN>(AddObject(pen));
}

HBRUSH CreateSolidBrush(COLORREF colour) {
    DrawingObject brush{DrawingObject::Brush};
    brush.colour = colour;
    return static_cast<HBRUSH>(AddObject(brush));
}

// The hatch style is ignored: BrushColour draws the same diagonal lines for all.
HBRUSH CreateHatchBrush(int, COLORREF colour) {
    DrawingObject brush{DrawingObject::Brush};
    brush.colour = colour;
    brush.fill = DrawingObject::Hatch;
    return static_cast<HBRUSH>(AddObject(brush));
}

HBRUSH CreatePatternBrush(HBITMAP bitmap) {
    const Picture* picture = BitmapPicture(bitmap);
    if (!picture) return nullptr;
    DrawingObject brush{DrawingObject::Brush};
    brush.fill = DrawingObject::Pattern;
    // A copy, so the bitmap can be changed or deleted afterwards without touching the brush.
    brush.picture = *picture;
    return static_cast<HBRUSH>(AddObject(brush));
}

HFONT CreateFontIndirect(const LOGFONT* description) {
    if (!description) return nullptr;
    DrawingObject font{DrawingObject::Font};
    font.description = *description;
    // The caller's name may fill the whole field, so the last byte is forced to zero to end the
    // string.
    font.description.lfFaceName[sizeof font.description.lfFaceName - 1] = 0;
    return static_cast<HFONT>(AddObject(font));
}

int GetObject(HGDIOBJ handle, int size, LOGFONT* description) {
    auto object = FindDrawingObject(handle);
    // Only fonts can be read back, and only into room for a whole LOGFONT.
    if (!object || object->kind != DrawingObject::Font || !description ||
        size < static_cast<int>(sizeof(LOGFONT)))
        return 0;
    *description = object->description;
    return sizeof(LOGFONT);
}

HGDIOBJ GetStockObject(int index) {
    return index >= 0 && index < static_cast<int>(std::size(All().stock)) ? All().stock[index] : nullptr;
}

int GetPaletteEntries(HPALETTE palette, int first, int count, PALETTEENTRY* entries) {
    auto object = FindDrawingObject(palette);
    constexpr int size = std::size(defaultPalette);
    if (!object || object->kind != DrawingObject::Palette || first < 0 || first >= size || !entries) return 0;
    // Cut at the end of the twenty colours: first 16 with count 10 copies 4. The entries are the
    // same for each palette object.
    count = std::clamp(count, 0, size - first);
    std::copy_n(defaultPalette + first, count, entries);
    return count;
}

// False means that the pixel is to be left as it is; colour is then not set.
bool BrushColour(const DrawingObject& brush, const DeviceContext& context, int x, int y, COLORREF& colour) {
    constexpr int hatchDistance = 8;
    switch (brush.fill) {
        case DrawingObject::Solid: colour = brush.colour; return true;
        case DrawingObject::Hollow: return false;
        case DrawingObject::Hatch:
            // Lines rise to the right, one every 8 pixels: (3, 5) lies on a line, (3, 6) in a gap.
            // Gaps are filled with the background colour only in OPAQUE mode.
            if ((x + y) % hatchDistance == 0)
                colour = brush.colour;
            else if (context.backMode == OPAQUE)
                colour = context.backColour;
            else
                return false;
            return true;
        case DrawingObject::Pattern: {
            const Picture& pattern = brush.picture;
            // The pattern repeats from the picture's origin: with 8 by 8 pixels, (10, 9) reads
            // column 2 of row 1, index 10. Both coordinates must be 0 or more, since a negative
            // remainder would point before the pixels.
            colour = pattern.pixels[std::size_t(y % pattern.height) * pattern.width + x % pattern.width];
            return true;
        }
    }
    return false;
}

// --- Bitmaps ---

Picture* BitmapPicture(HBITMAP bitmap) {
    // The pointer leads into the object itself and is good only while the table or a context still
    // holds the bitmap.
    auto object = FindDrawingObject(bitmap);
    return object && object->kind == DrawingObject::Bitmap ? &object->picture : nullptr;
}

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height) {
    // The context only has to exist; its settings do not affect the bitmap.
    if (!FindContext(dc) || width < 1 || height < 1 || width > largestSide || height > largestSide)
        return nullptr;
    DrawingObject bitmap{DrawingObject::Bitmap};
    bitmap.picture.Resize(width, height, 0);
    return static_cast<HBITMAP>(AddObject(std::move(bitmap)));
}

// There are no picture files: images are drawn from the shapes that the library names for them.
static Picture DrawStrip(HMODULE module, const StripTemplate& strip) {
    Picture images;
    // All images stand side by side in one picture. Places that get no image stay white in a mask
    // and 0 in the colours.
    images.Resize(strip.width * strip.count, strip.height, strip.isMask ? RGB(255, 255, 255) : 0);
    const auto draw = [&](int image, const std::string& names, bool isGreyed) {
        // The greyed neighbour of the last image would fall outside the strip.
        if (image < 0 || image >= strip.count) return;
        const IconPicture icon =
            DrawIcon(strip.width, strip.height, names, ResourcesOf(module)->shapes, isGreyed);
        const Picture& from = strip.isMask ? icon.mask : icon.colours;
        // Rows are copied one by one because the strip is wider than the icon. With four images 16
        // wide, row 3 of image 2 goes from index 48 to 3 * 64 + 32 = 224.
        for (int y = 0; y < strip.height; ++y)
            std::copy_n(&from.pixels[std::size_t(y) * strip.width], strip.width,
                        &images.pixels[std::size_t(y) * images.width + image * strip.width]);
    };
    for (const auto& [image, names] : strip.images) {
        draw(image, names, false);
        // An image that the strip does not name is drawn as the greyed form of the one before it:
        // with 0 and 2 named out of four, 1 and 3 become their greyed forms.
        if (!strip.images.count(image + 1)) draw(image + 1, names, true);
    }
    return images;
}

HBITMAP LoadBitmap(HMODULE module, int id) {
    const StripTemplate* strip = FindStripTemplate(module, id);
    if (!strip) return nullptr;
    static auto& drawn =
        *new std::map<std::pair<HMODULE, int>, Picture>;  // pages ask for theirs each time they open
    // Drawn only at the first request for this module and id.
    const auto [images, isNew] = drawn.try_emplace({module, id});
    if (isNew) images->second = DrawStrip(module, *strip);
    DrawingObject bitmap{DrawingObject::Bitmap};
    // Each caller gets a copy of its own, so drawing on it or deleting it leaves the kept picture
    // intact.
    bitmap.picture = images->second;
    return static_cast<HBITMAP>(AddObject(std::move(bitmap)));
}

int BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
           unsigned mode) {
    // Comes first because a pattern fill needs no source context.
    if (mode == PATCOPY) return PatBlt(target, x, y, width, height, mode);
    auto to = FindContext(target), from = FindContext(source);
    if (!to || !from || (mode != SRCCOPY && mode != SRCINVERT)) return 0;
    Picture *into = to->Target(), *read = from->Target();
    if (!into || !read) return 0;
    // Within one picture the areas may overlap, and rows already written would be read again; the
    // source is then a copy of the whole picture.
    const Picture copy = into == read ? *read : Picture();
    if (into == read) read = const_cast<Picture*>(&copy);
    const RECT area = Within(*into, Area(x, y, width, height));
    // Added to a target place these give the source place. The difference of two ints can exceed
    // an int, hence 64 bits.
    const std::int64_t right = std::int64_t(sourceX) - x, down = std::int64_t(sourceY) - y;
    // Keeps the columns that exist on both sides. For x = 10, sourceX = 0 and width 50 from a
    // source 30 wide, right is -10, and columns 10 to 39 are copied if the target has them.
    const std::int64_t first = std::max<std::int64_t>(area.left, -right),
                       last = std::min<std::int64_t>(area.right, read->width - right);
    for (std::int64_t row = std::max<std::int64_t>(area.top, -down);
         first < last && row < std::min<std::int64_t>(area.bottom, read->height - down); ++row) {
        const COLORREF* line = &read->pixels[std::size_t((row + down) * read->width + first + right)];
        COLORREF* to = &into->pixels[std::size_t(row * into->width + first)];
        if (mode == SRCCOPY)
            std::copy_n(line, last - first, to);
        else
            std::transform(line, line + (last - first), to, to, std::bit_xor<COLORREF>());
    }
    // A transfer that lies wholly outside still counts as done.
    return 1;
}

int PatBlt(HDC dc, int x, int y, int width, int height, unsigned) {
    auto context = FindContext(dc);
    if (!context) return 0;
    const RECT area = Area(x, y, width, height);
    // Fills with the selected brush whatever mode is passed.
    return FillRect(dc, &area, static_cast<HBRUSH>(context->handles[DrawingObject::Brush]));
}

int SetDIBits(HDC, HBITMAP bitmap, unsigned firstRow, unsigned rows, const void* bits, const BITMAPINFO* info,
              unsigned) {
    Picture* picture = BitmapPicture(bitmap);
    if (!picture || !bits || !info || info->bmiHeader.biBitCount != 24 || info->bmiHeader.biWidth < 1)
        return 0;
    // Rows are padded to a multiple of 4 bytes: a width of 5 needs 15 bytes and takes 16.
    const std::size_t rowBytes = (std::size_t(info->bmiHeader.biWidth) * 3 + 3) / 4 * 4;
    // The narrower of the two counts; further columns of the picture stay unchanged, and surplus
    // pixels of a row are skipped by rowBytes.
    const int width = std::min(picture->width, info->bmiHeader.biWidth);
    for (unsigned row = 0; row < rows; ++row) {
        // Rows above the top of the picture are dropped, and the answer tells how many were set.
        if (firstRow + row >= static_cast<unsigned>(picture->height)) return static_cast<int>(row);
        const unsigned char* from = static_cast<const unsigned char*>(bits) + row * rowBytes;
        COLORREF* to = &picture->pixels[std::size_t(picture->height - 1 - firstRow - row) * picture->width];
        // The bytes of a pixel are in the order blue, green, red.
        for (int x = 0; x < width; ++x, from += 3) to[x] = RGB(from[2], from[1], from[0]);
    }
    return static_cast<int>(rows);
}
