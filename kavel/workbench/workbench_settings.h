// The workbench's lines of the settings file.
#pragma once

#include <string>

namespace kavel {

class IOProcessor;

void WriteWorkbenchSettings(IOProcessor& stream);
bool ReadWorkbenchSetting(const std::string& key,
                          const std::string& value);  // begins with "="; false: not its own

}  // namespace kavel
