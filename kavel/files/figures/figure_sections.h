// What files hold of a figure, section by section. Everything goes through FileStream, so that the same
// sections stand in text files, binary files and scenes.
//
// The readers change the record as they go. Later sections have no counts of their own: they rely on the
// structure read before them.
#pragma once

#include "kavel/files/section_result.h"

namespace kavel {

struct SkeletonRecord;
struct TwistPoseTable;

// Which parts there are, how many links they have and how long these are.
void WriteStructure(SkeletonRecord& record);
SectionResult ReadStructure(SkeletonRecord& record, int tag);

// Width and depth of all links. Its end puts the rig together again, in its rest pose.
void WriteLinkShapes(const SkeletonRecord& record);
SectionResult ReadLinkShapes(SkeletonRecord& record, int tag);

// The figure pose. Its end makes it the current posture. In figure mode the posture that the user sees is
// stored as the figure pose first, unless the stored one is to be kept.
void WriteFigurePoseSection(SkeletonRecord& record, bool keepStoredPose);
SectionResult ReadFigurePose(SkeletonRecord& record, int tag);

// Twist links and the poses that steer them. Without a record what is read is dropped.
void WriteTwistSection(const SkeletonRecord& record);
SectionResult ReadTwistSection(SkeletonRecord* record, int tag);
void WriteTwistPoseTable(const TwistPoseTable& table);
int ReadTwistPoseTable(TwistPoseTable& table);  // the number of poses

// The posture that is shown now. Only scenes and copies have it.
void WriteCurrentPosture(const SkeletonRecord& record);
SectionResult ReadCurrentPosture(SkeletonRecord& record, int tag);

}  // namespace kavel
