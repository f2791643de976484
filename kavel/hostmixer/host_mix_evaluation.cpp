// The value that the mix gives to each slave at a time. Tracks lie above one another in the order of the
// mixer, and each blends over what those below it gave. Nothing depends on the times that were asked before.
#include <algorithm>

#include "kavel/hostmixer/master_clip.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

bool Drives(const MXtrackgroup& trackgroup, const SlaveControl& slave) {
    const int index = slave.PresentFilterIndex();
    return index == -1 || trackgroup.filter.Get(index);
}

int ClipIndexOf(const MXclip& clip) {
    return clip.source ? clip.source->HostClipIndex() : -1;
}

// Every frame of the source is played, each at its own time, and nothing else of the row is near.
bool PlaysAlone(const MXclip& clip, const ClipRow& row) {
    const int frame = GetTicksPerFrame();
    ClipSpan whole;  // the clip's own ends may have been put on frames
    if (clip.source) clip.source->GetTimeRange(whole);
    const auto isApart = [&](const auto& other) {
        return other.get() == &clip || other->globend < clip.globstart - frame ||
               other->globstart > clip.globend + frame;
    };
    return !clip.timeWarpActive && clip.trimstart == whole.start && clip.trimend == whole.end &&
           clip.globend - clip.globstart == clip.trimend - clip.trimstart &&
           std::all_of(row.begin(), row.end(), isApart);
}

bool IsWhole(const WeightCurve& curve) {
    const auto isWhole = [](const WeightKey& key) { return key.weight >= 1; };
    return curve.keys.empty() ? curve.defaultWeight >= 1
                              : std::all_of(curve.keys.begin(), curve.keys.end(), isWhole);
}

}  // namespace

// One time, and what has been done for it.
struct MasterTavoClip::Evaluation {
    int t;
    const Slaves& slaves;
    bool writeAtTime;
    Written written = {};  // by slave

    TavoClip::Target TargetOf(SlaveControl& slave) const {
        return {slave.valueController.get(), t, writeAtTime, slave.HoldsAngle()};
    }
    void Rest(size_t i) const {
        const TavoClip::Target target = TargetOf(*slaves[i]);
        if (target.controller) WriteController(*target.controller, target.Time(), slaves[i]->restValue);
    }
};

bool MasterTavoClip::HasCached(int t) const {
    return cacheValid && t == cacheTime && cacheFrame == GetTicksPerFrame();
}

void MasterTavoClip::EvaluateAt(int t) {
    if (HasCached(t)) return;
    EvaluateSlaves(t, slaves, false);
    if (mixer && !IsOfRig()) mixer->SetUpToDate();
}

void MasterTavoClip::EvaluateFor(SlaveControl& slave, int t) {
    if (!IsOfRig()) return EvaluateAt(t);
    EvaluateSlaves(t, {&slave}, false);
    cacheValid = false;
}

bool MasterTavoClip::IsShown() const {
    const auto* const rig = dynamic_cast<const Mixer*>(mixer);
    return !rig || (rig->master && rig->master->modes.mixerMode);
}

bool MasterTavoClip::IsOfRig() const {
    return dynamic_cast<const Mixer*>(mixer) != nullptr;
}

void MasterTavoClip::EvaluateSlaves(int t, const Slaves& evaluated, bool writeAtTime) {
    if (evaluated.empty() || !mixer || (HasCached(t) && !soloClipMode)) return;
    cacheValid = true;
    cacheTime = t;
    cacheFrame = GetTicksPerFrame();
    const SuspendedHold noUndo;
    const AnimateScope keys(writeAtTime);
    Evaluation evaluation{t, evaluated, writeAtTime};
    if (soloClipMode) {
        for (SlaveControl* slave : evaluated) {
            const int track = slave && Clip(soloClipIndex) ? slave->TrackInClip(soloClipIndex) : -1;
            if (track >= 0) Clip(soloClipIndex)->BlendTrack(evaluation.TargetOf(*slave), t, track, 1);
        }
        return;
    }

    evaluation.t = mixer->GetShownTime(t);
    evaluation.written.assign(evaluated.size(), 0);
    const bool isChanged = mixer->IsStale();
    mixer->ForEachPlayedTrack([&](MXtrackgroup& group, MXtrack& track) {
        const bool isTransition = track.tracktype == kTransitionTrack;
        if (isTransition && isChanged) track.FindTransitions(false, true);
        if (!isTransition || track.transitions.size() == 1) {
            const bool isFirst =
                &group == mixer->trackgroups.front().get() && &track == group.tracks.front().get();
            return EvaluateLayerTrack(evaluation, group, track, isFirst);
        }
        if (isChanged) CaptureVelocityBlendValues(track);
        if (track.transitions.empty()) return;
        EvaluateTransitionTrack(evaluation.t, evaluated, group, track, writeAtTime, evaluation.written);
    });
    for (size_t i = 0; i < evaluated.size(); ++i)
        if (evaluated[i] && !evaluation.written[i] && !evaluated[i]->clipIndices.empty()) evaluation.Rest(i);
}

