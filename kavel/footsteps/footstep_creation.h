// Footsteps that the user places one by one: each click in a viewport makes the next one, on the side whose
// turn it is. Scripts and rows of footsteps go the same way.
#pragma once

class Matrix3;
class ViewExp;
struct IPoint2;

namespace kavel {

class KavMaster;
struct FootprintTrack;

// The rig gets the mode's clicks. Its footsteps are deselected, and the next one is of the other foot than
// the last.
void PrepareFootstepCreation(KavMaster& master);

void ToggleFootstepAddSide();
void ShowNextFootstepSide(bool push);  // push: the prompt comes above the present one
void ShowFootstepCreationRefusal();    // why the mode ended, if a click was refused

// Behind the footsteps that have begun by now.
int FindFootstepInsertIndex(const KavMaster& master);

enum FootstepCreationCheck : int {
    FootstepFits = 1,
    DoubleSupportTooLong = -1,
    NothingToAppendTo = -2,
    AmongActiveFootsteps = -3,  // new ones can only lie next to others without keys
    FootstepsOverlap = -4,
    BeforeTimeZero = -5,
};
FootstepCreationCheck CheckFootstepCreation(KavMaster& master);

// Where a click puts a footstep: on the grid, in the direction of the one before it. The matrix is in the
// rig's own space. False when the grid is upright.
bool ComputeClickFootstepMatrix(KavMaster& master, ViewExp& view, IPoint2 mouse, float& heading,
                                Matrix3& matrix);

// When the next footstep starts, by the gait, the next side and the insert index; -1 without one before it.
int FindNextFootstepStart(FootprintTrack& track, int gait, bool adjust);

// After the number of footsteps changed: gait, range, buttons and dependents follow.
void FinishFootstepCreation(KavMaster& master);

}  // namespace kavel
