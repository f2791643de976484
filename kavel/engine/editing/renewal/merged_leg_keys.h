// Leg keys that were made anew for footsteps, joined with the former ones.
#pragma once

namespace kavel {

struct FootprintTrack;
struct LimbKeyList;
struct NewRange;

// Where the leg swings, the animator's pose stays: the one that it had as far on its way. Swings that a new
// footstep made of one lead elsewhere, and are new. A recorded one stays as long as its footsteps.
void MergeLegKeys(LimbKeyList& out, const LimbKeyList& former, const LimbKeyList& regenerated,
                  const NewRange& range, const FootprintTrack& formerSteps, int side);

}  // namespace kavel
