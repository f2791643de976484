// Keys that were made anew for footsteps take the place of former ones, but for what the animator keyed.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "kavel/engine/editing/renewal/paired_key_lists.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/keyed_footsteps.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// A moment: keys so near would make the body jump from one to the other.
constexpr int kBeside = 3 * kGaitFrame;
// New keys leave as long for the way to an animator's pose, and back.
constexpr int kLeadOver = 5 * kGaitFrame;

// Footsteps move none of these.
inline void KeepAppendages(SkeletonRecord& to, const SkeletonRecord& from) {
    ForEachAppendage(to, from, from, [](auto& keys, const auto& former) { keys.Assign(former); });
}

// Keys are new where the footsteps changed, but for what the animator poses freely between them.
struct NewRange {
    bool Contains(int time) const { return range.Contains(time) && !footsteps.IsInFreeFormPeriod(time); }

    const FootstepChangeRange& range;
    const FootprintTrack& footsteps;
};

// With its interpolation and link tracks. Returns its place.
template <typename List>
int InsertKeyOf(List& out, const List& regenerated, int i) {
    const int time = regenerated.track->keys[i].time, place = out.track->FindKeyAtOrAfterTime(time);
    out.InsertKey(regenerated.records[i], place, time);
    out.track->CopyKeyFrom(*regenerated.track, place, i);
    return place;
}

// A new key, unless there is one at its time. Returns its place, -1: none.
template <typename List, typename Range>
int TakeKey(List& out, const List& regenerated, int i, const Range& range) {
    const int time = regenerated.track->keys[i].time;
    return range.Contains(time) && !out.track->HasKeyAtTime(time) ? InsertKeyOf(out, regenerated, i) : -1;
}

// The pose of a key that takes a former one's place is new; how the motion goes through it was the
// animator's.
template <typename List>
void KeepInterpolation(List& out, int place, const List& former) {
    const int time = out.track->keys[place].time;
    if (!former.track->HasKeyAtTime(time)) return;
    const int same = former.track->FindKeyAtOrBeforeTime(time);
    const auto& own = former.records[same];
    if constexpr (requires { own.footstepPhase; })
        if (own.footstepPhase != out.records[place].footstepPhase) return;
    if constexpr (requires { own.balanceFactor; }) out.records.Edit(place).balanceFactor = own.balanceFactor;
    Key& key = out.track->keys.Edit(place);
    key.tcb = former.track->keys[same].tcb;
    key.linkTcb = former.track->keys[same].linkTcb;
    key.selected = former.track->keys[same].selected;
}

template <typename List, typename Range>
void MergeKeys(List& out, const List& former, const List& regenerated, const Range& range) {
    out.Assign(former);
    for (int i = int(out.records.size()) - 1; i >= 0; --i)
        if (range.Contains(out.track->keys[i].time)) out.DeleteKey(i);
    for (int i = 0; i < int(regenerated.records.size()); ++i)
        if (const int place = TakeKey(out, regenerated, i, range); place >= 0)
            KeepInterpolation(out, place, former);
}

// The motion before new footsteps got theirs. Tells what the animator keyed on the way from what was made for
// the footsteps.
struct FormerWalk {
    explicit FormerWalk(const SkeletonRecord& record)
        : footsteps(GetKeyedFootsteps(record)),
          span(footsteps.GetStartTime(), footsteps.GetEndTime()),
          end(record.verticalKeys.track->GetLastKeyTime()) {}

    // Where somebody fell or lay, also behind the last footstep. Who walks there now does nothing of that.
    bool IsPosedFreely(int time) const {
        return footsteps.IsInFreeFormPeriod(time) || (time > span.End() && end > span.End());
    }

    const FootprintTrack footsteps;
    const Interval span;  // from the first footstep to the end of the last one
    const int end;
};

struct KeyRow {
    int first, last;
};
// Keys in their order. One that lies at most so many places behind the last row belongs to that.
inline void AddToRows(std::vector<KeyRow>& rows, int key, int places) {
    if (!rows.empty() && key - rows.back().last <= places)
        rows.back().last = key;
    else
        rows.push_back({key, key});
}
constexpr int kOneBetween = 2;  // places: the way from a pose to the next one is the animator's, too

