// Keys of a node are made, copied, deleted and moved with the time that they lie in.
#include <cmath>

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keying/carried_pose.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/keytools/com_track_selection.h"
#include "kavel/keytools/limb_anchors.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Footsteps without keys stand in the way of deleting any.
bool MayDeleteWithFootsteps(const SkeletonRecord& record) {
    if (!record.footsteps.HasInactiveFootsteps()) return true;
    ShowResourceMessage(text::KeysBeforeDeleting, AS_WARNING);
    return false;
}

// The links of the node leave the key, which goes when it has no others. Keys made by footsteps stay.
bool RemoveNodeKey(KavSlaveControl& control, const NodeKeys& keys, int i, KeySetting how = RemoveKey) {
    const Key& key = keys.track->keys[i];
    if (key.footstepLocked || !keys.Has(i)) return false;
    SetPartKeyAtTime(*keys.record, control.part, key.time, how, keys.linkTracks);
    return true;
}

// Footsteps follow the feet that lost keys.
void FollowDeletedKeys(KavSlaveControl& control) {
    KavMaster& master = *control.master;
    SkeletonRecord& record = *master.records.record;
    if (IsLegGroupPartId(control.part)) FollowLegKeys(record, GetMocapImport());
    LeaveFreeFormWithoutKeys(master);
    TellKeysEdited(control);
}

// Before keys go: what has none left stays as it is now.
void SavePresentPosture(KavMaster& master) {
    PoseRigNow(master);
    SaveUndo(master, 0);
}

// The posture that the rig has at a time by its keys, held limbs at their objects. On a layer what that adds.
void PoseForNewKey(KavMaster& master, int t) {
    SkeletonRecord& record = *master.records.record;
    EvaluatePosture(record, t);
    RunForwardKinematics(record, true);
    for (int limb : kRightLimbsFirst) {
        if ((IsLegGroupPartId(limb) || record.armCount) && IsHeldByObject(master, limb)) {
            GetIKObjectTM(master, t, limb);
            UpdateLimbFromIKObject(master, limb, t);
        }
    }
    if (record.layerBelow) DiffSkeletonPostures(record, *record.layerBelow, record);
}

// In free form the centre of mass has tracks to choose from, where the panel still shows pages of footsteps.
void ShowBodyTracksInFreeForm(KavMaster& master) {
    const MotionPanel& panel = GetMotionPanel();
    const INode* centre = master.GetNode(part::Horizontal, 0);
    if (master.records.record->freeForm && centre && centre->Selected() &&
        (panel.pages[PageFootstepCreation].window || panel.pages[PageFootstepOperations].window))
        SetCOMTrackLevel(master, PRESENT_TRACKS);
}

// Part of a time range, without the ends that don't belong to it.
Interval WithoutEnds(const Interval& range, unsigned flags) {
    const Interval inner(flags & TIME_WITH_START ? range.Start() : range.Start() + 1,
                         flags & TIME_WITH_END ? range.End() : range.End() - 1);
    return inner.IsEmpty() ? Interval() : inner;
}

// An edit of the time that keys lie in. Where links have keys of their own, only the node's move. The host
// edits one node after the other: keys that several of them show move once.
class TimeEdit {
  public:
    TimeEdit(KavSlaveControl& control, bool onlyInFreeForm) : control(control), keys(control) {
        isAllowed = keys && MayEditKeys(control) && !IsMotionFromClips(*control.master) &&
                    (!onlyInFreeForm || keys.record->freeForm) &&
                    !OtherLinkHasKeySelection(*control.master, control.part, control.link,
                                              keys.track->separateTracks);
        if (isAllowed && HasSelectedFootsteps(*keys.record)) {  // the end of the edit tells
            control.master->edits.linksSynced = 1;
            isAllowed = false;
        }
        if (!isAllowed) return;
        SavePresentPosture(*control.master);
        BeginTimeEdit(*control.master, *keys.track);
        FindRetimedLinkTracks();
    }
    explicit operator bool() const { return isAllowed; }

