#include "kavel/mixer/clip_removal.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "kavel/mixer/track.h"

namespace kavel {
namespace {

// Those of the clips that were played and now follow another one in the same row, and all behind them.
std::set<const MXclip*> FindClipsOutOfTurn(const MXtrack& track, const std::vector<MXtrack::PlayedClip>& played) {
    std::set<const MXclip*> staying, found;
    track.ForEachClip([&](const MXclip& clip) { staying.insert(&clip); });
    int former = 0;
    for (const auto& [clip, row, enteredAt] : played) {
        if (!staying.contains(clip)) continue;
        const bool isOut = row == former;
        if (isOut) found.insert(clip);
        former = isOut ? MXtrack::RowA + MXtrack::RowB - row : row;
    }
    return found;
}

void MoveTo(ClipRow& row, ClipRow& clips) {
    std::move(clips.begin(), clips.end(), std::back_inserter(row));
    SortByStart(row);
}

}  // namespace

bool RemoveClips(MXtrack& track, const std::function<bool(ClipRow&)>& removeFrom) {
    track.FindTransitions(false, true);
    const std::vector<MXtrack::PlayedClip> played = track.transitions;
    const bool fromA = removeFrom(track.rowA), fromB = removeFrom(track.rowB);
    if (!fromA && !fromB) return false;

    const std::set<const MXclip*> outOfTurn = FindClipsOutOfTurn(track, played);
    const auto take = [&](ClipRow& row) {
        const auto first = std::stable_partition(row.begin(), row.end(),
                                                 [&](const auto& clip) { return !outOfTurn.contains(clip.get()); });
        ClipRow taken;
        std::move(first, row.end(), std::back_inserter(taken));
        row.erase(first, row.end());
        return taken;
    };
    ClipRow toB = take(track.rowA), toA = take(track.rowB);
    MoveTo(track.rowB, toB);
    MoveTo(track.rowA, toA);
    track.FindTransitions(false, true);
    return true;
}

}  // namespace kavel
