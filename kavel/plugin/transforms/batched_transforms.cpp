// A batch of transforms is replayed in two passes: first the body gets its posture at every time, then the
// hands and feet reach for their places from there.
#include <algorithm>
#include <utility>

#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/part_keys.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/transforms/transform_setting.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

enum class Pass { Body, Ends };

// Requests that a rig can't follow now are dropped.
bool TakesRequests(KavMaster& master) {
    const SkeletonRecord* record = master.records.record;
    return record && !record->figureMode && !master.modes.motionFlowMode && !master.modes.mixerMode;
}

// What gets its place with the body.
bool MovesBody(int part) {
    return part == part::Vertical || part == part::Horizontal || IsPropPartId(part);
}

bool IsLimbEnd(const SkeletonRecord& record, const SavedSetValues& request) {
    return !request.isRotation && IsLimbPartId(request.part) &&
           GetPartLinkRole(record, request.part, request.link) == EndLink;
}

void Apply(KavMaster& master, int t, const SavedSetValues& request, Pass pass) {
    INode* node = master.GetNode(request.part, request.link);
    if (!node) return;
    if (LimbRecord* limb = GetLimbRecordOfPart(*master.records.record, request.part))
        limb->current.ikSpace = 0;
    if (request.isRotation) {
        Matrix3 parent = node->ParentMatrix(t);
        parent.NoScale();
        SetLinkWorldRotationAndKey(master, request.rotation * Quat(parent), t, request.part, request.link);
        return;
    }
    AffineParts parts;
    decomp_affine(request.record.axis, &parts);
    // The body's balance moves it as it turns.
    const bool turnsFirst = IsBodyTrackPartId(request.part);
    if (turnsFirst) SetLinkWorldRotationAndKey(master, parts.q, t, request.part, request.link);
    // A hand turns with the arm that reaches for its place, so that its own turn comes last.
    if (pass == Pass::Ends || MovesBody(request.part))
        SetPartPositionAtTime(master, parts.t, t, request.part, request.link);
    if (!turnsFirst) SetLinkWorldRotationAndKey(master, parts.q, t, request.part, request.link);
}

// What turns takes along all that hangs from it. Whoever asks goes through the parts in an order of his own.
void PutParentsFirst(KavMaster& master, std::vector<SavedSetValues>& requests) {
    std::ranges::stable_sort(requests, {}, [&master](const SavedSetValues& request) {
        int level = 0;
        for (const INode* node = master.GetNode(request.part, request.link); node; node = node->Parent())
            ++level;
        return level;
    });
}

// The keys of the first pass were set one by one.
void FinishKeys(SkeletonRecord& record) {
    for (auto limbs : {record.Legs(), record.Arms()})
        for (LimbRecord& limb : limbs) UpdateLimbKeyTypes(limb.keys);
    MakeRotationsContinuous(record);
    RecomputeAllPropKeyOffsets(record);
}

}  // namespace

void SetValuesQueue::AddTransform(int t, const PartTransformRecord& record, int part, int link) {
    SavedSetValues request;
    request.part = part;
    request.link = link;
    request.record = record;
    requests[t].push_back(request);
}

void SetValuesQueue::AddRotation(int t, const Quat& rotation, int part, int link) {
    SavedSetValues request;
    request.part = part;
    request.link = link;
    request.isRotation = true;
    request.rotation = rotation;
    requests[t].push_back(request);
}

void SetValuesQueue::Replay(KavMaster& master) {
    auto replayed = std::move(requests);
    requests.clear();
    if (!master.records.record) return;
    for (auto& [t, bucket] : replayed) PutParentsFirst(master, bucket);
    SkeletonRecord& record = *master.records.record;
    const SuspendedHold noUndo;
    const AnimateScope animate(true);
    const int formerTracks = std::exchange(subAnimOptions.enableSubAnims, 0);
    EnterFreeForm(master);

    ForgetPose(master);
    for (const auto& [t, bucket] : replayed)
        for (const SavedSetValues& request : bucket) Apply(master, t, request, Pass::Body);
    FinishKeys(record);
    for (const auto& [t, bucket] : replayed) {
        ForgetPose(master);
        for (const SavedSetValues& request : bucket)
            if (IsLimbEnd(record, request)) Apply(master, t, request, Pass::Ends);
        // A hand took its prop along.
        for (const SavedSetValues& request : bucket)
            if (IsPropPartId(request.part)) Apply(master, t, request, Pass::Ends);
    }
    FinishKeys(record);
    subAnimOptions.enableSubAnims = formerTracks;
    master.edits.editedDuringDrag = 0;
    TellRigChanged(master, RigChange::Motion);
}

void KavMaster::BeginSetValues() {
    edits.batchOpen = 1;
}

void KavMaster::EndSetValues() {
    edits.batchOpen = 0;
    SaveUndo(*this, 0);  // the replay itself records nothing
    edits.setValuesQueue.Replay(*this);
}

void KavMaster::SetPartTransform(int t, const Matrix3& world, int part, int link) {
    Control* controller = GetPartController(*this, part, link);
    PartTransformRecord request;
    request.command = PartTransformRecord::SET;
    request.axis = world;
    if (!edits.batchOpen)
        SetPartValue(*this, part, link, t, request, 1, METHOD_RELATIVE, controller);
    else if (controller && TakesRequests(*this))
        edits.setValuesQueue.AddTransform(t, request, part, link);
}

void KavMaster::SetPartRotation(int t, Quat& rotation, int part, int link) {
    if (edits.batchOpen) {
        if (GetPartController(*this, part, link) && TakesRequests(*this))
            edits.setValuesQueue.AddRotation(t, rotation, part, link);
        return;
    }
    INode* node = GetNode(part, link);
    if (!node) return;
    Matrix3 parent = node->ParentMatrix(t);
    parent.NoScale();
    rotation = rotation * Quat(parent);
    SetLinkWorldRotation(*this, rotation, t, part, link);
}

}  // namespace kavel
