// About which point a hand or foot turns that is put down.
#pragma once

namespace kavel {

struct LimbKeyRecord;
struct LimbRecord;
struct SkeletonRecord;

// The lowest point of the sole or of a digit's tip, into the current posture. The first form prefers the
// middle of an edge to its corners, and digits to both.
void ChoosePlantedPivot(SkeletonRecord& record, LimbRecord& limb);
void ChooseLowestPivot(SkeletonRecord& record, LimbRecord& limb);
void CopyPivot(const LimbKeyRecord& from, LimbKeyRecord& to);

}  // namespace kavel
