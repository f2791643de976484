/*
 * Fills the position and rotation samples of a rig's tracks at a fixed step over a time range, and
 * redoes only what has gone stale. Rebuilding and resampling lead to SampleTracks, which marks
 * changed motion, lets PrepareTrack choose between the whole range and some stretches, samples
 * these, sets the handlers to current and then has the curves rebuild. Values come from the keys
 * or, for positions that are not in the keys, from the world matrices of the nodes. The master's
 * curve registry hands out the samples; state and changed times are in each track's handler.
 */
#include "kavel/curves/curve_sampling.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "kavel/curves/base_curve.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/curves/quiet_edit.h"
#include "kavel/curves/rig_sample_cache.h"
#include "kavel/curves/shown_values.h"
#include "kavel/curves/track_evaluators.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/workbench_settings.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// A layer moves what the layers below it do.
Interval GetKeySpan(KavSlaveControl& track) {
    // Interval() stands for no keys, and += widens it by each layer below that has some. With keys
    // from 0 to 800 here and from 320 to 1600 one layer down, the span is 0 to 1600.
    const int count = track.NumKeys();
    Interval span = count > 0 ? Interval(track.GetKeyTime(0), track.GetKeyTime(count - 1)) : Interval();
    const SkeletonRecord* record = track.master ? track.master->records.record : nullptr;
    for (const SkeletonRecord* layer = record ? record->layerBelow : nullptr; layer;
         layer = layer->layerBelow) {
        const KeyTrack* keys = GetPartKeyTrack(*layer, track.part);
        if (keys && keys->GetNumKeys() > 0) span += Interval(keys->GetFirstKeyTime(), keys->GetLastKeyTime());
    }
    return span;
}

Interval Span(int a, int b) {
    return {std::min(a, b), std::max(a, b)};
}

INode* GetTarget(const KavMaster& master, int part) {
    return part == part::Head   ? master.ik.headTarget
           : IsLimbPartId(part) ? GetIKObject(master, part)
                                : nullptr;
}

// The caller makes sure that there is a master. Null means that the registry has no samples for
// this track.
TrackSamples* GetSamplesOf(KavSlaveControl& track) {
    return track.master->evaluation.curveRegistry->GetSamples(track.part, track.link);
}

// Their values are in the keys; all others are where their nodes are.
bool HasPlacesInKeys(KavSlaveControl& track) {
    // SampleFromKeys has a branch for each of these two cases. Change them together, or a position
    // track is sampled twice or not at all.
    return track.IsEulerHandFootLink() || track.HasPositionCurves();
}

bool IsPlaceOfNodeShown(KavSlaveControl& track) {
    return curveDisplay.curveKind == CURVES_POSITION && !HasPlacesInKeys(track);
}

// Which layer is edited, and which ones count.
unsigned GetShownLayers(const KavMaster& master) {
    constexpr unsigned MOST_LAYERS = 32;
    const SkeletonRecord& current = *master.records.record;
    // The leading 1 keeps the number of layers in the result. Three layers that are on, off and on
    // take it to 3, 6 and 13; with layer number 2 that gives 13 * 32 + 2 = 418. A layer number
    // from 32 on would run into the bits of the switches.
    unsigned active = 1;
    for (const SkeletonRecord& layer : LayersOf(current)) active = active * 2 + (layer.layerActive != 0);
    return active * MOST_LAYERS + unsigned(current.layerNumber);
}

bool MayPoseRig(const KavMaster& master) {
    return !master.records.record->figureMode && !master.life.beingCreated;
}

// ---- One pass.

struct StaleTrack {
    KavSlaveControl* track;
    ChangedTimes stretches;
    std::optional<TrackSamples> shown;  // beside its ghost, which goes when they change
};

bool HaveSameValues(const TrackSamples& a, const TrackSamples& b) {
    return a.positions.samples == b.positions.samples && a.rotations.samples == b.rotations.samples;
}

