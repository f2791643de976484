// How the motion-flow graph is edited.
#pragma once

namespace kavel {

struct MoflowGraphSettings {
    int editingMode = 2;
};

inline MoflowGraphSettings moflowGraphSettings;

}  // namespace kavel
