// How the motion-flow graph is edited. It outlives the graph's window.
#pragma once

namespace kavel {

enum GraphMode {
    CreateClip = 1,
    SelectClips = 2,
    MoveClips = 3,
    LinkFromSelected = 4,
    MarkRandomStarts = 7,
    PickClips = 8,  // for the active script
    LinkToSelected = 9,
    PanGraph = 10,
    ZoomGraph = 11,
    ZoomToRectangle = 12
};
enum GraphLabels { NoLabels, ProbabilityLabels, CostLabels };

struct MoflowGraphSettings {
    int editingMode = SelectClips;
    int lastOrdinaryMode = 0;  // neither picks clips nor changes the view
    int modeBeforePick = 0;
    int displayMode = NoLabels;
    int scroll[2] = {0, 0};  // of both bars, 0 to 100
};

inline MoflowGraphSettings moflowGraphSettings;

}  // namespace kavel
