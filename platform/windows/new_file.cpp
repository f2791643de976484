/*
 * Writes into a temporary neighbour of the target and puts it in place by a rename. The
 * constructor picks the neighbour, the caller writes through Stream, and Keep flushes, syncs,
 * closes and renames; without Keep the destructor deletes the neighbour. An empty beside marks a
 * target that is written directly, and a null stream marks an object that failed, was kept or was
 * moved from.
 */
#include "platform/windows/new_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <utility>

#include "platform/windows/runtime.h"

namespace {

// A file of a folder that others may write can be replaced, even if it may not be changed.
bool MayChange(const std::string& path) {
    const int file = open(path.c_str(), O_WRONLY | O_CLOEXEC);
    return file >= 0 && close(file) == 0;
}

bool BringToDisk(int file) {
    return file >= 0 && fsync(file) == 0;
}

// A rename outlasts a crash once the folder holding the name is synced too. Failure is ignored
// here, since the new file already stands in its place.
void BringFolderToDisk(const std::string& path) {
    const int folder = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    BringToDisk(folder);
    if (folder >= 0) close(folder);
}

}  // namespace

NewFile::NewFile(const char* wanted, const char* mode) {
    std::error_code error;
    std::filesystem::path place = PathWithSlashes(wanted ? wanted : "");
    if (std::filesystem::exists(place, error)) {
        if (!std::filesystem::is_regular_file(place, error)) {
            stream.reset(OpenFile(wanted, mode));
            return;
        }
        // With links resolved, the later rename replaces the file a link leads to, and the link
        // itself stays.
        place = std::filesystem::canonical(place, error);
        if (!MayChange(place)) return;
    }
    const std::string folder = place.has_parent_path() ? place.parent_path().string() : ".";
    // The neighbour is asked for in the same folder because rename can't cross file systems.
    const std::unique_ptr<char, decltype(&std::free)> name(_tempnam(folder.c_str(), "kavel"), std::free);
    if (!name) return;
    path = place;
    beside = name.get();
    stream.reset(OpenFile(beside.c_str(), mode));
}

NewFile& NewFile::operator=(NewFile&& other) noexcept {
    // Swapping hands the former unkept file to other, whose destructor then deletes it.
    stream.swap(other.stream);
    path.swap(other.path);
    beside.swap(other.beside);
    return *this;
}

NewFile::~NewFile() {
    if (!stream || beside.empty()) return;
    stream.reset();
    RemoveFile(beside.c_str());
}

bool NewFile::Keep() {
    if (!stream) return false;
    // What goes with the process need not survive a crash.
    const bool isPassing = path.starts_with(TemporaryFolder());
    bool isWhole = std::fflush(stream.get()) == 0 && !std::ferror(stream.get());
    if (isWhole && !beside.empty() && !isPassing) isWhole = BringToDisk(fileno(stream.get()));
    // Closing stands first in the condition so that it happens even after a failure; release keeps
    // the destructor from closing again.
    isWhole = std::fclose(stream.release()) == 0 && isWhole;
    if (beside.empty()) return isWhole;

    std::error_code error;
    if (const auto former = std::filesystem::status(path, error); std::filesystem::exists(former))
        std::filesystem::permissions(beside, former.permissions(), error);
    isWhole = isWhole && std::rename(beside.c_str(), path.c_str()) == 0;
    if (!isWhole)
        RemoveFile(beside.c_str());
    else if (!isPassing)
        BringFolderToDisk(std::filesystem::path(path).parent_path());
    return isWhole;
}

bool WriteWholeFile(const char* path, const void* bytes, std::size_t count) {
    NewFile file(path);
    return file.Stream() && std::fwrite(bytes, 1, count, file.Stream()) == count && file.Keep();
}
