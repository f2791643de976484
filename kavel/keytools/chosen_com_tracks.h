// The parts whose keys an edit of the centre of mass concerns: those of the tracks that are chosen for it.
#pragma once

#include "kavel/engine/keys/part_ids.h"
#include "kavel/keytools/com_track_selection.h"

namespace kavel {

template <typename Action>
void ForEachChosenCOMTrack(Action action) {
    const int tracks = comTrackSelection.trackMask;
    if (tracks & COMHorizontal) action(part::Horizontal);
    if (tracks & COMVertical) action(part::Vertical);
    if (tracks & COMTurn) action(part::Turn);
}

}  // namespace kavel
