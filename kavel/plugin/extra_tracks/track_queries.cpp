/*
 * Answers questions about controllers by walking their sub-tracks: whether they are animated,
 * which entry takes edits, when they have keys. Null tracks and empty slots are passed over, and
 * times are gathered in intervals that start empty. How deep a query looks differs: some stop at
 * the direct sub-tracks, while those that delete keys or gather time ranges go down recursively.
 * Two of them leave out the last two sub-tracks of a list, which are free slots rather than
 * entries. The functions at the end combine ordered lists of times and nodes.
 */
#include "kavel/plugin/extra_tracks/track_queries.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>

#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {

// Looks at the track and one level below. Anything deeper counts only if the sub-track above it
// reports it.
bool IsAnimOrSubAnimAnimated(Animatable* track) {
    if (!track) return false;
    if (track->IsAnimated()) return true;
    for (int i = 0; i < track->NumSubs(); ++i) {
        Animatable* sub = track->SubAnim(i);
        if (sub && sub->IsAnimated()) return true;
    }
    return false;
}

bool HasSubAnimFailingCheck(Control* list) {
    // With five sub-tracks, entries 0 to 2 are looked at. With two or fewer the limit is zero or
    // negative and the loop does not run.
    constexpr int FREE_SLOTS = 2;
    for (int i = 0; list && i < list->NumSubs() - FREE_SLOTS; ++i) {
        auto* entry = dynamic_cast<Control*>(list->SubAnim(i));
        if (entry && !entry->IsKeyable()) return true;
    }
    return false;
}

bool HasSubAnimOfListedClass(Control* track) {
    static constexpr Class_ID CONSTRAINTS[] = {Class_ID(0x2020, 0),
                                               Class_ID(0x2021, 0),
                                               Class_ID(0x2006, 0),
                                               Class_ID(0x2011, 0),
                                               Class_ID(0xE8334011, 0xAEB330C8),
                                               Class_ID(0x2019, 0),
                                               Class_ID(0x79697D2A, 0xF2B8A1C8)};
    // Only direct sub-tracks are compared, so a constraint nested inside another entry is not
    // found.
    for (int i = 0; track && i < track->NumSubs(); ++i) {
        Animatable* sub = track->SubAnim(i);
        if (sub && std::find(std::begin(CONSTRAINTS), std::end(CONSTRAINTS), sub->ClassID()) !=
                       std::end(CONSTRAINTS))
            return true;
    }
    return false;
}

Control* KeyableEntry(Control* list) {
    // A controller that is no list has no such interface, and a negative active index means that
    // no entry is chosen; both lead to null.
    auto* entries =
        list ? static_cast<IListControl*>(list->GetInterface(IListControl::INTERFACE_ID)) : nullptr;
    auto* entry = entries && entries->Active() >= 0 ? dynamic_cast<Control*>(list->SubAnim(entries->Active()))
                                                    : nullptr;
    return entry && entry->IsKeyable() ? entry : nullptr;
}

bool FindSubAnimOfClass(Control* list, const Class_ID& id) {
    for (int i = 0; list && i < list->NumSubs(); ++i) {
        Animatable* sub = list->SubAnim(i);
        if (!sub || !(sub->ClassID() == id)) continue;
        // The first match wins. True is returned even if the track offers no list interface,
        // though no entry is made active then.
        if (auto* entries = static_cast<IListControl*>(list->GetInterface(IListControl::INTERFACE_ID)))
            entries->SetActive(i);
        return true;
    }
    return false;
}

namespace {

void DeleteAllKeys(Animatable* track) {
    if (!track) return;
    // A sub-track that is no Control has no keys to delete here, but the walk still goes on below
    // it.
    if (auto* control = dynamic_cast<Control*>(track)) control->DeleteKeys(KEYS_ALL);
    for (int i = 0; i < track->NumSubs(); ++i) DeleteAllKeys(track->SubAnim(i));
}

}  // namespace

void ClearListControllerKeys(Control* list) {
    for (int i = 0; list && i < list->NumSubs(); ++i) DeleteAllKeys(list->SubAnim(i));
}

