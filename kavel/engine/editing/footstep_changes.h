// What a rig does after the user moved or retimed footsteps. Begin here if you want to know how motion and
// footsteps stay together.
//
// A walk is two things: footsteps, and keys, each of which knows where it lies on the footsteps. An edit
// changes one of them, and the other has to go along. The functions of this folder are named for what
// happened, and take up to four stages, always in this order:
//
//     find    Feet were keyed otherwise: their footsteps are found anew in the keys.
//     note    Keys lead: each notes where it lies on the footsteps, in time, on the ground and in height.
//     follow  Footsteps lead: keys go to where they noted that they lie.
//     settle  The body comes as high as its legs support it, and these reach their footsteps over the ground.
//
// So keys that were edited have to note their places before they follow, or the edit is put back. When
// footsteps were edited, keys have noted theirs before that, and only follow: by new notes the body would
// stay where it was. Some note once more in the end, where the keys have come to lie.
#pragma once

namespace kavel {

struct SkeletonRecord;

// Keys note when they are, among landings and lift-offs: before footsteps are retimed, and after keys were.
void NoteKeyTimes(SkeletonRecord& record);

// The keys keep their places in the gait, and the motion follows. False when keys would lie out of order: the
// record is then half changed, and the caller takes the edit back. Nothing happens in free form.
bool FollowRetimedFootsteps(SkeletonRecord& record, int first, int last);

// The same for footsteps that got other places alone.
void FollowMovedFootsteps(SkeletonRecord& record, int first, int last);

// After keys that can't be where they were are gone.
void FollowRemainingKeys(SkeletonRecord& record);

// What retimed footsteps are followed with, also when they were found in edited keys.
struct FootstepChanges {
    int first = 0;
    int last = 0;
    bool regenerates = false;  // the gait changed: the motion around the footsteps is made anew
    bool bodyStays = false;    // where its keys have it: these were edited, and the footsteps found from them
};
bool ApplyFootstepChanges(SkeletonRecord& record, const FootstepChanges& changes);

}  // namespace kavel
