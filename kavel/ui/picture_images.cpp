/*
 * Scales a picture with the host's bitmap manager, turns it by way of a DIB into a bitmap in the
 * format of the control's screen and adds that to an image list.
 */
#include "kavel/ui/picture_images.h"

#include <cstdlib>
#include <memory>

#include "kavel/files/motions/motion_file_info.h"
#include "platform/host/views/bitmap.h"
#include "platform/windows/drawing.h"
#include "platform/windows/image_list.h"

namespace kavel {
namespace {

HBITMAP MakeImage(HDC dc, const Bitmap& picture, int width, int height) {
    BitmapInfo size;
    size.SetWidth(width);
    size.SetHeight(height);
    const std::unique_ptr<Bitmap, BitmapDeleter> fitted(TheManager.Create(size));
    if (!fitted || !fitted->CopyFrom(&picture)) return nullptr;
    const std::unique_ptr<void, decltype(&std::free)> dib(fitted->ToDib(), std::free);
    const HBITMAP image = dib ? CreateCompatibleBitmap(dc, width, height) : nullptr;
    if (!image) return nullptr;
    const auto* info = static_cast<const BITMAPINFO*>(dib.get());
    // The pixels are taken from right behind the header, as in a DIB without a colour table.
    const char* bits = static_cast<const char*>(dib.get()) + info->bmiHeader.biSize;
    SetDIBits(dc, image, 0, unsigned(height), bits, info, 0);
    return image;
}

}  // namespace

bool AddPicture(HIMAGELIST images, HWND control, const Bitmap& picture, int width, int height) {
    const HDC dc = GetDC(control);
    const HBITMAP image = MakeImage(dc, picture, width, height);
    ReleaseDC(control, dc);
    if (!image) return false;
    ImageList_Add(images, image, nullptr);
    // ImageList_Add copies the bitmap, so this one is still ours to delete.
    DeleteObject(image);
    return true;
}

}  // namespace kavel
