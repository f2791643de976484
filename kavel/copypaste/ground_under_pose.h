// The ground that a pose stands on. Pasted over footsteps it belongs to the ground that it comes to: on
// stairs or a slope it would hang in the air, or sink, at the height at which it was copied.
#pragma once

#include <optional>

namespace kavel {

class CopyInfo;
class KavMaster;
struct SkeletonRecord;

// How high a posture of the rig has the body over the ground that footsteps give it at a time, in leg
// lengths. Nothing where they don't carry it.
std::optional<float> GetHeightOverFootsteps(const KavMaster& rig, const SkeletonRecord& posture, int time);

// The copied posture comes to the ground of the rig as that is posed now. takesPlace: it brings its place on
// the ground along, and stays as high while it stands on the same foot there.
void PutOnGround(SkeletonRecord& posture, const CopyInfo* copy, KavMaster& rig, int time, bool takesPlace);

}  // namespace kavel
