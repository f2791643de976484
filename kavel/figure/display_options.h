// How trajectories and rigs are shown in all scenes.
#pragma once

namespace kavel {

constexpr int kMostTrajectoryFrames = 10000;

struct DisplayOptions {
    int trajectoriesShown = 0;
    // Kept in the settings file.
    int BoneBase = 0;     // paths of the links' starts, not their ends
    int BeforeTraj = 50;  // frames shown after the current one
    int AfterTraj = 50;   // and before it
    int ShowWholeTraj = 1;
    int ShowTimeInPlayback = 1;

    int rigColorsInTrackView = 0;
};

inline DisplayOptions displayOptions;

}  // namespace kavel