Interval GetAnimTimeRangeRecursive(Animatable* track) {
    if (!track) return {};
    Interval range = track->GetTimeRange(Animatable::RANGE_ALL_KEYS);
    for (int i = 0; i < track->NumSubs(); ++i) {
        Animatable* sub = track->SubAnim(i);
        // Branches that report no animation are left out, so their ranges do not widen the result.
        if (sub && sub->IsAnimated()) range += GetAnimTimeRangeRecursive(sub);
    }
    return range;
}

Interval GetNodeTransformTimeRange(INode* node) {
    Interval range;
    // The step to the parent stands in the loop's head, so each continue below still moves up the
    // chain.
    for (; node && !node->IsRoot(); node = node->Parent()) {
        Control* transform = node->Controller();
        if (!transform) continue;
        for (Control* control :
             {transform, transform->PositionPart(), transform->RotationPart(), transform->ScalePart()}) {
            if (control) range += control->GetTimeRange(Animatable::RANGE_ALL_KEYS);
        }
        if (!transform->IsKeyable()) continue;
        Tab<int> times;
        transform->KeyTimes(times, Interval::AllTime(), 7);
        // The first and last times are taken as the ends, which relies on KeyTimes giving them in
        // order.
        if (times.Count() > 0) range += Interval(times[0], times[times.Count() - 1]);
        // A centre of mass answers for the track that is chosen alone.
        for (KavSlaveControl* track : CollectNodeTracks(node))
            if (const int keys = track->NumKeys())
                range += Interval(track->GetKeyTime(0), track->GetKeyTime(keys - 1));
    }
    return range;
}

// The times are searched within the range, but the numbers count in the whole track. With keys at
// 0, 100, 200 and 300 and a range from 100 to 200, first is 1 and last is 2. Both being 0 can also
// mean that only the first key lies in the range.
void GetFirstLastKeyTimes(Control& track, const Interval& range, int& first, int& last) {
    Tab<int> times;
    track.KeyTimes(times, range, 0);
    first = times.Count() > 0 ? track.KeyIndex(times[0]) : 0;
    last = times.Count() > 0 ? track.KeyIndex(times[times.Count() - 1]) : 0;
}

std::vector<int> CollectSubAnimKeyFrames(Control* list) {
    constexpr int FREE_SLOTS = 2;
    std::vector<int> frames;
    const Interval range = GetAnimTimeRangeRecursive(list);
    for (int i = 0; list && i < list->NumSubs() - FREE_SLOTS; ++i) {
        auto* entry = dynamic_cast<Control*>(list->SubAnim(i));
        if (!entry || !entry->IsKeyable()) continue;
        Tab<int> times;
        entry->KeyTimes(times, range, 0);
        for (int t : times) {
            // Rounds down to whole frames counted from the start of the range, not from time 0.
            // With a start of 50 and 160 ticks per frame, a key at 400 gives 400 - 350 % 160 =
            // 370, which is two frames after the start. The check before it keeps the difference
            // from being negative.
            if (range.InInterval(t)) frames.push_back(t - (t - range.Start()) % GetTicksPerFrame());
        }
    }
    // Keys of several entries can fall on one frame, and unique drops only neighbours that are
    // equal, so sorting has to come first.
    std::sort(frames.begin(), frames.end());
    frames.erase(std::unique(frames.begin(), frames.end()), frames.end());
    return frames;
}

void MergeSortedTimes(std::vector<int>& times, const std::vector<int>& added) {
    // The union needs a list of its own, as set_union may not write over its inputs. {0, 160} and
    // {160, 320} give {0, 160, 320}.
    std::vector<int> merged;
    std::set_union(times.begin(), times.end(), added.begin(), added.end(), std::back_inserter(merged));
    times = std::move(merged);
}

std::vector<INode*> TabSubtractOrdered(const std::vector<INode*>& earlier, const std::vector<INode*>& later) {
    // Nodes are compared by address and never dereferenced. One that stands twice in the later
    // list alone is also returned twice.
    const std::unordered_set<INode*> known(earlier.begin(), earlier.end());
    std::vector<INode*> added;
    std::copy_if(later.begin(), later.end(), std::back_inserter(added),
                 [&known](INode* node) { return !known.contains(node); });
    return added;
}

}  // namespace kavel
