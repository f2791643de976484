#pragma once

#include <functional>

namespace kavel {

class MXtrack;
struct ClipRow;

// What stays of a transition track goes on playing: where a clip between two others goes, these would lie in one row,
// and clips of one row don't go over into each other. False: nothing was removed.
bool RemoveClips(MXtrack& track, const std::function<bool(ClipRow&)>& removeFrom);

}  // namespace kavel
