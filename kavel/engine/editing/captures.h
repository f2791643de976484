// How a motion that was recorded gets onto footsteps: those that are found in it, or the rig's own, which are
// kept. These lie under the recorded feet first, and the motion goes along when they go back to their places.
//
// A capture has a key in every frame at first, in free form.
#pragma once

namespace kavel {

struct FootprintTrack;
struct FootstepSearchSettings;
struct SkeletonRecord;

// False, and no footsteps, when nobody stands anywhere.
bool FindFootstepsOfCapture(SkeletonRecord& capture, SkeletonRecord& motion, const FootstepSearchSettings& search);

// False when the person walked otherwise than these footsteps say. The recording may end before them: then it
// gets those that it reaches.
bool LayUnderCapture(FootprintTrack& kept, SkeletonRecord& motion);

// Before keys are thinned out: they know which of them the footsteps need.
void PlaceOnFootsteps(SkeletonRecord& capture);
// After that, or with all keys.
void HoldOnFootsteps(SkeletonRecord& capture);

// Once a rig has the capture. Flattened footsteps lie on the ground of the search.
void SettleCapture(SkeletonRecord& rig, const FootstepSearchSettings& search, bool flattens,
                   const FootprintTrack& kept);

// Feet that were recorded at other steps would slide. Legs and hips walk as the kept footsteps say, and the
// rest of the body moves as it was recorded.
void WalkOnKeptFootsteps(SkeletonRecord& rig, const FootprintTrack& kept);

}  // namespace kavel
