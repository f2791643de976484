// What pages and scripts do to many tracks at once. Each run is one undo step, also over several rigs.
#pragma once

#include <vector>

#include "kavel/workbench/filters.h"

namespace kavel {

class KeyReducerFilter;

struct MarkedTrack {
    KavSlaveControl* track;  // with an analysis, whose marks undo brings back
    std::vector<int> marks;  // to be mended
};
void FixTracks(BaseFixer& fixer, const std::vector<MarkedTrack>& tracks);

// In a range of time, or without one all along the tracks.
void FilterTracks(BaseFilter& filter, const std::vector<KavSlaveControl*>& tracks, const Interval* range);
void ReduceTracks(KeyReducerFilter& reducer, const std::vector<KavSlaveControl*>& tracks,
                  const Interval* range);

// Long work on the track in hand tells how far it is, from 0 to 1. Outside a run nothing happens.
void ShowRepairProgress(float fraction);

}  // namespace kavel
