// The keys of one animated part: when they are, how the motion runs between them, and what is selected.
// Their poses lie in the part's key list, record i beside key i.
//
// Times are ticks and ascend. A part of several links may keep separate tracks: each link then has link
// tracks of its own, a key belongs to some of them, and the searches below look at the keys of the link
// tracks named. Without separate tracks every key belongs to all links, and it makes no difference which are
// named.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "kavel/engine/keys/number_set.h"
#include "kavel/engine/keys/shared_list.h"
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

// How a key holds the hand or foot of its limb.
enum HoldKind : int { HoldsNothing, HoldsSliding, HoldsPlanted, HoldsInBody };

// Who posed a part at a key. For other footsteps a gait's keys are made anew, an animator's stay his. Nobody
// posed a recording's, and of motions from former files it isn't known. A key that is put in between two
// others is no more the animator's than either of them.
enum class PosedBy { Recording = -1, Unknown, Gait, Animator };

// Everything that moves with a key lies in it. Its place in the track is its number in files.
struct Key {
    // What playback reads comes first.
    int time = 0;
    LinkTrackSet linkTracks;  // that the key belongs to

    // Interpolation.
    TCBParams tcb;
    std::vector<TCBParams> linkTcb;         // per link track, only with separate tracks
    std::vector<KeyTangents> linkTangents;  // per link, only in tracks that keep tangents
    KeyTangents tangents;                   // of the whole key, where the track has them

    PosedBy posedBy = PosedBy::Unknown;

    // Link tracks and selection.
    int partlyDeleted = 0;  // gone from some of its link tracks
    bool selected = false;
    BitArray linkSelected{kMaxLinkTracks};
    int linkTimes[kMaxLinkTracks] = {};  // its time in each link track, while link times are edited

    // Feet.
    int footstepLocked = 0;        // nonzero: its time may not be edited
    int ikKind = 0;                // HoldKind
    float carried = 0;             // only kept for files
    float footstepFraction = 0;    // place in its footstep period, or between two gait transitions
    int footstepIndex = 0;         // leg keys: slot in the side's list; other keys: gait transition
    int footstepPeriodKind = 0;    // leg keys: 0 on a footstep, 1 in the air after it, 2 after all footsteps,
                                   // 3 after the side's last, 4 before its first, 5 side without footsteps,
                                   // 6 free-form period
    int footstepPeriodStart = 0;   // ticks
    int footstepPeriodLength = 0;  // ticks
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
    // Stores the layout and drops all keys. With withKey one key lies at time 0.
    void Init(int linkCount, bool wholeTangents, bool withKey, int baseLinks, int digits, int linksPerDigit);
    void CopyFrom(const KeyTrack& source);
    void Clear() { keys.clear(); }

    // Changing single keys. Where poses lie beside the track, go through their key list instead, which
    // changes both. A new key has default values and is not selected.
    void InsertKey(int i, int time);
    Key MakeKey(int i, int time) const;  // as InsertKey puts it there
    void InsertLinkTrackKey(int i, int time, LinkTrackSet linkTracks);
    void DeleteKey(int i);
    bool DeleteLinkTrackKey(int i, LinkTrackSet linkTracks);  // true: in no link track any more, so it went
    // Keeps the keys named, in that order.
    void ArrangeKeys(std::span<const int> order);

    // Key i becomes like key j of a track that may have another layout: links that only this track has keep
    // their values. With i the number of keys a key is appended.
    void CopyKeyFrom(const KeyTrack& source, int i, int j);
    void CopyKeyParams(const KeyTrack& source, int i, int j);  // only interpolation values and tangents
    void CopyLinkKeyParams(const KeyTrack& source, int i, int j, int linkTrack, int sourceLinkTrack, int link,
                           int sourceLink);

    // Times.
    void SetKeyTime(int i, int time);  // in all link tracks
    void SyncLinkKeyTimes();           // link times become the keys' times
    void RoundTimesToFrames();
    void RescaleTimes(int ticksPerFrame, int formerTicksPerFrame);

    // The tangents that a key keeps for a link, or with whole for itself; null when there are none.
    const KeyTangents* GetTangents(int i, int link, bool whole) const;
    KeyTangents* EditTangents(int i, int link, bool whole);
    const float* GetKeyTangent(int i, int link, int component, bool isIn, bool whole) const;
    int GetKeyTangentType(int i, int link, bool isIn, bool whole) const;

    // Interpolation values for a link track. Reading gives neutral values where the key does not belong to
    // it.
    TCBParams& LinkKeyTCB(int i, int linkTrack);
    TCBParams GetLinkKeyTCB(int i, int linkTrack) const;
    void ResetLinkKeyTCB(int i, LinkTrackSet linkTracks);
    TCBFactors GetTCBFactors(int previous, int key, int next, int linkTrack) const;

    // Link tracks.
    LinkTrackSet GetAllLinkTracksMask() const;
    void AddKeyLinkTracks(int i, LinkTrackSet linkTracks) { keys.Edit(i).linkTracks |= linkTracks; }
    void AddKeyToAllLinkTracks(int i) { AddKeyLinkTracks(i, GetAllLinkTracksMask()); }
    bool IsKeyInLinkTracks(int i, LinkTrackSet linkTracks) const;
    bool IsKeyInLinkTrack(int i, int linkTrack) const {
        return IsKeyInLinkTracks(i, LinkTrackBit(linkTrack));
    }
    int CountKeysInLinkTracks(LinkTrackSet linkTracks) const;
    // From a key to its number in a link track (-1: none up to it) and back (the key count: none).
    int TrackToLinkKeyIndex(int i, int linkTrack) const;
    int LinkToTrackKeyIndexOrCount(int n, int linkTrack) const;

