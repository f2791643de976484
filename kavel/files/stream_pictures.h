// Pictures within binary files and scenes: each is a whole picture file, on its way through a temporary one.
#pragma once

#include <filesystem>
#include <string>

#include "platform/host/views/bitmap.h"

namespace kavel {

// A picture file of this program's own, gone with this object.
class TemporaryPicture {
  public:
    TemporaryPicture();
    ~TemporaryPicture();
    TemporaryPicture(const TemporaryPicture&) = delete;
    TemporaryPicture& operator=(const TemporaryPicture&) = delete;

    std::string Path() const;  // empty when there can be none

  private:
    std::filesystem::path folder;
};

BitmapInfo DescribePicture(const std::string& path, int width, int height);

// Writes one frame into a file. False when there is nothing to put into the stream.
bool SaveFrame(Bitmap* frame, const BitmapInfo& info);

}  // namespace kavel
