// The tracks that the workbench works on, as its window's track view lists them and shows some of them.
// Without a window none is shown.
#pragma once

#include <vector>

namespace kavel {

class KavSlaveControl;

std::vector<KavSlaveControl*> GetShownTracks();
std::vector<KavSlaveControl*> GetWorkbenchTracks();  // all that are listed

void CollectSelectedRigTracks();  // those that the user selected in the track view are the shown ones
void PruneShownTracks();          // without those that are not listed any more

// The centre of mass turns and moves on three tracks, of which curves of rotations know one and those of
// positions two: each rig's shown ones become those that belong to the curves on show.
void SyncCentreOfMassTracks();

void ApplyTrackSet();                   // the track view lists the workbench's tracks
void ApplyDisplayModesToShownTracks();  // and selects the shown ones, whose curves follow the modes
void ShowFirstWorkbenchTrack();
void ShowWorkbenchTrack(int i);             // alone
KavSlaveControl* ResolveShownTrack(int i);  // what is shown for a listed track; null beyond the end
void RedrawShownTracks();                   // their marks look different

}  // namespace kavel
