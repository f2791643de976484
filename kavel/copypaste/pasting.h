// Copies go back onto a rig: its own, another one, or the other side of the body. False: nothing was
// pasted.
#pragma once

#include "platform/host/base/tab.h"

namespace kavel {

class CopyInfo;
class KavMaster;

bool PasteCopy(KavMaster& rig, CopyInfo* copy, int oppositeMode, int pasteMode, const INodeTab* targets,
               bool horizontal, bool vertical, bool turn, bool byVelocity, bool beginHold);
bool PasteCaptureBuffer(KavMaster& rig, bool beginHold);
bool PasteCurrentCopy(KavMaster& rig, bool opposite);
bool PasteCurrentCopyToSelectedXtras(KavMaster& rig);

}  // namespace kavel
