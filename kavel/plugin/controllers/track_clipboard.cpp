// Tracks of a rig copied over a range of time and pasted into others.
#include <algorithm>
#include <vector>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/keying/link_track_regrouping.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/edit/hold.h"
#include "platform/host/track_view/track_view.h"

namespace kavel {
namespace {

// The motion of the whole rig, as the keys' postures depend on all of it.
class KavClipObject : public TrackClipObject {
  public:
    // Copies the motion in full, so edits between copying and pasting don't reach the clip. The
    // source's link is kept only when links have their own times; TrackPasteable then demands the
    // same link of the node pasted into.
    KavClipObject(Interval range, KavSlaveControl& source, const NodeKeys& keys)
        : TrackClipObject(range),
          part(source.part),
          link(keys.track->separateTracks ? source.link : -1),
          motion(*keys.record),
          superClass(source.SuperClassID()),
          classId(source.ClassID()) {}

    unsigned long SuperClassID() override { return superClass; }
    Class_ID ClassID() override { return classId; }

    const int part;
    const int link;  // -1: all links are keyed together
    const LayersCopy motion;

  private:
    unsigned long superClass;
    Class_ID classId;
};

// The host pastes into one node after the other. Keys that several of them show come with the first: each
// paste makes room anew.
class PastedKeys : public RestoreObj {
  public:
    // The list holds bare pointers, so the object must leave it in whatever way it stops counting:
    // by undo, at the end of the step or when it is destroyed. Leaving twice does nothing, as
    // erase then finds no entry.
    PastedKeys(const KavSlaveControl& control, const NodeKeys& keys, int t)
        : master(control.master), part(control.part), linkTrack(keys.linkTrack), time(t) {
        InThisStep().push_back(this);
    }
    ~PastedKeys() override { Forget(); }

    // A paste is a repeat when it goes to the same rig, time and key track, which several parts
    // can share, and with separate tracks also to the same link track. The track is looked up by
    // part instead of being stored, as a refused paste gives the master a copied record in place
    // of the one it had.
    static bool Include(const KavSlaveControl& control, const NodeKeys& keys, int t) {
        return std::ranges::any_of(InThisStep(), [&](const PastedKeys* pasted) {
            return pasted->master == control.master && pasted->time == t &&
                   GetPartKeyTrack(*keys.record, pasted->part) == keys.track &&
                   (!keys.track->separateTracks || pasted->linkTrack == keys.linkTrack);
        });
    }

    // One message for a rig tells that they can't be there. True when it wasn't told before.
    static bool IsFirstRefusal(const KavMaster* master) {
        const auto own = [master](const PastedKeys* pasted) { return pasted->master == master; };
        // The first refusal marks the rig's entries of this step, so later nodes in the same paste
        // stay quiet. When no step is being held there are no entries to mark, and the answer is
        // true each time.
        if (std::ranges::any_of(InThisStep(),
                                [&](const auto* pasted) { return own(pasted) && pasted->isRefused; }))
            return false;
        for (PastedKeys* pasted : InThisStep()) pasted->isRefused |= own(pasted);
        return true;
    }

    void Restore(int) override { Forget(); }
    void Redo() override {}
    int Size() override { return 0; }
    void EndHold() override { Forget(); }

  private:
    static std::vector<PastedKeys*>& InThisStep() {
        static std::vector<PastedKeys*> pasted;
        return pasted;
    }
    void Forget() { std::erase(InThisStep(), this); }

    const KavMaster* master;
    int part;
    int linkTrack;
    int time;
    bool isRefused = false;
};

// Where a foot or the body is in its gait belongs to the time, not to the posture.
struct GaitPlace {
    // Takes the rig's current posture, so it must be made after EvaluatePosture for the time in
    // question and before another posture is copied over it. leg is filled in for legs only, and
    // PutBack reads it for legs only.
    GaitPlace(const SkeletonRecord& record, int part) : part(part) {
        if (IsLegGroupPartId(part)) leg = GetLimbRecordOfPart(record, part)->current;
        vertical = record.verticalCurrent;
        horizontal = record.horizontalCurrent;
        turn = record.turnCurrent;
    }
    void PutBack(SkeletonRecord& record) const {
        if (IsLegGroupPartId(part)) {
            LimbKeyRecord& pose = GetLimbRecordOfPart(record, part)->current;
            pose.gait = leg.gait;
            pose.footstepPhase = leg.footstepPhase;
        } else if (part == part::Vertical) {
            for (int side : {0, 1}) record.verticalCurrent.phase[side] = vertical.phase[side];
        } else if (part == part::Horizontal) {
            record.horizontalCurrent.supportState = horizontal.supportState;
            for (int side : {0, 1}) record.horizontalCurrent.legStates[side] = horizontal.legStates[side];
        } else if (part == part::Turn) {
            record.turnCurrent.support = turn.support;
            record.turnCurrent.spare = turn.spare;
        }
    }

