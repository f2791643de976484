// Resource libraries written by a test.
#pragma once

#include <cstdio>
#include <string>

#include "platform/windows/module.h"
#include "platform/windows/runtime.h"

// Loads the text as a library; null when it is refused.
inline HMODULE LibraryOf(const std::string& text) {
    char* path = _tempnam("", "res");
    std::FILE* file = OpenFile(path, "w");
    std::fputs(text.c_str(), file);
    std::fclose(file);
    HMODULE module = LoadLibraryA(path);
    std::free(path);
    return module;
}
