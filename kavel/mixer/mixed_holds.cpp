/*
 * Works out, for a body part at a time, how firmly the mix keeps a limb in place, as a share from
 * 0 to 1. The played tracks are walked from the lowest up, and the hold of each is blended over
 * what has been gathered so far. The hold within one motion is full on its footsteps, and
 * otherwise the strongest that the limb's keys give in its layers.
 */
#include "kavel/mixer/mixed_holds.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/mixer/clip.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/track.h"
#include "kavel/mixer/trackgroup.h"
#include "kavel/plugin/transforms/limbs_in_place.h"

namespace kavel {

namespace {

// On its way to a key that holds it, and from there, a limb is held by and by: extra tracks would make it jump.
float GetHoldOfKeys(const SkeletonRecord& layer, int part, int time) {
    const LimbKeyList& list = GetLimbRecordOfPart(layer, part)->keys;
    if (list.records.empty()) return 0;
    // The fraction runs from the first key to the second: with a hold of 1 at the first, 0 at the
    // second and a fraction of 0.25, the result is 0.75.
    const KeySegment at = list.track->GetLinkTrackSegmentForMask(time, GetLimbLinkTracks(layer, part));
    const auto holdOf = [&list](int key) {
        const LimbKeyRecord& record = list.records[std::size_t(key)];
        return HoldsPlace(record) ? record.ikBlend : 0;
    };
    return std::lerp(holdOf(at.first), holdOf(at.second), at.fraction);
}

float GetHoldOfMotion(SkeletonRecord& motion, int part, int time) {
    if (KeepsToFootsteps(motion, part, time)) return 1;
    float hold = 0;
    for (const SkeletonRecord& layer : LayersOf(motion)) {
        const LimbRecord& limb = *GetLimbRecordOfPart(layer, part);
        // The motion's own keys count in any case, those of other layers only where the limb has a
        // retarget state there.
        if (&layer == &motion || limb.retargetState) hold = std::max(hold, GetHoldOfKeys(layer, part, time));
    }
    return hold;
}

}  // namespace

float GetHoldOfMix(const Mixer& mixer, int part, int t, float unposed) {
    float hold = unposed;
    bool isPosed = false;  // what nothing below moves has nothing to blend with
    const auto holdOf = [part](MXclip& clip, const SourceTime& at) {
        return GetHoldOfMotion(clip.Motion(), part, at.time);
    };
    // Until a track has posed the part, a new hold replaces the former one whole, whatever its
    // weight: unposed must not shine through.
    const auto add = [&](float next, float weight) { hold = std::lerp(hold, next, isPosed ? weight : 1); };
    t = mixer.GetShownTime(t);
    mixer.ForEachPlayedTrack([&](const MXtrackgroup& group, const MXtrack& track) {
        if (!group.filter.Get(part)) return;
        if (track.tracktype == kTransitionTrack && track.transitions.size() > 1) {
            const TransitionState at = track.GetTransitionStateAtTime(t);
            // Leaving here keeps isPosed as it was, so the next track may still count as the
            // lowest.
            if (!at.from || !at.from->IsPlayable() || !at.to->IsPlayable()) return;
            add(std::lerp(holdOf(*at.from, at.fromTime), holdOf(*at.to, at.toTime), at.weight),
                track.weightCurve.GetWeightAtTime(t));
        } else {
            track.ForEachLayeredClip(t, [&](MXclip& clip, const SourceTime& at, float weight) {
                add(holdOf(clip, at), weight);
            });
        }
        isPosed = true;
    });
    return hold;
}

}  // namespace kavel
