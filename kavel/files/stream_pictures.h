// Pictures within binary files and scenes: each is a whole picture file, on its way through a temporary one.
#pragma once

#include <string>

#include "kavel/files/temporary_file.h"
#include "platform/host/views/bitmap.h"

namespace kavel {

struct TemporaryPicture : TemporaryFile {
    TemporaryPicture() : TemporaryFile("frame.tga") {}
};

BitmapInfo DescribePicture(const std::string& path, int width, int height);

// Writes one frame into a file. False when there is nothing to put into the stream.
bool SaveFrame(Bitmap* frame, const BitmapInfo& info);

}  // namespace kavel
