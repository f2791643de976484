// Commands on the selected clips and their keys.
#pragma once

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void DeleteSelectedClips(MixerMain& editor);
void DeleteSelectedTimeWarpKeys(MixerMain& editor);
void DeleteSelectedWeightKeys(MixerMain& editor);
void SetSelectedClipsTimeWarp(MixerMain& editor, bool on);
void ResetSelectedClipsToSource(MixerMain& editor, bool keepLength, bool resetWeights, bool dropWarp);
bool OptimizeTransitions(MixerMain& editor, bool selectedOnly);  // else all of the selected track

bool CopySelectedClipSourceToKavel(MixerMain& editor);

}  // namespace kavel
