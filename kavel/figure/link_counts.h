// Link counts. changeRecord: the record is reshaped too, else it is already.
#pragma once

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

void SetPartLinkCount(KavMaster& rig, int part, int count, bool changeRecord);
void SetSelectedXtrasLinkCount(KavMaster& rig, HWND panel, int count, bool skipTrackResize);

}  // namespace kavel
