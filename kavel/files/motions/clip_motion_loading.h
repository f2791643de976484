// Motion files for records that no rig shows: the clips of motion flows and mixers.
#pragma once

#include <string>

#include "kavel/files/motions/motion_loading.h"

namespace kavel {

struct SkeletonRecord;

// The motion is fitted to the record's figure, whose placement becomes the origin. Host objects of the file
// stay out. False, and the record without keys and footsteps, when it can't be read.
// formerEnd: of the same clip as it was read before, 0 when that isn't known. The user isn't asked about its
// frame rate again.
bool LoadClipMotion(SkeletonRecord& record, const std::string& path, MotionLoad load, int formerEnd = 0);

}  // namespace kavel
