// The colours in which the mixer editor draws the mixes.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class MixerMain;

COLORREF NextMixerColour();  // each new mixer gets another one of a few

// The host's colour dialog for the selected mixers, which follow it. False: cancelled, and the colours that
// were tried are left.
bool EditMixerColour(MixerMain& editor);

}  // namespace kavel
