#pragma once

#include "kavel/mixer/mixer_main.h"

namespace kavel {

// Mouse, for the track pane.
RECT GetSelectionBand(const MixerMain& editor);
void EndDrag(MixerMain& editor);  // as if it had not begun

// Of the track pane.
void BeginDragStep(MixerMain& editor, bool withSources);
void EndDragStep(MixerMain& editor, int textId);
void CancelDragStep(MixerMain& editor);
void ResetDrag(MixerMain& editor);
bool IsBelowDragThreshold(const MixerMain& editor);
void ShowContextMenu(MixerMain& editor, HMENU menu);

}  // namespace kavel
