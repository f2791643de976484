#pragma once

#include <functional>

namespace kavel {

class MXtrack;
struct ClipRow;

// What stays of a transition track is spread over its rows anew: clips of one row don't go over into each
// other. False: nothing was removed.
bool RemoveClips(MXtrack& track, const std::function<bool(ClipRow&)>& removeFrom);

}  // namespace kavel
