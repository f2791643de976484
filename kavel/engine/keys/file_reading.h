// What everyone who reads motion needs to know about where it comes from.
#pragma once

#include <utility>

namespace kavel {

constexpr int kNewestFileVersion = 52;  // writers always write this one

// The versions that brought something which more than one section has to know.
constexpr int kTickTimesVersion = 8;  // before: frames
constexpr int kOldTicksPerFrame = 160;
constexpr int kSeparateTracksVersion = 16;
constexpr int kDigitCountsVersion = 18;  // before: five digits of three links
constexpr int kFigureVersion = 21;
constexpr int kPelvisRotationVersion = 34;  // before: one angle
constexpr int kEulerVersion = 35;           // before, links were measured from the figure pose
constexpr int kTwistVersion = 40;
constexpr int kXtrasVersion = 46;

constexpr int kOldSpineValues = 13;  // some spines of four links have one value more

struct FileReading {
    int readingFile = 0;                   // a figure or motion file
    int LoadingFromScene = 0;              // the motion in a scene file
    int LayerFileMode = 0;                 // a file of one layer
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

// Whether the user may be asked about the frame rate as long as this lives. Else the last answer counts.
class FrameRateQuestion {
  public:
    explicit FrameRateQuestion(bool mayAsk)
        : former(std::exchange(fileReading.FootstepFrameRateQuestion, int(mayAsk))) {}
    ~FrameRateQuestion() { fileReading.FootstepFrameRateQuestion = former; }
    FrameRateQuestion(const FrameRateQuestion&) = delete;
    FrameRateQuestion& operator=(const FrameRateQuestion&) = delete;

  private:
    const int former;
};

}  // namespace kavel
