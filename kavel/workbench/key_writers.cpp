/*
 * Sets keys on a track and changes the values of those it has, keeping the rest of each key's
 * record in line with them. Each write goes through ChangeKey, which finds the key, lets a small
 * function alter the shown values in place, keeps rotations continuous and hands limbs and props
 * to their own updates. The first real edit opens the undo step through Begin, and the destructor
 * recomputes tangents over the written times, tells of the edit and closes the step. The free
 * functions use a writer for one key, which is added before its value is written.
 */
#include "kavel/workbench/key_writers.h"

#include <algorithm>
#include <iterator>

#include "kavel/curves/shown_values.h"
#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/full_motion.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Several keys can share a time, each for other links. The search starts at the first key of that
// time and walks on until one belongs to this track. With keys at 0, 160, 160 and 320, time 160
// tries index 1, then 2. The result is -1 when none fits.
int FindKey(const NodeKeys& keys, int t) {
    const SharedList<Key>& all = keys.track->keys;
    for (auto key = std::ranges::lower_bound(all, t, {}, &Key::time); key != all.end() && key->time == t;
         ++key)
        if (keys.Has(int(key - all.begin()))) return int(key - all.begin());
    return -1;
}

// Layers add up where limbs end: that of the key follows from its rotations on top of the pose below.
void FollowRotationOnLayer(LimbRecord& limb, const LimbKeyRecord& below, LimbKeyRecord& key) {
    // The limb's current posture serves as scratch space for the sum of both layers. Forward
    // kinematics finds where that sum puts the end, and the difference from the pose below is what
    // the key stores. The posture shown before must come back at the end, with its kinematics run
    // again.
    const LimbKeyRecord shown = limb.current;
    AddLimbKeyRecordRotations(below, key, limb.current);
    LimbForwardKinematics(limb);
    LimbKeyRecord offset;
    DiffLimbKeyRecordIK(limb.current, below, offset);
    key.endPosition = offset.endPosition;
    key.swivel = offset.swivel;
    for (const int angle : {HorsePitch, HorseYaw}) key.joint[angle] = offset.joint[angle];
    limb.current = shown;
    LimbForwardKinematics(limb);
}

// What the record keeps beside the values that were changed.
void UpdateLimbKey(KavMaster& master, int part, int link, int t, int i, const Rotation& former) {
    SkeletonRecord& record = *master.records.record;
    LimbRecord& limb = *GetLimbRecordOfPart(record, part);
    LimbKeyRecord& key = limb.keys.records.Edit(i);
    if (IsDigitPartId(part)) return;
    if (GetPartLinkRole(record, part, link) == EndLink) {
        TurnOrientationAlong(limb, former, key.pose);
        UpdateAnglesFromQuat(key.pose);
        return;
    }
    // A held key keeps its place in space, so its end isn't derived from the new rotations as it
    // is further down.
    if (HoldsPlace(key)) {  // its end stays there; on footsteps the whole leg is fitted afterwards
        if (record.freeForm) SolveHeldKey(master, record, limb, i, true);
        return;
    }
    // The limb's base must stand where it is at the key's time, since the target in world space
    // below is computed from it. Forgetting the pose first makes sure that the rig is posed anew
    // with the changed key.
    ForgetPose(master);
    PoseRigAt(master, t);
    if (record.layerBelow)
        return FollowRotationOnLayer(limb, GetLimbRecordOfPart(*record.layerBelow, part)->current, key);
    // The key is posed as the limb's current posture just long enough to read off where its
    // rotations put the end. The target needs the new end position and so comes after it. Then the
    // former posture is put back.
    const LimbKeyRecord shown = limb.current;
    limb.current = key;
    LimbForwardKinematics(limb);
    key.endPosition = limb.current.endPosition;
    key.pole = limb.current.pole;
    for (const int angle : {HorsePitch, HorseYaw}) key.joint[angle] = limb.current.joint[angle];
    key.ikTarget = limb.baseWorld * key.endPosition;
    limb.current = shown;
    LimbForwardKinematics(limb);
    // Whoever changes footsteps makes the key anew from where the foot was on them.
    StoreEditedLimbKey(record, limb, i);
}

