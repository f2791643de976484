// Strides that are cut out of a motion like frames out of a film: their footsteps are gone, and those behind
// them come that much earlier.
#pragma once

#include <array>
#include <optional>

#include "platform/host/base/interval.h"

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Both feet were off the ground there, as far as footsteps tell.
struct CutGap {
    int NextLanding() const { return was.End() - gone; }
    bool IsClosed() const { return 2 * gone > was.Length(); }  // or nearly so

    Interval was;
    int gone;                           // how much earlier all footsteps behind it come
    int lastLanding;                    // before it
    std::array<int, 2> nextSteps = {};  // behind it, by side: places in its list
    bool isRecorded = false;
};

// Nothing where it was something else, or footsteps got other times as well.
std::optional<CutGap> FindCutStrides(SkeletonRecord& record);

// Takes the frames of such strides out of all keys, and has those behind them come earlier, too: in the
// moment that is left there the rig would dash through all that was posed. The ways of the feet there lose
// their keys. former: the footsteps when these keys went over them.
void CutStrides(SkeletonRecord& record, const CutGap& gap, const FootprintTrack& former);

}  // namespace kavel
