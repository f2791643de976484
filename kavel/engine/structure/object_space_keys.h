// Keys that hold a hand or foot to the limb's IK object, and the head to its target. They lose their meaning
// with the object.
#pragma once

namespace kavel {

struct SkeletonRecord;

void ClearLimbObjectSpaceKeys(SkeletonRecord& record, int part);  // they become free ones
bool LimbHasObjectSpaceKeys(const SkeletonRecord& record, int part);
bool LimbHasPivotObjectKeys(const SkeletonRecord& record, int part);  // held by a finger or toe
void ClearHeadTargetBlends(SkeletonRecord& record);

}  // namespace kavel
