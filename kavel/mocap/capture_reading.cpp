/*
 * Loads a text file whole and hands it out as words, fields and numbers, counting lines for the
 * messages. ReadCapture opens the file, runs the given reader over it and turns a thrown
 * CaptureError into the reading's problem, so a reader can give up at any depth. Words and fields
 * are views into the loaded text and end with the CaptureWords object.
 */
#include "kavel/mocap/capture_reading.h"
#include "platform/host/core/scene_time.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <fstream>
#include <utility>

namespace kavel {

static bool IsSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

bool CaptureWords::Open(const char* path) {
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    if (!file) return false;
    const std::streamoff size = file.tellg();
    if (size < 0) return false;
    content.resize(size_t(size));
    file.seekg(0);
    if (!file.read(content.data(), size)) return false;
    // Otherwise the mark would stick to the first word.
    if (content.starts_with(BYTE_ORDER_MARK)) place = BYTE_ORDER_MARK.size();
    return true;
}

// The line feed behind a word is counted only by the next call, so Line() still gives the line of
// the word just read.
bool CaptureWords::Next(std::string_view& word) {
    for (; place < content.size() && IsSpace(content[place]); ++place)
        if (content[place] == '\n') ++line;
    const size_t start = place;
    while (place < content.size() && !IsSpace(content[place])) ++place;
    word = std::string_view(content).substr(start, place - start);
    return place > start;
}

bool CaptureWords::NextField(std::string_view& field, std::string_view separators) {
    if (place >= content.size()) return false;
    const size_t end = std::min(content.find_first_of(separators, place), content.size());
    field = std::string_view(content).substr(place, end - place);
    if (end < content.size() && content[end] == '\n') ++line;
    place = std::min(end + 1, content.size());
    while (!field.empty() && field.back() == '\r') field.remove_suffix(1);
    return true;
}

std::string_view CaptureWords::Word() {
    std::string_view word;
    if (!Next(word)) throw CaptureError{CaptureText::EndOfFile, {}};
    return word;
}

float CaptureWords::ToNumber(std::string_view word, std::optional<float> otherwise) {
    constexpr float FARTHEST = 1e7f;
    std::string_view digits = word;
    // std::from_chars takes a minus sign but no plus.
    if (!digits.empty() && digits.front() == '+') digits.remove_prefix(1);
    float value = 0;
    const auto result = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    const bool isTiny = result.ec == std::errc::result_out_of_range && std::abs(value) < 1;
    if (isTiny) return 0;
    // The whole word has to be used up, so "12abc" is refused. The comparison below is false for
    // nan, which from_chars does accept.
    const bool isNumber = result.ec == std::errc() && result.ptr == digits.data() + digits.size();
    if (isNumber && std::abs(value) < FARTHEST) return value;
    if (!otherwise) throw CaptureError{CaptureText::NoNumber, std::string(word.substr(0, 40))};
    return *otherwise;
}

float CaptureWords::Number() {
    return ToNumber(Word());
}

int CaptureWords::WholeNumber() {
    // Drops the fraction: 2.9 becomes 2. ToNumber's limit of 1e7 keeps the value within an int.
    return int(Number());
}

CaptureReading ReadCapture(const char* path,
                           const std::function<Capture(CaptureWords&, CaptureReading&)>& read) {
    CaptureReading reading;
    CaptureWords words;
    if (!words.Open(path)) {
        reading.problem = {int(CaptureText::FileCantBeRead), {}, 0};
        return reading;
    }
    try {
        Capture capture = read(words, reading);
        capture.sourceFileName = path;
        reading.capture = std::move(capture);
    } catch (const CaptureError& error) {
        // What is missing is missing from the whole file, so no line is named.
        const bool isMissing =
            error.text == CaptureText::MissingJoints || error.text == CaptureText::MissingMarkers;
        reading.problem = {int(error.text), error.what, isMissing ? 0 : words.Line()};
    }
    return reading;
}

double FramesPerHostFrame(double secondsPerFrame) {
    constexpr double TICKS_PER_SECOND = 4800, SHORTEST = 1e-5, LONGEST = 1;
    // Written as a negation so that nan, which fails both comparisons, is refused too.
    if (!(secondsPerFrame >= SHORTEST && secondsPerFrame <= LONGEST))
        throw CaptureError{CaptureText::NoFrameTime, std::to_string(secondsPerFrame)};
    // With 160 ticks in a host frame and 1/120 s in a file frame: 160 / 4800 * 120 = 4 file
    // frames.
    return GetTicksPerFrame() / TICKS_PER_SECOND / secondsPerFrame;
}

}  // namespace kavel