void UpdatePropKey(KavMaster& master, int t, PropKeyRecord& key, PropKeyList& list, const Rotation& former) {
    // The turn is the new rotation with the former one undone. If the prop went from 10 to 30
    // degrees about an axis, the turn is 20 degrees, and a rotation of 50 degrees about that axis
    // under another parent becomes 70.
    if (master.records.record->layerBelow) {
        // What a layer adds, it adds to the prop as each of its parents sees it.
        const Rotation turn = key.rotations[0] * Inverse(former);
        for (const int parent : {PropOnCentreOfMass, PropOnRightHand, PropOnLeftHand})
            key.rotations[parent] = turn * key.rotations[parent];
        list.EnforceQuatContinuity();
        return;
    }
    PoseRigAt(master, t);
    // While both spaces are 0, the offsets to the parents are worked out from the entry that was
    // just edited. The key's own choice of parents is set aside meanwhile and must be restored, or
    // the prop would change what it follows.
    const int parent = std::exchange(key.posSpace, 0), turnedWith = std::exchange(key.rotSpace, 0);
    ComputePropParentOffsets(*master.records.record, key);
    key.posSpace = parent;
    key.rotSpace = turnedWith;
    list.EnforceQuatContinuity();
}

}  // namespace

// Further calls find the step open and do nothing, so a writer makes a single step however many
// keys it handles. Without an edit there is no step at all.
void KeyWriter::Begin() {
    if (!step) step.emplace(*track.master, text::SetKeyUndo);
}

KeyWriter::~KeyWriter() {
    if (!step) return;
    // Tangents wait until here, so that many writes cost one pass over the keys from the earliest
    // written time to the latest. The keys are looked up afresh, as indices may have shifted while
    // keys were added.
    if (const NodeKeys keys(track); keys && keys.track->type == 1 && !written.empty()) {
        const int first = keys.track->FindKeyAtOrBeforeTime(written.front().Start()),
                  last = keys.track->FindKeyAtOrBeforeTime(written.back().End());
        RecomputeKeyTangentsInRange(*keys.record, track.part, track.link, first, last, TangentSides::Both,
                                    false);
    }
    TellKeysEdited(track);
    step.reset();
}

// The posture of each is taken from the motion as it was before the first of them.
void KeyWriter::AddKeys(const std::vector<int>& times) {
    KavMaster& master = *track.master;
    // A time passes only if this track has no key there, even if other links do, and the footsteps
    // allow one.
    const auto isMissing = [this, &master](int t) {
        const NodeKeys keys(track);
        return keys && FindKey(keys, t) < 0 && MayKeyAtTimeWithFootsteps(master, t, false);
    };
    std::vector<int> missing;
    if (MayKeyLimbOnLayer(master, track.part, false))
        std::copy_if(times.begin(), times.end(), std::back_inserter(missing), isMissing);
    if (missing.empty()) return;
    Begin();
    // This comes after Begin, so that undoing the step takes it back too. The record is fetched
    // only afterwards, since Begin may replace it.
    if (HasNoFootsteps(master)) EnterFreeForm(master);
    SkeletonRecord& record = *master.records.record;
    // Postures are evaluated on this copy. Taken from the record itself, the posture for the
    // second time would already be bent by the key set at the first.
    const LayersCopy former(record);
    SkeletonRecord& source = *former.current;
    const KeptPosture shown(record);
    LinkTrackSet linkTracks = LinkTrackBit(GetLinkTrackIndex(record, track.part, track.link, true));
    // Where a limb is held, a key is one of all its links. Those that had fewer keys elsewhere would go
    // another way there.
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, track.part);
        limb && missing.size() > 1 && std::ranges::any_of(limb->keys.records, HoldsPlace))
        WidenToAllLimbLinks(record, track.part, &linkTracks);
    {
        const KeysSetTogether all(record);
        for (int t : missing) {
            FollowNodesAt(master, t, source);
            EvaluatePosture(source, t);
            RunForwardKinematics(source, true);
            // On a layer a key holds only what it adds to the layer below. What is copied to the
            // record is then a difference and not a posture, which is why forward kinematics runs
            // on the record only without a layer.
            if (source.layerBelow) DiffSkeletonPostures(source, *source.layerBelow, source);
            CopyStructureAndPosture(record, source, true);
            if (!record.layerBelow) RunForwardKinematics(record, true);
            SetPartKeyAtTime(record, track.part, t, SetKeyAndUpdate, linkTracks);
            AddChangedTime(written, t);
        }
    }
    // The first and last missing times bound the keys whose offsets are recomputed, so the times
    // given for a prop must ascend.
    if (IsPropPartId(track.part)) {
        PropKeyList& props = record.props[track.part - part::Prop1].keys;
        RecomputePropKeyOffsets(record, props, props.track->FindKeyAtOrBeforeTime(missing.front()),
                                props.track->FindKeyAtOrBeforeTime(missing.back()) + 1);
    }
    ForgetPose(master);
}

