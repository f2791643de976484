// Copied footsteps and their paste, which floats until it is dropped.
#pragma once

#include <memory>

namespace kavel {

struct SkeletonRecord;

struct FootstepCopy {
    FootstepCopy();
    ~FootstepCopy();

    std::unique_ptr<SkeletonRecord> buffer;     // the copied footsteps and their motion
    int available = 0;                          // something was copied
    std::unique_ptr<SkeletonRecord> placement;  // the floating footsteps
    std::unique_ptr<SkeletonRecord> tail;       // the rig's footsteps after the target, in insert form
    int pasteTarget = -1;                       // the footstep that the placement was dropped on
    int insertForm = 0;
    int pasteState = 0;         // 3 while a placement is held
    int placementBoxStale = 0;  // the footsteps' next box also covers the placement
};

FootstepCopy& GetFootstepCopy();  // made on first use

}  // namespace kavel
