/*
 * Takes footsteps that are inactive and carry no leg key out of the record for a while.
 * GetKeyedFootsteps filters a copy, TakeOut swaps that in and keeps the full track in all, and
 * PutBack swaps it back with the placements and measures that the reduced one has by then.
 */
#include "kavel/engine/rig/keyed_footsteps.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

FootprintTrack GetKeyedFootsteps(const SkeletonRecord& record) {
    FootprintTrack track = record.footsteps;
    const auto isKeyed = [&](int i) {
        const LimbKeyList& keys = record.legs[int(track.sides[i])].keys;
        const StepEntry& step = track.EntryOf(i);
        for (size_t k = 0; k < keys.records.size(); ++k) {
            const int time = keys.track->keys[k].time;
            // Both edges count, so a lift-off key right at the end still holds its footstep.
            if (step.start <= time && time <= step.End() && keys.records[k].footstepPhase < InAir)
                return true;
        }
        return false;
    };
    // From the back, so that a deletion doesn't shift the indices still to come.
    for (int i = track.count - 1; i >= 0; --i)
        if (!track.activeSteps.Test(i) && !isKeyed(i)) track.DeleteStep(i);
    track.Rebuild();
    return track;
}

WithoutNewFootsteps::WithoutNewFootsteps(SkeletonRecord& record) : record(record) {
    TakeOut();
}

WithoutNewFootsteps::~WithoutNewFootsteps() {
    PutBack();
}

void WithoutNewFootsteps::TakeOut() {
    if (!record.footsteps.HasInactiveFootsteps()) return;
    FootprintTrack keyed = GetKeyedFootsteps(record);
    if (keyed.count == 0) return;
    // Who stood at the end of the motion stands until the new ones begin.
    for (int side = 0; side < 2; ++side) {
        if (keyed.sideLists[side].empty()) continue;
        StepEntry& last = keyed.sideLists[side].back();
        const int end = record.legs[side].keys.track->GetLastKeyTime();
        // A step from 320 that lasts 960, with the last key at 800, is cut to 480. The check keeps
        // the duration above zero.
        if (end > last.start) last.duration = std::min(last.duration, end - last.start);
    }
    all = std::make_unique<FootprintTrack>(std::exchange(record.footsteps, std::move(keyed)));
}

void WithoutNewFootsteps::PutBack() {
    if (!all) return;
    const FootprintTrack keyed = std::exchange(record.footsteps, std::move(*all));
    all.reset();
    FootprintTrack& track = record.footsteps;
    // k waits until the side and start of its footstep turn up, so both tracks must have the kept
    // footsteps in the same order and with the same starts.
    for (int i = 0, k = 0; i < track.count && k < keyed.count; ++i) {
        if (track.sides[i] != keyed.sides[k] || track.EntryOf(i).start != keyed.EntryOf(k).start) continue;
        track.positions[i] = keyed.positions[k];
        track.headings[i] = keyed.headings[k];
        track.matrices[i] = keyed.matrices[k];
        ++k;
    }
    CopyMeasures(track, keyed);
    track.allFreeForm = keyed.allFreeForm;
    track.StoreEndTime(record);
}

}  // namespace kavel