// Settles what a track needs: nothing, the handler's changed times, or its whole range laid out
// anew. No stretches means that the pass skips the track.
StaleTrack PrepareTrack(KavSlaveControl& track) {
    TVCurveHandler& handler = *track.curveHandler;
    TrackSamples& samples = *GetSamplesOf(track);
    const bool isWhole = PrepareIncrementalSampling(handler);
    // The state is read only now, since the call above may have moved an end of the samples and
    // marked a stretch stale.
    if (!isWhole && handler.state == SAMPLES_CURRENT) return {&track, {}, {}};
    std::optional<TrackSamples> shown;
    // Copied before the samples are written. SampleTracks compares afterwards and drops the ghost
    // only when a value differs.
    if (handler.HasShownGhost()) shown = samples;
    if (!isWhole) return {&track, handler.changedTimes, std::move(shown)};
    const Interval range = GetCurveTimeRange(track);
    samples.positions.LayOut(range, workbenchSettings.AWB_StepSizeFraction);
    samples.rotations.LayOut(range, workbenchSettings.AWB_StepSizeFraction);
    // These three record what the samples were made for. PrepareIncrementalSampling compares them
    // with what holds then, and one difference asks for a whole pass.
    samples.curveKind = curveDisplay.curveKind;
    samples.isEuler = IsEulerCurveTrack(track);
    samples.layers = GetShownLayers(*track.master);
    return {&track, {range}, std::move(shown)};
}

// All tracks that need a time get it from one posture of the rig.
void SamplePlacesOfNodes(const std::vector<StaleTrack>& tracks) {
    struct Missing {
        int time;
        INode *node, *reference;
        Point3* place;
    };
    // The place pointers lead into the samples themselves, so nothing may lay these out or move
    // their ends until the last loop has written through them.
    std::vector<Missing> missing;
    for (const auto& [track, stretches, shown] : tracks) {
        INode* node = track->GetNode();
        if (!node || !IsPlaceOfNodeShown(*track)) continue;
        PosTime& places = GetSamplesOf(*track)->positions;
        INode* reference = track->curveHandler->GetReferenceNode();
        for (const Interval& stretch : stretches) {
            // A negative index skips the stretch, and a stretch that runs past the samples ends
            // with them.
            for (int i = places.IndexAtTime(stretch.Start()); i >= 0 && i < int(places.samples.size()); ++i) {
                if (places.TimeOf(i) > stretch.End()) break;
                missing.push_back({places.TimeOf(i), node, reference, &places.samples[i]});
            }
        }
    }
    // Brings equal times of different tracks together: two tracks with 0, 40 and 80 are read as 0,
    // 0, 40, 40, 80, 80, so the time changes twice on the way and does not go back for the second
    // track.
    std::ranges::stable_sort(missing, {}, &Missing::time);
    for (const Missing& sample : missing) {
        *sample.place = sample.node->WorldMatrix(sample.time).Translation();
        // The difference is taken along the world axes, so a turn of the reference node does not
        // turn the result. With the root as reference the world place stays.
        if (!sample.reference->IsRoot())
            *sample.place -= sample.reference->WorldMatrix(sample.time).Translation();
    }
}

void SampleFromKeys(KavSlaveControl& track, const Interval& stretch) {
    TrackSamples& samples = *GetSamplesOf(track);
    // Euler curves are written into the position samples and quaternions into the rotation ones,
    // so the position samples can hold angles. A track that fits no branch is left alone here.
    if (curveDisplay.curveKind == CURVES_ROTATION && HasRotationSamples(track)) {
        if (IsEulerCurveTrack(track))
            SampleEulerCurve(track, samples.positions, stretch);
        else
            SampleQuatCurve(track, samples.rotations, stretch);
    } else if (curveDisplay.curveKind == CURVES_POSITION && track.IsEulerHandFootLink()) {
        SampleIKHandFootPosition(track, samples.positions, stretch);
    } else if (curveDisplay.curveKind == CURVES_POSITION && track.HasPositionCurves()) {
        SamplePositionCurve(track, samples.positions, stretch);
    }
}

