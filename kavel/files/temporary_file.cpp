/*
 * Makes a randomly named folder under the host's temporary one, names one file in it and removes
 * the folder with all its contents in the destructor.
 */
#include "kavel/files/temporary_file.h"

#include <random>

#include "platform/host/core/core_interface.h"

namespace kavel {

TemporaryFile::TemporaryFile(const char* name) : name(name) {
    std::random_device random;
    folder = std::filesystem::path(GetCOREInterface()->Folder(Interface::FOLDER_TEMPORARY)) /
             ("kavel" + std::to_string(random()) + std::to_string(random()));
    // The error code overload doesn't throw. An empty folder marks failure: Path then returns an
    // empty string and the destructor removes nothing.
    std::error_code error;
    // Nobody else can have put anything into a folder that was not there.
    if (!std::filesystem::create_directory(folder, error)) folder.clear();
    if (!folder.empty()) std::filesystem::permissions(folder, std::filesystem::perms::owner_all, error);
}

TemporaryFile::~TemporaryFile() {
    std::error_code error;
    if (!folder.empty()) std::filesystem::remove_all(folder, error);
}

std::string TemporaryFile::Path() const {
    return folder.empty() ? "" : (folder / name).string();
}

}  // namespace kavel
