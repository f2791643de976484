// What everyone who reads motion needs to know about where it comes from.
#pragma once

namespace kavel {

constexpr int kNewestFileVersion = 52;  // writers always write this one

struct FileReading {
    int readingFile = 0;                   // a figure or motion file
    int LoadingFromScene = 0;              // the motion in a scene file
    int ReadingCopiesFromScene = 0;        // copy collections in a scene file
    int FileVersion = kNewestFileVersion;  // of what is being read
};

inline FileReading fileReading;

}  // namespace kavel