// The master must have a record, which the callers check. Tracks without a handler or without
// samples are passed over.
void SampleTracks(KavMaster& master, const std::vector<KavSlaveControl*>& tracks) {
    std::vector<StaleTrack> stale;
    bool isAnyWhole = false;
    const bool needsPostures = curveDisplay.curveKind == CURVES_POSITION;
    if (needsPostures && !MayPoseRig(master)) return;  // they stay stale
    // Has to come before PrepareTrack, which goes by the states and changed times that this brings
    // up to date.
    master.evaluation.curveRegistry->MarkChangedMotion();
    for (KavSlaveControl* track : tracks) {
        if (!track->curveHandler || !GetSamplesOf(*track)) continue;
        // Only a track that was stale as a whole counts for the wait cursor; one that is laid out
        // anew because a setting changed does not.
        const bool wasWhole = track->curveHandler->state == SAMPLES_STALE;
        StaleTrack prepared = PrepareTrack(*track);
        if (prepared.stretches.empty()) continue;
        isAnyWhole |= wasWhole;
        stale.push_back(std::move(prepared));
    }
    if (stale.empty()) return;

    const WaitCursor wait(isAnyWhole);
    {
        // These guards last for the sampling only. They are destroyed in reverse order at the
        // closing brace, before handlers and curves are touched.
        const QuietEdit quiet;
        const WhereMotionIs places;
        std::optional<MotionByKeys> motion;
        std::optional<WithoutAnchors> moving;
        if (needsPostures) {
            motion.emplace(master);
            moving.emplace(master);
            SamplePlacesOfNodes(stale);
        }
        for (const auto& [track, stretches, shown] : stale)
            for (const Interval& stretch : stretches) SampleFromKeys(*track, stretch);
    }
    for (const auto& [track, stretches, shown] : stale) {
        track->curveHandler->state = SAMPLES_CURRENT;
        track->curveHandler->changedTimes.clear();
        if (shown && !HaveSameValues(*shown, *GetSamplesOf(*track))) track->curveHandler->DeleteGhostCurve();
    }
    // A loop of its own, so that no track of this pass is still marked stale when the first curve
    // rebuilds.
    for (const auto& [track, stretches, shown] : stale)
        if (TVBaseCurve* curve = track->curveHandler->GetCurve()) curve->RebuildSamples();
}

}  // namespace

int GetSampleStep() {
    // With 160 ticks per frame and a fraction of 4 the step is 40. A fraction of 0 counts as 1,
    // and one above the ticks per frame gives 1. The division drops the rest: a fraction of 3
    // gives 53, and the third step ends at 159, not on the frame.
    return std::max(1, GetTicksPerFrame() / std::max(1, workbenchSettings.AWB_StepSizeFraction));
}

Interval GetCurveTimeRange(KavSlaveControl& track) {
    const Interval animation = GetCOREInterface()->GetAnimRange();
    Interval range = GetKeySpan(track);
    INode* node = track.GetNode();
    if (!track.master || !node) return {};
    // What a node hangs from moves it too, so the keys of the nodes above count, up to the first
    // that is not of this rig. Their spans are cut to the animation range; the track's own is cut
    // only by the setting below.
    for (INode* above = node->Parent(); above; above = above->Parent()) {
        int part = -1, link = -1;
        if (!GetNodePartLink(*track.master, above, part, link)) break;
        for (KavSlaveControl* ancestor : CollectNodeTracks(above)) range += GetKeySpan(*ancestor) & animation;
    }
    if (INode* target = GetTarget(*track.master, track.part))
        range += GetNodeTransformTimeRange(target) & animation;
    if (workbenchSettings.AWB_LimitCurvesToAnimRange) range &= animation;
    // When nothing is left, a single point at the start of the animation stands in, which still
    // gives one sample.
    if (range.IsEmpty()) return {animation.Start(), animation.Start()};
    // A last key between samples lies before the last one.
    const int step = GetSampleStep(), beyond = int((int64_t(range.End()) - range.Start()) % step);
    // A range of 0 to 1000 with a step of 160 has 40 ticks beyond the last whole step, so its end
    // becomes 1000 - 40 + 160 = 1120. This follows the limit above, so the end may pass the
    // animation range by less than a step.
    return beyond ? Interval(range.Start(), range.End() - beyond + step) : range;
}

