// What the readers of captures have in common.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kavel/mocap/capture.h"
#include "kavel/mocap/resources.h"

namespace kavel {

struct UserNames;

struct CaptureReadingOptions {
    float scaleFactor = 1;
    int upVector = 2;                  // of markers: 0 x, 1 y, 2 z
    const UserNames* names = nullptr;  // null: files use the standard names
};

// What is wrong with a file: a text of the resource library, and what its "%s" stands for.
struct CaptureProblem {
    int textId = 0;
    std::string what;
    int line = 0;  // of the file; 0: all of it
};

struct CaptureReading {
    std::optional<Capture> capture;
    CaptureProblem problem;            // also of a capture that can be used all the same
    std::vector<std::string> unknown;  // names that stand for nothing in the rig
};

// Texts of problems.
enum class CaptureText : int {
    MissingMarkers = text::FileLacksMarkers,
    MissingJoints = text::JointsMissing,
    MisplacedEndSite = text::MisplacedEndSite,
    EndWithoutSite = text::EndWithoutSite,
    UnknownChannel = text::NoSuchChannel,
    FileCantBeRead = text::FileUnreadable,
    UnexpectedWord,
    EndOfFile,
    NameTwice,
    NoFrames,
    NoFrameTime,
    NoNumber,
    TooManyColumns,
    NoSkeleton,
};

// Thrown within a reader.
struct CaptureError {
    CaptureText text;
    std::string what;
};

// Some editors begin a text file with it.
constexpr std::string_view BYTE_ORDER_MARK = "\xEF\xBB\xBF";

// A text file, word by word.
class CaptureWords {
  public:
    bool Open(const char* path);

    // The next word between white space. False at the end of the file.
    bool Next(std::string_view& word);
    // The next characters up to one of the separators, which is taken too; may be empty.
    bool NextField(std::string_view& field, std::string_view separators);

    // These must be there.
    std::string_view Word();
    float Number();
    int WholeNumber();
    // Words that aren't numbers, and numbers that measure nothing, are refused unless something stands for
    // them.
    static float ToNumber(std::string_view word, std::optional<float> otherwise = {});

    int Line() const { return line; }
    size_t Left() const { return content.size() - place; }
    bool IsAtEnd() const { return content.find_first_not_of(" \t\r\n", place) == std::string::npos; }

  private:
    std::string content;
    size_t place = 0;
    int line = 1;
};

// Runs a reader over a file; errors become the reading's problem.
CaptureReading ReadCapture(const char* path,
                           const std::function<Capture(CaptureWords&, CaptureReading&)>& read);

// File frames in a frame of the host's. Refuses times that no camera has.
double FramesPerHostFrame(double secondsPerFrame);

}  // namespace kavel
