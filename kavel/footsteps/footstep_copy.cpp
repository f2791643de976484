#include "kavel/footsteps/footstep_copy.h"

#include "kavel/engine/skeleton_record.h"

namespace kavel {

FootstepCopy::FootstepCopy() = default;

FootstepCopy::~FootstepCopy() = default;

FootstepCopy& GetFootstepCopy() {
    static FootstepCopy copy;
    return copy;
}

}  // namespace kavel
