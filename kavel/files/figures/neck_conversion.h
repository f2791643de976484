// Some older versions measured the neck from the body's axes instead of the spine's.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

// How the neck must be attached so that its figure pose stays while the record changes from one convention
// to the other: away from bodySpaceNeckRotation when that is set. Leaves the record in its figure pose.
Matrix ComputeNeckReferenceMatrix(SkeletonRecord& record);

// Measures the first neck link of all head keys from the new attachment.
void ConvertHeadKeysToNeckReference(SkeletonRecord& record, const Matrix& reference);

// All of it, for motion of a version that needs it. The source holds the file's neck.
void ConvertLegacyNeckRotation(SkeletonRecord& record, const SkeletonRecord& source, int version);

}  // namespace kavel
