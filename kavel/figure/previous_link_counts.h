// How many links the parts had before the structure change in hand. An entry means something only until the
// nodes have followed the change.
#pragma once

namespace kavel {

struct PreviousLinkCounts {
    int parts[22] = {};  // legs, arms, spine, tail, neck, ponytails
    int twists[10] = {};
    int xtras[200] = {};
    int digits[22] = {};  // of fingers and toes, whose links per digit stand in parts
    int shortThumb = 0;
};

inline PreviousLinkCounts previousLinkCounts;

}  // namespace kavel
