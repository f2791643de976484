// What the open and save dialogs share.
#pragma once

#include <string>

namespace kavel {

void BuildFileDialogFilters();  // once

void ResetCurrentFileName();
void SetCurrentFileFolder(const std::string& folder);

}  // namespace kavel
