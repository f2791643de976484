/*
 * Applies a removal to both rows of a track, then has a transition track deal its remaining clips
 * out again from row A.
 */
#include "kavel/mixer/clip_removal.h"

#include <iterator>

#include "kavel/mixer/track.h"

namespace kavel {

bool RemoveClips(MXtrack& track, const std::function<bool(ClipRow&)>& removeFrom) {
    // Both calls come before the test: joined by || there, row B would be skipped once row A had
    // lost a clip.
    const bool fromA = removeFrom(track.rowA), fromB = removeFrom(track.rowB);
    if (!fromA && !fromB) return false;
    if (track.tracktype != kTransitionTrack) return true;
    std::move(track.rowB.begin(), track.rowB.end(), std::back_inserter(track.rowA));
    track.rowB.clear();
    track.ChangeType(kTransitionTrack);  // spreads them over its rows
    return true;
}

}  // namespace kavel
