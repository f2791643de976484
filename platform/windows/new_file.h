// A file that is written anew. Until it is whole and on the disk it lies beside its place, so that neither a
// full disk nor a crash costs anybody the former one.
#pragma once

#include <cstdio>
#include <memory>
#include <string>

class NewFile {
  public:
    NewFile() = default;
    explicit NewFile(const char* path, const char* mode = "wb");  // no stream: the path can't be written
    NewFile(NewFile&&) = default;
    NewFile& operator=(NewFile&& other) noexcept;
    ~NewFile();  // drops what was not kept

    std::FILE* Stream() const { return stream.get(); }
    bool Keep();  // false: the former file stands untouched

  private:
    struct Closer {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    std::unique_ptr<std::FILE, Closer> stream;
    std::string path;    // links are followed
    std::string beside;  // empty: a device or the like, which is written directly
};

bool WriteWholeFile(const char* path, const void* bytes, std::size_t count);
