/*
 * Reads recorded markers from text into a Capture. The first field decides the layout; the header
 * then yields the columns, and the frames are read against them in the same order. Places are
 * turned to y up and scaled, and a marker out of sight gets kDropout as its x, which the later
 * steps look for. Gaps are filled before the frames are resampled, since a blend of a real place
 * with kDropout would be neither. A file without whole frames or without the needed markers ends
 * in a CaptureError.
 */
#include "kavel/mocap/markers/marker_file.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/math/values.h"
#include "kavel/mocap/markers/marker_table.h"
#include "kavel/mocap/name_files.h"

namespace kavel {
namespace {

constexpr float INCHES = 0.03937f;   // in a millimetre
constexpr float kDropout = -800000;  // x of a marker that wasn't seen, in the file's own axes or the rig's

// Only the word is put into lower case, so the prefix has to be given that way.
bool BeginsWith(std::string_view word, std::string_view prefix) {
    return word.size() >= prefix.size() &&
           std::equal(prefix.begin(), prefix.end(), word.begin(),
                      [](char a, char b) { return a == std::tolower(static_cast<unsigned char>(b)); });
}

bool IsKeyword(std::string_view word) {
    return word.starts_with('$');
}

struct MeasurementName {
    std::string_view prefix;
    Measurement measurement;
};
constexpr MeasurementName MEASUREMENT_NAMES[] = {
    {"hea", Measurement::Head},           {"nec", Measurement::Neck},
    {"cla", Measurement::Clavicle},       {"upp", Measurement::UpperArm},
    {"for", Measurement::Forearm},        {"thi", Measurement::Thigh},
    {"cal", Measurement::Calf},           {"spi", Measurement::Spine},
    {"pelvh", Measurement::PelvisHeight}, {"pelvl", Measurement::PelvisWidth},
    {"footh", Measurement::FootHeight},   {"footl", Measurement::FootLength},
};

// A marker is where it was before and will be after a gap, on a smooth path between.
void FillGaps(CaptureTrack& track) {
    std::vector<Point3>& places = track.positions;
    const int count = int(places.size());
    const auto isSeen = [&](int i) { return i >= 0 && i < count && places[size_t(i)].x != kDropout; };
    for (int first = 0, end; first < count; first = end + 1) {
        for (end = first; end < count && !isSeen(end);) ++end;
        if (end == first) continue;
        if (end - first == count) return;  // it never was
        if (first == 0) track.firstSeen = end;
        // With frames 4 to 6 lost, from is 3, to is 7 and u runs 0.25, 0.5, 0.75. A gap at either
        // end of the recording has one seen neighbour only, so from equals to, u stays 0 and that
        // place is held.
        const int from = first > 0 ? first - 1 : end, to = end < count ? end : from;
        const auto placeAt = [&](int i, int otherwise) {
            return LoadVec(&places[size_t(isSeen(i) ? i : otherwise)].x);
        };
        const Vec before = placeAt(from - 1, from), start = placeAt(from, from), goal = placeAt(to, to),
                  after = placeAt(to + 1, to);
        for (int i = first; i < end; ++i) {
            const float u = from < to ? float(i - from) / float(to - from) : 0;
            Store(CatmullRomVector(before, start, goal, after, u), &places[size_t(i)].x);
        }
    }
}

// Good for one file, as Read moves the capture out. The header methods leave words where the data
// begins, and columns ties that data to the tracks.
class MarkerReader {
  public:
    MarkerReader(CaptureWords& words, const CaptureReadingOptions& options, CaptureReading& reading)
        : words(words), options(options), reading(reading) {}

    Capture Read() {
        capture.hasMarkerData = true;
        capture.spineSegmentCount = 2;
        std::string_view first;
        words.NextField(first, ",\n\t ");
        const bool hasFields = BeginsWith(first, "fiel");
        if (hasFields)
            ReadFieldHeader();
        else
            ReadKeywords(first);
        // Checked before the data so that a header with too few markers fails at once, and again
        // further down because a marker may be named but never seen.
        CheckMarkers();
        const double step = hasFields ? ReadFields() : ReadSamples();
        if (capture.frameCount < 1) throw CaptureError{CaptureText::NoFrames, {}};
        for (CaptureTrack& track : capture.tracks) FillGaps(track);
        ResampleCaptureFrames(capture, step);
        DropUnseenMarkers();
        CheckMarkers();
        DropLevelSacrum();
        return std::move(capture);
    }

  private:
    // ---- Headers.

    void ReadKeywords(std::string_view word) {
        if (word.empty() && !words.Next(word)) return;
        for (bool more = true; more;) {
            if (!IsKeyword(word)) {
                AddMarker(word);
                more = words.Next(word);
                continue;
            }
            const std::string_view keyword = word.substr(1);
            if (BeginsWith(keyword, "p")) return;
            // The words behind this one aren't skipped: they reach the branch above and become
            // markers.
            if (BeginsWith(keyword, "o")) {
                more = words.Next(word);
            } else if (BeginsWith(keyword, "r")) {
                rate = words.Number();
                more = words.Next(word);
            } else if (BeginsWith(keyword, "firs") || BeginsWith(keyword, "l") || BeginsWith(keyword, "s")) {
                // The number has to be taken out, or it would be added as a marker.
                words.Number();
                more = words.Next(word);
            } else if (BeginsWith(keyword, "tale")) {
                more = ReadMeasurements(word);
            } else {
                // Words behind other keywords must not pass for marker names, so they are skipped
                // up to the next keyword.
                do more = words.Next(word);
                while (more && !IsKeyword(word));
            }
        }
    }

