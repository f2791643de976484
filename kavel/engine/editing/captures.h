// How a motion that was recorded gets onto footsteps: those that are found in it, or the rig's own, which are
// kept. These lie under the recorded feet first, and the motion goes along when they go back to their places.
#pragma once

namespace kavel {

struct FootprintTrack;
struct FootstepSearchSettings;
struct SkeletonRecord;

// ---- The capture is in free form, with a key in every frame.

// They lie where its feet stand; there are none when these never do.
void FindFootstepsOfCapture(SkeletonRecord& capture, const FootstepSearchSettings& search);

// Footsteps of another motion go to where its feet are; those behind its end are left out. False when the
// person walked otherwise than they say.
bool LayUnderCapture(FootprintTrack& footsteps, SkeletonRecord& capture);

// Before keys are thinned out: they tell which of them its footsteps need.
void MarkKeysOfFootsteps(SkeletonRecord& capture);

// ---- A rig has it, with its footsteps.

// The motion follows them where they don't stay as recorded: flattened ones lie on the ground of the search,
// and kept ones where they were. Those of them behind the capture's end have no motion yet.
void PutCaptureOnFootsteps(SkeletonRecord& rig, const FootstepSearchSettings& search, bool flattens,
                           const FootprintTrack& kept);

// Feet that were recorded at other steps would slide. Legs and hips walk as the kept footsteps say, and the
// rest of the body moves as it was recorded.
void WalkOnKeptFootsteps(SkeletonRecord& rig, const FootprintTrack& kept);

}  // namespace kavel
