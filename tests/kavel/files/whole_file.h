// Files as they lie on the disk, to be damaged and looked at.
#pragma once

#include <cstdio>
#include <string>

#include "platform/windows/runtime.h"

inline std::string ReadAll(const std::string& path) {
    std::string bytes;
    std::FILE* file = OpenFile(path.c_str(), "rb");
    for (int c; file && (c = std::getc(file)) != EOF;) bytes.push_back(char(c));
    if (file) std::fclose(file);
    return bytes;
}

inline void WriteAll(const std::string& path, const std::string& bytes) {
    std::FILE* file = OpenFile(path.c_str(), "wb");
    std::fwrite(bytes.data(), 1, bytes.size(), file);
    std::fclose(file);
}
