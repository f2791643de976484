// Footsteps found in a motion: a foot that stays in place stands on one.
#pragma once

namespace kavel {

struct FootprintTrack;
struct FootstepSearchSettings;
struct SkeletonRecord;

// What tells where feet stand. Capture: that they hardly move in its first frames. Motion: leg keys that hold
// them, and that they hardly move where each frame has a key, or in a motion that holds no foot at all.
// EditedKeys: only the keys that hold them, since the footsteps of others were let go.
enum class FootstepOrigin { Capture, Motion, EditedKeys };

// Gives the target the footsteps of the source's motion, which may be the same record, in place of its own.
// But for a capture the times are those of the target's keys.
//
// False when it finds none. Feet that slide on their footstep mark it in keyedSteps.
bool ExtractFootstepsFromMotion(SkeletonRecord& target, SkeletonRecord& source,
                                const FootstepSearchSettings& search, FootstepOrigin standing,
                                int frames = 0);

// Whether the motion's feet stand still while these footsteps say so.
bool StandsOnFootsteps(const FootprintTrack& footsteps, SkeletonRecord& motion);

// Moves the footsteps to where the motion has the feet in the middle of each.
void PutFootstepsUnderFeet(FootprintTrack& footsteps, SkeletonRecord& motion);

// Tells the keys where the feet are in their steps.
void StampFootstepPhasesIntoKeys(SkeletonRecord& record, FootprintTrack& footsteps, bool legKeysToo);

}  // namespace kavel
