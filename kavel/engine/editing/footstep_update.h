// Keys go where they lie on the footsteps. Rigs in free form or figure mode, and rigs with footsteps that
// have no motion yet, are left alone.
#pragma once

namespace kavel {

struct SkeletonRecord;

// What is posed freely between footsteps goes along with their way. It lies, sits or swims at its own height,
// or on the ground that they lead over.
enum class PosedHeights { OverFootsteps, Own };

// After footsteps from the first to the last changed, or all of them: their places, the ground, gravity.
void UpdateFootstepMotion(SkeletonRecord& record, int firstFootstep, int lastFootstep,
                          PosedHeights posed = PosedHeights::OverFootsteps);
void UpdateFootstepMotion(SkeletonRecord& record);

// Only for footsteps from a file that doesn't hold the whole motion: finds how the feet roll over them, keys
// that, and puts the footsteps where the feet then are.
void UpdateAllFootstepMotion(SkeletonRecord& record);

}  // namespace kavel
