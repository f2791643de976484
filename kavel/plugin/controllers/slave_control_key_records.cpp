// Single keys of a node, read and written whole by scripts.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/keytools/ik_keys.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_key_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_checks.h"
#include "kavel/plugin/keying/key_tangent_refresh.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/link_track_regrouping.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/transforms/carried_props.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/pivot_selection.h"
#include "platform/host/base/points.h"
#include "platform/host/base/quat.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// limb starts as the part itself, so a part for which GetLimbGroupParts sets nothing comes back as
// its own limb.
int LimbOf(int part) {
    int limb = part, digits = 0;
    GetLimbGroupParts(part, &limb, &digits);
    return limb;
}

// ---- Reading.

// With the pivots where the key has them in the world.
void ReadLimb(KavMaster& master, int limb, const LimbKeyRecord& key, int time, RigKeyPayload::Limb& out) {
    out.ikBlend = key.ikBlend;
    out.ankleTension = key.ikAnkleTension;
    out.ikSpace = key.ikSpace;
    out.joinedPivot = key.ikJoinedPivot;
    out.pivot = GetPivotIndex(master, limb, key);
    // The rig must be posed at the key's time first: GetRigFrame and GetPivotPositions take no
    // time and so tell about the pose the rig is in.
    PoseRigAt(master, time);
    const Matrix3 frame = GetRigFrame(master);
    Point3 pivots[MAX_PIVOTS];
    out.pivotCount = std::clamp(GetPivotPositions(master, limb, pivots), 0, MAX_PIVOTS);
    for (int i = 0; i < out.pivotCount; ++i) {
        const Point3 place = pivots[i] * frame;
        for (int axis = 0; axis < 3; ++axis) out.pivots[i][axis] = place[axis];
    }
}

// Limbs, the head and props are read from what key i stores; the body tracks are read from where
// their node is at the time, with a few stored values added. i is an index into the part's own
// records, not the number the host uses.
void ReadPayload(KavSlaveControl& control, const SkeletonRecord& record, int i, int time,
                 RigKeyPayload& out) {
    KavMaster& master = *control.master;
    const int part = control.part;
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, part))
        return ReadLimb(master, LimbOf(part), limb->keys.records[i], time, out.limb);
    if (part == part::Head) {
        out.head.targetBlend = record.headKeys.records[i].headBlend;
    } else if (IsPropPartId(part)) {
        const PropKeyRecord& key = record.props[part - part::Prop1].keys.records[i];
        out.prop = {key.posSpace, key.rotSpace};
    }
    INode* node = IsBodyTrackPartId(part) ? master.GetNode(part, 0) : nullptr;
    if (!node) return;
    if (part == part::Turn) {
        const Quat turn = master.GetKavelRotation(time, node, 0);
        const float values[] = {turn.x, turn.y, turn.z, turn.w};
        std::copy(std::begin(values), std::end(values), out.turn);
        return;
    }
    const Point3 place = master.GetKavelPosition(time, node);
    if (part == part::Vertical) {
        const VerticalKeyRecord& key = record.verticalKeys.records[i];
        out.vertical = {place.z, key.dynamicsBlend, key.ballisticTension};
    } else {
        out.horizontal = {place.x, place.y, record.horizontalKeys.records[i].balanceFactor};
    }
}

// ---- Writing.