    // Up to the next keyword, which the word then is.
    bool ReadMeasurements(std::string_view& word) {
        if (!words.Next(word)) return false;
        // The first character of the unit is passed over, so "(Millimeters)" is known by its
        // "mil": a value of 1000 becomes 39.37 at a scale factor of 1. Other units are taken as
        // they are.
        const float unit =
            (word.size() > 1 && BeginsWith(word.substr(1), "mil") ? INCHES : 1) * options.scaleFactor;
        bool more = true;
        // In an empty block this is already the next keyword, which the caller still needs.
        if (!IsKeyword(word)) more = words.Next(word);
        for (; more && !IsKeyword(word); more = words.Next(word)) {
            const auto name = std::ranges::find_if(
                MEASUREMENT_NAMES, [&](const MeasurementName& m) { return BeginsWith(word, m.prefix); });
            // Taken even when the name is unknown, so that names and values stay in pairs.
            const std::string_view value = words.Word();
            if (name != std::end(MEASUREMENT_NAMES))
                capture.measurements[int(name->measurement)] = unit * CaptureWords::ToNumber(value);
        }
        return more;
    }

    // Each name stands before its X, Y and Z, and may stand behind that of the person. The first line of data
    // begins with frame 1.
    void ReadFieldHeader() {
        std::string_view field, name;
        // line was asked for before this field was read and former before the one ahead of it, so
        // they differ when this field is the first of a new line.
        for (int line = words.Line(), former = line; NextField(field); former = line, line = words.Line()) {
            if (line != former && field.starts_with('1')) return;
            const char axis = field.empty() ? 0 : field.back();
            if (axis >= 'X' && axis <= 'Z') field.remove_suffix(1);
            if (field.ends_with(':')) field.remove_suffix(1);
            // "Actor:LFWT:X" leaves LFWT. A bare Y or Z leaves nothing and keeps the name before
            // it, and the Z then adds the marker once.
            if (!field.empty()) name = field.substr(field.rfind(':') + 1);
            if (axis == 'Z') AddMarker(name);
        }
        throw CaptureError{CaptureText::EndOfFile, {}};
    }

    // A name that is unknown, to be ignored or there for the second time still gets a track and a
    // column: its numbers stand in each frame and must be read to stay in step.
    void AddMarker(std::string_view name) {
        if (columns.size() >= kMaxCaptureColumns) throw CaptureError{CaptureText::TooManyColumns, {}};
        const int track = capture.AddTrack(std::string(name));
        columns.push_back(track);
        const std::string_view standard = options.names ? options.names->StandardMarkerName(name) : name;
        const int id = FindStandardMarker(standard);
        if (id < 0 || StandardMarkers[id].kind == MarkerKind::Ignored || capture.HasMarker(id)) {
            reading.unknown.emplace_back(name);
            capture.unknownTracks.push_back(track);
            return;
        }
        capture.markers[id] = track;
        capture.tracks[track].id = id;
    }

    void CheckMarkers() {
        using namespace marker;
        std::string missing;
        const auto need = [&](bool isThere, std::string_view name) {
            if (!isThere) missing += (missing.empty() ? "" : ", ") + std::string(name);
        };
        for (int id = 0; id < kMarkerCount; ++id)
            if (StandardMarkers[id].kind == MarkerKind::Required)
                need(capture.HasMarker(id), StandardMarkers[id].name);
        // One of them will do, but without any the forearm has no end.
        const auto hasAny = [&](std::initializer_list<int> ids) {
            return std::ranges::any_of(ids, [&](int id) { return capture.HasMarker(id); });
        };
        need(hasAny({LWRA, LWRB, LWRE, LWRI}), "LWRA");
        need(hasAny({RWRA, RWRB, RWRE, RWRI}), "RWRA");
        if (!missing.empty()) throw CaptureError{CaptureText::MissingMarkers, missing};
    }

    // ---- Frames.

    // Only whole frames count: false when the file ends before.
    template <class Next>
    bool ReadFrame(Next next) {
        std::vector<Point3> frame;
        for (size_t column = 0; column < columns.size(); ++column) {
            // x starts as unseen, so one word with a d in place of the three numbers makes a
            // dropout.
            float values[3] = {kDropout, 0, 0};
            for (float& value : values) {
                std::string_view word;
                if (!next(word)) return false;
                if (BeginsWith(word, "d")) break;
                value = word.empty() ? 0 : CaptureWords::ToNumber(word, kDropout);
            }
            frame.push_back(Place(values));
        }
        for (size_t column = 0; column < columns.size(); ++column)
            capture.tracks[columns[column]].positions.push_back(frame[column]);
        ++capture.frameCount;
        return true;
    }