template <typename Change>
void KeyWriter::ChangeKey(int t, Change change) {
    if (!track.master || !track.master->records.record || !track.GetNode()) return;
    const int i = NodeKeys(track) ? FindKey(NodeKeys(track), t) : -1;
    if (i < 0) return;
    Begin();  // may replace the record
    // Only the index is carried over from before Begin; keys and record are looked up again.
    const NodeKeys keys(track);
    SkeletonRecord& record = *keys.record;
    const auto valuesOf = [&](int key) {
        return ShownValues(record, track.part, track.link, GetKeyPose(record, track.part, key));
    };
    if (IsLegMovedByItsEnd(record, track.part, track.link)) {
        // Its key may hold turns of any posture.
        ForgetPose(*track.master);
        PoseRigAt(*track.master, t);
        const LimbRecord& leg = *GetLimbRecordOfPart(record, track.part);
        SetLegTurnsOnLayer(leg.current, GetLimbRecordOfPart(*record.layerBelow, track.part)->current,
                           leg.keys.eulerOrder, *std::get<LimbKeyRecord*>(GetKeyPose(record, track.part, i)));
    }
    // These values point into the key itself, so the change below writes straight to the record.
    // The former rotation has to be copied out first, because the updates of limbs and props need
    // it to tell how far the key was turned.
    ShownValues values = valuesOf(i);
    Rotation former;
    if (values.rotation) former = LoadRotation(values.rotation);

    // Rotations lie in the hemisphere of the key before; that of the first key leads the next one.
    const int before = keys.track->PrevKeyInLinkTracks(i, keys.linkTracks),
              next = keys.track->NextKeyInLinkTracks(i, keys.linkTracks);
    const ShownValues neighbour = valuesOf(before < i ? before : i);
    change(values, neighbour.rotation);
    // A quaternion and its negative are the same rotation, but blending between keys of opposite
    // sign would take the long way round.
    if (values.rotation && before < i)
        Store(Aligned(LoadRotation(values.rotation), LoadRotation(neighbour.rotation)), values.rotation);
    if (values.rotation && before >= i && next > i) {
        float* follower = valuesOf(next).rotation;
        Store(Aligned(LoadRotation(follower), LoadRotation(values.rotation)), follower);
    }

    // The pose is fetched again after the change, and its type picks the update. Other parts keep
    // nothing beside the value and need none.
    const PartPose pose = GetKeyPose(record, track.part, i);
    if (std::holds_alternative<LimbKeyRecord*>(pose))
        UpdateLimbKey(*track.master, track.part, track.link, t, i, former);
    else if (auto* prop = std::get_if<PropKeyRecord*>(&pose))
        UpdatePropKey(*track.master, t, **prop, record.props[track.part - part::Prop1].keys, former);
    NoteChangedValue(record, track.part, i);
    ForgetPose(*track.master);
    AddChangedTime(written, t);
}

void KeyWriter::WriteRotation(int t, const Quat& rotation) {
    ChangeKey(t, [&rotation](ShownValues& values, const float*) { values.SetRotation(rotation); });
}

void KeyWriter::WriteAngles(int t, const Point3& degrees, bool add) {
    ChangeKey(t, [&](ShownValues& values, const float* neighbour) {
        values.SetAngles(add ? values.GetAngles() + degrees : degrees, neighbour);
    });
}

void KeyWriter::WritePosition(int t, const Point3& place, bool add) {
    ChangeKey(t, [&](ShownValues& values, const float*) {
        values.SetPosition(add ? values.GetPosition() + place : place);
    });
}

void SetRotationKeyAtTime(int t, const Quat& rotation, KavSlaveControl& track, bool create) {
    if (!track.master || !track.master->records.record) return;
    KeyWriter writer(track);
    // Adding and writing share one writer, so one undo takes back both. Without `create`, a time
    // that has no key is passed over by the write.
    if (create) writer.AddKeys({t});
    writer.WriteRotation(t, rotation);
}

void SetValueKeyAtTime(int t, const Point3& value, KavSlaveControl& track, bool create, bool add) {
    if (!track.master || !track.master->records.record) return;
    const bool isPlace = IsComPositionPart(track.part);
    // This check stands before the writer, so that a track that can't take the value doesn't get a
    // key either.
    if (!isPlace && !IsEulerCurveTrack(track)) return;
    KeyWriter writer(track);
    if (create) writer.AddKeys({t});
    isPlace ? writer.WritePosition(t, value, add) : writer.WriteAngles(t, value, add);
}

}  // namespace kavel
