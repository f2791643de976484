// Which neighbouring animation layers are drawn with the current one.
#pragma once

namespace kavel {

struct LayerDisplay {
    int visibleBefore = 1;
    int visibleAfter = 0;
    int keyHighlight = 0;
};

inline LayerDisplay layerDisplay;

}  // namespace kavel
