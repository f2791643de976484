// The keys that a node of a rig shows: those of its part's track or, where links have keys of their own,
// those of its link among them. What the key operations of the node controllers have in common.
#pragma once

#include <vector>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/part_ids.h"
#include "platform/host/base/interval.h"

namespace kavel {

class KavMaster;
class KavSlaveControl;
struct SkeletonRecord;

// Keys are numbered as in the track; the host counts those of the node alone.
struct NodeKeys {
    explicit NodeKeys(const KavSlaveControl& control);
    explicit operator bool() const { return track != nullptr; }  // false: no keys can be here

    bool Has(int i) const { return track->IsKeyInLinkTracks(i, linkTracks); }
    int FromHost(int n) const;  // -1: there is no such key
    int ToHost(int i) const { return track->TrackToLinkKeyIndex(i, linkTrack); }
    bool IsSelected(const Key& key) const {
        return track->separateTracks ? key.linkSelected.Test(linkTrack) : key.selected;
    }
    void Select(int i, bool on) const;
    // While link times are edited, each link has its own.
    int TimeOf(const Key& key) const {
        return track->separateTracks && track->linkTimesInUse ? key.linkTimes[linkTrack] : key.time;
    }
    void SetTime(Key& key, int time) const;

    SkeletonRecord* record = nullptr;
    KeyTrack* track = nullptr;
    int linkTrack = 0;
    LinkTrackSet linkTracks;  // the same alone
};

// Keys of these parts move the centre of mass.
constexpr bool DoKeysMoveBody(int part) {
    return part == part::Spine || part == part::Pelvis || IsBodyTrackPartId(part);
}
// What hangs on a part stays where it is held, though the part goes another way between its keys now.
void FollowPartBetweenKeys(KavMaster& rig, int part);
bool IsMotionFromClips(const KavMaster& rig);      // of motion flow or the mixer
bool MayEditKeys(const KavSlaveControl& control);  // not in figure mode, nor on a locked base layer
bool AcceptsEdit(const KavSlaveControl& control);  // nor while a flow moves the rig; a script is told why
bool HasSelectedFootsteps(const SkeletonRecord& record);

// Before times of single links are edited: each link starts from where its keys are.
void BeginTimeEdit(KavMaster& rig, KeyTrack& track);

// A key's time can be edited step by step, as in a drag. At the end everything that depends on it follows.
Interval RoomOfKey(const NodeKeys& keys,
                   int i);  // between its neighbours of any link, on footsteps within their time
void RetimeKey(KavSlaveControl& control, int i, int time);
void FinishRetiming(KavSlaveControl& control);

// Interpolation of one link track from key i of the source to key j, with the tangents of all its links. Both
// have the same layout.
void CopyLinkTrackParams(const KeyTrack& source, int i, KeyTrack& track, int j, int linkTrack);

// Values or interpolation of keys were changed in place: on footsteps the feet and the height follow the
// body.
void FollowChangedKeys(const KavSlaveControl& control, const std::vector<int>& changed);

// After an edit of keys: everybody who shows them hears of it.
void TellKeysEdited(KavSlaveControl& control);

}  // namespace kavel
