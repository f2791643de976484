// Brings the samples of a rig's tracks up to date, where they are stale.
//
// A pass makes curves that are missing, tells every curve that it covers, and poses the rig at many times:
// hold neither samples nor curves of other tracks across it.
#pragma once

#include <vector>

#include "platform/host/base/interval.h"

namespace kavel {

class KavSlaveControl;
class RigSampleCache;
class TVCurveHandler;

int GetSampleStep();  // ticks between two samples of a curve, at least 1

// The time over which a track is sampled: where it or what it hangs from has keys.
Interval GetCurveTimeRange(KavSlaveControl& track);

// True: the whole track must be sampled, not only its changed times. The samples follow a range that has
// moved at one end.
bool PrepareIncrementalSampling(TVCurveHandler& handler);

// Marks what the rig's motion has made stale since the last time, on all its curves.
void MarkChangedMotion(KavSlaveControl& track);

// The tracks that are selected in a track view or shown in the workbench, or all of the rig.
void RebuildRigCurveSamples(RigSampleCache& cache, bool allTracks = false);
void RebuildCurveSamplesForList(RigSampleCache& cache, const std::vector<KavSlaveControl*>& tracks);
void ResampleTrack(KavSlaveControl& track);  // nothing when it is current

}  // namespace kavel
