// What the mixer editor does to a track: its transitions, and clips that snap, repeat or become others' kind.
#include <algorithm>
#include <cstdlib>

#include "kavel/mixer/mixer.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

// ---- Transitions

bool ClipTransition::IsValid() const {
    // Both clips must still stand in the transition list and meet in time: the left one's inpoint
    // may equal the right one's outpoint, but not lie behind it.
    return from->inTransitionList && to->inTransitionList && from->GlobalInpoint() <= to->GlobalOutpoint();
}

bool ClipTransition::IsPlayable() const {
    return from->IsPlayable() && to->IsPlayable();
}

std::vector<ClipTransition> MXtrack::GetTransitions() {
    std::vector<ClipTransition> pairs;
    // The list is brought up to date first, as the pairs are read off its neighbours. Neighbours
    // in the same row give no pair, and fewer than two clips give an empty result.
    FindTransitions(false, true);
    for (std::size_t i = 0; i + 1 < transitions.size(); ++i)
        if (transitions[i].row != transitions[i + 1].row)
            pairs.push_back({transitions[i].clip, transitions[i + 1].clip});
    return pairs;
}

// Clips of one row don't go over into each other.
void MXtrack::SpreadOverRows() {
    SortByStart(rowA);
    // A, B, C, D leave A and C in rowA and put B and D into rowB. Moving a clip out leaves a null
    // pointer behind, so the indices hold until the nulls are erased after the loop.
    for (std::size_t i = 1; i < rowA.size(); i += 2) rowB.push_back(std::move(rowA[i]));
    std::erase(rowA, nullptr);
}

// A layer track has one row. The clips keep their order, and move on where they would overlap.
void MXtrack::ChangeType(int type) {
    tracktype = type;
    if (type == kTransitionTrack) {
        SpreadOverRows();
    } else {
        std::move(rowB.begin(), rowB.end(), std::back_inserter(rowA));
        rowB.clear();
        SortByStart(rowA);
        // Left to right matters, since a clip is measured against its neighbour after that one has
        // moved. Clips at 0-100, 80-180 and 150-250 move by 0, 20 and 50. A gap gives a negative
        // difference, which becomes 0, so gaps stay.
        for (std::size_t i = 1; i < rowA.size(); ++i) {
            rowA[i]->TakeSnapshot();
            rowA[i]->ShiftBy(std::max(rowA[i - 1]->globend - rowA[i]->globstart, 0));
        }
    }
    FindTransitions(false, true);
}

// ---- Snapping

namespace {

// The edge of another clip that is nearest to a time.
int NearestDistance(int time, int best, int edge) {
    // The result has a sign, so it can be added to the time. For time 100 the edge 90 gives -10;
    // the edge 110 is just as far away and does not replace it.
    return std::abs(edge - time) < std::abs(best) ? edge - time : best;
}

// Stands for "no edge found yet", and is larger than the distances that are compared with it.
constexpr int kFarAway = 99999999;

}  // namespace

bool MXtrack::FindNearestClipEdge(const MXclip& except, int time, bool ends, int& edge) const {
    int best = kFarAway;
    ForEachClip([&](const MXclip& clip) {
        if (&clip != &except) best = NearestDistance(time, best, ends ? clip.globend : clip.globstart);
    });
    // Without another clip, edge keeps what the caller had in it.
    if (best == kFarAway) return false;
    edge = time + best;
    return true;
}

void MXtrack::SnapTransitionPoint(MXclip& clip, bool intoClip) const {
    int& point = intoClip ? clip.prevTransOutpt : clip.transInpt;
    // The point counts from the clip's start, the edges are scene times. With a start of 1000 and
    // a point of 300, an edge at 1320 gives a distance of 20 and a point of 320.
    const int time = clip.globstart + point;
    int best = kFarAway;
    ForEachClip([&](const MXclip& other) {
        best = NearestDistance(time, best, other.globstart);
        best = NearestDistance(time, best, other.globend);
    });
    if (std::abs(best) > kSnapFrames * GetTicksPerFrame()) return;
    const int snapped = point + best, length = clip.globend - clip.globstart;
    if (snapped < 0 || snapped > length) return;
    // The end of the transition in and the start of the one out may not meet or cross; a snap that
    // would do so is dropped.
    if (intoClip ? snapped < clip.transInpt : snapped > clip.prevTransOutpt) point = snapped;
}

