// The part that the pages show.
#pragma once

namespace kavel {

class KavMaster;
struct KeyTrack;

int UpdateSelectedPart(KavMaster& rig);  // the kind of what is selected

// By which link the pages look at keys of a track. Of links that share theirs any will do; -1: several have
// their own.
int GetShownLinkTrack(const KeyTrack& track);
// The selected links have a key now, and it can be shown.
bool HasShownKey(const KeyTrack& track, int time);

}  // namespace kavel
