// How the rigs' extra tracks and their rows in the host's views behave.
#pragma once

namespace kavel {

struct SubAnimOptions {
    int enableSubAnims = 1;  // the extra tracks count
    int manipSubAnims = 0;   // transforms edit them
    int showAllTracksInTV = 1;
    int showKavelInTrackBar = 1;
};

inline SubAnimOptions subAnimOptions;

}  // namespace kavel