// The animator's keys in and beside the range, in rows: poses that no gait goes through. The way from one of
// his keys to the next is his, too: he may have taken away all others, for an arm that carries something. So
// is a single key of the gait on it.
//
// A recorded walk has such a key in nearly every frame, for longer than a gap between footsteps leaves its
// keys when it closes. Where they lie farther apart, time was made for more footsteps: who carries nothing
// walks on there.
template <typename List>
std::vector<KeyRow> FindOwnKeys(const List& list, const FormerWalk& walk, const FootstepChangeRange& range) {
    constexpr int kKeysBeside = 2, kNewTime = 10 * kGaitFrame;
    const SharedList<Key>& keys = list.track->keys;
    const int count = int(list.records.size());
    const int begin = std::max(list.track->FindKeyAtOrAfterTime(range.start) - kKeysBeside, 0);
    const int end = std::min(list.track->FindKeyAfterTime(range.end) + kKeysBeside, count);
    std::vector<KeyRow> rows;
    for (int k = begin; k < end; ++k) {
        if (keys[k].posedBy == PosedBy::Gait || walk.IsPosedFreely(keys[k].time)) continue;
        const int last = rows.empty() ? -1 : rows.back().last;
        const bool isNewTime = last >= 0 && keys[k].time - keys[last].time > kNewTime &&
                               IsNobodys(keys[last]) && IsNobodys(keys[k]);
        AddToRows(rows, k, isNewTime ? 0 : kOneBetween);
    }
    return rows;
}

// Rows of keys stay where the motion is made anew. The ways to them and back may last as long as they did, up
// to the longest one.
template <typename List>
void KeepRows(List& out, const List& former, const std::vector<KeyRow>& rows, const FormerWalk& walk,
              const NewRange& range, int longestWay = kLeadOver) {
    const SharedList<Key>& keys = former.track->keys;
    const auto getWay = [&](int pose, int next) {
        if (next < 0 || next >= int(keys.size())) return kLeadOver;
        return std::clamp(std::abs(keys[next].time - keys[pose].time), kLeadOver, longestWay);
    };
    for (const auto [first, last] : rows) {
        const int wayTo = getWay(first, first - 1), wayBack = getWay(last, last + 1);
        const bool isLast = last + 1 == int(former.records.size());
        const int since = first == 0 ? std::min(keys[first].time, walk.span.Start()) : keys[first].time;
        const int until = isLast ? std::max(keys[last].time, walk.span.End()) : keys[last].time;
        for (int i = int(out.records.size()) - 1; i >= 0; --i) {
            const int time = out.track->keys[i].time;
            const bool isWithin = since <= time && time <= until;
            const bool isBeside = since - wayTo < time && time < until + wayBack;
            if (range.Contains(time) && (isWithin || (isBeside && !former.track->HasKeyAtTime(time))))
                out.DeleteKey(i);
        }
        for (int k = first; k <= last; ++k)
            if (range.Contains(keys[k].time)) InsertKeyOf(out, former, k);
    }
}

// So does what the animator keyed.
template <typename List>
void KeepOwnKeys(List& out, const List& former, const FormerWalk& walk, const NewRange& range,
                 int longestWay = kLeadOver) {
    const SharedList<Key>& keys = former.track->keys;
    std::vector<KeyRow> rows = FindOwnKeys(former, walk, range.range);
    // Another gait may have another pose a moment beside one of his: the part would leap there.
    const auto staysBeside = [&](int pose, int k) {
        return k >= 0 && k < int(keys.size()) && std::abs(keys[k].time - keys[pose].time) < kBeside &&
               out.track->HasKeyAtTime(keys[k].time);
    };
    for (KeyRow& row : rows) {
        if (staysBeside(row.first, row.first - 1)) --row.first;
        if (staysBeside(row.last, row.last + 1)) ++row.last;
    }
    KeepRows(out, former, rows, walk, range, longestWay);
}

}  // namespace kavel
