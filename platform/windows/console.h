// What a program without a display tells its user.
#pragma once

#include <string>

// A line on the standard error output, behind all output so far.
void WriteToConsole(const std::string& kind, const std::string& title, const std::string& text);

// Whether message boxes, which nobody can see, are written there. At first they aren't.
extern bool boxesGoToConsole;
