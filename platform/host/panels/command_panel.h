// The command panel: shows one task at a time and holds rollout pages, which the edited object makes and
// removes. The operations on pages that the plug-in uses belong to the core interface.
#pragma once

#include "platform/windows/handles.h"

class ClassDesc;

enum PanelTasks { TASK_NONE = -1, TASK_CREATE = 0, TASK_MOTION = 4 };

// The pages of the panel, in the order in which they were added.
class RollupPages {
  public:
    int PageIndex(HWND page);  // -1 when unknown
    bool IsRollupPanelOpen(int i);
    void SetPanelOpen(int i, bool open, bool atOnce = true);
    void SetPageHeight(int i, int pixels);

    int PageCount();
    HWND Page(int i);
    const char* PageTitle(int i);
    int PageHeight(int i);
};

// What the user does: shows a task; the create task takes up a class, or leaves it when the class is null.
void ShowPanelTask(int task);
void ChooseCreateClass(ClassDesc* description);

// The selection changed: the motion task leaves the old object and opens the new one.
void PanelFollowsSelection();

// Before the scene or the host goes: leaves the edited object and its pages.
void ClosePanel();
