// The twist poses of a rig: one table for both arms, one for both legs.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_sizes.h"
#include "kavel/engine/posture/twist_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/twist_pose_defaults.h"
#include "kavel/keytools/twist_poses.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/controllers/control.h"

namespace kavel {
namespace {

// Gives null for a part that is no limb, a rig without a record or an index outside the table. The
// pointer leads into the table, so it mustn't be kept across an edit.
const TwistPose* FindPose(KavMaster& rig, int part, int index) {
    const TwistPoseTable* table = GetTwistPoseTable(rig, part);
    return table && table->Has(index) ? &table->poses[index] : nullptr;
}

// The poses of arms or legs. What is refused leaves them, and no step.
template <class Edit>
bool EditPoses(KavMaster& rig, int part, Edit edit) {
    // The edit runs on a copy. Only when it succeeds is undo saved, still with the old poses, and
    // then the copy replaces the table. Saving undo first would leave an empty step after a
    // refusal.
    TwistPoseTable* table = GetTwistPoseTable(rig, part);
    if (!table) return false;
    TwistPoseTable edited = *table;
    if (!edit(edited)) return false;
    SaveUndo(rig, 0);
    *table = edited;
    // Also hands the table to the other layers, so callers needn't do so.
    SaveTwistPosesToGlobals(rig);
    return true;
}

// Also succeeds without such a pose.
bool SetPoseValue(KavMaster& rig, int part, int index, float TwistPose::*field, float value) {
    // Infinite and NaN values are refused like a wrong index: nothing changes and no undo step is
    // made.
    const auto set = [&](TwistPoseTable& table) {
        if (!table.Has(index) || !std::isfinite(value)) return false;
        table.poses[index].*field = value;
        return true;
    };
    // False only if there is no table. Setting index 9 of 6 poses changes nothing but still gives
    // true.
    return EditPoses(rig, part, set) || GetTwistPoseTable(rig, part);
}

// Needs a record. Not every limb has twist links, and a negative part means none; the limb's own
// controller is told in either case.
void TellLimbTurned(KavMaster& rig, int part) {
    const int twistPart = FirstTwistPartFromLink(*rig.records.record, part, 0);
    if (Control* twist = twistPart < 0 ? nullptr : GetNodeControl(rig, twistPart, 0))
        twist->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
    TellChanged(GetNodeControl(rig, part, 0));
}

}  // namespace

TwistPoseTable* GetTwistPoseTable(KavMaster& rig, int part) {
    if (!rig.records.record || !IsLimbPartId(part)) return nullptr;
    // The test serves as the index: false, 0, is the table of the arms and true, 1, that of the
    // legs. Left and right therefore share their poses.
    return &rig.records.record->twistPoses[IsLegGroupPartId(part)];
}

int GetCurrentTwistPoseIndex(KavMaster& rig, int part) {
    const TwistPoseTable* table = GetTwistPoseTable(rig, part);
    return table ? table->current : -1;
}

bool SetCurrentTwistPose(KavMaster& rig, int part, int index) {
    TwistPoseTable* table = GetTwistPoseTable(rig, part);
    if (!table || !table->Has(index)) return false;
    // Choosing a pose saves no undo and leaves the defaults for later rigs alone; only the layers
    // follow.
    table->current = index;
    ShareTwistsWithLayers(rig);
    return true;
}

// Needs a record. Layers hold copies of the poses and biases, so this must follow each change to
// them, or the layers would differ.
void ShareTwistsWithLayers(KavMaster& rig) {
    const SkeletonRecord& changed = *rig.records.record;
    for (SkeletonRecord& layer : LayersOf(*rig.records.record)) {
        if (&layer == &changed) continue;
        std::copy(std::begin(changed.twistPoses), std::end(changed.twistPoses), layer.twistPoses);
        std::copy(std::begin(changed.twistBias), std::end(changed.twistBias), layer.twistBias);
    }
}

// Makes this rig's poses and biases the ones that TakeLastTwistPoses gives out next.
void SaveTwistPosesToGlobals(KavMaster& rig) {
    if (!rig.records.record) return;
    ShareTwistsWithLayers(rig);
    const SkeletonRecord& record = *rig.records.record;
    TwistPoseDefaults& defaults = GetTwistPoseDefaults();
    for (int limbs = 0; limbs < 2; ++limbs) defaults.lastUsed[limbs] = record.twistPoses[limbs];
    constexpr int PARTS[] = {part::LeftForearmTwist, part::LeftCalfTwist, part::RightHorseTwist};
    for (int i = 0; i < 3; ++i) defaults.biases[i] = kavel::GetTwistBias(record, PARTS[i]);
}

int KavMaster::NumTwistPoses(int part) {
    const TwistPoseTable* table = GetTwistPoseTable(*this, part);
    return table ? static_cast<int>(table->poses.size()) : 0;
}

int KavMaster::CreateTwistPose(int part) {
    TwistPoseTable* table = GetTwistPoseTable(*this, part);
    if (!table || !PartExists(*records.record, part)) return 0;
    // Saved before Add, because Add already changes the table directly and not through EditPoses.
    SaveUndo(*this, 0);
    // The pose that is current after Add is filled from the limb as it stands now. If Add refuses,
    // SetTwistPose isn't called and the result is 0.
    return table->Add() && SetTwistPose(part, table->current);
}

bool KavMaster::SetTwistPose(int part, int index) {
    if (!GetTwistPoseTable(*this, part) || !PartExists(*records.record, part)) return false;
    // Comes before the directions and the rotation are read, so that both describe the limb at the
    // present time.
    PoseRigNow(*this);
    const LimbDirections lies = GetLimbDirections(*records.record, part);
    const Vec axis = {lies.axis.x, lies.axis.y, lies.axis.z};
    const Vec side = {lies.side.x, lies.side.y, lies.side.z};
    const Rotation& rotation = GetLimbRecordOfPart(*records.record, part)->current.upperRotation;
    return EditPoses(*this, part, [&](TwistPoseTable& table) {
        return table.SetPoseData(index, rotation, axis, side, 0.5f);
    });
}

bool KavMaster::DeleteTwistPose(int part, int index) {
    return EditPoses(*this, part, [index](TwistPoseTable& table) { return table.Delete(index); });
}

// Of all limbs.
int KavMaster::SetDefaultTwistPoses(int) {
    // Replaces the poses of arms and legs alike, whatever the argument. The last used poses aren't
    // updated here.
    if (!records.record) return 0;
    SaveUndo(*this, 0);
    for (int limbs = 0; limbs < 2; ++limbs)
        records.record->twistPoses[limbs] = GetTwistPoseDefaults().builtIn[limbs];
    ShareTwistsWithLayers(*this);
    return 1;
}

bool KavMaster::SetTwistPoseName(int part, int index, const char* name) {
    return EditPoses(*this, part, [&](TwistPoseTable& table) { return table.SetName(index, name); });
}

bool KavMaster::SetTwistPoseTwist(int part, int index, float degrees) {
    return SetPoseValue(*this, part, index, &TwistPose::twist, degrees);
}

bool KavMaster::SetTwistPoseBias(int part, int index, float bias) {
    return SetPoseValue(*this, part, index, &TwistPose::bias, bias);
}

const char* KavMaster::GetTwistPoseName(int part, int index) {
    const TwistPose* pose = FindPose(*this, part, index);
    return pose ? pose->name : nullptr;
}

// 0 may be the pose's twist or mean that there is no such pose.
float KavMaster::GetTwistPoseTwist(int part, int index) {
    const TwistPose* pose = FindPose(*this, part, index);
    return pose ? pose->twist : 0;
}

float KavMaster::GetTwistPoseBias(int part, int index) {
    const TwistPose* pose = FindPose(*this, part, index);
    return pose ? pose->bias : 0;
}

// Poses the rig first, then replaces only the upper rotation of this limb; the forward kinematics
// carries it on to the links below. This method stores no key.
void KavMaster::ApplyTwistPose(int part, int index, int oppositeToo) {
    const TwistPose* pose = FindPose(*this, part, index);
    if (!pose || !PartExists(*records.record, part)) return;
    PoseRigNow(*this);
    if (!records.record->figureMode) {  // the figure stays as it has been shaped
        LimbRecord& limb = *GetLimbRecordOfPart(*records.record, part);
        limb.current.upperRotation = pose->limbRotation;
        LimbForwardKinematics(limb);
    }
    // Told in figure mode too, where the limb itself doesn't move.
    TellLimbTurned(*this, part);
    // The opposite limb isn't turned, only told to evaluate again.
    if (oppositeToo) TellLimbTurned(*this, GetOppositePartId(part));  // its twist links use the same poses
    ShowEditedPosture(*this);
    GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
}

}  // namespace kavel
