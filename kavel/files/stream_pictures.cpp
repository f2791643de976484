/*
 * Describes true-colour pictures and writes single frames to a file.
 */
#include "kavel/files/stream_pictures.h"

namespace kavel {

BitmapInfo DescribePicture(const std::string& path, int width, int height) {
    BitmapInfo info;
    info.SetName(path.c_str());
    info.SetWidth(width);
    info.SetHeight(height);
    info.SetType(BitmapInfo::TRUE_COLOUR);
    return info;
}

bool SaveFrame(Bitmap* frame, const BitmapInfo& info) {
    if (!frame || !frame->OpenOutput(info)) return false;
    // Close follows even a failed Write, because the output is open by then; a failure of either
    // gives false.
    const bool written = frame->Write(info);
    return frame->Close(info) && written;
}

}  // namespace kavel
