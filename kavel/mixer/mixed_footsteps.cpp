/*
 * Works out how far a leg keeps to footsteps at a given time of the mix. A clip counts as 1 or 0,
 * a transition lies between its two clips, and the tracks that move the leg are blended over one
 * another by weight, in the order in which the mixer walks them.
 */
#include "kavel/mixer/mixed_footsteps.h"

#include <cmath>

#include "kavel/mixer/clip.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/track.h"
#include "kavel/mixer/trackgroup.h"
#include "kavel/plugin/transforms/limbs_in_place.h"

namespace kavel {

float GetWeightOnFootsteps(const Mixer& mixer, int leg, int t) {
    float on = 0;
    bool isPosed = false;  // what nothing below moves has nothing to blend with
    const auto isOn = [leg](MXclip& clip, const SourceTime& at) {
        return KeepsToFootsteps(clip.Motion(), leg, at.time) ? 1.0f : 0.0f;
    };
    // Until a track has set isPosed, next counts in full; after that, 1 followed by 0 at weight
    // 0.25 gives 0.75.
    const auto add = [&](float next, float weight) { on = std::lerp(on, next, isPosed ? weight : 1); };
    t = mixer.GetShownTime(t);
    mixer.ForEachPlayedTrack([&](const MXtrackgroup& group, const MXtrack& track) {
        if (!group.filter.Get(leg)) return;
        if (track.tracktype == kTransitionTrack && track.transitions.size() > 1) {
            const TransitionState at = track.GetTransitionStateAtTime(t);
            if (!at.from || !at.from->IsPlayable() || !at.to->IsPlayable()) return;
            add(std::lerp(isOn(*at.from, at.fromTime), isOn(*at.to, at.toTime), at.weight),
                track.weightCurve.GetWeightAtTime(t));
        } else {
            track.ForEachLayeredClip(t, [&](MXclip& clip, const SourceTime& at, float weight) {
                add(isOn(clip, at), weight);
            });
        }
        isPosed = true;
    });
    return on;
}

}  // namespace kavel
