// Walks over what the mixer editor shows.
#pragma once

#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/picking.h"

namespace kavel {

template <class Action>
void ForEachTrack(const MixerMain& editor, Action action) {
    editor.ForEachMixer([&](BaseMixer& mixer) {
        for (const auto& group : mixer.trackgroups)
            for (const auto& track : group->tracks) action(mixer, *group, *track);
    });
}

// Without those of collapsed mixers and trackgroups.
template <class Action>
void ForEachShownTrack(const MixerMain& editor, Action action) {
    ForEachTrack(editor, [&](BaseMixer& mixer, MXtrackgroup& group, MXtrack& track) {
        if (!mixer.minimized && !group.minimized) action(mixer, group, track);
    });
}

template <class Action>
void ForEachRow(MXtrack& track, Action action) {
    action(track.rowA);
    if (track.tracktype == kTransitionTrack) action(track.rowB);
}

// The weight curves whose keys are shown for editing. Trackgroup and track are null for the balance of a
// mixer, the clip for the curve of a track.
struct ShownCurve {
    WeightCurve& curve;
    CurvePlace place;
    BaseMixer& mixer;
    MXtrackgroup* trackgroup;
    MXtrack* track;
    MXclip* clip;
};
template <class Action>
void ForEachShownCurve(BaseMixer& mixer, Action action) {
    for (const auto& group : mixer.trackgroups) {
        for (const auto& track : group->tracks) {
            if (!track->weightMode) continue;
            ForEachWeightCurve(*track, [&](WeightCurve& curve, MXclip* clip) {
                action(
                    ShownCurve{curve, PlaceOfWeights(*track, clip), mixer, group.get(), track.get(), clip});
            });
        }
    }
    const BaseMixer::Heights& heights = mixer.heights;
    if (mixer.weightMode)
        action(ShownCurve{mixer.balanceWeightCurve,
                          {heights.balanceRowBottom, heights.balanceRowTop, 0},
                          mixer,
                          nullptr,
                          nullptr,
                          nullptr});
}

}  // namespace kavel
