// Pastes a whole posture.
#pragma once

namespace kavel {

struct SkeletonRecord;

// The posture of every part, on demand mirrored. The switches choose among the tracks of the centre of mass,
// which go on with the destination's own velocity at the time if byVelocity is set.
void CopyPostureAllParts(SkeletonRecord& destination, const SkeletonRecord& source, bool mirror, int time,
                         bool horizontal, bool vertical, bool turn, bool byVelocity);

}  // namespace kavel
