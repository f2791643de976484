// Keys dragged in time in the track view, or copies of them. Each step of a drag starts from the keys as they
// were when it began; its end brings everything else up to date.
#include <algorithm>
#include <utility>
#include <vector>

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/keying/key_tangent_refresh.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/link_track_regrouping.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/plugin/undo/rig_undo.h"

namespace kavel {
namespace {

// Footsteps are dragged in their own track. The end of the drag tells when both are selected.
bool MayDragWithFootsteps(KavMaster& rig) {
    const SkeletonRecord& record = *rig.records.record;
    if (HasSelectedFootsteps(record)) rig.edits.linksSynced = 1;
    if (record.footsteps.HasInactiveFootsteps()) TellScriptWhyNot(rig);
    return !HasSelectedFootsteps(record) && !record.footsteps.HasInactiveFootsteps();
}

// Of the body's heights: where a gait leaves the ground or lands, and all of its keys between two of these.
std::vector<bool> FindKeysOfFlights(const KeyTrack& heights) {
    const SharedList<Key>& keys = heights.keys;
    const int count = int(keys.size());
    const auto isOfGait = [](const Key& key) { return key.posedBy == PosedBy::Gait; };
    std::vector<bool> found(count);
    for (int k = 0; k < count; ++k) found[k] = keys[k].footstepLocked && isOfGait(keys[k]);
    for (int from = 0, to = 1; to < count; ++to) {
        if (!keys[to].footstepLocked && to != count - 1) continue;
        const int ends = (keys[from].footstepLocked != 0) + (keys[to].footstepLocked != 0);
        const bool isOneStand = keys[to].footstepIndex - keys[from].footstepIndex <= 1;
        if ((ends == 2 || (ends == 1 && isOneStand)) &&
            std::all_of(keys.begin() + from, keys.begin() + to + 1, isOfGait))
            std::fill(found.begin() + from, found.begin() + to + 1, true);
        from = to;
    }
    return found;
}

// Landings and lift-offs stay, since they belong to the feet. What goes along with these does so, too, where
// it is dragged together with them: whoever drags legs and body moves it once.
std::vector<bool> FindKeysThatStay(const NodeKeys& keys, unsigned flags) {
    const KeyTrack& track = *keys.track;
    const int count = track.GetNumKeys();
    std::vector<bool> stays(count);
    for (int i = 0; i < count; ++i) stays[i] = track.keys[i].footstepLocked;
    if (&track != keys.record->verticalKeys.track.get()) return stays;
    const std::vector<bool> ofFlights = FindKeysOfFlights(track);
    const auto follow = [&](int i, int beside) {
        const auto isDragged = [&](int key) { return flags & KEYS_ALL || keys.IsSelected(track.keys[key]); };
        if (ofFlights[i] && stays[beside] && isDragged(i) && isDragged(beside)) stays[i] = true;
    };
    for (int i = 1; i < count; ++i) follow(i, i - 1);
    for (int i = count - 2; i >= 0; --i) follow(i, i + 1);
    return stays;
}

// Gives the keys of one node their new times.
void MapNodeKeys(KavSlaveControl& control, TimeMap& map, unsigned flags) {
    TVCurveHandler& curve = *control.curveHandler;
    if (curve.IsRangeHandleSelected()) {
        curve.MapKeys(map, flags);
        return;
    }
    curve.SnapshotKeyValues();
    KavMaster& rig = *control.master;
    NodeKeys keys(control);
    if (!keys || !MayDragWithFootsteps(rig)) return;
    if (IsLimbPartId(control.part)) {
        // Its links are mapped one by one, also those that only the digits' own tracks part.
        keys.linkTrack = control.link;
        keys.linkTracks = LinkTrackBit(control.link);
    }
    SaveUndo(rig, 0);
    BeginTimeEdit(rig, *keys.track);

    // Copies are dragged as a whole, whichever links they hold.
    const int ownKeys = keys.track->GetNumKeys(), allKeys = ownKeys + int(control.clones.size());

    const std::vector<bool> stays = FindKeysThatStay(keys, flags);
    int shift = 0;
    bool anyMoved = false, isStartTaken = false;
    for (int n = 0; n < allKeys; ++n) {
        const int i = flags & KEYS_LAST_TO_FIRST ? allKeys - 1 - n : n;
        const bool isClone = i >= ownKeys;
        const Key& key = isClone ? control.clones[i - ownKeys].key : keys.track->keys[i];
        const bool isShown = !keys.track->separateTracks || key.linkTracks.Meets(keys.linkTracks);
        if (isClone ? key.footstepLocked : stays[i] || !isShown) continue;
        const int former = keys.TimeOf(key);
        int time = former;
        if (flags & KEYS_ALL || isClone || keys.IsSelected(key)) {
            time = map.MapTime(former);
            shift = time - former;
        } else if (flags & KEYS_SLIDE_OTHERS) {
            time += shift;
        } else {
            continue;
        }
        // One key can come to rest at 0. Others would be lost there: the end of the drag refuses them.
        if (keys.record->footsteps.count > 0 && time <= 0) time = std::exchange(isStartTaken, true) ? -1 : 0;
        if (time == former) continue;
        anyMoved = true;
        Key& moved = isClone ? control.clones[i - ownKeys].key : keys.track->keys.Edit(i);
        keys.SetTime(moved, time);
        if (isClone) std::fill_n(moved.linkTimes, kMaxLinkTracks, time);
        if (keys.track->separateTracks)
            curve.OnKeysMoved(former, time);
        else
            ForwardCurveKeyTimes(rig, control.part, former, time);
    }
    if (anyMoved) {
        control.timesEdited = 1;
        rig.edits.linksSynced = 1;
    } else {
        TellChanged(&control);
    }
}

// Links that were moved leave their keys and join those at their new times.
void RegroupMovedLinks(KavMaster& rig, KeyTrack& track) {
    track.linkTimesChanged = 1;
    RegroupLinkTrackKeys(rig, true);
    SyncLinkKeyTimes(rig);
}

void TellKeysMapped(KavSlaveControl& control, bool isSettled) {
    control.curveHandler->OnKeysMapped();
    if (isSettled && !IsDigitPartId(control.part))
        RecomputeSelectedKeyTangents(*control.master, control.part, control.link);
    TellChanged(&control);
}

void MapSingleNode(KavSlaveControl& control, TimeMap& map, unsigned flags) {
    KavMaster& rig = *control.master;
    const NodeKeys keys(control);
    if (OtherLinkHasKeySelection(rig, control.part, control.link, keys.track->separateTracks)) return;
    MapNodeKeys(control, map, flags);
    if (!control.timesEdited) return;
    const bool isSettled = !keys.track->clonePending;
    if (isSettled && keys.track->separateTracks) {
        RegroupMovedLinks(rig, *keys.track);
    } else if (isSettled) {
        SortPartKeys(*keys.record, control.part);
    }
    TellKeysMapped(control, isSettled);
    if (isSettled) ForgetPose(rig);
}

// The links of an arm or leg and its digits have keys of their own in one track. All are mapped with the
// first that the host names, so that links which are held together stay so.
void MapLimbGroup(KavSlaveControl& source, TimeMap& map, unsigned flags) {
    KavMaster& rig = *source.master;
    if (rig.edits.keysMapped[source.part]) return;
    int limb = 0, digits = 0;
    GetLimbGroupParts(source.part, &limb, &digits);
    SkeletonRecord& record = *rig.records.record;
    KeyTrack& track = *GetPartKeyTrack(record, limb);
    const int limbLinks = GetLinkCount(record, limb), perDigit = GetLinkCount(record, digits);
    const bool areDigitsSeparate = GetSeparateTracks(record, digits);

    std::vector<KavSlaveControl*> moved;
    int sourceTrack = -1;
    bool hasLimbMoved = false;
    const auto mapLink = [&](int part, int link) {
        KavSlaveControl* control = GetTrackControl(rig, part, link);
        if (!control) return;
        MapNodeKeys(*control, map, flags);
        if (!control->timesEdited) return;
        moved.push_back(control);
        if (part == limb) hasLimbMoved = true;
        if (part == limb || !areDigitsSeparate) sourceTrack = part == limb ? link : limbLinks;
    };
    for (int link = 0; link < limbLinks; ++link) mapLink(limb, link);
    const int digitLinks = perDigit * GetDigitCount(record, digits),
              perTrack = areDigitsSeparate ? perDigit : digitLinks;
    for (int first = 0; first < digitLinks; first += perTrack) {
        int link = first;  // one moves the keys of all; copies lie with the one that was dragged
        for (int other = first; other < first + perTrack; ++other) {
            const KavSlaveControl* control = GetTrackControl(rig, digits, other);
            if (control && control->clonePending) link = other;
        }
        mapLink(digits, link);
    }
    if (moved.empty()) return;
    rig.edits.keysMapped[limb] = rig.edits.keysMapped[digits] = 1;

    if (flags & KEYS_SLIDE_OTHERS && hasLimbMoved) {
        // What holds the hand or foot is one pose of all links.
        const LimbKeyList& keys = GetLimbRecordOfPart(record, limb)->keys;
        const int together = areDigitsSeparate ? limbLinks - 1 : limbLinks;
        for (int i = 0; i < track.GetNumKeys(); ++i) {
            if (IsNearZero(keys.records[i].ikBlend)) continue;
            int(&times)[kMaxLinkTracks] = track.keys.Edit(i).linkTimes;
            std::fill_n(times, together, int(times[sourceTrack]));
        }
    }
    rig.edits.linksSynced = 1;
    const bool isSettled = !track.clonePending;
    if (isSettled) RegroupMovedLinks(rig, track);
    for (KavSlaveControl* control : moved) TellKeysMapped(*control, isSettled);
    ForgetPose(rig);
}

// ---- Copies.

LinkTrackSet SelectedLinkTracks(const Key& key) {
    LinkTrackSet selected;
    for (int l = 0; l < kMaxLinkTracks; ++l) {
        if (key.linkSelected.Test(l)) selected |= LinkTrackBit(l);
    }
    return selected & key.linkTracks;
}

// Interpolation and selection of the key that was copied.
void FinishPlacedKey(KeyTrack& track, int i, const KeyClone& clone, const KeyTrack& former) {
    const int source = former.FindKeyAtOrBeforeTime(clone.sourceTime);
    Key& key = track.keys.Edit(i);
    key.selected = true;
    if (!track.separateTracks) return track.CopyKeyParams(former, i, source);
    for (int l = 0; l < track.linkTrackCount; ++l) {
        if (clone.key.linkTracks.Has(l)) CopyLinkTrackParams(former, source, track, i, l);
    }
    key.linkSelected = clone.key.linkSelected;
}

}  // namespace

void KavSlaveControl::MapKeys(TimeMap* map, unsigned flags) {
    const NodeKeys keys(*this);
    if (!map || !keys || !AcceptsEdit(*this)) return;
    int limb = 0, digits = 0;
    if (GetLimbGroupParts(part, &limb, &digits) && keys.track->separateTracks)
        MapLimbGroup(*this, *map, flags);
    else
        MapSingleNode(*this, *map, flags);
}

void KavSlaveControl::ForgetRetimedKeys() {
    timesEdited = valuesEdited = 0;
    if (!std::exchange(clonePending, 0)) return;
    clones.clear();
    if (const NodeKeys keys(*this); keys) keys.track->clonePending = 0;
}

void KavSlaveControl::CloneSelectedKeys(bool) {
    const NodeKeys keys(*this);
    if (!keys || !MayEditKeys(*this) || keys.track->clonePending ||
        OtherLinkHasKeySelection(*master, part, link, keys.track->separateTracks) ||
        !MayDragWithFootsteps(*master))
        return;
    KeyTrack& track = *keys.track;
    const auto isSelected = [&track](const Key& key) {
        return track.separateTracks ? bool(SelectedLinkTracks(key)) : key.selected;
    };
    if (std::none_of(track.keys.begin(), track.keys.end(), isSelected)) return;
    kavel::SaveUndo(*master, UNDO_KEEP_FOR_CLONES);
    for (int i = 0; i < track.GetNumKeys(); ++i) {
        if (!isSelected(track.keys[i])) continue;
        Key& key = track.keys.Edit(i);
        Key clone = key;
        clone.footstepLocked = 0;
        if (track.separateTracks) clone.linkTracks = SelectedLinkTracks(key);
        std::fill_n(clone.linkTimes, kMaxLinkTracks, key.time);
        clones.push_back({clone, key.time});
        key.selected = false;
        key.linkSelected.ClearAll();
        curveHandler->DeselectCurveKey(key.time);
    }
    track.clonePending = clonePending = timesEdited = 1;
    master->edits.linksSynced = 1;
}

// Their postures are those of the motion as it was before any of them is in its place.
void KavSlaveControl::PlaceClonedKeys() {
    const std::vector<KeyClone> placing = std::move(clones);
    clones.clear();
    const NodeKeys keys(*this);
    if (!std::exchange(clonePending, 0) || !keys || !keys.track->clonePending) return;
    SkeletonRecord& record = *keys.record;
    KeyTrack& track = *keys.track;
    track.clonePending = 0;
    const LayersCopy former(record);
    SkeletonRecord& source = *former.current;
    const KeyTrack& formerTrack = *GetPartKeyTrack(source, part);

    Interval placed;
    {
        const KeptPosture shown(record);
        const KeysSetTogether all(record);
        for (const KeyClone& clone : placing) {
            const int time = track.separateTracks ? clone.key.linkTimes[keys.linkTrack] : clone.key.time;
            EvaluatePosture(source, clone.sourceTime);
            RunForwardKinematics(source, true);
            if (source.layerBelow) DiffSkeletonPostures(source, *source.layerBelow, source);
            CopyStructureAndPosture(record, source, true);
            if (!record.layerBelow) RunForwardKinematics(record, true);
            if (IsLimbPartId(part)) GetIKObjectTM(*master, time, part);
            SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, clone.key.linkTracks);
            if (!track.HasKeyAtTime(time)) continue;
            FinishPlacedKey(track, track.FindKeyAtOrBeforeTime(time), clone, formerTrack);
            placed += time;
        }
    }
    if (!placed.IsEmpty()) {
        const int first = track.FindKeyAtOrBeforeTime(placed.Start()),
                  last = track.FindKeyAtOrBeforeTime(placed.End());
        for (int ofPart = 0; ofPart < CountAllLinks(*master, part); ++ofPart)
            RecomputeKeyTangentsInRange(record, part, ofPart, first, last, TangentSides::Both, false);
    }
    SyncLinkKeyTimes(*master);
    NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
}

}  // namespace kavel
