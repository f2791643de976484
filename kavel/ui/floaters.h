// The small windows that stay open beside the motion panel: for move-all mode, and for pivots.
#pragma once

namespace kavel {

// They serve the rig of the selection, and close when there is none or more than one.
void SyncFloatersToSelection();

}  // namespace kavel
