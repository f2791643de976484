// Markers tremble, and that shows most in nearly straight knees and elbows.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Smooths the bend planes of all arm and leg keys but the first, and the bends of limbs that are nearly
// straight.
void SmoothLimbBendKeys(SkeletonRecord& record);

}  // namespace kavel
