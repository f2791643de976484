// Pastes one link of a posture. The centre of mass doesn't take its place from there: behind the rig's last
// key it goes on as the last two keys move it, and before that it stays as it is.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The switches choose among the three tracks of the centre of mass.
void PasteWithVelocity(SkeletonRecord& record, const SkeletonRecord& source, int part, int link,
                       bool horizontal, bool vertical, bool turn, bool mirror, int time);

}  // namespace kavel
