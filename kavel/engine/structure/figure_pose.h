// The pose of a rig's figure, which figure mode edits and every posture starts from.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Makes the current posture the figure pose. True when the figure's place changed.
bool StoreFigurePose(SkeletonRecord& record);
// Run forward kinematics after it.
void RestoreFigurePose(SkeletonRecord& record);

// Makes the destination the same figure, in its figure pose. Its place, its modes, its keys and what it holds
// stay.
void CopyFigure(SkeletonRecord& destination, const SkeletonRecord& source);

// Whether motion that was fitted to the one is as good for the other: both are built alike, up to a tolerance
// in units.
bool IsSameFigure(const SkeletonRecord& figure, const SkeletonRecord& other, float tolerance);

}  // namespace kavel
