// A transition track: its clips follow one another, each going over into the next.
#include "kavel/hostmixer/master_clip.h"
#include "kavel/mixer/mixer.h"

namespace kavel {
namespace {

bool HasBlendNodes(const MXclip& clip) {
    return !clip.settings.velocityBlends.empty() || !clip.settings.subBlendNodes.empty();
}

// The clip that the present transition leaves. Its settings go on acting while the next one plays alone.
const MXclip* FindSettings(const MXtrack& track, const TransitionState& state) {
    if (state.from != state.to) return state.from;
    for (std::size_t i = 1; i < track.transitions.size(); ++i)
        if (track.transitions[i].clip == state.from) return track.transitions[i - 1].clip;
    return nullptr;
}

}  // namespace

// A bake samples here: the keys of a clip say nothing about the way into the next one.
void MasterTavoClip::EvaluateTransitionTrack(int t, const Slaves& evaluated, MXtrackgroup& trackgroup,
                                             MXtrack& track, bool writeAtTime, Written& written) {
    const TransitionState state = track.GetTransitionStateAtTime(t);
    if (!state.from || !state.from->source || !state.to->source) return;
    const MXclip* const settings = FindSettings(track, state);
    Written handled(evaluated.size());
    if (settings && HasBlendNodes(*settings))
        handled = ApplyBlendNodes(t, evaluated, trackgroup, track, *settings, writeAtTime, written);

    const int fromClip = state.from->source->HostClipIndex(), toClip = state.to->source->HostClipIndex();
    TavoClip *const from = Clip(fromClip), *const to = Clip(toClip);
    for (std::size_t i = 0; i < evaluated.size(); ++i) {
        SlaveControl* const slave = evaluated[i];
        if (handled[i]) written[i] = 1;
        if (!slave || handled[i]) continue;
        if (slave->filterIndex != -1 && !trackgroup.filter.Get(slave->filterIndex)) continue;
        const int fromTrack = from ? slave->TrackInClip(fromClip) : -1;
        const int toTrack = to ? slave->TrackInClip(toClip) : -1;
        if (fromTrack < 0 && toTrack < 0) continue;
        const float weight = written[i] ? track.weightCurve.GetWeightAtTime(t) : 1;
        const TavoClip::Target target{slave->valueController.get(), t, writeAtTime, slave->HoldsAngle()};
        written[i] = 1;
        if (fromTrack < 0) {
            to->BlendTrack(target, state.toTime.time, toTrack, weight);
        } else if (toTrack < 0 || state.from == state.to) {
            from->BlendTrack(target, state.fromTime.time, fromTrack, weight);
        } else {
            from->BlendTwoTracks(target, state.fromTime.time, fromTrack, *to, state.toTime.time, toTrack,
                                 state.weight, weight);
        }
    }
}

}  // namespace kavel
