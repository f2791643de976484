#include "kavel/files/stream_pictures.h"

#include <random>

#include "platform/host/core/core_interface.h"

namespace kavel {

TemporaryPicture::TemporaryPicture() {
    std::random_device random;
    folder = std::filesystem::path(GetCOREInterface()->Folder(Interface::FOLDER_TEMPORARY)) /
             ("kavel" + std::to_string(random()) + std::to_string(random()));
    std::error_code error;
    // Nobody else can have put anything into a folder that was not there.
    if (!std::filesystem::create_directory(folder, error)) folder.clear();
    if (!folder.empty()) std::filesystem::permissions(folder, std::filesystem::perms::owner_all, error);
}

TemporaryPicture::~TemporaryPicture() {
    std::error_code error;
    if (!folder.empty()) std::filesystem::remove_all(folder, error);
}

std::string TemporaryPicture::Path() const {
    return folder.empty() ? "" : (folder / "frame.tga").string();
}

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
    const bool written = frame->Write(info);
    return frame->Close(info) && written;
}

}  // namespace kavel
