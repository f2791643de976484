// Motion made from footsteps: arms that swing against the legs, spine and head, and the tail.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The keys of a segment of the footprint track, if it asks for any.
void InsertArmSwingKeys(SkeletonRecord& record, int segment);
void InsertSpineAndHeadKeys(SkeletonRecord& record, int segment);

// In place of all keys of the tail, over the whole motion. Each link follows the one before it.
void GenerateTailSwayKeys(SkeletonRecord& record);

}  // namespace kavel
