// What a rig does after the user moved, retimed, added or deleted footsteps.
#pragma once

namespace kavel {

struct SkeletonRecord;

struct FootstepChanges {
    int first = 0;
    int last = 0;
    bool regenerates = false;  // the gait changed: the motion around the footsteps is made anew
    bool bodyStays = false;    // where its keys have it: these were edited, and the footsteps found from them
};

// The keys keep their places in the gait, and the motion follows. False when keys would lie out of order: the
// record is then half changed, and the caller takes the edit back. Nothing happens in free form.
bool ApplyFootstepChanges(SkeletonRecord& record, const FootstepChanges& changes);

// The same for footsteps that got other places alone.
void FollowMovedFootsteps(SkeletonRecord& record, int first, int last);

}  // namespace kavel
