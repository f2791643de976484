// What everyone who reads motion needs to know about where it comes from.
#pragma once

namespace kavel {

constexpr int kNewestFileVersion = 52;  // writers always write this one

struct FileReading {
    int readingFile = 0;                   // a figure or motion file
    int LoadingFromScene = 0;              // the motion in a scene file
    int ReadingCopiesFromScene = 0;        // copy collections in a scene file
    int FileVersion = kNewestFileVersion;  // of what is being read
    int FileIsNewer = 0;                   // than this program, as of the last file read
    int FileIsOlder = 0;

    // Files that were made at another frame rate.
    int FootstepFrameRateQuestion = 1;  // the user may be asked
    int FrameRateConversionChoice = 0;  // the last answer
    int FrameRateConversion = 0;        // times are converted as they are read
    int storedTicksPerFrame = 160;      // those of the file's base layer

    int BetaNeckLegacy = 0;  // setting: necks of some older versions are taken as they are stored
};

inline FileReading fileReading;

}  // namespace kavel
