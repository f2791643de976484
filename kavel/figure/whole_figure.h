// The height of the whole figure.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

void RefreshHeightSpinner(KavMaster& rig);             // on its page
float LowestSoleHeight(const SkeletonRecord& record);  // of both feet, in the current posture

}  // namespace kavel