    // Both return how many frames there are in one of the host.
    double ReadSamples() {
        const auto next = [this](std::string_view& word) { return words.Next(word); };
        std::string_view label;
        // Each frame begins with a label that isn't used. A last frame cut short is left out here,
        // whereas ReadFields throws.
        while (next(label) && ReadFrame(next)) {
        }
        if (!(rate > 0)) return 1;
        capture.frameTime = 1 / rate;
        return FramesPerHostFrame(capture.frameTime);
    }

    double ReadFields() {
        float times[2] = {0, 0};
        for (;;) {
            // ReadFieldHeader has already taken the number of the first frame.
            if (capture.frameCount > 0) {
                if (words.IsAtEnd()) break;  // also behind empty lines
                std::string_view number;
                NextField(number);
            }
            const float time = Field();
            if (capture.frameCount < 2) times[capture.frameCount] = time;
            if (!ReadFrame([this](std::string_view& field) { return NextField(field); }))
                throw CaptureError{CaptureText::EndOfFile, {}};
        }
        // The first two times alone give the frame time: 0 and 0.01 make 0.01 seconds. If the
        // second isn't later, there is no length to go by and one frame counts as one of the host.
        if (!(times[1] > times[0])) return 1;
        capture.frameTime = times[1] - times[0];
        return FramesPerHostFrame(capture.frameTime);
    }

    bool NextField(std::string_view& field) { return words.NextField(field, ",\n\t "); }

    float Field() {
        std::string_view field;
        if (!NextField(field)) throw CaptureError{CaptureText::EndOfFile, {}};
        return field.empty() ? 0 : CaptureWords::ToNumber(field);
    }

    // From the file's axes to y up.
    Point3 Place(const float values[3]) const {
        const float x = values[0], y = values[1], z = values[2];
        // Many files leave the fields of a marker that wasn't seen empty, or fill them with zeros.
        const bool isSeen = std::min({x, y, z}) > kDropout && (x != 0 || y != 0 || z != 0);
        // Left unscaled, since FillGaps and DropUnseenMarkers compare x with kDropout itself.
        if (!isSeen) return {kDropout, 0, 0};
        // Places are taken as millimetres, whatever unit the measurements have. With z up, (100,
        // 200, 1000) becomes (3.937, 39.37, -7.874) at a scale factor of 1. Each case is a plain
        // turn, so left and right aren't mirrored.
        const float scale = INCHES * options.scaleFactor;
        switch (options.upVector) {
            case 0: return Point3(-y, x, z) * scale;
            case 1: return Point3(x, y, z) * scale;
            default: return Point3(x, z, -y) * scale;
        }
    }

    // What was never seen isn't there.
    void DropUnseenMarkers() {
        // FillGaps has filled frame 0 of each track that was seen at all, so one look there is
        // enough. The tracks themselves stay, because markers and unknownTracks refer to them by
        // index.
        for (int& track : capture.markers)
            if (track != kNoTrack && capture.tracks[track].PositionAt(0).x == kDropout) track = kNoTrack;
        std::erase_if(capture.unknownTracks,
                      [&](int track) { return capture.tracks[track].PositionAt(0).x == kDropout; });
    }

    // Above the waist's back it shows where the spine goes. Many wear it between those two markers, where its
    // way from them points anywhere.
    void DropLevelSacrum() {
        using namespace marker;
        int& sacrum = capture.markers[SACR];
        if (sacrum == kNoTrack) return;
        constexpr float ABOVE = 0.8f;  // cosine
        int framesAbove = 0;
        for (int frame = 0; frame < capture.frameCount; ++frame) {
            const auto P = [&](int id) { return capture.Marker(id).PositionAt(frame); };
            const Point3 forward = P(LFWT) + P(RFWT) - P(LBWT) - P(RBWT),
                         left = P(LFWT) + P(LBWT) - P(RFWT) - P(RBWT);
            const Point3 up = Normalize(CrossProd(forward, left));
            // Counts when the marker lies within about 37 degrees of the waist's up, seen from the
            // middle of its back. It is kept if more than half of the frames count: 51 of 100 will
            // do, 50 won't.
            framesAbove += Dot(Normalize(P(SACR) - (P(LBWT) + P(RBWT)) / 2), up) > ABOVE;
        }
        if (2 * framesAbove > capture.frameCount) return;
        // sacrum refers into capture.markers, so the track is noted before it is cleared.
        capture.unknownTracks.push_back(sacrum);
        sacrum = kNoTrack;
    }

    CaptureWords& words;
    const CaptureReadingOptions& options;
    CaptureReading& reading;
    Capture capture;
    // The track of each marker in the file's order, known or not.
    std::vector<int> columns;
    float rate = 0;  // frames per second; 0: the host's
};

}  // namespace

CaptureReading ReadMarkerFile(const char* path, const CaptureReadingOptions& options) {
    return ReadCapture(path, [&](CaptureWords& words, CaptureReading& reading) {
        return MarkerReader(words, options, reading).Read();
    });
}

}  // namespace kavel
