/*
 * Repairs wobbling and overstretched knees by editing the leg's keys. Each entry point calls
 * BeginKneeEdit first, which saves the undo step and yields the leg only if it can be worked on.
 * Fix then treats the surroundings of given marks, while Filter treats a stretch of keys and
 * FilterTrack passes it all time.
 */
#include "kavel/workbench/knee_filters.h"

#include <algorithm>

#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/limbs/knee_tools.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/workbench/resources.h"

namespace kavel {
namespace {

// The leg, ready to be edited; null when there is nothing to do here. That is an undo step too: who takes a
// filter back that found nothing must not lose what was done before it.
LimbRecord* BeginKneeEdit(KavSlaveControl& track) {
    SaveUndo(*track.master, 0);
    LimbRecord* leg = GetKneeLimbRecord(track);
    // With at least two keys assured here, the last index that the Fix methods compute is 1 or
    // more.
    if (!leg || !MayEditKeys(track) || track.NumKeys() < 2) return nullptr;
    if (!track.master->GetSeparateTracks(track.part)) return leg;
    TellOnPromptLine(text::KneesOfSeparateTracks);
    return nullptr;
}

}  // namespace

// ---- Wobble.

bool KneeWobbleFilter::Fix(KavSlaveControl& track, const std::vector<int>& marks) {
    LimbRecord* leg = BeginKneeEdit(track);
    if (!leg) return false;
    // The search runs over all keys again and keeps only what was marked too. A mark whose wobble
    // is gone since it was found, or no longer meets the limits, therefore changes nothing.
    std::vector<int> found = CollectKneeWobbleTimes(*leg, limits.Among(0, track.NumKeys() - 1));
    std::erase_if(found, [&marks](int t) { return std::find(marks.begin(), marks.end(), t) == marks.end(); });
    RemoveKneeWobble(*track.master->records.record, *leg, found);
    return true;
}

bool KneeWobbleFilter::Filter(KavSlaveControl& track, const Interval& range) {
    LimbRecord* leg = BeginKneeEdit(track);
    int first = 0, last = 0;
    GetFirstLastKeyTimes(track, range, first, last);
    // A single key has no motion beside it to repair. The undo step was saved above even then.
    if (!leg || first == last) return false;
    RemoveKneeWobble(*track.master->records.record, *leg,
                     CollectKneeWobbleTimes(*leg, limits.Among(first, last)));
    return true;
}

bool KneeWobbleFilter::FilterTrack(KavSlaveControl& track, bool) {
    return Filter(track, Interval::AllTime());
}

// ---- Extension.

bool KneeExtensionFilter::Fix(KavSlaveControl& track, const std::vector<int>& marks) {
    LimbRecord* leg = BeginKneeEdit(track);
    if (!leg) return false;
    const int lastKey = track.NumKeys() - 1;
    const SharedList<Key>& keys = leg->keys.track->keys;
    // Starting at the last key, this doesn't limit the first stretch. With keys 0 to 11, a mark on
    // key 4 has neighbours 3 and 5 and takes one more on each side: 2 to 6. A next mark on key 9
    // would take 7 to 11, but starts at 6, where the first one ended, so no gap is left between
    // them. This joining needs marks in ascending order.
    int reached = lastKey;  // the stretches of keys around the marks join
    for (const int t : marks) {
        const int before = int(std::ranges::lower_bound(keys, t, {}, &Key::time) - keys.begin()) - 1;
        const int after = int(std::ranges::upper_bound(keys, t, {}, &Key::time) - keys.begin());
        const int to = std::min(after + 1, lastKey);
        const int from = std::min({std::max(before - 1, 0), reached, to});
        reached = to;
        FixKneeExtension(*track.master->records.record, *leg, from, to, limits.kneeAngle * kRadiansPerDegree);
    }
    return true;
}

bool KneeExtensionFilter::Filter(KavSlaveControl& track, const Interval& range) {
    LimbRecord* leg = BeginKneeEdit(track);
    int first = 0, last = 0;
    GetFirstLastKeyTimes(track, range, first, last);
    if (!leg || first == last) return false;
    FixKneeExtension(*track.master->records.record, *leg, first, last, limits.kneeAngle * kRadiansPerDegree);
    return true;
}

bool KneeExtensionFilter::FilterTrack(KavSlaveControl& track, bool) {
    return Filter(track, Interval::AllTime());
}

}  // namespace kavel
