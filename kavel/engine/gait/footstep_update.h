// What a rig does after its footsteps changed. Rigs in free form or figure mode, and rigs with footsteps that
// have no motion yet, are left alone.
#pragma once

namespace kavel {

struct SkeletonRecord;

// What is posed freely between footsteps goes along with their way. It lies, sits or swims at its own height,
// or on the ground that they lead over.
enum class PosedHeights { OverFootsteps, Own };

bool FollowsFootsteps(const SkeletonRecord& record);  // false: it is left alone

// Keys go where they lie on the footsteps, of which those from the first to the last changed.
void UpdateFootstepMotion(SkeletonRecord& record, int firstFootstep, int lastFootstep,
                          PosedHeights posed = PosedHeights::OverFootsteps);
void UpdateFootstepMotion(SkeletonRecord& record);  // all of them
// What every edit between two times ends with, of the footsteps or of keys: the body's heights and the legs
// under it, as the next edit would leave them.
void SettleFootstepMotion(SkeletonRecord& record, int from, int to);
// Only for footsteps from a file that doesn't hold the whole motion: finds how the feet roll over them, keys
// that, and puts the footsteps where the feet then are.
void UpdateAllFootstepMotion(SkeletonRecord& record);
// After the body's rotations changed while there were no angles. It may turn right over between two keys,
// whatever its footsteps do.
void RefreshTurnAngles(SkeletonRecord& record, int from, int to);
// By angles the body and its parts go another way between their keys. Feet still reach the footsteps there.
void FollowBodysAngles(SkeletonRecord& record, int from, int to);

}  // namespace kavel
