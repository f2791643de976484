// Copies go back onto a rig: its own, another one, or the other side of the body. False: nothing was
// pasted.
#pragma once

#include "kavel/copypaste/pasted_part.h"

namespace kavel {

class CopyInfo;
class KavMaster;

bool PasteCopy(KavMaster& rig, CopyInfo* copy, const PasteOptions& options, bool beginHold);
bool PasteCaptureBuffer(KavMaster& rig);
bool PasteCurrentCopy(KavMaster& rig, bool opposite);
bool PasteCurrentCopyToSelectedXtras(KavMaster& rig);

}  // namespace kavel
