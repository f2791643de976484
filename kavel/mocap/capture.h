// A recording of a person, as its file has it: the places of markers, or a skeleton with the rotations of its
// joints. Lengths are those of the rig, y is up; rotations are degrees.
//
// A capture is plain data. Its parts name their tracks by index, so that copies need no repair.
#pragma once

#include <array>
#include <initializer_list>
#include <string>
#include <vector>

#include "kavel/mocap/markers/marker_table.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"

namespace kavel {

constexpr int kNoTrack = -1;

// What one number in a frame of a joint is.
struct CaptureChannel {
    bool isRotation = false;
    int axis = 0;  // 0 x, 1 y, 2 z
    bool isReversed = false;
};

// A joint or end site of a skeleton, or a marker. One sample per frame; what the file doesn't tell has none.
struct CaptureTrack {
    int FrameCount() const { return int(positions.empty() ? rotations.size() : positions.size()); }
    // Beyond the last frame that one counts; without samples the origin.
    Point3 PositionAt(int frame) const { return At(positions, frame); }
    Point3 RotationAt(int frame) const { return At(rotations, frame); }

    std::string name;
    int id = -1;            // of a marker
    int firstSeen = 0;      // a marker's place before this frame is a guess
    int parent = kNoTrack;  // the joint that carries this one; it comes before it
    Point3 offset;          // from there
    std::vector<CaptureChannel> channels;
    std::vector<Point3> positions;
    std::vector<Point3> rotations;  // by axis, whatever the order of the channels

  private:
    static Point3 At(const std::vector<Point3>& samples, int frame) {
        if (samples.empty()) return {};
        const int last = int(samples.size()) - 1;
        return samples[frame < 0 ? 0 : frame > last ? last : frame];
    }
};

constexpr int kMaxCaptureColumns = 256;
constexpr int kMaxChestJoints = 8;
constexpr int kMaxCaptureFingers = 5;
constexpr int kMaxCaptureFingerLinks = 3;

// In the order of marker files.
enum class Measurement {
    Thigh,
    Calf,
    Spine,
    UpperArm,
    Forearm,
    Head,
    Neck,
    Clavicle,
    PelvisWidth,
    PelvisHeight,
    FootHeight,
    FootLength,
    Count
};
using Measurements = std::array<float, int(Measurement::Count)>;

struct Capture {
    struct Leg {
        int hip = kNoTrack;
        int knee = kNoTrack;
        int ankle = kNoTrack;
        int footEnd = kNoTrack;
        int toe = kNoTrack;
        int toeEnd = kNoTrack;
    };
    struct Arm {
        Arm() { fingers.fill({kNoTrack, kNoTrack, kNoTrack, kNoTrack}); }

        int collar = kNoTrack;
        int shoulder = kNoTrack;
        int elbow = kNoTrack;
        int wrist = kNoTrack;
        int handEnd = kNoTrack;
        std::array<std::array<int, kMaxCaptureFingerLinks + 1>, kMaxCaptureFingers>
            fingers;  // end sites last
    };

    Capture() {
        chest.fill(kNoTrack);
        markers.fill(kNoTrack);
    }

    // An empty track for what the capture doesn't have.
    const CaptureTrack& Track(int index) const {
        static const CaptureTrack none;
        return index == kNoTrack ? none : tracks[index];
    }
    const CaptureTrack& Marker(int id) const { return Track(markers[id]); }
    bool HasMarker(int id) const { return markers[id] != kNoTrack; }
    // By then each of these has been seen, as far as the capture has them.
    int FirstFrameWith(std::initializer_list<int> ids) const;
    int AddTrack(std::string name);
    // From one joint to another, as the skeleton stands before it is turned.
    Point3 Offset(int from, int to) const { return PlaceAtRest(to) - PlaceAtRest(from); }

    bool hasMarkerData = false;
    std::vector<CaptureTrack> tracks;
    int frameCount = 0;
    float frameTime = 0;    // seconds, of a frame of the file
    int ticksPerFrame = 0;  // of the host, which the frames follow
    std::string sourceFileName;

    // Joints. Right limbs come first.
    int rootTrack = kNoTrack;
    Matrix3 rootAxes;  // the root's rotations are followed by this one
    std::array<int, kMaxChestJoints> chest;
    int neck = kNoTrack;
    int head = kNoTrack;
    int headEnd = kNoTrack;
    Leg legs[2];
    Arm arms[2];
    int spineSegmentCount = 0;  // chest joints; the figure has one link more
    int fingerCount = 0;
    int fingerLinks = 0;
    int hasToes = 0;

    // Markers, by id.
    std::array<int, kMarkerCount> markers;
    std::vector<int> unknownTracks;
    Measurements measurements = {};  // 0: the file doesn't tell

  private:
    Point3 PlaceAtRest(int track) const {
        Point3 place;
        for (; track != kNoTrack && tracks[track].parent != kNoTrack; track = tracks[track].parent)
            place += tracks[track].offset;
        return place;
    }
};

// One frame for each step of frames, so that the motion keeps its speed. A whole step leaves frames out,
// others need frames between those of the file.
void ResampleCaptureFrames(Capture& capture, double step);
// The frames from the first up to, but not including, the last.
Capture CropCaptureFrames(const Capture& capture, int first, int last);
// The capture again and again behind itself, each time from where the person has got to.
Capture LoopCaptureMotion(const Capture& capture, int repetitions);

}  // namespace kavel
