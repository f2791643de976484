// Keys set again from the posture that the rig has at them.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Every key then holds all links of its part. Run it when links get tracks of their own, or lose them.
void RekeyPartAtOwnKeys(SkeletonRecord& record, int part);

}  // namespace kavel
