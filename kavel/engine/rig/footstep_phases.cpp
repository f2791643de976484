/*
 * Tells a foot's phase from the key before a time alone, and whether footsteps count then.
 */
#include "kavel/engine/rig/footstep_phases.h"

#include <cstdint>

#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

int FootstepStateAtTime(int keyPhase, int keyTime, int time) {
    switch (keyPhase) {
        // With 160 ticks per frame, a key at 320 gives TouchDown up to 479 and OnGround from 480.
        case TouchDown: return std::int64_t(time) - keyTime >= GetTicksPerFrame() ? OnGround : TouchDown;
        case OnGround: return OnGround;
        case LiftOff: return time == keyTime ? LiftOff : InAir;
        default: return InAir;
    }
}

bool IsFreeFormAtTime(const SkeletonRecord& record, int time) {
    return record.freeForm || record.footsteps.IsInFreeFormPeriod(time);
}

}  // namespace kavel
