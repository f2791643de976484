// How far bodies of a mix turn away from what lies below them.
#include <algorithm>
#include <climits>
#include <iterator>

#include "kavel/engine/clips/path_steps.h"
#include "kavel/engine/clips/whole_turns.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/mixer/mixer.h"

namespace kavel {
namespace {

// With a single entry there is nothing to pass between, so such a track is treated by its clips,
// like a layer track.
bool HasTransitions(const MXtrack& track) {
    return track.tracktype == kTransitionTrack && track.transitions.size() > 1;
}

// For transitions the track's own curve decides; otherwise one clip whose curve blends is enough.
bool IsBlended(const MXtrack& track) {
    if (HasTransitions(track)) return track.weightCurve.Blends();
    bool isBlended = false;
    track.ForEachClip([&](const MXclip& clip) { isBlended = isBlended || clip.weightCurve.Blends(); });
    return isBlended;
}

}  // namespace

// What turns the body over what lies below: the transitions of a track, or clips that follow each other.
struct Mixer::BodyLayer {
    const MXtrackgroup* trackgroup;
    MXtrack* track;
    std::vector<MXclip*> clips = {};  // none: transitions
};

// Gathers clips that follow each other into one layer and opens a new one where a clip begins
// before the furthest end so far. Clips at 0 to 100, 50 to 80 and 90 to 120 give three layers, as
// the end stays at 100 after the second; one that starts at 120 would join the third.
std::vector<Mixer::BodyLayer> Mixer::GetBodyLayers(const MXtrackgroup& trackgroup, MXtrack& track) {
    if (HasTransitions(track)) return {{&trackgroup, &track}};
    std::vector<BodyLayer> layers;
    int end = INT_MIN;
    track.ForEachClip([&](MXclip& clip) {  // one may lie over others of its track
        if (layers.empty() || clip.globstart < end) layers.push_back({&trackgroup, &track});
        end = std::max(end, clip.globend);
        layers.back().clips.push_back(&clip);
    });
    return layers;
}

// Of what the layer shows: the one below isn't known here.
std::optional<BlendedTurn> Mixer::GetBodyTurn(int t, const BodyLayer& layer) {
    // A motion without turn keys or other layers takes its turn from restOfClips, which has to
    // exist before this is called.
    const auto turnOf = [&](const MXclip& clip, int time) {
        SkeletonRecord& motion = clip.Motion();
        const bool isKeyed = HasOtherLayers(motion) || !motion.turnKeys.records.empty();
        return isKeyed ? GetTurnOnPath({&motion, time}) : restOfClips->turnCurrent.rotation;
    };
    const MXtrack& track = *layer.track;
    std::optional<BlendedTurn> body;
    if (!layer.clips.empty()) {
        track.ForEachLayeredClip(t, [&](MXclip& clip, const SourceTime& at, float weight) {
            // The walk also visits clips of the track's other layers, which are passed over here.
            // No result means that the layer shows nothing at this time.
            if (std::ranges::count(layer.clips, &clip)) body = {{}, turnOf(clip, at.time), weight};
        });
        return body;
    }
    const TransitionState at = track.GetTransitionStateAtTime(t);
    if (!at.from || !at.from->IsPlayable() || !at.to->IsPlayable()) return body;
    body.emplace().weight = track.weightCurve.GetWeightAtTime(t);
    if (layer.trackgroup->filter.Get(part::Horizontal) && !track.path.empty()) {
        // The path has one entry per frame from the start of the first transition's clip. At 160
        // ticks a frame, a time 400 ticks after it reads entry 2; times outside the path read its
        // nearest end.
        const int frame = (t - track.transitions.front().clip->globstart) / KavGetTicksPerFrame();
        body->above = track.path[std::clamp(frame, 0, int(track.path.size()) - 1)].rotation;
    } else {
        body->above =
            SlerpAligned(turnOf(*at.from, at.fromTime.time), turnOf(*at.to, at.toTime.time), at.weight);
    }
    return body;
}

// Works upwards through the layers: each is sampled at every frame of the mix, gets its whole
// turns against what shows below it, and is then blended into what the next one sees below.
void Mixer::FindWholeTurns() {
    std::vector<BodyLayer> layers;
    std::size_t count = 0;  // of these, up to the last that is blended
    ForEachPlayedTrack([&](const MXtrackgroup& group, MXtrack& track) {
        // Cleared before the filter is asked, so that a played track which no longer drives the
        // turn keeps no former result.
        track.wholeTurns = nullptr;
        track.ForEachClip([](MXclip& clip) { clip.wholeTurns = nullptr; });
        if (!group.filter.Get(part::Turn)) return;
        std::ranges::move(GetBodyLayers(group, track), std::back_inserter(layers));
        // If tracks bring the total to 1, 3 and 4 layers and only the second is blended, count is
        // 3 and the fourth layer is dropped. A lone layer leaves it at 0, and nothing is sampled.
        if (layers.size() > 1 && IsBlended(track)) count = layers.size();
    });
    layers.resize(count, {nullptr, nullptr});
    Interval range;
    ComputeInterval(range, true);
    const int frame = KavGetTicksPerFrame(), first = range.Start() / frame, last = range.End() / frame;
    std::vector<Rotation> shown(count > 0 ? last + 1 - first : 0);
    for (const BodyLayer& layer : layers) {
        std::vector<std::optional<BlendedTurn>> bodies(shown.size());
        for (int k = 0; k < int(shown.size()); ++k) {
            // The division above rounds down to a whole frame: a range from 250 to 800 at 160
            // ticks a frame begins with frame 1, at 160, which is sampled at 250 instead.
            bodies[k] = GetBodyTurn(std::clamp((first + k) * frame, range.Start(), range.End()), layer);
            if (!bodies[k]) continue;
            bodies[k]->below = shown[k];
            if (layer.track == layers.front().track) bodies[k]->weight = 1;  // there is nothing below it
        }
        const auto turns =
            std::make_shared<const std::vector<WholeTurn>>(kavel::FindWholeTurns(bodies, first));
        if (layer.clips.empty()) layer.track->wholeTurns = turns;
        for (MXclip* clip : layer.clips) clip->wholeTurns = turns;
        // Where the layer has no turn, what shows from below stays for the layers above.
        for (int k = 0; k < int(shown.size()); ++k)
            if (bodies[k]) shown[k] = BlendTurns(*turns, float(first + k), *bodies[k]);
    }
}

}  // namespace kavel
