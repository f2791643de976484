/*
 * Gives the rest of the program files, one temporary folder, a numeric locale and string helpers
 * on top of the C library and POSIX. A path goes through PathWithSlashes before the system sees
 * it. With mode "r", OpenFile hands the opened file to WithPlainLineEnds, which reads it whole,
 * drops the CR of a CR LF and serves the result from memory through the three stream callbacks.
 * The folder belongs to a static object that is made while the program loads and removes the
 * folder on exit.
 */
#include "platform/windows/runtime.h"

#include <locale.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>

#include "platform/windows/handle_table.h"

namespace {

// Lives on the heap and belongs to the stream that serves it, until CloseTextFile deletes it.
struct TextFile {
    std::string text;
    std::size_t place = 0;
};

ssize_t ReadTextFile(void* cookie, char* buffer, std::size_t size) {
    auto* file = static_cast<TextFile*>(cookie);
    // A seek may have gone past the end, and the subtraction below would then wrap round.
    if (file->place >= file->text.size()) return 0;
    std::size_t count = std::min(size, file->text.size() - file->place);
    std::memcpy(buffer, file->text.data() + file->place, count);
    file->place += count;
    return static_cast<ssize_t>(count);
}

int SeekTextFile(void* cookie, off64_t* offset, int from) {
    auto* file = static_cast<TextFile*>(cookie);
    off64_t base = from == SEEK_SET   ? 0
                   : from == SEEK_CUR ? off64_t(file->place)
                                      : off64_t(file->text.size());
    // The offset comes in relative to the base and goes out as the new place. With 10 characters,
    // SEEK_END and -4 give 6, while -11 is refused and leaves the place as it was.
    if (base + *offset < 0) return -1;
    *offset += base;
    file->place = static_cast<std::size_t>(*offset);
    return 0;
}

int CloseTextFile(void* cookie) {
    delete static_cast<TextFile*>(cookie);
    return 0;
}

// Takes over a file opened for reading and hands out its text with LF alone at the line ends.
std::FILE* WithPlainLineEnds(std::FILE* file) {
    auto text = std::make_unique<TextFile>();
    char block[65536];
    while (std::size_t count = std::fread(block, 1, sizeof block, file)) text->text.append(block, count);
    bool failed = std::ferror(file);
    std::fclose(file);
    if (failed) return nullptr;
    std::string& all = text->text;
    std::size_t kept = 0;
    // Closes the gaps in place, which works because kept never overtakes i. A CR without an LF
    // behind it stays.
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (all[i] == '\r' && i + 1 < all.size() && all[i + 1] == '\n') continue;
        all[kept++] = all[i];
    }
    all.resize(kept);
    std::FILE* result = fopencookie(text.get(), "r", {ReadTextFile, nullptr, SeekTextFile, CloseTextFile});
    // From here on fclose frees the text. Without a stream the unique_ptr still does.
    if (result) text.release();
    return result;
}

// Made when the layer is loaded: the plug-in reads the environment variable in its static initialisers.
struct TemporaryFolderHolder {
    std::string path;
    // A forked child inherits this object, and must not remove the folder its parent still uses
    // when it exits.
    pid_t owner = getpid();

    TemporaryFolderHolder() {
        const char* named = std::getenv("TEMP");
        // The first folder that takes a new subfolder wins. The path is made absolute, so a later
        // change of the working directory does no harm. When both fail it stays empty.
        for (const char* folder : {named, P_tmpdir}) {
            if (!folder || !*folder) continue;
            std::string pattern = PathWithSlashes(folder) + "/tavoXXXXXX";
            if (!mkdtemp(pattern.data())) continue;
            path = std::filesystem::absolute(pattern);
            setenv("TEMP", path.c_str(), 1);
            return;
        }
        std::fprintf(stderr, "no folder for temporary files\n");
    }
    ~TemporaryFolderHolder() {
        std::error_code ignored;
        if (!path.empty() && getpid() == owner) std::filesystem::remove_all(path, ignored);
    }
};

TemporaryFolderHolder& Temporary() {
    static TemporaryFolderHolder holder;
    return holder;
}

// Nothing needs to read this; its initialiser makes the folder at load. Being local to a function,
// the holder also serves an initialiser that runs earlier.
[[maybe_unused]] const std::string& madeAtLoad = Temporary().path;

}  // namespace

// Counts up in steps of 16, the first being 0x10010. The values are unique and not null, but they
// point to nothing and must not be dereferenced.
void* NewHandle() {
    static std::uintptr_t last = 0x10000;
    last += 16;
    return reinterpret_cast<void*>(last);
}

std::string PathWithSlashes(std::string path) {
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

std::FILE* OpenFile(const char* path, const char* mode) {
    if (!path || !mode) return nullptr;
    std::string name = PathWithSlashes(path);
    struct stat about;
    // On Linux fopen opens a folder for reading without complaint, so it has to be turned away
    // here.
    if (stat(name.c_str(), &about) == 0 && S_ISDIR(about.st_mode)) return nullptr;
    std::FILE* file = std::fopen(name.c_str(), mode);
    // Only the exact mode "r" converts line ends; "rb" or "r+" gives the bytes as they are on
    // disk.
    return file && std::strcmp(mode, "r") == 0 ? WithPlainLineEnds(file) : file;
}

int RemoveFile(const char* path) {
    return path ? unlink(PathWithSlashes(path).c_str()) : -1;
}

char* _tempnam(const char* folder, const char* prefix) {
    std::string pattern = folder && *folder ? PathWithSlashes(folder) : TemporaryFolder();
    pattern += std::string("/") + (prefix ? prefix : "") + "XXXXXX";
    // Creating the file proves that the folder takes one, and fills in the X characters.
    int file = mkstemp(pattern.data());
    if (file < 0) return nullptr;
    close(file);
    unlink(pattern.c_str());  // callers expect a free name, and may add an extension to it
    return strdup(pattern.c_str());
}

const std::string& TemporaryFolder() {
    return Temporary().path;
}

// uselocale acts on the calling thread alone, so an object must end on the thread that made it,
// and nested ones in reverse order.
TavoLocaleHandler::TavoLocaleHandler() : former(uselocale(newlocale(LC_ALL_MASK, "C", nullptr))) {}
TavoLocaleHandler::~TavoLocaleHandler() {
    uselocale(static_cast<locale_t>(former));
}

int _mbscmp(const char* a, const char* b) {
    return std::strcmp(a ? a : "", b ? b : "");
}
int _stricmp(const char* a, const char* b) {
    return strcasecmp(a ? a : "", b ? b : "");
}
int _mbsnicmp(const char* a, const char* b, std::size_t count) {
    return strncasecmp(a ? a : "", b ? b : "", count);
}

char* _mbsupr(char* text) {
    for (char* c = text; c && *c; ++c) {
        // Bytes outside a to z stay, so characters of several bytes in UTF-8 are not damaged.
        if (*c >= 'a' && *c <= 'z') *c -= 'a' - 'A';
    }
    return text;
}

int CopyText(char* buffer, int size, const std::string& text) {
    if (!buffer || size <= 0) return 0;
    // One byte is kept for the zero. Three bytes of text, a letter and a two-byte character, in a
    // buffer of 3 give 2 here; the loop below steps back to 1.
    std::size_t count = std::min(text.size(), static_cast<std::size_t>(size - 1));
    // A cut must not fall before a continuation byte.
    while (count > 0 && count < text.size() && (text[count] & 0xC0) == 0x80) --count;
    std::memcpy(buffer, text.data(), count);
    buffer[count] = 0;
    return static_cast<int>(count);
}
