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

// Where a track that the present clips don't have begins in its next one, or was left by its last one.
struct HeldTrack {
    int clip = -1;
    int time = 0;  // of the source
};
HeldTrack FindHeldTrack(const MXtrack& track, const SlaveControl& slave, int t) {
    HeldTrack held;
    for (std::size_t i = 0; i < track.transitions.size(); ++i) {
        const MXclip& clip = *track.transitions[i].clip;
        if (!clip.source || slave.TrackInClip(clip.source->HostClipIndex()) < 0) continue;
        const ClipSpan span = GetPlayedSpan(track, i);
        const TransitionState edge = track.GetTransitionStateAtTime(t < span.start ? span.start : span.end);
        held = {clip.source->HostClipIndex(), (edge.to == &clip ? edge.toTime : edge.fromTime).time};
        if (t < span.start) break;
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
    TavoClip *const from = Clip(fromClip), *const to = Clip(toClip);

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
        const int fromTrack = from ? slave->TrackInClip(fromClip) : -1;
        const int toTrack = to ? slave->TrackInClip(toClip) : -1;
        const HeldTrack held = fromTrack < 0 && toTrack < 0 && !written[i] ? FindHeldTrack(track, *slave, t) : HeldTrack();
        if (fromTrack < 0 && toTrack < 0 && held.clip < 0) continue;
        const float weight = written[i] ? track.weightCurve.GetWeightAtTime(t) : 1;
        const TavoClip::Target target{slave->valueController.get(), t, writeAtTime, slave->HoldsAngle()};
        written[i] = 1;
        const auto own = std::find_if(blended.begin(), blended.end(),
                                      [&](const Blended& entry) { return entry.node->Has(*slave); });
        if (own != blended.end()) {
            target.Mix(own->node->ValueFor(*slave, own->place, own->angles), weight);
        } else if (held.clip >= 0) {
            Clip(held.clip)->BlendTrack(target, held.time, slave->TrackInClip(held.clip), weight);
        } else if (fromTrack < 0) {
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
