/*
 * Stores samples by part and link, and tells the curve handlers which times have gone stale.
 * Marking doesn't touch the samples; the handlers get the changed times.
 */
#include "kavel/curves/rig_sample_cache.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"

namespace kavel {

void RigSampleCache::MarkChangedMotion() {
    std::vector<TVCurveHandler*> curves;
    std::vector<INode*> measuredFrom;
    ForEachLink(*master, [&](int part, int link) {
        KavSlaveControl* track = GetTrackControl(*master, part, link);
        if (!track || !track->curveHandler) return;
        curves.push_back(track->curveHandler.get());
        INode* reference = track->curveHandler->GetReferenceNode();
        // Compares with the last node alone, which drops repeats in a row; nodes that alternate
        // are listed again.
        if (measuredFrom.empty() || measuredFrom.back() != reference) measuredFrom.push_back(reference);
    });
    const ChangedTimes changed = watch.FindChanges(measuredFrom);
    if (changed.empty()) return;
    for (TVCurveHandler* curve : curves) curve->MarkStale(changed);
}

TrackSamples* RigSampleCache::GetSamples(int part, int link) {
    const bool hasCurves = IsStandardPartId(part) || IsXtraId(part);
    // The checks come first because [] makes an entry for a key it doesn't find. Map entries don't
    // move, so the pointer holds until Clear.
    return hasCurves && link >= 0 && link < kMaxLinks ? &tracks[{part, link}] : nullptr;
}

QuatTime* RigSampleCache::GetQuatSamples(int part, int link) {
    TrackSamples* samples = GetSamples(part, link);
    return samples ? &samples->rotations : nullptr;
}

PosTime* RigSampleCache::GetPosSamples(int part, int link) {
    TrackSamples* samples = GetSamples(part, link);
    return samples ? &samples->positions : nullptr;
}

}  // namespace kavel
