// The tracks of the centre of mass that are chosen: edits of it concern these alone.
#pragma once

#include "kavel/engine/keys/part_ids.h"

namespace kavel {

enum COMTrackBit : int { COMHorizontal = 1, COMVertical = 2, COMTurn = 4 };

struct COMTrackSelection {
    int trackMask = 0;
    int lock = 0;  // tracks are combined freely
    int beingSet = 0;
    int selectingParts = 0;  // by the commands that select the other side's parts
};

inline COMTrackSelection comTrackSelection;

template <typename Action>
void ForEachChosenCOMTrack(Action action) {
    const int tracks = comTrackSelection.trackMask;
    if (tracks & COMHorizontal) action(part::Horizontal);
    if (tracks & COMVertical) action(part::Vertical);
    if (tracks & COMTurn) action(part::Turn);
}

}  // namespace kavel
