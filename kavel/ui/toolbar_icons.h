// The pictures on the plug-in's buttons.
#pragma once

struct NotifyRecord;

namespace kavel {

void LoadToolbarIcons();                                      // once
void ReloadToolbarIcons(void* master, NotifyRecord* record);  // when the host says so

}  // namespace kavel
