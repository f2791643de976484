/*
 * Maps the keys that one node shows onto the key list of its part, and holds the steps shared by
 * edits of these keys. A NodeKeys built from a control finds the track and link track, and the
 * functions that change keys build their own. RetimeKey may run many times before one
 * FinishRetiming sorts the list. AcceptsEdit and MayEditKeys only answer whether an edit may
 * start; the functions that change keys do not ask them.
 */
#include "kavel/plugin/keying/node_keys.h"

#include <algorithm>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "platform/host/edit/scripted_change.h"

namespace kavel {

// An early return leaves track null. The methods use track without a check, so test the object
// with operator bool first.
NodeKeys::NodeKeys(const KavSlaveControl& control) {
    KavMaster* rig = control.master;
    if (!rig || !rig->records.record) return;
    if (!IsStandardPartId(control.part) && !IsXtraId(control.part)) return;
    record = rig->records.record;
    track = GetPartKeyTrack(*record, control.part);
    linkTrack = GetLinkTrackIndex(*rig, control.part, control.link, 0);
    linkTracks = LinkTrackBit(linkTrack);
}

int NodeKeys::FromHost(int n) const {
    // A negative n passes through unchanged, and an index equal to the count fails the range
    // check, so both come out as -1.
    const int i = n < 0 ? n : track->LinkToTrackKeyIndexOrCount(n, linkTrack);
    return i >= 0 && i < track->GetNumKeys() ? i : -1;
}

void NodeKeys::Select(int i, bool on) const {
    Key& key = track->keys.Edit(i);
    key.selected = on;
    if (!track->separateTracks) return;
    on ? key.linkSelected.Set(linkTrack) : key.linkSelected.Clear(linkTrack);
}

// With separate tracks key.time stays as it was, and its difference from linkTimes is how the
// regrouping recognises a moved link. Otherwise all link times are written too, so that no link
// seems to have moved.
void NodeKeys::SetTime(Key& key, int time) const {
    if (track->separateTracks) {
        key.linkTimes[linkTrack] = time;
        return;
    }
    key.time = time;
    std::fill_n(key.linkTimes, kMaxLinkTracks, time);
}

void FollowPartBetweenKeys(KavMaster& rig, int part) {
    if (DoKeysMoveBody(part)) UpdateAllIKObjectKeys(rig);
}

bool IsMotionFromClips(const KavMaster& rig) {
    return IsDrivenByMotionFlow(rig) || rig.modes.mixerMode;
}

bool MayEditKeys(const KavSlaveControl& control) {
    KavMaster* rig = control.master;
    return rig && rig->records.record && !rig->records.record->figureMode &&
           !rig->IsBaseWithLayersAndSwitches();
}

bool AcceptsEdit(const KavSlaveControl& control) {
    const bool isAccepted = MayEditKeys(control) && !IsDrivenByMotionFlow(*control.master);
    const bool showsMix =
        isAccepted && control.master->modes.mixerMode && !control.master->sources.mixer->IsPlayingMixdown();
    // mixerMode is on in this case, so IsMovedByMixer shows its message and a script is refused;
    // outside a script the same edit is accepted.
    if (showsMix && ScriptedChange::IsRunning()) return !IsMovedByMixer(*control.master);
    if (!isAccepted && control.master) TellScriptWhyNot(*control.master);
    return isAccepted;
}

bool HasSelectedFootsteps(const SkeletonRecord& record) {
    return record.footsteps.startSelected.AnySet() || record.footsteps.endSelected.AnySet();
}

void BeginTimeEdit(KavMaster& rig, KeyTrack& track) {
    // The sync has to come first: once linkTimesInUse is set, TimeOf reads linkTimes instead of
    // key.time.
    if (!rig.edits.linksSynced) SyncLinkKeyTimes(rig);
    if (track.separateTracks) track.linkTimesInUse = 1;
}

Interval RoomOfKey(const NodeKeys& keys, int i) {
    constexpr int LATEST_FRAME = 10000;
    const int frame = GetTicksPerFrame();
    int first = 0, last = LATEST_FRAME * frame;
    if (!keys.record->freeForm) keys.record->footsteps.GetTimeRange(&first, &last);
    // With 160 ticks to a frame and neighbours at 800 and 1600, the room is 960 to 1440. Without a
    // neighbour the limit set above stays.
    if (i > 0) first = keys.track->keys[i - 1].time + frame;
    if (i + 1 < keys.track->GetNumKeys()) last = keys.track->keys[i + 1].time - frame;
    return {first, last};
}

void RetimeKey(KavSlaveControl& control, int i, int time) {
    const NodeKeys keys(control);
    BeginTimeEdit(*control.master, *keys.track);
    keys.SetTime(keys.track->keys.Edit(i), time);
    PropagateLinkKeyTime(*keys.record, i, control.part, keys.linkTrack, false);
    const auto& all = keys.track->keys;
    // The key keeps its index even when it has passed a neighbour, until FinishRetiming sorts.
    // Tangents wait while it is out of order, or while key.time has not followed the time of a
    // single link.
    const bool isInOrder =
        (i == 0 || all[i - 1].time < time) && (i + 1 == int(all.size()) || time < all[i + 1].time);
    if (isInOrder && all[i].time == time)  // handles reach as far as the keys beside them
        RecomputeLinkKeyTangentsAtTime(*keys.record, control.part, all[i].linkTracks, i, false);
}

void FinishRetiming(KavSlaveControl& control) {
    control.SortKeys();
    control.MouseCycleCompleted(GetCOREInterface()->GetTime());
}

void FollowChangedKeys(const KavSlaveControl& control, const std::vector<int>& changed) {
    if (!DoKeysMoveBody(control.part)) return;
    const NodeKeys keys(control);
    const KeptPosture shown(*keys.record);
    const KeysSetTogether all(*keys.record);
    for (int key : changed) FollowBodyKey(*keys.record, control.part, key, keys.linkTracks);
}

void TellKeysEdited(KavSlaveControl& control) {
    // Held keys are brought up to date before anybody is told, so that listeners read the finished
    // state.
    FollowPartBetweenKeys(*control.master, control.part);
    TellRigChanged(*control.master, RigChange::Motion);
}

}  // namespace kavel
