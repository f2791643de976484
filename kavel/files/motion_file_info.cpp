/*
 * Empties what is known of a motion file; its preview bitmaps are freed through the host's
 * DeleteThis, not with delete.
 */
#include "kavel/files/motion_file_info.h"

#include "platform/host/views/bitmap.h"

namespace kavel {

void BitmapDeleter::operator()(Bitmap* bitmap) const {
    bitmap->DeleteThis();
}

void MotionPreview::Clear() {
    for (auto& frame : frames) frame.reset();
    frameCount = 0;
}

void MotionFileInfo::Clear() {
    Found = OldVersion = 0;
    hostObjects.clear();
    controllers.clear();
    preview.Clear();
}

}  // namespace kavel
