// A text of the user interface as a string, with values in its places.
#pragma once

#include <initializer_list>
#include <string>

namespace kavel {

// Empty without the library or the text. Each value takes the place of a "%s".
std::string GetText(int id, std::initializer_list<std::string> values = {});

}  // namespace kavel
