/*
 * Keeps the host's folders and does the host's work on paths. The settings folder can be chosen at
 * any time, and Folder picks a temporary one if it is asked first; the project folder is fixed by
 * the first request for it. The functions on paths bring them to forward slashes before they look
 * at them, and calls to the file system report through error codes rather than exceptions.
 */
#include "platform/host/files/folders.h"

#include <filesystem>

#include "platform/host/core/core_interface.h"
#include "platform/host/files/assets.h"
#include "platform/windows/runtime.h"

namespace {

std::string& SettingsFolder() {
    static auto* folder = new std::string;  // read to the very end
    return *folder;
}

// The folder in which the program was started, as long as it exists.
const std::string& ProjectFolder() {
    // Runs once, at the first request, so a later change of the current folder has no effect.
    static auto* folder = new std::string([] {
        std::error_code error;
        std::string current = std::filesystem::current_path(error).string();
        return error ? TemporaryFolder() : current;
    }());
    return *folder;
}

}  // namespace

bool ChooseSettingsFolder(const std::string& folder) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    // create_directories also returns false for a folder that is already there, so this test
    // decides. On failure the earlier choice stays.
    if (!std::filesystem::is_directory(folder, error)) return false;
    SettingsFolder() = folder;
    return true;
}

std::string Interface::Folder(int kind) {
    switch (kind) {
        case FOLDER_PLUGIN_CONFIGURATION:
            // If even this folder cannot be made, the answer is empty and the next request tries
            // again.
            if (SettingsFolder().empty()) ChooseSettingsFolder(TemporaryFolder() + "/settings");
            return SettingsFolder();
        case FOLDER_CLIPS:
        case FOLDER_FILE_DIALOGS: return ProjectFolder();
        case FOLDER_TEMPORARY: return TemporaryFolder();
    }
    return "";
}

IPathConfigMgr& IPathConfigMgr::Get() {
    static IPathConfigMgr manager;
    return manager;
}

std::string IPathConfigMgr::Normalise(const std::string& path) const {
    return PathWithSlashes(path);
}

std::string IPathConfigMgr::Absolute(const std::string& path) const {
    if (path.empty()) return "";
    std::string normal = Normalise(path);
    std::error_code error;
    std::filesystem::path absolute = std::filesystem::absolute(normal, error);
    return error ? normal : absolute.string();
}

void SplitFilename(const std::string& path, std::string* folder, std::string* name, std::string* extension) {
    std::string normal = PathWithSlashes(path);
    size_t slash = normal.rfind('/');
    size_t first = slash == std::string::npos ? 0 : slash + 1;
    size_t dot = normal.rfind('.');
    // A dot in a folder's name starts no extension: "a.b/walk" has none. In "clips/walk.kav" the
    // name starts at 6 and the dot is at 10, which gives "clips", "walk" and ".kav".
    if (dot == std::string::npos || dot < first) dot = normal.size();
    if (folder) *folder = normal.substr(0, first == 0 ? 0 : slash);
    if (name) *name = normal.substr(first, dot - first);
    if (extension) *extension = normal.substr(dot);
}

bool DoesFileExist(const char* path) {
    if (!path || !*path) return false;
    std::error_code error;
    return std::filesystem::is_regular_file(PathWithSlashes(path), error);
}

std::string FindMovedFile(const std::vector<std::string>& folders, const std::string& path) {
    const std::string normal = PathWithSlashes(path);
    // Each round drops one leading part, so the longest tail wins, whichever folder has it. For
    // "/former/clips/walk.kav" the starts are 0, 1, 8 and 14; start 0 is a slash and is passed
    // over.
    for (size_t start = 0; start < normal.size();) {
        for (const std::string& folder : folders) {
            const std::string place = folder + "/" + normal.substr(start);
            if (normal[start] != '/' && DoesFileExist(place.c_str())) return place;
        }
        const size_t slash = normal.find('/', start);
        start = slash == std::string::npos ? normal.size() : slash + 1;
    }
    return "";
}
