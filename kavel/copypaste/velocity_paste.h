// Pastes one link of a posture. The centre of mass goes on as the rig's own keys move it at the time.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The switches choose among the three tracks of the centre of mass.
void PasteWithVelocity(SkeletonRecord& record, const SkeletonRecord& source, int part, int link,
                       bool horizontal, bool vertical, bool turn, bool mirror, int time);

}  // namespace kavel