// The limb stays where it is.
void WriteLimb(KavMaster& master, const LimbRecord& limb, int part, int i, const RigKeyPayload::Limb& in) {
    if (master.records.record->layerBelow) return;  // a layer turns the limb that the base layer holds
    const int time = limb.keys.track->keys[i].time;
    const auto& keys = limb.keys.records;
    // ChangeHoldOfKey is called once for the four settings, and only when one of them differs, so
    // a record that changes just the time or the tangents leaves the hold alone. The pivots' world
    // positions that ReadLimb gives out aren't looked at here: writing them has no effect.
    if (in.ikBlend != keys[i].ikBlend || in.ikSpace != keys[i].ikSpace ||
        in.ankleTension != keys[i].ikAnkleTension || in.joinedPivot != keys[i].ikJoinedPivot) {
        ChangeHoldOfKey(master, time, part, [&in](LimbKeyRecord& pose) {
            pose.ikBlend = in.ikBlend;
            pose.ikSpace = in.ikSpace;
            pose.ikAnkleTension = in.ankleTension;
            pose.ikJoinedPivot = in.joinedPivot;
        });
    }
    // keys is a reference into the limb's records, so the pivot is compared with the key as
    // ChangeHoldOfKey has left it, not with the one that came in.
    if (in.pivot != GetPivotIndex(master, part, keys[i])) SetLimbPivotAt(master, time, part, in.pivot, false);
    TellChanged(GetNodeControl(master, part, 0));
}

// The centre of mass is where its node is: the track is keyed from there.
void WriteBodyTrack(KavSlaveControl& control, int time, const RigKeyPayload& in) {
    KavMaster& master = *control.master;
    const int part = control.part;
    INode* node = master.GetNode(part, 0);
    if (!node) return;
    if (part == part::Turn) {
        Quat turn(in.turn[0], in.turn[1], in.turn[2], in.turn[3]);
        const Quat former = master.GetKavelRotation(time, node, 0);
        // The dot product of two unit quaternions is the cosine of half the angle between them,
        // and q and -q are the same rotation, hence the absolute value below. A turn by 10 degrees
        // gives 0.9962, which is 0.0038 short of 1 and so counts; with 1e-6 as the limit, turns
        // below about 0.16 degrees are passed over.
        const float same = turn.x * former.x + turn.y * former.y + turn.z * former.z + turn.w * former.w;
        constexpr float TURNED = 1e-6f;
        if (!(std::abs(std::abs(same) - 1) <= TURNED))
            SetLinkWorldRotation(master, turn, time, part, 0, {.tells = false});
        return TellChanged(GetNodeControl(master, part::Horizontal, 0));
    }
    Point3 place = master.GetKavelPosition(time, node);
    const Point3 former = place;
    if (part == part::Vertical) {
        place.z = in.vertical.z;
    } else {
        place.x = in.horizontal.x;
        place.y = in.horizontal.y;
    }
    if (place == former) return;
    // SetLinkValue gets the way to go, not the goal: from a height of 90 to one of 95 it is (0, 0,
    // 5).
    PartTransformRecord move;
    move.InitKind0(node->ParentMatrix(time), Matrix3(), place - former);
    SetLinkValue(master, move, time, part, 0);
}

// Then the key is set anew, from where the body's node is.
bool MovesBody(int part, const RigKeyPayload& shown, const RigKeyPayload& in) {
    if (!IsBodyTrackPartId(part)) return false;
    if (part == part::Vertical) return shown.vertical.z != in.vertical.z;
    if (part == part::Horizontal)
        return shown.horizontal.x != in.horizontal.x || shown.horizontal.y != in.horizontal.y;
    // A quaternion with its four signs turned round differs here although it is the same rotation;
    // WriteBodyTrack then finds a dot product of -1 and doesn't turn the body.
    return !std::equal(std::begin(shown.turn), std::end(shown.turn), std::begin(in.turn));
}

