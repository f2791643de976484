#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Mouse, for the left pane and the track pane.
void MoveSelectedMixers(MixerMain& editor);
bool MoveSelectedTrackgroups(MixerMain& editor);

// And where it ends.
bool DropClips(MixerMain& editor);
bool MoveSelectedTracks(MixerMain& editor);

}  // namespace kavel