// Selected clips with none between them move together, to the nearest edge of one that stays.
void MXtrack::SnapDraggedClips(int offset, bool copying) {
    std::vector<MXclip*> clips;
    ForEachClip([&](MXclip& clip) { clips.push_back(&clip); });
    std::stable_sort(clips.begin(), clips.end(), [](const MXclip* a, const MXclip* b) {
        // Order and distances come from the snapshots, so the whole offset since the press counts
        // and earlier moves don't add up.
        return a->snapshot.globstart < b->snapshot.globstart;
    });
    for (std::size_t first = 0; first < clips.size(); ++first) {
        if (!clips[first]->selected) continue;
        std::size_t last = first;
        while (last + 1 < clips.size() && clips[last + 1]->selected) ++last;
        const int start = clips[first]->snapshot.globstart + offset;
        const int end = clips[last]->snapshot.globend + offset;
        int best = kFarAway;
        for (const MXclip* clip : clips) {
            // When copying, the originals stay where they are, so their edges count as well.
            if (clip->selected && !copying) continue;
            // Clips snap end to start, not start to start. A run at 100-200 with offset 50 would
            // lie at 150-250; a clip that starts at 260 adds 10, if that is within reach.
            best = NearestDistance(start, best, clip->snapshot.globend);
            best = NearestDistance(end, best, clip->snapshot.globstart);
        }
        if (std::abs(best) <= kSnapFrames * GetTicksPerFrame())
            for (std::size_t i = first; i <= last; ++i) clips[i]->MoveFromSnapshot(offset + best, copying);
        first = last;
    }
}

// ---- Repeating a clip

// On a transition track the copies alternate between the rows, each beginning where the last one ends, until
// a row has no more room; the rest then lies in the other one.
bool MXtrack::CycleSelectedClip(int until, bool apply) {
    const auto isSelected = [](const auto& clip) { return clip->selected != 0; };
    if (tracktype == kLayerTrack)
        return std::count_if(rowA.begin(), rowA.end(), isSelected) == 1 && FillWithCopies(rowA, until, apply);
    const bool inA = HasSelectedClip(rowA);
    ClipRow &own = inA ? rowA : rowB, &other = inA ? rowB : rowA;
    const auto place = std::find_if(own.rbegin(), own.rend(), isSelected);
    if (place == own.rend()) return false;
    MXclip& original = **place;
    const int behind = original.globend + GetTicksPerFrame();
    // In a reversed walk, index -1 is the clip behind the original in its row, whose start limits
    // the copies there.
    int ownLimit = place == own.rbegin() ? until : place[-1]->globstart, otherLimit = until;
    for (const auto& clip : other) {
        // A clip of the other row that covers the moment one frame after the original's end leaves
        // no room for the first copy.
        if (clip->globstart <= behind && clip->globend >= behind) return false;
        if (clip->globstart > behind) otherLimit = std::min(otherLimit, clip->globstart);
    }
    // At least one frame, or the loop below would not get on with a clip of no length.
    const int length = std::max(original.globend - original.globstart, GetTicksPerFrame());
    ClipRow ownCopies, otherCopies;
    const auto copyTo = [&](ClipRow& copies, int start) {
        auto copy = std::make_unique<MXclip>(mixer);
        copy->CopyFrom(original);
        copy->selected = copy->transitionSelected = 0;
        copy->globstart = start;
        copy->globend = start + length;
        copy->transInpt = copy->LocalToScaledLocal(copy->trimend);
        copy->prevTransOutpt = 0;
        copies.push_back(std::move(copy));
    };
    // With end 100, length 100, until 550, ownLimit 350 and otherLimit 550, the other row gets
    // copies at 100, 300 and 400, the own row one at 200. When the other row is full, the loop
    // stops.
    for (int end = original.globend; end + length < until && end + length < otherLimit;) {
        copyTo(otherCopies, end);
        end += length;
        if (end + length >= until || end + length >= ownLimit) continue;
        copyTo(ownCopies, end);
        end += length;
    }
    // Without apply this just tells whether at least one copy would fit; the rows and the original
    // are untouched.
    if (otherCopies.empty() || !apply) return !otherCopies.empty();
    for (auto& copy : ownCopies) own.push_back(std::move(copy));
    for (auto& copy : otherCopies) other.push_back(std::move(copy));
    original.transInpt = original.LocalToScaledLocal(original.trimend);
    FindTransitions(false, true);
    return true;
}

}  // namespace kavel
