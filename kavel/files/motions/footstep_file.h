// Footstep files: the footsteps of a rig alone, as text.
#pragma once

namespace kavel {

struct SkeletonRecord;

bool WriteFootstepFile(const SkeletonRecord& record, const char* path);

// The motion is made anew from the footsteps, on demand fitted to the figure. False when the file cannot be
// used or has no footsteps: the record is then as it was.
bool ReadFootstepFile(SkeletonRecord& record, const char* path, bool adapt);

}  // namespace kavel
