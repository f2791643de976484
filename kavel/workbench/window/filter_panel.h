// The page that filters tracks, over a range of time or all along them, without marks.
#pragma once

#include "kavel/workbench/analyses.h"
#include "kavel/workbench/window/fix_panel.h"
#include "kavel/workbench/window/track_choice.h"

namespace kavel {

// Before them: smoothing, in the order of Smoothing.
enum FilterMode {
    FILTER_EXTRA_TRACKS = 7,
    FILTER_REDUCE_KEYS = 8,
    FILTER_KNEE_EXTENSION = 9,
    FILTER_KNEE_WOBBLE = 10
};

struct FilterOptions {
    int mode = 0;
    TrackChoice choice;
    SmoothingAmount smoothing[FILTER_EXTRA_TRACKS];  // of each mode
    int keyPerFrame = 0;                             // and no reduction
    float tolerance = 3;
    int keySpacing = 3;
    float COMTolerance = 1;
    int COMKeySpacing = 3;
    KneeExtensionLimits kneeExtension;
    KneeWobbleLimits kneeWobble;
};
inline FilterOptions filterOptions;

LRESULT FilterPaneProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
void ShowFilterOptions(HWND page);
void RunFilter();

}  // namespace kavel
