// The images on the buttons of pages and windows. The host may have icon files for them; what it hasn't got
// comes from the resource library.
#pragma once

#include "platform/windows/handles.h"

struct NotifyRecord;

namespace kavel {

void ReloadToolbarIcons(void* master, NotifyRecord* record);  // into the same lists, when the host says so

// The list whose images are those of a strip of the resource library; null when no icon file has them.
HIMAGELIST FindToolbarIcons(int strip);

void AddImageStrip(HIMAGELIST list, int strip, int masks);  // both of the resource library

}  // namespace kavel
