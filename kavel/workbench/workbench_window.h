// The window in which curves are inspected and repaired.
#pragma once

namespace kavel {

void OpenWorkbenchWindow();  // unless it is open

}  // namespace kavel
