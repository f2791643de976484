// The motion of one track as evenly spaced values, and the way back into keys.
#pragma once

#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/base/points.h"
#include "platform/host/base/quat.h"

class BitArray;
class INode;

namespace kavel {

class KavSlaveControl;

// One sample for each step from start to end.
template <class T>
struct BaseTime {
    std::vector<T> samples;
    int start = 0;
    int end = 0;
    int frameTicks = 0;
    int step = 0;
};

// Rotations within a reference node.
struct QuatTime : BaseTime<Quat> {
    // The margin, in steps, widens the range. fromKeys reads the keys alone, else the node is asked.
    void SampleRange(KavSlaveControl& track, INode* reference, Interval& range, int margin, int samplesPerFrame,
                     bool fromKeys);
    void WriteKeys(KavSlaveControl& track, INode* reference, bool selectedOnly, bool perFrame);
    void SetKeysAtSamples(KavSlaveControl& track, INode* reference, const BitArray& chosen);
};

// Positions, or the three angles of a track that has Euler curves.
struct PosTime : BaseTime<Point3> {
    void SampleRange(KavSlaveControl& track, INode* reference, Interval& range, int margin,
                     int samplesPerFrame);
    void WriteKeys(KavSlaveControl& track, INode* reference, bool selectedOnly, bool perFrame);
    void SetKeysAtSamples(KavSlaveControl& track, INode* reference, const BitArray& chosen);
};

}  // namespace kavel
