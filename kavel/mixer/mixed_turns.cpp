// How far bodies of a mix turn away from what lies below them.
#include <algorithm>

#include "kavel/engine/clips/path_steps.h"
#include "kavel/engine/clips/whole_turns.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/mixer/mixer.h"

namespace kavel {
namespace {

bool IsBlended(const MXtrack& track) {
    if (track.tracktype == kTransitionTrack && track.transitions.size() > 1)
        return track.weightCurve.Blends();
    bool isBlended = false;
    track.ForEachClip([&](const MXclip& clip) { isBlended = isBlended || clip.weightCurve.Blends(); });
    return isBlended;
}

}  // namespace

// Of what the track shows: the one below isn't known here.
std::optional<BlendedTurn> Mixer::GetBodyTurn(int t, const MXtrackgroup& trackgroup, const MXtrack& track) {
    const auto turnOf = [&](const MXclip& clip, int time) {
        SkeletonRecord& motion = clip.Motion();
        const bool isKeyed = HasOtherLayers(motion) || !motion.turnKeys.records.empty();
        return isKeyed ? GetTurnOnPath({&motion, time}) : restOfClips->turnCurrent.rotation;
    };
    std::optional<BlendedTurn> body;
    if (track.tracktype != kTransitionTrack || track.transitions.size() <= 1) {
        track.ForEachLayeredClip(t, [&](const MXclip& clip, const SourceTime& at, float weight) {
            body = {{}, turnOf(clip, at.time), weight};
        });
        return body;
    }
    const TransitionState at = track.GetTransitionStateAtTime(t);
    if (!at.from || !at.from->IsPlayable() || !at.to->IsPlayable()) return body;
    body.emplace().weight = track.weightCurve.GetWeightAtTime(t);
    if (trackgroup.filter.Get(part::Horizontal) && !track.path.empty()) {
        const int frame = (t - track.transitions.front().clip->globstart) / KavGetTicksPerFrame();
        body->above = track.path[std::clamp(frame, 0, int(track.path.size()) - 1)].rotation;
    } else {
        body->above =
            SlerpAligned(turnOf(*at.from, at.fromTime.time), turnOf(*at.to, at.toTime.time), at.weight);
    }
    return body;
}

void Mixer::FindWholeTurns() {
    std::vector<std::pair<const MXtrackgroup*, MXtrack*>> tracks;  // that turn the body
    std::size_t count = 0;                                         // of these, up to the last that is blended
    ForEachPlayedTrack([&](const MXtrackgroup& group, MXtrack& track) {
        track.wholeTurns.clear();
        if (!group.filter.Get(part::Turn)) return;
        tracks.emplace_back(&group, &track);
        if (tracks.size() > 1 && IsBlended(track)) count = tracks.size();
    });
    tracks.resize(count);
    Interval range;
    ComputeInterval(range, true);
    const int frame = KavGetTicksPerFrame(), first = range.Start() / frame, last = range.End() / frame;
    std::vector<Rotation> shown(count > 0 ? last + 1 - first : 0);
    for (const auto& [group, track] : tracks) {
        std::vector<std::optional<BlendedTurn>> bodies(shown.size());
        for (int k = 0; k < int(shown.size()); ++k) {
            bodies[k] =
                GetBodyTurn(std::clamp((first + k) * frame, range.Start(), range.End()), *group, *track);
            if (!bodies[k]) continue;
            bodies[k]->below = shown[k];
            if (track == tracks.front().second) bodies[k]->weight = 1;  // there is nothing below it
        }
        track->wholeTurns = kavel::FindWholeTurns(bodies, first);
        for (int k = 0; k < int(shown.size()); ++k)
            if (bodies[k]) shown[k] = BlendTurns(track->wholeTurns, float(first + k), *bodies[k]);
    }
}

}  // namespace kavel
