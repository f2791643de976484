// The layer that a motion file is read into or written from.
#pragma once

namespace kavel {

struct LayerFile {
    int LayerFileMode = 0;
    int layer = -1;
};

inline LayerFile layerFile;

}  // namespace kavel
