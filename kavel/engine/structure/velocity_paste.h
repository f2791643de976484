// The body of a pasted posture that doesn't take its place from there: behind the rig's last key it goes on
// as the last two keys move it, and before that it stays as it is.
#pragma once

namespace kavel {

struct SkeletonRecord;

void PasteWithVelocity(SkeletonRecord& record, int track, int time);  // of the centre of mass

}  // namespace kavel