// movesBody is decided by the caller before the key is retimed, since the body may stand elsewhere
// at the new time. It matters for the body tracks only; the other parts write to key i directly.
void WritePayload(KavSlaveControl& control, int i, int time, const RigKeyPayload& in, bool movesBody) {
    const WhereMotionIs motion;
    KavMaster& master = *control.master;
    SkeletonRecord& record = *master.records.record;
    const int part = control.part;
    if (const LimbRecord* limb = GetLimbRecordOfPart(record, part)) {
        WriteLimb(master, *limb, LimbOf(part), i, in.limb);
    } else if (part == part::Head) {
        record.headKeys.records.Edit(i).headBlend = in.head.targetBlend;
    } else if (IsPropPartId(part)) {
        // Both spaces must lie in 0 to 3 before either is used: with a position space of 2 and a
        // rotation space of 4 the key keeps both as they were.
        const auto isParent = [](int space) { return space >= 0 && space <= 3; };
        if (!isParent(in.prop.posSpace) || !isParent(in.prop.rotSpace)) return;
        HangPropKey(master, record.props[part - part::Prop1].keys, i, in.prop.posSpace, in.prop.rotSpace);
    } else if (IsBodyTrackPartId(part)) {
        if (movesBody) WriteBodyTrack(control, time, in);
        // Setting the body's key anew can change the track, so the key is looked up by its time
        // and i isn't used.
        const KeyTrack& track = *GetPartKeyTrack(record, part);
        // FindKeyAtOrBeforeTime would settle for an earlier key, so without this test the factors
        // could go to the wrong one.
        if (!track.HasKeyAtTime(time)) return;
        const int key = track.FindKeyAtOrBeforeTime(time);
        if (part == part::Vertical) {
            record.verticalKeys.records.Edit(key).dynamicsBlend = in.vertical.dynamicsBlend;
            record.verticalKeys.records.Edit(key).ballisticTension = in.vertical.ballisticTension;
        } else if (part == part::Horizontal) {
            record.horizontalKeys.records.Edit(key).balanceFactor = in.horizontal.balanceFactor;
        }
    }
}

void WriteTangentTypes(KavSlaveControl& control, KeyTrack& track, int i, int link, unsigned flags) {
    constexpr int CUSTOM = 5;
    const int inType = flags >> RigKeyRecord::IN_TYPE_SHIFT & RigKeyRecord::TYPE_MASK;
    const int outType = flags >> RigKeyRecord::OUT_TYPE_SHIFT & RigKeyRecord::TYPE_MASK;
    for (bool whole : {false, true}) {
        KeyTangents* tangents = track.EditTangents(i, link, whole);
        if (!tangents) continue;
        // This looks at the types still stored and so has to come before they are overwritten.
        // Going from type 0 to CUSTOM on either side clears the types of the single components;
        // going there from another type leaves them.
        const bool becomesCustom =
            (inType == CUSTOM && tangents->inType == 0) || (outType == CUSTOM && tangents->outType == 0);
        if (becomesCustom)
            std::fill(std::begin(tangents->componentType), std::end(tangents->componentType), 0);
        tangents->inType = inType;
        tangents->outType = outType;
    }
    RecomputeKeyTangentsAndRefresh(*control.master, control.part, control.link, i, TangentSides::Both);
}

}  // namespace

int KavSlaveControl::CountKeys() {
    return NumKeys();
}

// Keys come and go one by one.
void KavSlaveControl::SetKeyCount(int) {}

// ReadKey and WriteKey cast the host's KeyRecord to RigKeyRecord, so the buffers behind those
// pointers must have this size.
int KavSlaveControl::KeySize() {
    return sizeof(RigKeyRecord);
}

// The host's number is turned into an index in the track, which may also hold keys that this node
// doesn't show. With a null key, or a number that has none, the caller's record is left as it was.
void KavSlaveControl::ReadKey(int n, KeyRecord* key) {
    const NodeKeys keys(*this);
    const int i = keys && key ? keys.FromHost(n) : -1;
    if (i < 0) return;
    const WhereMotionIs motion;
    auto& out = *static_cast<RigKeyRecord*>(key);
    out.time = keys.track->keys[i].time;
    const TCBParams tcb = keys.track->GetLinkKeyTCB(i, keys.linkTrack);
    out.tension = tcb.tension;
    out.continuity = tcb.continuity;
    out.bias = tcb.bias;
    out.easeFrom = tcb.easeFrom;
    out.easeTo = tcb.easeTo;
    out.part = part;
    out.flags = keys.IsSelected(keys.track->keys[i]) ? unsigned(KeyRecord::SELECTED) : 0;
    const int linkIndex = GetCombinedLinkIndex(*keys.record, part, link);
    if (const KeyTangents* tangents =
            linkIndex < 0 ? nullptr : keys.track->GetTangents(i, linkIndex, false)) {
        out.flags |= unsigned(tangents->inType) << RigKeyRecord::IN_TYPE_SHIFT |
                     unsigned(tangents->outType) << RigKeyRecord::OUT_TYPE_SHIFT;
    }
    // Cleared first, so that what ReadPayload doesn't set for this part isn't left over from the
    // caller.
    out.payload = {};
    ReadPayload(*this, *keys.record, i, out.time, out.payload);
}

