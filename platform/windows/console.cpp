#include "platform/windows/console.h"

#include <cstdio>

bool boxesGoToConsole = false;

// Later lines are set in, so that none of them can pass for a line of the program's own.
void WriteToConsole(const std::string& kind, const std::string& title, const std::string& text) {
    std::string line = kind + ": " + title + ": " + text;
    for (size_t at = 0; (at = line.find('\n', at)) != std::string::npos; at += 3) line.replace(at, 1, "\n  ");
    std::fflush(stdout);
    std::fprintf(stderr, "%s\n", line.c_str());
}
