// Where a figure stands.
#pragma once

namespace kavel {

struct SkeletonRecord;

float LowestSoleHeight(const SkeletonRecord& record);  // of both feet, in the current posture

}  // namespace kavel
