// What files hold of a motion, section by section, through FileStream.
#pragma once

#include "kavel/files/section_result.h"

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Footsteps. Their end decides whether the record is in free form.
void WriteFootsteps(const FootprintTrack& track);
SectionResult ReadFootsteps(SkeletonRecord& record, int tag);

// Times of footsteps that were stored at another frame rate: keep them (0), or convert them (1)?
int AskFootstepFrameRate(SkeletonRecord& record);

// Keys of all parts. What the record has no part for is read and dropped.
void WriteKeys(SkeletonRecord& record);
SectionResult ReadKeys(SkeletonRecord& record, int tag);

}  // namespace kavel
