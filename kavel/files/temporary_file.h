// A file of this program's own for what must pass through one, gone with this object. Nobody else can put
// anything in its place.
#pragma once

#include <filesystem>
#include <string>

namespace kavel {

class TemporaryFile {
  public:
    explicit TemporaryFile(const char* name);
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    std::string Path() const;  // empty when there can be none

  private:
    const char* const name;
    std::filesystem::path folder;
};

}  // namespace kavel