    // Selection. With separate tracks each link track has its own beside the keys'.
    bool IsKeySelected(int i, int linkTrack) const;
    bool IsKeySelectedInAnyLinkTrack(int i) const;
    void SetKeySelected(int i, bool on);           // in all link tracks
    void ClearLinkTrackSelection(int linkTrack);   // -1: of all link tracks
    void SetSelection(const BitArray& selection);  // of the keys

    // Layout. The values of links that stay are kept.
    void SetTangentMode(int type, bool wholeTangents);  // type 1: the track keeps tangents
    void SetLinkCount(int count);
    void SetDigitLayout(int baseLinks, int digits, int linksPerDigit);
    void SetNumLinkTracks(int count);
    void SetSeparateTracks(bool on);  // every key then belongs to all link tracks, with its own values
    void CopyLinkTangents(int from, int to);               // the former ones are reset
    void CopyLinkTrack(int from, int to, bool resetFrom);  // a reset one holds all keys, with default values

    // Searching. Index of a key, by time.
    int GetNumKeys() const { return int(keys.size()); }
    int GetFirstKeyTime() const { return keys.empty() ? 0 : keys.front().time; }
    int GetLastKeyTime() const { return keys.empty() ? 0 : keys.back().time; }
    bool HasKeyAtTime(int time) const;
    int FindKeyAtOrBeforeTime(int time) const;  // -1: no keys. Before the first key: that one
    int FindKeyBeforeTime(int time) const;      // 0: none
    int FindKeyAfterTime(int time) const;       // the last key counts as after itself; the key count: none
    int FindKeyAtOrAfterTime(int time) const;   // the key count: none
    int FindKeyAfterTimeWrap(int time) const;   // after the last comes the first

    // The same among the keys of some link tracks. 0: none.
    bool HasLinkKeyAtTime(int time, LinkTrackSet linkTracks) const;
    int FindLinkKeyAtOrBeforeTime(int time, LinkTrackSet linkTracks) const;
    int FindLinkKeyAfterTime(int time, LinkTrackSet linkTracks) const;  // at last the last one
    int FindLinkKeyAfterTimeWrap(int time, LinkTrackSet linkTracks) const;
    int FindLinkKeyBeforeTimeWrap(int time,
                                  LinkTrackSet linkTracks) const;  // before the first comes the last
    int FirstKeyInLinkTracks(LinkTrackSet linkTracks) const;
    int LastKeyInLinkTracks(LinkTrackSet linkTracks) const;
    int NextKeyInLinkTracks(int i, LinkTrackSet linkTracks) const;  // i itself: none
    int PrevKeyInLinkTracks(int i, LinkTrackSet linkTracks) const;
    int NextKeyInLinkTrack(int i, int linkTrack) const {
        return NextKeyInLinkTracks(i, LinkTrackBit(linkTrack));
    }

    // The keys from one time to another.
    void GetKeyRangeForTimes(int from, int to, int* first, int* last) const;
    void GetLinkKeyRangeForTimes(int from, int to, int* first, int* last, LinkTrackSet linkTracks) const;
    // The times of the keys one or two places outside that range.
    void ExpandTimeRangeByOneKey(int from, int to, int* start, int* end) const;
    void ExpandTimeRangeByTwoKeys(int from, int to, int* start, int* end) const;
    void ExpandLinkTimeRangeByTwoKeys(int from, int to, int* start, int* end, LinkTrackSet linkTracks) const;

    // Checks, true when all is well. badKey tells where it is not: the key before the first that does not lie
    // after its neighbour, or a negative one. perLinkTrack looks at the link times of separate tracks.
    bool CheckKeyOrder(int* badKey, bool rejectNegative, bool perLinkTrack) const;
    bool AreKeysInRange(int from, int to, bool perLinkTrack) const;
    bool HasNegativeKeyTime() const { return HasNegativeLinkKeyTime(false); }
    bool HasNegativeLinkKeyTime(bool perLinkTrack) const;

    // Reading a pose between keys: the eased fraction of the way to the next key, with addIndex after the
    // number of the key at or before the time; or the keys around a time in link tracks.
    double GetEasedKeyParameter(int time, bool addIndex) const;
    KeySegment GetLinkTrackSegment(int time, int linkTrack) const;
    KeySegment GetLinkTrackSegmentForMask(int time, LinkTrackSet linkTracks) const;

    // Files, through the record stream. A count that makes no sense sets its error state and leaves no keys.
    void Read();
    void Write() const;

    SharedList<Key> keys;
    mutable int lastFound = 0;  // where the last search ended: playback goes on from there

    // Layout.
    int linkCount = 0;  // tangents per key: digits x linksPerDigit + baseLinks once there are digits
    int baseLinks = 0;
    int digits = 0;
    int linksPerDigit = 0;
    int type = 0;                     // 1: the track keeps tangents
    unsigned char wholeTangents = 0;  // and one more of the whole key
    int separateTracks = 0;           // links have keys of their own
    int linkTrackCount = 0;

    // Pasting.
    int omitFirst = 0;  // leave out that key when the track is pasted
    int omitLast = 0;

    // Editing.
    int linkTimesInUse = 0;    // curves show keys at their link times
    int linkTimesChanged = 0;  // link times were edited: regroup the keys
    int clonePending = 0;      // cloned keys are not placed yet
    int keyHere = 0;           // a baked source has a key for the part at this frame
};

std::unique_ptr<KeyTrack> NewKeyTrack(int linkCount, bool wholeTangents, int baseLinks, int digits,
                                      int linksPerDigit);

// To the nearest whole frame.
int RoundToFrame(int time);

}  // namespace kavel
