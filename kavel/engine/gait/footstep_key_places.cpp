/*
 * Each key remembers a transition of the footsteps and a fraction of the way to the next one, and
 * is put back at that fraction once the transitions have moved. The order of calls carries this:
 * places are recorded against the old footsteps, the transitions are saved, the times change, and
 * only then do the keys move. Body lists share one template, while the legs are retimed on their
 * own. Snapping to whole frames runs this sequence on the keyed footsteps, then puts the full set
 * back.
 */
#include "kavel/engine/gait/footstep_key_places.h"

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <utility>
#include <vector>

#include "kavel/engine/gait/body/body_key_lists.h"
#include "kavel/engine/gait/footstep_keys.h"
#include "kavel/engine/gait/footstep_times.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/gait/legs/leg_key_timing.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/keyed_footsteps.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/own_figure.h"

namespace kavel {
namespace {

// What becomes of keys where feet land or are lifted, once several of them do so at one time. The gait makes
// those of the body's way anew.
enum class KeysOfTransitions { Merge, Stay };

// One footstepIndex looks up both the new times and the saved transitions, so the two must list
// the same transitions in the same order. A key without a transition, or with a gone one at either
// end of its interval, keeps its time.
template <typename List>
void ApplyKeyFootstepPhasesToTrack(List& list, const FootprintTrack& footsteps, const std::vector<int>& times,
                                   const RetimedFootsteps& retimed, KeysOfTransitions merged) {
    constexpr int kStride = 15 * kGaitFrame, kMuchLess = 3;
    const int count = int(times.size());
    for (int i = 0; i < list.track->GetNumKeys(); ++i) {
        const Key& key = list.track->keys[i];
        const int index = key.footstepIndex;
        if (index < 0 || index >= count) continue;
        // The last transition has no next one, so end equals start and the length is one gait
        // frame: a key at fraction 0.5 lands half a gait frame after it.
        const int start = times[index], end = times[std::min(index + 1, count - 1)];
        if (start == kGoneTransition || end == kGoneTransition) continue;
        const GaitTransition& former = footsteps.savedTransitions[index];
        const int length = kGaitFrame + end - start;
        // Under the time lock a key that is not locked to its footstep keeps its time when its
        // interval changes length. The first key and those of the last transition move all the
        // same.
        const bool stays = i > 0 && key.footstepLocked == 0 && adaptLocks[AdaptLockTime] &&
                           length != former.length && index != count - 1;
        if (stays) continue;
        // A gap that closes has no time for several poses: a hand would whirl through them. They come to lie
        // at one time, where the last one stays.
        const auto isPoseThere = [index](const Key& other) {
            return other.footstepIndex == index && other.posedBy == PosedBy::Animator;
        };
        // Only a gap without support can close: from 30 gait frames to 9 it does (9 < 15 and 27 <
        // 30), to 10 it does not, as 30 < 30 fails.
        const bool closes = former.support == 0 && length < kStride && kMuchLess * length < former.length;
        const bool isOneOfSeveral =
            closes && isPoseThere(key) && std::ranges::count_if(list.track->keys, isPoseThere) > 1;
        // In ticks of the former interval, because TimeOf is asked for a time among the saved
        // transitions. Under one tick the key counts as lying on the transition, and with Merge
        // goes exactly to its new time unless it is recorded.
        const double offset = (isOneOfSeveral ? 0.5 : double(key.footstepFraction)) * former.length;
        if (index == count - 1)
            list.track->SetKeyTime(i, start + int(length * double(key.footstepFraction) + kRoundingError));
        else if (merged == KeysOfTransitions::Merge && std::abs(offset) < 1 && !IsRecorded(*list.track, i))
            list.track->SetKeyTime(i, start);
        else
            list.track->SetKeyTime(i, retimed.TimeOf(former.time + offset));
    }
    // Keys may have passed one another, and the loop goes by index, so sorting waits until it is
    // over.
    list.PutKeysInOrder();
}

}  // namespace

void RecordKeyFootstepPhases(SkeletonRecord& record) {
    if (record.freeForm || record.footsteps.count == 0) return;
    ForEachBodyKeyList(record, [&record](auto& list) { record.footsteps.RecordKeyTransitions(*list.track); });
    RecordLegKeyTiming(record);
}

void ApplyKeyFootstepPhases(SkeletonRecord& record) {
    const std::vector<int> times = GetTransitionTimes(record.footsteps);
    const RetimedFootsteps retimed(record.footsteps);
    ForEachBodyKeyList(record, [&](auto& list) {
        using List = std::remove_reference_t<decltype(list)>;
        constexpr bool isWay =
            std::is_same_v<List, HorizontalKeyList> || std::is_same_v<List, VerticalKeyList>;
        ApplyKeyFootstepPhasesToTrack(list, record.footsteps, times, retimed,
                                      isWay ? KeysOfTransitions::Merge : KeysOfTransitions::Stay);
    });
    RetimeLegKeysToFootsteps(record);

    // Which keys flew must be noted before UpdateKeyFootstepPhases gives them their new phases,
    // and after sorting, so that k means the same key in both loops. A key that flew at 1.3 and
    // now stands is lowered to 1, one at 0.9 stays.
    SharedList<VerticalKeyRecord>& heights = record.verticalKeys.records;
    std::vector<bool> flew;
    for (int k = 0; k < int(heights.size()); ++k) flew.push_back(IsAirborneKey(record.verticalKeys, k));
    UpdateKeyFootstepPhases(record);
    // Where a foot stands now, the body is no higher than its leg.
    for (int k = 0; k < int(heights.size()); ++k)
        if (flew[k] && !IsAirborneKey(record.verticalKeys, k))
            heights.Edit(k).heightFraction = std::min(heights[k].heightFraction, 1.0f);
}

// Neither the phases stored in the keys nor their height fractions are brought up to date here,
// unlike in ApplyKeyFootstepPhases.
void TakeHeightsAlong(SkeletonRecord& record) {
    ApplyKeyFootstepPhasesToTrack(record.verticalKeys, record.footsteps, GetTransitionTimes(record.footsteps),
                                  RetimedFootsteps(record.footsteps), KeysOfTransitions::Merge);
}

void SnapFootstepsAndKeys(SkeletonRecord& record) {
    FootprintTrack& track = record.footsteps;
    if (!track.HasUnalignedTimes()) return;
    const SuspendedAdaptLocks unlocked;
    // New ones may lie in the time of poses, which know nothing of them yet.
    FootprintTrack all = track;
    // From here to the end of the retiming the record holds only the keyed footsteps, so that the
    // keys' places refer to these. They are recorded and saved before SnapTimes, while the old
    // times still exist.
    track = GetKeyedFootsteps(record);
    RecordKeyFootstepPhases(record);
    track.SaveTransitions();
    track.SnapTimes();
    // In free form or without footsteps no places were recorded above, and those in the keys may
    // be stale.
    if (!record.freeForm && track.count > 0) ApplyKeyFootstepPhases(record);
    all.SnapTimes();
    track = std::move(all);
    track.Rebuild();
    track.StoreEndTime(record);
    if (record.freeForm || track.HasInactiveFootsteps()) return;
    const OnOwnFigure own(record);
    AdaptLegKeysToFootsteps(record, 0, record.motionEndFrame);  // the body is elsewhere at their new times
}

}  // namespace kavel
