// An animator who lifts a foot higher while it swings means the way there and back, too: the gait's keys
// beside the pose go along, or the foot would flick from one to the other.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct SkeletonRecord;

class SwingAroundPose {
  public:
    // Before the leg is keyed, while the rig shows its new pose. Parts other than legs, and feet on the
    // ground, lead nothing along.
    SwingAroundPose(SkeletonRecord& record, int part, int time);
    void Follow() const;  // after that

  private:
    // The gait's keys from the pose on, one way or the other, up to where the foot leaves or lands, or to
    // somebody's own pose.
    void FollowOn(int pose, int way) const;

    SkeletonRecord& record;
    const int time;
    int side = -1;
    Point moved;      // the ankle, in the leg's space
    Rotation turned;  // the foot
};

// After such a pose was deleted: without any in its swing the gait's keys are where the gait has them.
void GiveSwingBack(SkeletonRecord& record, int part, int time);

}  // namespace kavel