    int part;
    LimbKeyRecord leg;
    VerticalKeyRecord vertical;
    HorizontalKeyRecord horizontal;
    TurnKeyRecord turn;
};

// Keys at the edges of footsteps stay where they are.
bool IsBoundToFootstep(const SkeletonRecord& record, int part, int i) {
    if (GetPartKeyTrack(record, part)->keys[i].footstepLocked) return true;
    // Outside free form, a leg's key at touch down or lift off is bound even without the lock;
    // other parts are bound by the lock alone.
    if (record.freeForm || (part != part::LeftLeg && part != part::RightLeg)) return false;
    const int phase = GetLimbRecordOfPart(record, part)->keys.records[i].footstepPhase;
    return phase == TouchDown || phase == LiftOff;
}

// Keys in the range go, later ones close up and then make room for the clip. False when a key would end up
// behind the last footstep.
bool MakeRoomForPaste(const NodeKeys& keys, int part, const Interval& range, unsigned flags, int length) {
    SkeletonRecord& record = *keys.record;
    KeyTrack& track = *keys.track;
    if (track.separateTracks) track.SyncLinkKeyTimes();
    // The ends of the range are cleared only if the flags say so: a range from 100 to 200 without
    // either flag clears keys from 101 to 199.
    const Interval inner(flags & TIME_WITH_START ? range.Start() : range.Start() + 1,
                         flags & TIME_WITH_END ? range.End() : range.End() - 1);
    const int span = int(range.Length());
    const auto move = [&](Key& key, int by) {
        if (by == 0) return;
        keys.SetTime(key, (track.separateTracks ? key.linkTimes[keys.linkTrack] : key.time) + by);
        // PasteTrackRange goes by this mark when it decides whether to regroup the keys.
        if (track.separateTracks) track.linkTimesChanged = 1;
    };
    // With a span of 100 and a clip of length 50, a key at 250 behind the range first closes up to
    // 150 and then makes room by going to 200. With TIME_KEEP_GAP it skips the first step and ends
    // at 300.
    if (span != 0) {
        // From the back, as removing a key moves down the index of those behind it.
        for (int i = track.GetNumKeys() - 1; i >= 0; --i) {
            if (!keys.Has(i) || IsBoundToFootstep(record, part, i)) continue;
            const int time = track.keys[i].time;
            if (inner.InInterval(time))
                SetPartKeyAtTime(record, part, time, RemoveKey, keys.linkTracks);
            else if (time > inner.End() && !(flags & TIME_KEEP_GAP))
                move(track.keys.Edit(i), -span);
        }
    }
    bool hasRoom = true;
    for (int i = 0; i < track.GetNumKeys(); ++i) {
        Key& key = track.keys.Edit(i);
        const int time = track.separateTracks ? key.linkTimes[keys.linkTrack] : key.time;
        if (!keys.Has(i) || time < range.Start() || IsBoundToFootstep(record, part, i)) continue;
        // The loop goes on after a key finds no room, which leaves the track partly moved; the
        // caller answers a false by putting back the whole motion. In free form there is no such
        // limit.
        if (!record.freeForm && time + length > record.motionEndFrame)
            hasRoom = false;
        else
            move(key, length);
    }
    return hasRoom;
}

// One key of the clip, at its new time.
void PasteKey(KavSlaveControl& control, const NodeKeys& keys, const KavClipObject& clip,
              SkeletonRecord& source, int sourceKey, int time) {
    KavMaster& master = *control.master;
    SkeletonRecord& record = *keys.record;
    const KeyTrack& sourceTrack = *GetPartKeyTrack(source, clip.part);
    // The gait is read from this rig at the new time before the clip's posture is copied over it,
    // and put back before the key is set. Otherwise the key would carry the clip's footstep phase
    // to a time when the foot is elsewhere in its gait.
    EvaluatePosture(record, time);
    const GaitPlace gait(record, control.part);
    EvaluatePosture(source, sourceTrack.keys[sourceKey].time);
    RunForwardKinematics(source, true);
    // On a layer, what the key adds to the layer below is pasted, not the posture that both give
    // together.
    if (source.layerBelow) DiffSkeletonPostures(source, *source.layerBelow, source);
    CopyStructureAndPosture(record, source, true);
    if (IsNotRightSidePartId(clip.part) != IsNotRightSidePartId(control.part)) {
        for (int link = 0; link < CountAllLinks(master, clip.part); ++link)
            CopyPartPosture(record, source, clip.part, link, true);
    }
    gait.PutBack(record);
    if (!record.layerBelow) RunForwardKinematics(record, true);
    if (IsLimbPartId(control.part)) GetIKObjectTM(master, time, control.part);
    SetPartKeyAtTime(record, control.part, time, SetKeyAndUpdate, keys.linkTracks);
    // If no key was made, FindKeyAtOrBeforeTime would give an earlier one, and its parameters
    // would be overwritten.
    if (!keys.track->HasKeyAtTime(time)) return;
    const int link = GetCombinedLinkIndex(record, control.part, control.link);
    // A clip of joined links has no link of its own, so the pasting node's link is looked up in
    // the source.
    const int sourceLink = GetCombinedLinkIndex(source, clip.part, clip.link < 0 ? control.link : clip.link);
    const int sourceLinkTrack = GetLinkTrackIndex(source, clip.part, clip.link < 0 ? 0 : clip.link, false);
    keys.track->CopyLinkKeyParams(sourceTrack, keys.track->FindKeyAtOrBeforeTime(time), sourceKey,
                                  keys.linkTrack, sourceLinkTrack, link, sourceLink);
}

}  // namespace

TrackClipObject* KavSlaveControl::CopyTrackRange(Interval range, unsigned) {
    const NodeKeys keys(*this);
    return keys && !range.IsEmpty() ? new KavClipObject(range, *this, keys) : nullptr;
}

bool KavSlaveControl::TrackPasteable(TrackClipObject* copied, Interval, unsigned) {
    // Gives null for another kind of clip as well as for none; PasteTrackRange relies on this
    // answer for its static_cast. Below, arms take from arms and legs from legs, whichever side
    // they are on.
    const auto* clip = dynamic_cast<KavClipObject*>(copied);
    if (!clip) return false;
    const bool areAlike = clip->part == part || (IsArmGroupPartId(clip->part) && IsArmGroupPartId(part)) ||
                          (IsLegGroupPartId(clip->part) && IsLegGroupPartId(part));
    return areAlike && (clip->link < 0 || clip->link == link);
}

// Works on the rig itself and takes everything back when it fails: the motion is copied
// beforehand, room is made, the keys are pasted one by one and the outcome is checked, with refuse
// as the way back from either test.
void KavSlaveControl::PasteTrackRange(TrackClipObject* copied, Interval range, unsigned flags) {
    const NodeKeys keys(*this);
    if (!keys || range.IsEmpty() || !TrackPasteable(copied, range, flags) || !MayEditKeys(*this) ||
        IsMotionFromClips(*master) || PastedKeys::Include(*this, keys, range.Start()))
        return;
    const auto& clip = static_cast<const KavClipObject&>(*copied);
    SkeletonRecord& record = *keys.record;
    if (record.footsteps.HasInactiveFootsteps()) {
        ShowResourceMessage(text::KeysBeforePasting, AS_WARNING);
        return;
    }
    kavel::SaveUndo(*master, 0);
    // The hold takes over the object. Outside a held step nothing is noted, and Include then can't
    // tell a repeat.
    if (theHold.Holding()) theHold.Put(new PastedKeys(*this, keys, range.Start()));
    const WaitCursor wait;
    const LayersCopy before(record);
    const auto refuse = [&] {
        // After this the master may hold another record than the one record refers to, so refuse
        // has to be followed by a return at once.
        master->records.record = &CopyAllLayers(record, *before.current);
        TellRigChanged(*master, RigChange::Motion);
    };
    if (HasNoFootsteps(*master)) EnterFreeForm(*master);

    // The clip's motion on this rig's figure.
    const LayersCopy pasted(*clip.motion.current);
    SkeletonRecord& source = *pasted.current;
    // source takes on this rig's structure while its keys stay the clip's. It is a copy, so the
    // clip can be pasted again elsewhere.
    CopyStructureAndPosture(source, record, true);
    const KeyTrack* sourceTrack = GetPartKeyTrack(source, clip.part);
    if (!sourceTrack) return;
    {
        const KeptPosture shown(record);
        if (!MakeRoomForPaste(keys, part, range, flags, int(clip.range.Length()))) {
            if (PastedKeys::IsFirstRefusal(master)) ShowKeyEditRefused(*master);
            return refuse();
        }
        // Bound keys have stayed while others moved past them, so the order may be broken;
        // PasteKey looks keys up by time and needs it restored.
        if (keys.track->linkTimesChanged) RegroupLinkTrackKeys(*master, false);
        if (!keys.track->separateTracks) SortPartKeys(record, part);
        const LinkTrackSet sourceLinkTracks =
            clip.link < 0 ? LinkTrackSet::All()
                          : LinkTrackBit(kavel::GetLinkTrackIndex(source, clip.part, clip.link, false));
        {
            const KeysSetTogether all(record);
            for (int i = 0; i < sourceTrack->GetNumKeys(); ++i) {
                const int time = sourceTrack->keys[i].time;
                // Times count from the clip's start: a key at 120 in a clip from 100, pasted at
                // 300, lands on 320.
                if (clip.range.InInterval(time) && sourceTrack->IsKeyInLinkTracks(i, sourceLinkTracks))
                    PasteKey(*this, keys, clip, source, i, time - clip.range.Start() + range.Start());
            }
        }
        if (LimbRecord* limb = GetLimbRecordOfPart(record, part); limb && !record.layerBelow)
            FollowFormerPivots(record, *limb);
    }
    constexpr int WHILE_PASTING = 3;
    // Asked once the keys are in, as the finished motion is what counts; refuse then takes out the
    // pasted keys too.
    if (CheckFootstepsAndKeys(*master, WHILE_PASTING, 0)) return refuse();
    FollowPastedKeys(record, part, range.Start(), range.End());
    TellKeysEdited(*this);
}

}  // namespace kavel
