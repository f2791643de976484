// Set while a file is read into a rig.
#pragma once

namespace kavel {

struct FileReading {
    int readingFile = 0;       // a figure or motion file
    int LoadingFromScene = 0;  // the motion in a scene file
};

inline FileReading fileReading;

}  // namespace kavel
