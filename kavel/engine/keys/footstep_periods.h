// Where a leg key lies among the footsteps: its footstepPeriodKind.
#pragma once

namespace kavel {

enum TimingKind : int {
    OnFootstep,
    AfterFootstep,  // in the air, up to the side's next one
    AfterAllFootsteps,
    AfterLastOfSide,  // while the other foot still has footsteps
    BeforeFirstOfSide,
    SideWithoutFootsteps,
    InFreeFormPeriod
};

}  // namespace kavel
