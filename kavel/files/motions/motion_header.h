// The small sections ahead of the motion in files, through FileStream.
#pragma once

#include "kavel/files/section_result.h"

namespace kavel {

struct IKObjectPlaces;
struct MotionFileInfo;
struct SkeletonRecord;

void WriteVersionTag();
SectionResult ReadVersionTag(int tag);  // into fileReading, also whether the file is newer or older

void WriteRecordCount(const SkeletonRecord& record);  // the layers of the rig

// The rig's own nodes that its limbs follow.
void WriteLimbObjectSpaceNodes(const IKObjectPlaces& places);
SectionResult ReadLimbObjectSpaceNodes(int tag, IKObjectPlaces& places);

void WriteMotionFileInfo(const MotionFileInfo& info);
SectionResult ReadMotionFileInfo(int tag, MotionFileInfo& info);

}  // namespace kavel
