// Copied footsteps and their paste. They first float beside the rig's own, where the user drags them; dropped
// on one of these, their motion takes the place of what there was from that footstep on.
#pragma once

#include <memory>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

struct FootstepCopy {
    FootstepCopy();
    ~FootstepCopy();

    // Records with motion, made on first use.
    std::unique_ptr<SkeletonRecord> buffer;  // what was copied
    std::unique_ptr<SkeletonRecord>
        placement;  // the floating footsteps, all selected; their matrices are in the world
    std::unique_ptr<SkeletonRecord> tail;  // the rig's footsteps after the target, in insert form

    int available = 0;          // something was copied
    int pasteTarget = -1;       // the footstep that the placement was dropped on
    int insertForm = 0;         // the tail floats next
    int pasteState = 0;         // 3 while a placement is held
    int placementBoxStale = 0;  // the footsteps' next box also covers the placement
};

FootstepCopy& GetFootstepCopy();  // made on first use

void CopySelectedFootsteps(KavMaster& master);
void BeginFootstepPaste(KavMaster& master, bool insertForm);
// When the placement was dropped. KavMaster::ApplyPendingFootstepChanges gives it up.
void CommitFootstepPaste(KavMaster& master);

// Steps of it: the record's footsteps float, beside the rig's that is nearest to the middle of the view.
// False when the rig has none.
bool PreparePastePlacement(KavMaster& master, const SkeletonRecord& source);
bool PlacePasteFootsteps(KavMaster& master);

}  // namespace kavel
