#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Pasting.
bool PasteCopy(KavMaster& rig, CopyInfo* copy, int oppositeMode, int pasteMode, const INodeTab* targets,
               bool horizontal, bool vertical, bool turn, bool byVelocity, bool beginHold);
bool PasteCaptureBuffer(KavMaster& rig, bool beginHold);
bool PasteCurrentCopy(KavMaster& rig, bool opposite);
bool PasteCurrentCopyToSelectedXtras(KavMaster& rig);

}  // namespace kavel
