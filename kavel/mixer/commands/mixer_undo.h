// Undo of edits in the mixer's window.
#pragma once

#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_main.h"

namespace kavel {

void PutSourcesUndo(ReservoirState former);        // of the reservoir, which an edit of one mix has changed
void PutMixMainRest(MixerMain& editor, int kept);  // undo of what the editor shows; UndoKept

}  // namespace kavel
