// How the keys of a part interpolate: by quaternions or by Euler angles.
#pragma once

namespace kavel {

struct SkeletonRecord;

// -1 leaves mode or order as it is. Keys get angles and tangents when their part changes to Euler mode, and
// tracks drop their tangents when it leaves it. False for parts without keys of their own.
bool SetPartRotationMode(SkeletonRecord& record, int part, int mode, int order);

}  // namespace kavel
