// Files, paths, text comparison and the numeric locale.
//
// Paths are taken with \ and /, and handed out with /.
#pragma once

#include <cstdio>
#include <string>

std::string PathWithSlashes(std::string path);

// "r" reads as text: CR LF arrives as LF, and positions count the characters as they arrive. Folders do not
// open, so a path that opens for reading is a file that exists.
std::FILE* OpenFile(const char* path, const char* mode);

// Answers 0 when the file is gone, as the C library's function does.
int RemoveFile(const char* path);

// A new unique path in the folder given, to be released with free(); null when the folder takes no file.
char* _tempnam(const char* folder, const char* prefix);

// The folder for passing files, which the environment variable TEMP names too. Made when the layer is loaded,
// open to this user only, removed with all it holds when the process ends.
const std::string& TemporaryFolder();

// While one of these lives, numbers are read and written with "." as decimal point.
class TavoLocaleHandler {
  public:
    TavoLocaleHandler();
    ~TavoLocaleHandler();
    TavoLocaleHandler(const TavoLocaleHandler&) = delete;
    TavoLocaleHandler& operator=(const TavoLocaleHandler&) = delete;

  private:
    void* former;
};

int _mbscmp(const char* a, const char* b);                       // by byte value
int _stricmp(const char* a, const char* b);                      // without case
int _mbsnicmp(const char* a, const char* b, std::size_t count);  // without case, at most count characters
char* _mbsupr(char* text);                                       // in place

// Whether the byte at this place ends a character of several bytes and could be taken for a backslash.
inline bool IsTrailByte(const char* /*text*/, const char* /*place*/) {
    return false;
}

// Copies what fits into a buffer of size bytes, whole characters only, and ends it with a zero. Answers the
// number of bytes copied.
int CopyText(char* buffer, int size, const std::string& text);
