// When the rig moves, and what lies where no motion should be.
#include <algorithm>

#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The tracks whose links can have keys of their own.
template <typename Action>
void ForEachLinkedTrack(SkeletonRecord* record, Action action) {
    if (!record) return;
    // Starts at -1 so that NextPartId yields the first part. Body tracks fall through to the skip
    // below, and only the current layer is visited.
    for (int part = -1; NextPartId(*record, part);) {
        if (!IsLimbPartId(part) && !IsChainPartId(part) && part < part::Prop1) continue;
        if (KeyTrack* track = GetPartKeyTrack(*record, part)) action(*track);
    }
}

}  // namespace

// False for a rig without a record and for one in free form, where having no footsteps is no lack.
bool HasNoFootsteps(KavMaster& rig) {
    return rig.records.record && !rig.records.record->freeForm && rig.records.record->footsteps.count == 0;
}

// Looks at the current layer alone, while HasKeyBeforeZero goes through all of them.
bool HasFootstepBeforeZero(KavMaster& rig) {
    if (!rig.records.record) return false;
    const auto& sides = rig.records.record->footsteps.sideLists;
    return std::any_of(std::begin(sides), std::end(sides), [](const StepList& steps) {
        return std::any_of(steps.begin(), steps.end(), [](const StepEntry& step) { return step.start < 0; });
    });
}

bool HasKeyBeforeZero(KavMaster& rig) {
    if (!rig.records.record) return false;
    for (const SkeletonRecord& layer : LayersOf(*rig.records.record)) {
        for (int part = -1; NextPartId(layer, part);) {
            const KeyTrack* track = GetPartKeyTrack(layer, part);
            if (track && track->HasNegativeKeyTime()) return true;
        }
    }
    return false;
}

// A range set by hand wins even when there is no record. Otherwise the footsteps of the base layer
// count, whichever layer is current.
Interval GetFootstepRange(KavMaster& rig) {
    if (rig.footsteps.footstepRangeOverride) return rig.footsteps.footstepRange;
    if (!rig.records.record) return Interval();
    const FootprintTrack& track = GetBaseLayer(*rig.records.record).footsteps;
    int start = 0, end = 0;
    return track.GetTimeRange(&start, &end) ? Interval(start, end) : Interval();
}

// Asks the sources in order of precedence: motion flow, mixer, then the rig's own layers. The
// first that is active decides, even if it has nothing to show, and then the range stays 0 to 0.
void KavMaster::GetCurrentRange(Interval& range) {
    range = Interval(0, 0);
    if (IsDrivenByMotionFlow(*this)) {
        const int end = sources.moflow->GetEndFrame();
        if (end > 0) range = Interval(sources.moflow->GetStartFrame(), end);
        return;
    }
    if (modes.mixerMode) {
        Interval mix;
        sources.mixer->ComputeInterval(mix, true);
        if (!mix.IsEmpty()) range = mix;
        return;
    }

    int start = 0, end = 0;
    if (records.record && GetRangeOfLayers(*records.record, &start, &end)) range = Interval(start, end);
}

void ExtendAnimRangeToMotion(KavMaster& rig) {
    Interface* host = GetCOREInterface();
    Interval motion;
    rig.GetCurrentRange(motion);
    const Interval shown = host->GetAnimRange();
    // Only ever widens: motion from -20 to 80 and a shown range of 0 to 100 give -20 to 100. A rig
    // without motion counts as 0 to 0.
    const Interval wider(std::min(motion.Start(), shown.Start()), std::max(motion.End(), shown.End()));
    if (!(wider == shown)) host->SetAnimRange(wider);
}

void SyncLinkKeyTimes(KavMaster& rig) {
    ForEachLinkedTrack(rig.records.record, [](KeyTrack& track) { track.SyncLinkKeyTimes(); });
}

// What is cleared is each track's linkTimesInUse; the key times themselves stay as they are.
void ClearKeyTrackCopiedFlags(KavMaster& rig) {
    ForEachLinkedTrack(rig.records.record, [](KeyTrack& track) { track.linkTimesInUse = 0; });
}

void SyncLinkTrackCounts(KavMaster& rig) {
    // This is the overload that takes a record, not a call of this function again.
    if (rig.records.record) kavel::SyncLinkTrackCounts(*rig.records.record);
}

}  // namespace kavel