    // moved(time) gives a key's new time.
    template <typename Moved>
    void MoveKeys(Moved moved) {
        for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
            if (keys.Has(i)) keys.SetTime(keys.track->keys.Edit(i), moved(keys.TimeOf(keys.track->keys[i])));
        }
    }
    // The links that hold a hand or foot together go along.
    template <typename Moved>
    void MoveWithHeldLinks(Moved moved) {
        for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
            const int limit = GetLinkKeySyncLimit(*keys.record, i, control.part, keys.linkTrack);
            if (!keys.Has(i) || (limit >= 0 && retimed.Meets(LinkTrackSet::First(limit + 1)))) continue;
            keys.SetTime(keys.track->keys.Edit(i), moved(keys.TimeOf(keys.track->keys[i])));
            PropagateLinkKeyTime(*keys.record, i, control.part, keys.linkTrack, false);
        }
    }
    // Of a part whose links have keys of their own: the host has come to the last of them.
    bool HasAllLinks() const {
        return !(GetPartAllLinkTracksMask(*keys.record, control.part) - retimed - keys.linkTracks);
    }
    // Later keys have gone along.
    void FinishFrom(int t) { Finish({t, LatestTime}); }
    void Finish(const Interval& changed) {
        control.timesEdited = 1;
        control.master->edits.linksSynced = 1;
        TellKeysEdited(control);
    }

    KavSlaveControl& control;
    const NodeKeys keys;

  private:
    void FindRetimedLinkTracks() {
        KavMaster& master = *control.master;
        int limb = 0, digits = 0;
        if (!keys.track->separateTracks || !GetLimbGroupParts(control.part, &limb, &digits)) return;
        for (int part : {limb, digits}) {
            for (int link = 0, count = CountAllLinks(master, part); link < count; ++link) {
                const KavSlaveControl* other = GetTrackControl(master, part, link);
                if (other && other != &control && other->timesEdited)
                    retimed |= GetLinkTrackMask(master, part, link);
            }
        }
    }

    bool isAllowed;
    LinkTrackSet retimed;  // link tracks of the limb whose keys were moved through other nodes
};

// Where the time of a swing goes, the foot still leaves its footstep and comes down on the next one. It takes
// off early enough for that.
void KeepFootstepsApart(SkeletonRecord& record, int part, const Interval& gone) {
    constexpr int kShortestSwing = 3 * kGaitFrame;
    int leg = 0, toes = 0;
    if (!GetLimbGroupParts(part, &leg, &toes)) return;
    const int side = leg == part::LeftLeg;
    LimbKeyList& keys = record.legs[side].keys;
    if (record.footsteps.sideLists[side].empty()) return;
    const auto timeOf = [&](int key) { return keys.track->keys[key].time; };
    const auto footstepOf = [&](int key) {
        const bool stands = keys.records[key].footstepPhase < InAir;
        return stands ? record.footsteps.GetFootstepIndexAt(side, timeOf(key)) : -1;
    };
    const auto standUntil = [&](int key, int time) {
        const LimbKeyRecord stands = keys.records[key];
        keys.InsertKeyAtTime(stands, time);
        keys.records.Edit(key + 1).footstepPhase = LiftOff;
    };
    int last = keys.track->FindKeyAtOrBeforeTime(gone.Start());
    if (last < 0) return;
    if (last + 1 == int(keys.records.size())) {  // it has just come down for the last time
        if (footstepOf(last) < 0 || keys.records[last].footstepPhase == LiftOff) return;
        const int end = record.footsteps.EntryOf(footstepOf(last)).End();
        const int lifted = std::max(end - int(gone.Length()), RoundToFrame(gone.Start()));
        if (lifted > timeOf(last)) standUntil(last, lifted);
        return;
    }
    const int left = footstepOf(last), next = footstepOf(last + 1);
    if (left >= 0 && left == next) FollowFormerPivot(record, *GetLimbRecordOfPart(record, leg), last + 1);
    if (left < 0 || next < 0 || left == next) return;
    const int landing = timeOf(last + 1) - gone.Length();
    // A foot that has just come down, or stands for long, has its next key in the time that goes.
    const int lifted = std::min(RoundToFrame(gone.Start()), landing - kShortestSwing);
    if (keys.records[last].footstepPhase < LiftOff && lifted - timeOf(last) > kShortestSwing) {
        standUntil(last++, lifted);
    }
    while (last > 1 && footstepOf(last - 2) == left && landing - timeOf(last) < kShortestSwing &&
           SetPartKeyAtTime(record, leg, timeOf(last), RemoveKeyOnly, GetPartAllLinkTracksMask(record, leg)))
        --last;
    // One that it had only just reached is passed over.
    if (last > 0 && keys.records[last].footstepPhase == TouchDown &&
        landing - timeOf(last) < kShortestSwing &&
        SetPartKeyAtTime(record, leg, timeOf(last), RemoveKeyOnly, GetPartAllLinkTracksMask(record, leg)))
        --last;
    else
        keys.records.Edit(last).footstepPhase = LiftOff;
    keys.records.Edit(last + 1).footstepPhase = TouchDown;
}

