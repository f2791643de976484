// Texts in rows of the track view that say why a row shows nothing else.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

void DrawTrackLabel(HDC dc, const RECT& track, int textId);

}  // namespace kavel
