// Chooses which tracks of the centre of mass are edited.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

// The page with the tracks' buttons.
void UpdateCOMTrackButtons(KavMaster& rig);
LRESULT COMTrackRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

// Selects the centre of mass and the tracks of a level, as the host's tool then has it.
constexpr int PRESENT_TRACKS = 8;  // the level that leaves them as they are
void SetCOMTrackLevel(KavMaster& rig, int level);
int LevelFromTrackMask(int mask);
int TrackMaskFromLevel(int level);

// A track's button was pressed. Without the lock it replaces the other tracks.
void ToggleCOMTrack(KavMaster& rig, int track);
int IsCOMTrackActionChecked(KavMaster& rig, int action);

// The selected parts' partners on the other side of the body: in their place, or with them.
void SelectOppositeParts(KavMaster& rig);
void SelectSymmetricalParts(KavMaster& rig);

// Between footsteps and the centre of mass.
void ToggleFootstepMode(KavMaster& rig);

}  // namespace kavel