// A walk whose end goes leads up to there, where the body has no keys left.
void KeepPoseAtEnd(const NodeKeys& keys, int part, const Interval& gone) {
    const int time = RoundToFrame(gone.Start());
    const int last = keys.track->GetNumKeys() - 1, before = keys.track->FindKeyAtOrBeforeTime(time);
    if (before < 0 || before == last || keys.track->HasKeyAtTime(time)) return;
    if (keys.track->keys[last].time > gone.End()) return;
    EvaluatePosture(*keys.record, time);
    RunForwardKinematics(*keys.record, true);
    SetPartKeyAtTime(*keys.record, part, time, SetKeyOnly, keys.linkTracks);
}

int ClampedTime(double t) {
    return int(t < EarliestTime + 1.0 ? EarliestTime + 1.0 : t > LatestTime ? double(LatestTime) : t);
}

}  // namespace

// ---- New keys.

static bool MayAddKey(KavMaster& rig, int part, int t) {
    return MayKeyPart(rig, part, t, false) && !IsMotionFromClips(rig) && t % GetTicksPerFrame() == 0;
}

void KavSlaveControl::AddNewKey(int t, unsigned flags) {
    const NodeKeys keys(*this);
    if (!keys || keys.track->HasLinkKeyAtTime(t, keys.linkTracks) || !MayAddKey(*master, part, t)) return;
    const bool isNew = !keys.track->HasKeyAtTime(t);
    kavel::SaveUndo(*master, 0);
    EndAnchorOf(*master, part);
    if (HasNoFootsteps(*master)) EnterFreeForm(*master);
    ShowBodyTracksInFreeForm(*master);
    {
        const KeptPosture shown(*keys.record);
        PoseForNewKey(*master, t);
        SetPartKeyAtTime(*keys.record, part, t, SetKeyAndUpdate,
                         LinkTrackBit(GetLinkTrackIndex(*master, part, link, 1)));
        if (isNew) TellHeld(*keys.record, part, t);
    }
    if (flags & ADD_SELECT_ONLY) {
        keys.track->SetSelection(BitArray());
        keys.track->ClearLinkTrackSelection(keys.linkTrack);
        curveHandler->ClearCurveKeySelection();
        SelectKey(KeyIndex(t), true);
    }
    TellKeysEdited(*this);
}

void KavSlaveControl::CopyKeysFromTime(int from, int to, unsigned) {
    const NodeKeys keys(*this);
    if (!keys || !MayEditKeys(*this) || IsMotionFromClips(*master) || !MayKeyPart(*master, part, to, true))
        return;
    kavel::SaveUndo(*master, 0);
    EndAnchorOf(*master, part);
    if (HasNoFootsteps(*master)) EnterFreeForm(*master);
    {
        const KeptPosture shown(*keys.record);
        CarryPose(*keys.record, part, from, to);
        SetPartKey(*master, to, {part, link});
    }
    TellKeysEdited(*this);
}

// ---- Deleted keys.

void KavSlaveControl::DeleteKeyAtTime(int t) {
    const NodeKeys keys(*this);
    if (!keys || !AcceptsEdit(*this) || !keys.track->HasLinkKeyAtTime(t, keys.linkTracks)) return;
    const int i = keys.track->FindKeyAtOrBeforeTime(t);
    if (keys.track->keys[i].footstepLocked || !MayDeleteWithFootsteps(*keys.record)) return;
    SavePresentPosture(*master);
    {
        const KeptPosture shown(*keys.record);
        RemoveNodeKey(*this, keys, i);
    }
    FollowDeletedKeys(*this);
}

void KavSlaveControl::RemoveKeyAt(int i) {
    const NodeKeys keys(*this);
    const int key = keys ? keys.FromHost(i) : -1;
    if (key >= 0) DeleteKeyAtTime(keys.track->keys[key].time);
}

void KavSlaveControl::DeleteKeys(unsigned flags) {
    const NodeKeys keys(*this);
    if (!keys || !AcceptsEdit(*this)) return;
    SkeletonRecord& record = *keys.record;
    if (HasSelectedFootsteps(record)) {
        master->edits.linksSynced = 1;
        return;
    }
    if (!MayDeleteWithFootsteps(record)) return;
    SavePresentPosture(*master);

    {
        const KeptPosture shown(record);
        const KeysSetTogether all(record);
        for (int i = keys.track->GetNumKeys() - 1; i >= 0; --i) {
            const bool isMeant = flags & KEYS_ALL || keys.IsSelected(keys.track->keys[i]);
            if (isMeant) RemoveNodeKey(*this, keys, i);
        }
    }
    FollowDeletedKeys(*this);
}

