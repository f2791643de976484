// Commands on the selected clips and their keys.
#pragma once

#include <functional>

#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

class MXclip;

void DeleteSelectedClips(MixerMain& editor);
void DeleteSelectedTimeWarpKeys(MixerMain& editor);
void DeleteSelectedWeightKeys(MixerMain& editor);
void SetSelectedClipsTimeWarp(MixerMain& editor, bool on);
void ResetClipsToSource(BaseMixer& mixer, const std::function<bool(const MXclip&)>& isMeant, bool keepLength,
                        bool resetWeights, bool dropWarp);
void ResetSelectedClipsToSource(MixerMain& editor, bool keepLength, bool resetWeights, bool dropWarp);
bool OptimizeTransitions(MixerMain& editor, bool selectedOnly);  // else all of the selected track

bool CopySelectedClipSourceToKavel(MixerMain& editor);

}  // namespace kavel
