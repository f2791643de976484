#include "kavel/mixer/clip_removal.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>
#include <vector>

#include "kavel/mixer/clip.h"
#include "kavel/mixer/track.h"

namespace kavel {
namespace {

struct ClipInRow {
    MXclip* clip;
    int row;
};

std::vector<ClipInRow> FindOrder(const MXtrack& track) {
    std::vector<ClipInRow> clips;
    for (const int row : {MXtrack::RowA, MXtrack::RowB})
        for (const auto& clip : row == MXtrack::RowA ? track.rowA : track.rowB)
            clips.push_back({clip.get(), row});
    std::ranges::stable_sort(clips, {}, [](const ClipInRow& place) { return place.clip->GlobalInpoint(); });
    return clips;
}

// Where two clips follow each other in one row because one between them went: those behind the gap.
std::set<const MXclip*> FindClipsOutOfTurn(const MXtrack& track, const std::vector<ClipInRow>& before) {
    std::set<const MXclip*> staying, found;
    track.ForEachClip([&](const MXclip& clip) { staying.insert(&clip); });
    int former = 0;
    bool isBehindGap = false, isOut = false;
    for (const auto& [clip, row] : before) {
        if (!staying.contains(clip)) {
            isBehindGap = true;
            continue;
        }
        const int other = MXtrack::RowA + MXtrack::RowB - row;
        if (isBehindGap && former == (isOut ? other : row)) isOut = !isOut;
        if (isOut) found.insert(clip);
        former = isOut ? other : row;
        isBehindGap = false;
    }
    return found;
}

void MoveTo(ClipRow& row, ClipRow& clips) {
    std::move(clips.begin(), clips.end(), std::back_inserter(row));
    SortByStart(row);
}

}  // namespace

bool RemoveClips(MXtrack& track, const std::function<bool(ClipRow&)>& removeFrom) {
    const std::vector<ClipInRow> before = FindOrder(track);
    const bool fromA = removeFrom(track.rowA), fromB = removeFrom(track.rowB);
    if (!fromA && !fromB) return false;
    if (track.tracktype != kTransitionTrack) return true;

    const std::set<const MXclip*> outOfTurn = FindClipsOutOfTurn(track, before);
    const auto take = [&](ClipRow& row) {
        const auto first = std::stable_partition(
            row.begin(), row.end(), [&](const auto& clip) { return !outOfTurn.contains(clip.get()); });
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
