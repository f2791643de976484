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
float GetHoldOfKeys(const LimbRecord& limb, int time) {
    const auto& keys = limb.keys.records;
    if (keys.empty()) return 0;
    const auto holdOf = [&keys](std::size_t key) { return HoldsPlace(keys[key]) ? keys[key].ikBlend : 0; };
    const std::size_t key = std::size_t(limb.keys.track->FindKeyAtOrBeforeTime(time));
    return std::lerp(holdOf(key), holdOf(std::min(key + 1, keys.size() - 1)),
                     float(limb.keys.track->GetEasedKeyParameter(time, false)));
}

float GetHoldOfMotion(SkeletonRecord& motion, int part, int time) {
    if (KeepsToFootsteps(motion, part, time)) return 1;
    float hold = 0;
    for (const SkeletonRecord& layer : LayersOf(motion)) {
        const LimbRecord& limb = *GetLimbRecordOfPart(layer, part);
        if (&layer == &motion || limb.retargetState) hold = std::max(hold, GetHoldOfKeys(limb, time));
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
    const auto add = [&](float next, float weight) { hold = std::lerp(hold, next, isPosed ? weight : 1); };
    t = mixer.GetShownTime(t);
    mixer.ForEachPlayedTrack([&](const MXtrackgroup& group, const MXtrack& track) {
        if (!group.filter.Get(part)) return;
        if (track.tracktype == kTransitionTrack && track.transitions.size() > 1) {
            const TransitionState at = track.GetTransitionStateAtTime(t);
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
