// The key records of one part, paired with its track: record i belongs to key i of the track. The operations
// here change both; whoever inserts, deletes or moves keys goes through them.
#pragma once

#include <memory>
#include <vector>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/owned_part.h"
#include "kavel/engine/keys/shared_list.h"

namespace kavel {

template <typename Record>
struct KeyList {
    // Single keys. The index is the one that the track's search gives for the time, a negative one counts as
    // 0. Where a key (of these link tracks) lies at the time already, nothing happens.
    void InsertKey(const Record& record, int i, int time);
    void InsertKeyAtTime(const Record& record, int time) {
        InsertKey(record, track->FindKeyAtOrAfterTime(time), time);
    }
    void InsertKeysAtTimes(const std::vector<Record>& added, const std::vector<int>& times);
    void InsertKeyLinks(const Record& record, int i, int time, LinkTrackSet linkTracks);
    void DeleteKey(int i);
    bool DeleteKeyLinks(int i, LinkTrackSet linkTracks);  // true: in no link track any more, so it went

    // All keys.
    void Clear();
    void PutKeysInOrder();  // by time; all of them stay
    void SortKeys();        // by time. Of several at one time the first selected stays, else the first
    void ClearLinkTracks(LinkTrackSet linkTracks);
    void DeleteKeysOutsideLinkTracks();
    // Of several keys at one time one stays, an animator's pose before others. With rejectOutside those
    // outside the range go too.
    void DeleteInvalidKeys(int from, int to, bool rejectOutside);

    // Between lists. The track must exist; its layout may differ from the source's.
    void AppendKey(const KeyList& source, int i, int time);
    void AppendKeys(const KeyList& source);                     // one frame behind the last key
    void ExtractKeys(const KeyList& source, int from, int to);  // only these; times then start at from
    int InsertKeysAt(const KeyList& source, int time);          // in place of all keys from there on; returns
                                                                // the first one's place
    void TruncateKeys(int count);
    void Assign(const KeyList& source);  // the track's layout too

    SharedList<Record> records;
    OwnedPart<KeyTrack> track;
};

// How the rotations of a part are interpolated.
struct RotationMode {
    int eulerMode = 0;   // 0 quaternion, nonzero Euler
    int eulerOrder = 0;  // 0 to 5
};

template <typename Record>
struct RotationKeyList : KeyList<Record>, RotationMode {
    void Assign(const RotationKeyList& source) {
        eulerMode = source.eulerMode;
        eulerOrder = source.eulerOrder;
        KeyList<Record>::Assign(source);
    }
};

// Limbs: the digits have a mode of their own. Hands, feet and toes follow the limb's.
struct LimbKeyList : RotationKeyList<LimbKeyRecord> {
    void Assign(const LimbKeyList& source);

    // Stores a pose in key i: with separate tracks only the links of the link tracks named, which the key
    // joins.
    void SetKey(const LimbKeyRecord& record, int i, LinkTrackSet linkTracks, bool isLeg, bool hasHorseLink,
                bool keepBlend = false);
    // Stores one link of a pose in the key at the time, or a new key with only that link track.
    using KeyList::InsertKey;
    void InsertKey(const LimbKeyRecord& record, int i, int time, int link, bool isLeg, bool hasHorseLink);

    // Each rotation in the hemisphere of the one before, so that interpolation takes the short way: of the
    // upper link, or of the hand or foot and its digits. Run both after keys were made or changed; the second
    // form treats the keys from first to last and the one behind them. A window that begins before the first
    // key or ends after the last one is moved to the list's first or last six keys.
    void EnforceQuatContinuity();
    void EnforceQuatContinuityNear(int first, int last);
    void EnforceLinkQuatContinuity();
    void EnforceLinkQuatContinuityInRange(int first, int last);

    int digitEulerMode = 0;
    int digitEulerOrder = 0;
};

struct ChainKeyList : RotationKeyList<ChainKeyRecord> {
    void SetKey(const ChainKeyRecord& record, int i, LinkTrackSet linkTracks);
    using KeyList::InsertKey;
    void InsertKey(const ChainKeyRecord& record, int i, int time, int link);
    void EnforceLinkQuatContinuity();  // as for limbs
};

// The head's link comes after those of the neck.
struct HeadKeyList : RotationKeyList<HeadKeyRecord> {
    void SetKey(const HeadKeyRecord& record, int i, LinkTrackSet linkTracks);
    void EnforceQuatContinuity();
    void Write(int valueCount) const;  // without the track; three values for each link of the neck
    void Read(int valueCount);
};

// Its mode serves all tracks of the centre of mass.
struct TurnKeyList : RotationKeyList<TurnKeyRecord> {
    void EnforceQuatContinuity();  // each rotation in the hemisphere of the one before
};

struct PelvisKeyList : RotationKeyList<PelvisKeyRecord> {};
struct VerticalKeyList : KeyList<VerticalKeyRecord> {};
struct HorizontalKeyList : KeyList<HorizontalKeyRecord> {};

struct PropKeyList : KeyList<PropKeyRecord> {
    void EnforceQuatContinuity();  // of its own rotation and of all offsets
};

extern template struct KeyList<LimbKeyRecord>;
extern template struct KeyList<ChainKeyRecord>;
extern template struct KeyList<HeadKeyRecord>;
extern template struct KeyList<PelvisKeyRecord>;
extern template struct KeyList<TurnKeyRecord>;
extern template struct KeyList<VerticalKeyRecord>;
extern template struct KeyList<HorizontalKeyRecord>;
extern template struct KeyList<PropKeyRecord>;

}  // namespace kavel
