#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Commands on what is selected. Their caller holds the undo step.
void DeleteSelectedClips(MixerMain& editor);
void DeleteSelectedTimeWarpKeys(MixerMain& editor);
void DeleteSelectedWeightKeys(MixerMain& editor);
void SetSelectedClipsTimeWarp(MixerMain& editor, bool on);
void ResetSelectedClipsToSource(MixerMain& editor, bool keepLength, bool resetWeights, bool dropWarp);
bool OptimizeTransitions(MixerMain& editor, bool selectedOnly);  // else all of the selected track

// Commands that are undo steps of their own.
bool CopySelectedClipSourceToKavel(MixerMain& editor);

}  // namespace kavel