void MasterTavoClip::EvaluateLayerTrack(Evaluation& evaluation, const MXtrackgroup& trackgroup,
                                        const MXtrack& track, bool isFirst) {
    const int t = evaluation.t, frame = GetTicksPerFrame();
    Written& written = evaluation.written;
    const auto isDrivenByOthers = [&](const SlaveControl& slave) {  // they would blend with the keys later
        int playing = 0;
        mixer->ForEachPlayedTrack(
            [&](const MXtrackgroup& group, const MXtrack&) { playing += Drives(group, slave); });
        return playing > 1;
    };
    const auto play = [&](const MXclip& clip, int sourceTime, float weight, bool copiesKeys) {
        TavoClip* const source = Clip(ClipIndexOf(clip));
        for (size_t i = 0; source && i < evaluation.slaves.size(); ++i) {
            SlaveControl* const slave = evaluation.slaves[i];
            if (!slave || !Drives(trackgroup, *slave)) continue;
            const int sourceTrack = slave->TrackInClip(ClipIndexOf(clip));
            if (sourceTrack < 0) continue;
            const TavoClip::Target target = evaluation.TargetOf(*slave);
            // Between its own keys a curve needs no others, but for the ends.
            const bool isCopied = copiesKeys && !written[i] && !isDrivenByOthers(*slave) &&
                                  source->CopyFrameKeys(target, sourceTime, sourceTrack);
            const bool isEnd = t < clip.globstart + frame || t > clip.globend - frame;
            if (!written[i] && weight < 1) evaluation.Rest(i);
            written[i] = 1;
            if (!isCopied || isEnd) source->BlendTrack(target, sourceTime, sourceTrack, weight);
        }
    };

    // A transition track with a single clip may have it in the other row.
    const ClipRow& row = track.rowA.empty() ? track.rowB : track.rowA;
    const auto isPlaying = [t](const MXclip& clip) { return clip.globstart <= t && t <= clip.globend; };
    for (const auto& clip : row) {
        if (!isPlaying(*clip)) continue;
        const float weight = isFirst ? 1 : clip->weightCurve.GetWeightAtTime(t - clip->globstart);
        const bool copiesKeys =
            evaluation.writeAtTime && (isFirst || IsWhole(clip->weightCurve)) && PlaysAlone(*clip, row);
        play(*clip, clip->GlobalToSourceTime(t).time, weight, copiesKeys);
    }
    // What nothing else moves stands still with its next clip, or its last one. On a rig it would be added to
    // what other clips do.
    if (IsOfRig()) return;
    for (size_t i = 0; i < evaluation.slaves.size(); ++i) {
        SlaveControl* const slave = evaluation.slaves[i];
        if (!slave || written[i] || !Drives(trackgroup, *slave)) continue;
        const MXclip* held = nullptr;
        for (const auto& clip : row) {
            if (isPlaying(*clip) || slave->TrackInClip(ClipIndexOf(*clip)) < 0) continue;
            if (!held ||
                (t < held->globstart ? clip->globstart < held->globstart : clip->globend > held->globend))
                held = clip.get();
        }
        TavoClip* const source = held ? Clip(ClipIndexOf(*held)) : nullptr;
        if (!source) continue;
        written[i] = 1;
        source->BlendTrack(evaluation.TargetOf(*slave), t < held->globstart ? held->trimstart : held->trimend,
                           slave->TrackInClip(ClipIndexOf(*held)), 1);
    }
}

}  // namespace kavel
