// The page that lists the marks of all tracks and mends these there.
#pragma once

#include "kavel/workbench/analyses.h"
#include "platform/windows/handles.h"

namespace kavel {

struct SmoothingAmount {
    int width = 5;  // in frames, odd
    float damping = 1;
};

enum FixMode { FIX_REMOVE_KEYS = 5, FIX_KNEE_EXTENSION = 6, FIX_KNEE_WOBBLE = 7 };  // before them: smoothing
enum MarkOrder { MARKS_BY_TRACK, MARKS_BY_FRAME };

struct FixOptions {
    int mode = 0;
    int markOrder = MARKS_BY_TRACK;
    SmoothingAmount smoothing[FIX_REMOVE_KEYS];  // of each mode
    int deleteKeys = 0, intervalWidth = 0;
    KneeExtensionLimits kneeExtension;
    KneeWobbleLimits kneeWobble;
};
inline FixOptions fixOptions;

LRESULT FixPaneProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
void ShowFixOptions(HWND page);

void RunFix(bool selectedOnly);  // at the selected marks, or at all
void FillMarkList();
void CollectSelectedMarks();  // the list's selection becomes that of the tracks and of their analyses

}  // namespace kavel