// The order matters: whatever can refuse the edit comes before SaveUndo, so a refused write leaves
// no undo step. After that the time is changed first and the values follow.
void KavSlaveControl::WriteKey(int n, KeyRecord* key) {
    const NodeKeys keys(*this);
    const int i = keys && key ? keys.FromHost(n) : -1;
    if (i < 0 || !AcceptsEdit(*this)) return;
    if (IsBodyTrackPartId(part) && !MayKeyInCurrentMode(*master, true)) return;  // it is keyed anew
    const auto& in = *static_cast<const RigKeyRecord*>(key);
    RigKeyRecord former;
    // ReadKey serves as the measure of change: a record that equals what it gives now returns
    // without an undo step or a redraw, and former.payload later tells whether the body moves.
    ReadKey(n, &former);
    if (std::memcmp(&in, &former, sizeof in) == 0) return;
    const bool isMoved = in.time != keys.TimeOf(keys.track->keys[i]);
    if (isMoved && HasSelectedFootsteps(*keys.record)) {
        master->edits.linksSynced = 1;  // the end of the edit tells
        return;
    }
    if (isMoved && keys.track->keys[i].footstepLocked) return ShowKeyEditRefused(*master);
    // With another time alone it keeps its own pose: a rider stays on his horse, a layer what it adds.
    const bool movesBody = MovesBody(part, former.payload, in.payload);
    if (movesBody && !MayKeyPart(*master, part, in.time, true)) return;
    kavel::SaveUndo(*master, 0);
    if (isMoved) RetimeKey(*this, i, in.time);
    if (keys.Has(i)) {
        TCBParams& tcb = keys.track->LinkKeyTCB(i, keys.linkTrack);
        tcb.tension = in.tension;
        tcb.continuity = in.continuity;
        tcb.bias = in.bias;
        tcb.easeFrom = in.easeFrom;
        tcb.easeTo = in.easeTo;
    }
    const int linkIndex = GetCombinedLinkIndex(*keys.record, part, link);
    if (linkIndex >= 0) WriteTangentTypes(*this, *keys.track, i, linkIndex, in.flags);
    WritePayload(*this, i, in.time, in.payload, movesBody);
    if (!isMoved) FollowChangedKeys(*this, {i});  // else the end of the edit does it
    TellKeysEdited(*this);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

// The key is first made at its time by AddNewKey, then found again by that time and filled in
// through WriteKey, with all of its checks. When no key stands at the time afterwards, KeyIndex
// gives -1 and so does this.
int KavSlaveControl::AppendKey(KeyRecord* key) {
    if (!key) return -1;
    AddNewKey(key->time, 0);
    const int i = KeyIndex(key->time);
    WriteKey(i, key);
    return i;
}

void KavSlaveControl::SortKeys() {
    const NodeKeys keys(*this);
    if (!keys || !MayEditKeys(*this)) return;
    kavel::SaveUndo(*master, 0);
    // With separate tracks the links have times of their own, so the keys are regrouped and the
    // link times brought in line, instead of being sorted by one shared time.
    if (keys.track->separateTracks) {
        keys.track->linkTimesChanged = 1;
        RegroupLinkTrackKeys(*master, false);
        SyncLinkKeyTimes(*master);
    } else {
        SortPartKeys(*master->records.record, part);
    }
    timesEdited = 1;
    master->edits.linksSynced = 1;
    ForgetPose(*master);
    TellChanged(this);
}

}  // namespace kavel
