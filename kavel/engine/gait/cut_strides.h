// Strides that are cut out of a motion like frames out of a film: their footsteps are gone, and those behind
// them come that much earlier.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Takes the frames of such strides out of all keys, and has those behind them come earlier, too: in the
// moment that is left there the rig would dash through all that was recorded. False, and nothing done, where
// it was something else, or footsteps got other times as well. The ways of the feet there lose their keys.
bool CutStrides(SkeletonRecord& record);

}  // namespace kavel
