/*
 * Keeps rows of clips in order while clips are dragged, scaled, copied or handed to another row.
 * The drag functions set times from the snapshots and may leave a row unsorted or overlapping.
 * TakeSelectedClips ends a drag: within a row it sorts and looks for new overlaps, between rows it
 * finds sources for the target mixer, binds the clips and inserts them one by one.
 */
#include "kavel/mixer/clip_row.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/hostmixer/master_clip.h"
#include "kavel/hostmixer/tavo_mixer.h"
#include "kavel/mixer/sources/reservoir.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

bool InsertInOrder(ClipRow& row, std::unique_ptr<MXclip>& clip) {
    auto next = row.begin();
    while (next != row.end() && (*next)->globstart < clip->globstart) ++next;
    // The row must be sorted, as just the two neighbours are looked at. Touching is allowed:
    // between 0-10 and 20-30 a clip 10-20 fits, while 5-15 is refused. On refusal the caller still
    // owns the clip.
    if (next != row.end() && clip->globend > (*next)->globstart) return false;
    if (next != row.begin() && next[-1]->globend > clip->globstart) return false;
    row.insert(next, std::move(clip));
    return true;
}

void SortByStart(ClipRow& row) {
    std::stable_sort(row.begin(), row.end(),
                     [](const auto& a, const auto& b) { return a->globstart < b->globstart; });
}

bool HasNewOverlap(const ClipRow& row) {
    // The comparisons are strict, so clips that merely touched at the snapshot don't count as
    // having overlapped.
    const auto hadOverlap = [](const ClipSnapshot& a, const ClipSnapshot& b) {
        return a.globstart < b.globend && b.globstart < a.globend;
    };
    for (std::size_t i = 0; i < row.size(); ++i) {
        const MXclip& clip = *row[i];
        if (clip.globstart > clip.globend) return true;
        // Relies on sorted rows: an earlier clip starts no later, so its end alone tells. All
        // earlier clips are tried, since a long one may reach past its neighbour.
        for (std::size_t before = 0; before < i; ++before)
            if (row[before]->globend > clip.globstart && !hadOverlap(row[before]->snapshot, clip.snapshot))
                return true;
    }
    return false;
}

bool HasSelectedClip(const ClipRow& row) {
    return std::any_of(row.begin(), row.end(), [](const auto& clip) { return clip->selected != 0; });
}

bool RemoveSelectedClips(ClipRow& row) {
    return std::erase_if(row, [](const auto& clip) { return clip->selected != 0; }) > 0;
}

// ---- Drags

namespace {

// Clips first to last move as one block, to the nearest edge outside it.
void SnapBlock(ClipRow& row, std::size_t first, std::size_t last, int offset, bool copying) {
    // When copying, the originals stay in place, so the block is measured by the copies' times in
    // the snapshot, and the originals count as edges to snap to.
    const auto start = [&](const MXclip& clip) { return copying ? clip.snapshot.copyStart : clip.globstart; };
    const auto end = [&](const MXclip& clip) { return copying ? clip.snapshot.copyEnd : clip.globend; };
    // Far beyond the snapping range, so a block without neighbours stays where it is.
    int best = 99999999;
    const auto tryDistance = [&](int distance) {
        if (std::abs(distance) < std::abs(best)) best = distance;
    };
    for (std::size_t i = 0; i < row.size(); ++i) {
        if (i >= first && i <= last && !copying) continue;
        // Distances are signed and the smaller size wins. A block 103-148 between a clip ending at
        // 100 and one starting at 150 has -3 and +2, so it moves by +2.
        tryDistance(row[i]->globend - start(*row[first]));
        tryDistance(row[i]->globstart - end(*row[last]));
    }
    if (std::abs(best) > kSnapFrames * GetTicksPerFrame()) return;
    // Starts again from the snapshot, so the whole offset has to be given and not just the
    // correction.
    for (std::size_t i = first; i <= last; ++i) row[i]->MoveFromSnapshot(offset + best, copying);
}

}  // namespace

bool MoveSelectedClips(ClipRow& row, int offset, bool copying, bool snapToNeighbours) {
    for (const auto& clip : row)
        if (clip->selected) clip->MoveFromSnapshot(offset, copying);
    if (!HasSelectedClip(row)) return false;
    for (std::size_t first = 0; snapToNeighbours && first < row.size(); ++first) {
        if (!row[first]->selected) continue;
        // Selected clips that follow each other form one block and keep their distances; the outer
        // loop goes on behind it.
        std::size_t last = first;
        while (last + 1 < row.size() && row[last + 1]->selected) ++last;
        SnapBlock(row, first, last, offset, copying);
        first = last;
    }
    return true;
}

bool RippleMoveSelectedClips(ClipRow& row, int offset) {
    const auto isSelected = [](const auto& clip) { return clip->selected != 0; };
    const auto first = std::find_if(row.begin(), row.end(), isSelected);
    // base() of the reverse iterator points one behind the last selected clip, so the comparison
    // below includes that clip.
    const auto behindLast = std::find_if(row.rbegin(), row.rend(), isSelected).base();
    for (auto clip = row.begin(); clip != row.end(); ++clip) {
        // Clips that don't move are set too, with offset 0. That takes them back to their snapshot
        // when an earlier step of the drag, perhaps in the other direction, had pushed them.
        const bool moves = offset > 0 ? clip >= first : clip < behindLast;
        (*clip)->MoveFromSnapshot(first != row.end() && moves ? offset : 0, false);
    }
    return first != row.end() && offset != 0;
}

