// Which extra tracks travel with a motion file, as callers choose them.
#pragma once

#include <string>

class INode;

namespace kavel {

// Channels: 4 position, others as stored; 0 stands for 4.
struct NodeTrack {  // for saving
    INode* node = nullptr;
    int channel = 0;
};

struct NamedTrack {  // for loading
    std::string name;
    int channel = 0;
};

}  // namespace kavel
