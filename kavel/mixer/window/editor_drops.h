// Where a drag of clips, tracks, trackgroups or mixers ends.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void MoveSelectedMixers(MixerMain& editor);
bool MoveSelectedTrackgroups(MixerMain& editor);

bool DropClips(MixerMain& editor);
bool MoveSelectedTracks(MixerMain& editor);

}  // namespace kavel