void RippleClipsAtTime(ClipRow& row, int time, int offset) {
    for (const auto& clip : row) {
        const int left = clip->snapshot.globalInpoint;
        // A clip whose saved in-point lies exactly at the time moves in both directions.
        const bool moves = offset > 0 ? left >= time : left <= time;
        clip->MoveFromSnapshot(moves ? offset : 0, false);
    }
}

void ScaleClips(ClipRow& row, int pivot, float factor, int offset) {
    // With pivot 100, factor 2 and offset 10, time 150 becomes 210 and the pivot itself 110.
    const auto scaled = [&](int t) { return int(std::lround((t - pivot) * factor)) + pivot + offset; };
    for (const auto& clip : row) {
        const ClipSnapshot& saved = clip->snapshot;
        clip->globstart = scaled(saved.globstart);
        clip->globend = scaled(saved.globend);
        clip->ScaleCurves(factor);
        // The transition values are scaled without pivot and offset, unlike the clip's start and
        // end. Finish comes last, when the new values are in place.
        clip->prevTransOutpt = int(std::lround(saved.prevTransOutpt * factor));
        clip->transInpt = int(std::lround(saved.transInpt * factor));
        clip->Finish();
    }
}

// ---- Copies and moves

bool FillWithCopies(ClipRow& row, int limit, bool apply) {
    const auto place =
        std::find_if(row.begin(), row.end(), [](const auto& clip) { return clip->selected != 0; });
    if (place == row.end()) return false;
    const MXclip& original = **place;
    if (place + 1 != row.end()) limit = std::min(limit, place[1]->globstart);
    // Poses in former files last a tick.
    const int length = std::max(original.globend - original.globstart, GetTicksPerFrame());
    ClipRow copies;
    int end = original.globend;
    // A copy must end before the limit, not on it. For an original 0-10 and limit 35 the copies
    // are 10-20 and 20-30; with limit 30 there is just 10-20.
    for (; end + length < limit; end += length) {
        // Without apply the answer is whether at least one copy fits, and the row stays as it is.
        if (!apply) return true;
        auto copy = std::make_unique<MXclip>(original.mixer);
        copy->CopyFrom(original);
        copy->selected = 0;
        copy->globstart = end;
        copy->globend = end + length;
        copies.push_back(std::move(copy));
    }
    for (auto& copy : copies) row.push_back(std::move(copy));
    SortByStart(row);
    // The pointers were moved out but the entries are still there, so this tells whether copies
    // were made.
    return !copies.empty();
}

std::shared_ptr<BaseRsvrClip> SourceFor(const MXclip& clip, BaseMixer& target) {
    if (clip.mixer == &target) return clip.source;
    // Object clips need a mixer of the same kind with a master; the source is then looked up or
    // added for that master.
    if (const auto* objects = dynamic_cast<const TavoRsvrClip*>(clip.source.get())) {
        const auto* const mixer = dynamic_cast<const TavoMixer*>(&target);
        MasterTavoClip* const master = mixer ? mixer->Master() : nullptr;
        if (!master) return nullptr;
        return GetReservoir().FindOrAddTavoSource(objects->file, objects->mapFile, *master, AskUser);
    }
    const auto* motion = dynamic_cast<const RsvrClip*>(clip.source.get());
    const SkeletonRecord* figure = target.Figure();
    if (!motion || !figure) return nullptr;
    // The source is shared when its legs match the target's figure; otherwise one is got for that
    // figure.
    return motion->FitsFigure(*figure) ? clip.source : GetReservoir().ReacquireMotionSource(*motion, *figure);
}

void BindToMixer(MXclip& clip, BaseMixer& target, std::shared_ptr<BaseRsvrClip> source) {
    clip.source = std::move(source);
    // The settings hold places in the old mixer's nodes, which mean nothing in another. The
    // comparison must come before clip.mixer is set.
    if (clip.mixer != &target) clip.settings = ClipTransitionSettings();
    clip.mixer = &target;
}

bool TakeSelectedClips(ClipRow& row, ClipRow& from, BaseMixer& target, bool copying) {
    if (&row == &from && !copying) {
        SortByStart(row);
        return !HasNewOverlap(row);
    }
    // All sources are found before a clip is touched, so a target that can't play one of them
    // leaves both rows unchanged.
    std::vector<std::shared_ptr<BaseRsvrClip>> sources;
    for (const auto& clip : from)
        if (clip->selected && !sources.emplace_back(SourceFor(*clip, target))) return false;
    ClipRow taken;
    for (auto& clip : from) {
        if (!clip->selected) continue;
        std::unique_ptr<MXclip> own;
        if (copying) {
            own = std::make_unique<MXclip>(clip->mixer);
            own->CopyFrom(*clip);
            own->globstart = clip->snapshot.copyStart;
            own->globend = clip->snapshot.copyEnd;
            clip->selected = 0;
        } else {
            own = std::move(clip);
        }
        // Both loops meet the selected clips in the same order, so the number taken so far is the
        // index of this clip's source.
        BindToMixer(*own, target, sources[taken.size()]);
        taken.push_back(std::move(own));
    }
    // Clips that were moved out left null pointers behind, which the row functions would
    // dereference.
    std::erase(from, nullptr);
    // On a refusal the clips not yet inserted are deleted along with taken.
    for (auto& clip : taken)
        if (!InsertInOrder(row, clip)) return false;
    return true;
}

}  // namespace kavel
