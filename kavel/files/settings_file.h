// The settings that the program keeps between its runs.
#pragma once

namespace kavel {

void SaveSettingsFile();
void LoadSettingsFile();

}  // namespace kavel
