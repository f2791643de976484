// While a motion-flow file is loaded, warnings about its clips name it.
#pragma once

#include <string>

namespace kavel {

inline std::string moflowLoadFileName;  // empty when none is

}  // namespace kavel
