// The page that finds suspect moments in tracks and marks them.
#pragma once

#include "kavel/workbench/analyses.h"
#include "kavel/workbench/window/track_choice.h"

namespace kavel {

enum AnalysisType { ANALYSE_NOISE, ANALYSE_SPIKES, ANALYSE_KNEE_EXTENSION, ANALYSE_KNEE_WOBBLE };

struct AnalyseOptions {
    int type = ANALYSE_NOISE;
    TrackChoice choice;
    NoiseLimits noise;
    float spikeDeviation = 3;
    KneeExtensionLimits kneeExtension;
    KneeWobbleLimits kneeWobble;
};
inline AnalyseOptions analyseOptions;

LRESULT AnalysePaneProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
void ShowAnalyseOptions(HWND page);

// onlySelected: of all tracks that are listed only those at whose marks the user acts.
void RunAnalysis(bool onlySelected);
void ClearAllAnalysisResults();  // of every rig
// Marks have changed: both pages list them anew. keepSelection: those that are still there stay selected.
void RefreshAnalysisLists(bool keepSelection);

}  // namespace kavel