bool PrepareIncrementalSampling(TVCurveHandler& handler) {
    if (handler.state == SAMPLES_STALE || !handler.controller || !handler.controller->master) return true;
    KavSlaveControl& track = *handler.controller;
    TrackSamples* samples = GetSamplesOf(track);
    if (!samples) return true;
    const PosTime& places = samples->positions;
    if (places.samples.empty() || places.frameTicks != GetTicksPerFrame() || places.step != GetSampleStep() ||
        samples->curveKind != curveDisplay.curveKind || samples->isEuler != IsEulerCurveTrack(track) ||
        samples->layers != GetShownLayers(*track.master))
        return true;
    const Interval range = GetCurveTimeRange(track), former(places.start, places.end);
    if (range == former) return false;
    // One end that moves by whole steps takes nothing from the samples between.
    const bool hasMovedStart = range.Start() != former.Start(), hasMovedEnd = range.End() != former.End();
    // Only the start is checked against the step, since GetCurveTimeRange puts the end whole steps
    // after it. With a step of 160, a start that goes from 0 to -320 keeps the samples; one that
    // goes to -100 has them all redone.
    if ((hasMovedStart && hasMovedEnd) || (int64_t(range.Start()) - former.Start()) % places.step != 0 ||
        (range & former).IsEmpty())
        return true;
    if (hasMovedStart) {
        samples->positions.MoveStart(range.Start());
        samples->rotations.MoveStart(range.Start());
        handler.MarkStale({Span(range.Start(), former.Start())});
    } else {
        samples->positions.MoveEnd(range.End());
        samples->rotations.MoveEnd(range.End());
        // An end that goes from 1600 to 1920 marks just 1600 to 1920; the samples before it stay.
        handler.MarkStale({Span(range.End(), former.End())});
    }
    return false;
}

void MarkChangedMotion(KavSlaveControl& track) {
    if (track.master && track.master->records.record)
        track.master->evaluation.curveRegistry->MarkChangedMotion();
}

void RebuildRigCurveSamples(RigSampleCache& cache, bool allTracks) {
    if (!cache.master || !cache.master->records.record) return;
    const bool isAll = allTracks || (curveDisplay.curveKind == CURVES_POSITION &&
                                     workbenchSettings.AWB_CreateAllCurvesOnOpen);
    RebuildCurveSamplesForList(cache, isAll ? CollectRigPartControllers(*cache.master)
                                            : CollectTrackViewSelectedControllers(cache.master));
}

void RebuildCurveSamplesForList(RigSampleCache& cache, const std::vector<KavSlaveControl*>& tracks) {
    if (!cache.master || !cache.master->records.record) return;
    // Nothing between this and ReleaseRedraw may return early, or redrawing stays held.
    GetCOREInterface()->HoldRedraw();  // each new curve asks for one
    // Curves are made before the pass, so that its last step, which rebuilds the curves of stale
    // tracks, reaches the new ones too.
    for (KavSlaveControl* track : tracks)
        if (track->curveHandler) track->curveHandler->EnsureCurve();
    SampleTracks(*cache.master, tracks);
    GetCOREInterface()->ReleaseRedraw();
}

void ResampleTrack(KavSlaveControl& track) {
    if (track.master && track.master->records.record && track.curveHandler)
        SampleTracks(*track.master, {&track});
}

}  // namespace kavel
