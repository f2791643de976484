// Keys that hold a hand or foot to the limb's IK object, and the head to its target. They lose their meaning
// with the object.
#pragma once

#include <functional>

namespace kavel {

struct LimbKeyRecord;
struct SkeletonRecord;

bool HoldsPlace(const LimbKeyRecord& key);                        // in the world or on an object
void FreeLimbKey(LimbKeyRecord& key);                             // nothing holds its end any more
void ClearLimbObjectSpaceKeys(SkeletonRecord& record, int part);  // they become free ones
void ClearLeftPlaces(SkeletonRecord& record, int part);  // only those whose place the limb doesn't come to
// Of a limb that follows nothing: only the keys that were made on an object. Those that hold a place in the
// world stay. The maker has the same motion, and the figure that it was made for. It knows nothing of extra
// tracks: how far these may have taken the limb at a time is asked.
void ClearLostObjectKeys(SkeletonRecord& record, SkeletonRecord& maker, int part,
                         const std::function<float(int time)>& wayOfExtraTracks);
bool LimbHasObjectSpaceKeys(const SkeletonRecord& record, int part);
bool HoldsInAnyLayer(const SkeletonRecord& record, int part);
bool LimbHasPivotObjectKeys(const SkeletonRecord& record, int part);  // held by a finger or toe
void FreeUnkeyedLimbs(SkeletonRecord& record);  // a limb without keys is held by nothing
void ClearHeadTargetBlends(SkeletonRecord& record);

}  // namespace kavel