void KavSlaveControl::RekeyAtTimes(const std::vector<int>& times, std::vector<int>& removed) {
    const NodeKeys keys(*this);
    if (!keys || !MayEditKeys(*this) || !MayDeleteWithFootsteps(*keys.record)) return;
    SavePresentPosture(*master);
    {
        const KeptPosture shown(*keys.record);
        const KeysSetTogether all(*keys.record);
        for (int t : times) {
            if (!keys.track->HasKeyAtTime(t) ||
                !RemoveNodeKey(*this, keys, keys.track->FindKeyAtOrBeforeTime(t)))
                continue;
            removed.push_back(t);
        }
    }
    FollowDeletedKeys(*this);
}

// ---- Time that is taken out, stretched or put in.

void KavSlaveControl::DeleteTime(Interval range, unsigned flags) {
    if (range.IsEmpty()) return;
    TimeEdit edit(*this, false);
    if (!edit) return;
    const NodeKeys& keys = edit.keys;
    const bool closesUp = !(flags & TIME_KEEP_GAP);
    // The motion on footsteps follows at the end of the edit. In between, it would fill the time that goes.
    const bool isFollowedLater =
        closesUp && !keys.record->freeForm && (IsLegGroupPartId(part) || DoKeysMoveBody(part));
    // A walk's last keys go with its end: nothing lies behind them that could close up.
    if (isFollowedLater && range.End() == keys.record->footsteps.GetEndTime()) flags |= TIME_WITH_END;
    const Interval inner = WithoutEnds(range, flags);
    bool doEndsMeet = false;  // then the first key stays
    for (int i = 0; closesUp && range.Length() > 0 && i < keys.track->GetNumKeys(); ++i) {
        const int time = keys.TimeOf(keys.track->keys[i]);
        if (keys.Has(i) && time == range.Start() && !inner.InInterval(time)) doEndsMeet = true;
    }
    {
        const KeptPosture shown(*keys.record);
        const KeysSetTogether all(*keys.record);
        if (isFollowedLater && !IsLegGroupPartId(part))
            KeepPoseAtEnd(keys, part, {range.Start(), inner.End()});
        for (int i = keys.track->GetNumKeys() - 1; i >= 0; --i) {
            const int time = keys.TimeOf(keys.track->keys[i]);
            if (!inner.InInterval(time) && !(doEndsMeet && time == range.End())) continue;
            if (isFollowedLater)
                keys.track->keys.Set(i, &Key::footstepLocked, 0);  // what a flight has made goes with it
            RemoveNodeKey(*this, keys, i, isFollowedLater ? RemoveKeyOnly : RemoveKey);
        }
    }
    if (closesUp) {
        const bool isWholeLeg = keys.track->separateTracks ? edit.HasAllLinks() : IsLimbPartId(part);
        if (isFollowedLater && IsLegGroupPartId(part) && isWholeLeg)
            KeepFootstepsApart(*keys.record, part, range);
        edit.MoveKeys([&](int t) {
            const bool isLater = t > range.Start() && !inner.InInterval(t);
            return isLater ? ClampedTime(double(t) - range.Length()) : t;
        });
    }
    closesUp ? edit.FinishFrom(range.Start()) : edit.Finish(range);
}

void KavSlaveControl::ScaleTime(Interval range, float factor) {
    if (range.IsEmpty() || !(std::abs(factor) <= 1e6f)) return;
    TimeEdit edit(*this, true);
    if (!edit) return;
    const auto scaled = [&](double length) { return std::trunc(length * factor); };
    const double growth = scaled(double(range.Length())) - double(range.Length());
    edit.MoveWithHeldLinks([&](int t) {
        if (range.InInterval(t)) return ClampedTime(range.Start() + scaled(double(t) - range.Start()));
        return t > range.End() ? ClampedTime(t + growth) : t;
    });
    edit.FinishFrom(range.Start());
}

void KavSlaveControl::InsertTime(int at, int amount) {
    TimeEdit edit(*this, true);
    if (!edit) return;
    edit.MoveWithHeldLinks([&](int t) { return t >= at ? ClampedTime(double(t) + amount) : t; });
    edit.FinishFrom(std::min(at, ClampedTime(double(at) + amount)));
}

}  // namespace kavel
