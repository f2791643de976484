// A transition track: its clips follow one another, each going over into the next.
#include <algorithm>

#include "kavel/hostmixer/master_clip.h"
#include "kavel/hostmixer/velocity_blending.h"
#include "kavel/mixer/mixer.h"

namespace kavel {

namespace {

// When a clip of the track plays, with the transitions into it and out of it.
ClipSpan GetPlayedSpan(const MXtrack& track, std::size_t i) {
    MXclip& clip = *track.transitions[i].clip;
    ClipSpan span = {clip.globstart, clip.globend};
    if (i > 0) span.start = ClipTransitionTimes(*track.transitions[i - 1].clip, clip).start;
    if (i + 1 < track.transitions.size()) {
        const ClipTransitionTimes out(clip, *track.transitions[i + 1].clip);
        span.end = out.start + out.length;
    }
    return span;
}

// What a clip of the master plays of a slave's track at a time of its source.
struct PlayedTrack {
    int clip = -1;
    int time = 0;
    int track = -1;
    explicit operator bool() const { return track >= 0; }
};
PlayedTrack PlayTrack(const SlaveControl& slave, const MXclip& clip, int time) {
    const int source = clip.source ? clip.source->HostClipIndex() : -1;
    return {source, time, source >= 0 ? slave.TrackInClip(source) : -1};
}

// A track that a clip lacks stays as the last clip before has left it, or else may wait for the next one.
PlayedTrack FindHeldTrack(const MXtrack& track, const SlaveControl& slave, const MXclip& lacking,
                          bool mayWait) {
    PlayedTrack held;
    bool isBehind = false;
    for (std::size_t i = 0; i < track.transitions.size(); ++i) {
        const MXclip& clip = *track.transitions[i].clip;
        isBehind = isBehind || &clip == &lacking;
        if (isBehind && (held || !mayWait)) break;
        if (!PlayTrack(slave, clip, 0)) continue;
        const ClipSpan span = GetPlayedSpan(track, i);
        const TransitionState edge = track.GetTransitionStateAtTime(isBehind ? span.start : span.end);
        held = PlayTrack(slave, clip, (edge.to == &clip ? edge.toTime : edge.fromTime).time);
    }
    return held;
}

}  // namespace

// A bake samples here: the keys of a clip say nothing about the way into the next one.
void MasterTavoClip::EvaluateTransitionTrack(int t, const Slaves& evaluated, MXtrackgroup& trackgroup,
                                             MXtrack& track, bool writeAtTime, Written& written) {
    const TransitionState state = track.GetTransitionStateAtTime(t);
    if (!state.from || !state.from->source || !state.to->source) return;
    const int fromClip = state.from->source->HostClipIndex(), toClip = state.to->source->HostClipIndex();

    // Nodes that go over in a way of their own.
    struct Blended {
        const BlendNode* node;
        NodePlace place;
        float angles[3];
    };
    std::vector<Blended> blended;
    TransitionBlending blending(*this, track);
    if (const MXclip* const clip = FindSettingsClip(track, state)) {
        for (const int index : blending.NodesAt(state)) {
            const std::optional<NodePlace> place = blending.PlaceAt(index, t);
            if (!place) continue;
            Blended& entry = blended.emplace_back(blending.NodeAt(index, *clip), *place);
            const BlendNode::Pair plain =
                entry.node->PlaceIn({fromClip, state.fromTime.time}, {toClip, state.toTime.time});
            for (int i = 0; i < 3; ++i)
                entry.angles[i] = BlendAngle(plain.fromAngles[i], plain.toAngles[i], state.weight, false);
        }
    }

    for (std::size_t i = 0; i < evaluated.size(); ++i) {
        SlaveControl* const slave = evaluated[i];
        if (!slave) continue;
        const int filterIndex = slave->PresentFilterIndex();
        if (filterIndex != -1 && !trackgroup.filter.Get(filterIndex)) continue;
        PlayedTrack from = PlayTrack(*slave, *state.from, state.fromTime.time);
        const PlayedTrack to = PlayTrack(*slave, *state.to, state.toTime.time);
        if (!from && !written[i] && !IsOfRig()) from = FindHeldTrack(track, *slave, *state.from, !to);
        if (!from && !to) continue;
        const float weight = written[i] ? track.weightCurve.GetWeightAtTime(t) : 1;
        const TavoClip::Target target{slave->valueController.get(), t, writeAtTime, slave->HoldsAngle()};
        written[i] = 1;
        const auto own = std::find_if(blended.begin(), blended.end(),
                                      [&](const Blended& entry) { return entry.node->Has(*slave); });
        if (own != blended.end()) {
            target.Mix(own->node->ValueFor(*slave, own->place, own->angles), weight);
        } else if (IsOfRig() && !(from && to)) {  // whose pose has nothing added in a clip that lacks it
            const auto valueIn = [&](const PlayedTrack& played) {
                Control* const source = played ? Clip(played.clip)->Track(played.track) : nullptr;
                return source ? ReadController(*source, played.time) : slave->restValue;
            };
            target.Mix(Blend(valueIn(from), valueIn(to), state.weight, target.wrapAngles), weight);
        } else if (!from) {
            Clip(to.clip)->BlendTrack(target, to.time, to.track, weight);
        } else if (!to || state.from == state.to) {
            Clip(from.clip)->BlendTrack(target, from.time, from.track, weight);
        } else {
            Clip(from.clip)->BlendTwoTracks(target, from.time, from.track, *Clip(to.clip), to.time, to.track,
                                            state.weight, weight);
        }
    }
}

}  // namespace kavel
