// Footsteps whose legs don't reach them any more at the times that their keys were moved to.
#pragma once

namespace kavel {

struct FootprintTrack;
struct SkeletonRecord;

// Who puts a foot down earlier, or lifts it later, than its leg reaches or swings there steps nearer by: the
// body goes on as it does, and would have to come down to the ground. The footstep's keys go along with it.
// One that was moved in time as a whole stays in its place.
void StepNearerBy(SkeletonRecord& record, const FootprintTrack& former);

}  // namespace kavel
