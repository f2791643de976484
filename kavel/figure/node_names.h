// Names with a number at their end, of two digits at least: "Xtra01", "Xtra10".
#pragma once

#include <string>

namespace kavel {

std::string FormatNumberedName(const std::string& name, int number);

}  // namespace kavel
