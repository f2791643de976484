// The key times of one animated part, with what goes with each key but its pose: interpolation values,
// tangents, selection and the bookkeeping of footsteps. The poses lie in the part's key list, record i
// beside key i.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/host/base/bit_array.h"

namespace kavel {

constexpr int kMaxLinkTracks = 26;

// Interpolation values of a key, each 0 to 50. A new one takes the host's defaults.
struct TCBParams {
    TCBParams();
    void SetDefaults();

    float easeTo;    // shapes the segment that ends at the key
    float easeFrom;  // shapes the segment that starts there
    float tension;
    float bias;
    float continuity;
};

// Tangent handles of one link of a key: per component an offset in time (ticks) and in value.
struct KeyTangents {
    KeyTangents();
    void InitExtents();

    float inHandle[3][2];
    float outHandle[3][2];
    unsigned char componentType[3];  // 0: both handles move together
    int inType;                      // 0 automatic, 1 and 3 towards the neighbour, 2 and 4 flat,
    int outType;                     // 5 custom, 6 the host's default
};
void InitKeyTangentSlopes(KeyTangents& tangents);

struct Key {
    Key();
    Key(const Key&) = default;
    Key& operator=(const Key& other);  // leaves partlyDeleted as it is

    int time = 0;                  // ticks
    float ordinal = 0;             // the key's index
    int footstepLocked = 0;        // nonzero: its time may not be edited
    int ikKind = 0;                // 0 free, 1 sliding, 2 planted, 3 body space
    float carried = 0;             // only kept for files
    float footstepFraction = 0;    // place in its footstep period, or between two gait transitions
    int footstepIndex = 0;         // leg keys: slot in the side's list; other keys: gait transition
    int footstepPeriodKind = 0;    // leg keys: 0 on a footstep, 1 in the air after it, 2 after all footsteps,
                                   // 3 after the side's last, 4 before its first, 5 side without footsteps,
                                   // 6 free-form period
    int footstepPeriodStart = 0;   // ticks
    int footstepPeriodLength = 0;  // ticks
    int partlyDeleted = 0;         // gone from some of its link tracks
    std::uint32_t linkTracks = 0;  // bit l: the key belongs to link track l
    BitArray linkSelected;         // one bit per link track
    int linkTimes[kMaxLinkTracks];  // its time in each link track
};

// The keys around a time. The segment runs from first to second; the outer two shape its ends, and repeat
// the track's first or last key where there is none.
struct KeySegment {
    int previous = 0;
    int first = 0;
    int second = 0;
    int following = 0;
    float fraction = 0;  // eased
};

// A key's tension, bias and continuity from -1 to 1, and how much longer than the mean the segments before
// and after it are.
struct TCBFactors {
    float tension = 0;
    float bias = 0;
    float continuity = 0;
    float inFactor = 1;
    float outFactor = 1;
};

struct KeyTrack {
    // Reading a pose between keys.
    KeySegment GetLinkTrackSegment(int time, int linkTrack) const;
    TCBFactors GetTCBFactors(int previous, int key, int next, int linkTrack) const;
    const float* GetKeyTangent(int key, int link, int component, bool isIn, bool whole) const;
    int GetKeyTangentType(int key, int link, bool isIn, bool whole) const;

    // One entry per key in each of these; all change together.
    std::vector<Key> keys;
    std::vector<TCBParams> tcb;
    std::vector<std::vector<KeyTangents>> linkTangents;  // per key linkCount blocks; only with type 1
    std::vector<KeyTangents> keyTangents;                // only with type 1 and wholeTangents
    std::vector<std::vector<TCBParams>> linkTcb;         // per key linkTrackCount; only with separateTracks
    BitArray selection;

    // Layout.
    int linkCount = 0;  // tangent blocks per key: digits x linksPerDigit + baseLinks once there are digits
    int baseLinks = 0;
    int digits = 0;
    int linksPerDigit = 0;
    int type = 0;                     // 1: the track keeps tangents
    unsigned char wholeTangents = 0;  // one more block per key for the whole key
    int separateTracks = 0;           // links have keys of their own
    int linkTrackCount = 0;

    // Pasting.
    int omitFirst = 0;  // leave out that key when the track is pasted
    int omitLast = 0;

    // Editing.
    int linkTimesInUse = 0;    // curves show keys at their link times
    int linkTimesChanged = 0;  // link times were edited: regroup the keys
    int clampLinkTrack = 0;    // clamp link-track indices when a segment is looked up
    int clonePending = 0;      // cloned keys are not placed yet
    int preCloneCount = 0;
    BitArray cloneSources;
    int keyHere = 0;  // a baked source has a key for the part at this frame
};

}  // namespace kavel
