/*
 * Keeps lists of equally sized pictures behind handles and blends single pictures into a device
 * context's picture. A list lives in one shared table from ImageList_Create until
 * ImageList_Destroy, and the other functions look its handle up there first. Adding stores pixels
 * of the list's own, so drawing needs only the list and the target.
 */
#include "platform/windows/image_list.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/windows/drawing_record.h"
#include "platform/windows/handle_table.h"

namespace {

struct Image {
    Picture picture;
    Picture mask;  // black where the image covers, grey where it shines through; empty without one
};

struct ImageList {
    int width, height;
    bool masked;
    std::vector<Image> images;
};

// Allocated once and not deleted, so the table still works while other static objects are being
// destroyed.
HandleTable<HIMAGELIST, ImageList>& All() {
    static auto& lists = *new HandleTable<HIMAGELIST, ImageList>;
    return lists;
}

// Cells lie side by side from the left: with width 16, index 2 starts at column 32. Where the
// source is too small, the cell keeps its fill of 0 but still has full size, so picture and mask
// share their pixel indices.
Picture Cut(const Picture* from, const ImageList& list, int index) {
    Picture part;
    if (!from) return part;
    part.Resize(list.width, list.height, 0);
    const int left = index * list.width;
    for (int y = 0; y < std::min(list.height, from->height); ++y) {
        for (int x = 0; x < std::min(list.width, from->width - left); ++x)
            part.pixels[std::size_t(y) * list.width + x] =
                from->pixels[std::size_t(y) * from->width + left + x];
    }
    return part;
}

Image CutImage(const ImageList& list, HBITMAP bitmap, HBITMAP mask, int index) {
    return {Cut(BitmapPicture(bitmap), list, index),
            list.masked ? Cut(BitmapPicture(mask), list, index) : Picture()};
}

}  // namespace

HIMAGELIST ImageList_Create(int width, int height, unsigned flags, int, int) {
    if (width < 1 || height < 1) return nullptr;
    return All().Add(std::make_shared<ImageList>(ImageList{width, height, (flags & ILC_MASK) != 0, {}}));
}

int ImageList_Destroy(HIMAGELIST list) {
    return All().Remove(list);
}

int ImageList_Add(HIMAGELIST handle, HBITMAP bitmap, HBITMAP mask) {
    auto list = All().Find(handle);
    const Picture* picture = BitmapPicture(bitmap);
    if (!list || !picture) return -1;
    const int first = static_cast<int>(list->images.size());
    // Columns left over at the right make no image: a bitmap 40 wide gives two images of 16.
    for (int i = 0; i < picture->width / list->width; ++i)
        list->images.push_back(CutImage(*list, bitmap, mask, i));
    return first;
}

int ImageList_RemoveAll(HIMAGELIST handle) {
    auto list = All().Find(handle);
    if (!list) return 0;
    list->images.clear();
    return 1;
}

int ImageList_GetImageCount(HIMAGELIST handle) {
    auto list = All().Find(handle);
    return list ? static_cast<int>(list->images.size()) : 0;
}

int ImageList_Draw(HIMAGELIST handle, int index, HDC dc, int x, int y, unsigned style) {
    auto list = All().Find(handle);
    auto context = FindContext(dc);
    Picture* target = context ? context->Target() : nullptr;
    if (!list || !target || index < 0 || index >= static_cast<int>(list->images.size())) return 0;
    const Image& image = list->images[index];
    const int strength = style & ILD_BLEND50 ? 2 : 1;
    for (std::size_t i = 0; i < image.picture.pixels.size(); ++i) {
        // Black in the mask gives 0 and so the full weight of 255, white gives 255 and leaves the
        // target as it is. With ILD_BLEND50 a covered pixel gets 255 / 2 = 127.
        const int clear = image.mask.pixels.empty() ? 0 : GetRValue(image.mask.pixels[i]);
        const int column = x + static_cast<int>(i) % list->width, row = y + static_cast<int>(i) / list->width;
        // Clips pixel by pixel, so x and y may be negative or reach past the target.
        if (column < 0 || column >= target->width || row < 0 || row >= target->height) continue;
        COLORREF& pixel = target->pixels[std::size_t(row) * target->width + column];
        pixel = Blend(pixel, image.picture.pixels[i], (255 - clear) / strength);
    }
    return 1;
}
