/*
 * Works out at which times a rig may move differently from when it was last asked, by comparing
 * the present with what was kept. FindChanges gathers plain values through LookAround and passes
 * the scene objects that the motion depends on to SceneWatch. It compares the record with its kept
 * copy only if neither of those differs. SceneWatch holds references to the objects, and a message
 * from one sets a flag that the next HasChanged call takes and clears. Each answer counts from the
 * call before it, so one watch serves one asker.
 */
#include "kavel/plugin/master/motion_watch.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/rig/motion_changes.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/undo/rig_snapshot.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// A node moves with all that it hangs from. The rig's own nodes move by its record.
void AddWithNodesAbove(KavMaster& master, INode* node, std::vector<ReferenceTarget*>& found) {
    int part = 0, link = 0;
    // A null node adds nothing. The walk ends at the first node that has a place in the rig, and
    // what is above that isn't listed.
    for (; node && !node->IsRoot() && !GetNodePartLink(master, node, part, link); node = node->Parent())
        found.push_back(node);
}

// What the rig's motion depends on beside its record.
std::vector<ReferenceTarget*> ListScene(KavMaster& master, const std::vector<INode*>& measuredFrom) {
    std::vector<ReferenceTarget*> found;
    for (INode* object : master.ik.ikObjects) AddWithNodesAbove(master, object, found);
    AddWithNodesAbove(master, master.ik.headTarget, found);
    // Starts at the parent, because the walk would stop at once on the centre itself, a node of
    // the rig.
    if (INode* centre = master.GetNode(part::Horizontal, 0))
        AddWithNodesAbove(master, centre->Parent(), found);
    for (INode* node : measuredFrom) AddWithNodesAbove(master, node, found);
    ForEachLink(master, [&](int part, int link) {
        const KavSlaveControl* control = GetTrackControl(master, part, link);
        if (control && control->subAnims) found.push_back(control->subAnims);
    });
    return found;
}

}  // namespace

bool SceneWatch::HasChanged(const std::vector<ReferenceTarget*>& now) {
    // The same objects in the same order: the flag is handed out and cleared, so one change is
    // reported once.
    if (watched == now) return std::exchange(isChanged, false);
    // The old references go while the list still has its length, since NumRefs is that length.
    for (int i = 0; i < NumRefs(); ++i) RestoreReference(i, nullptr);
    watched.clear();
    // The index is just past the end, where SetReference appends: the first target goes to 0, the
    // second to 1.
    for (ReferenceTarget* target : now) RestoreReference(int(watched.size()), target);
    isChanged = false;
    return true;
}

ReferenceTarget* SceneWatch::GetReference(int i) {
    return i >= 0 && i < NumRefs() ? watched[i] : nullptr;
}

void SceneWatch::SetReference(int i, ReferenceTarget* target) {
    if (i == NumRefs() && target) watched.push_back(target);
    if (i >= 0 && i < NumRefs()) watched[i] = target;
}

int SceneWatch::NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) {
    if (message != MESSAGE_SELECTION_CHANGED && message != MESSAGE_NAME_CHANGED) isChanged = true;
    return REFERENCE_SUCCEEDED;
}

MotionWatch::MotionWatch(KavMaster& master) : master(master) {}
MotionWatch::~MotionWatch() = default;

MotionWatch::Surroundings MotionWatch::LookAround() const {
    Surroundings now;
    now.frameTicks = GetTicksPerFrame();
    now.extraTracks = subAnimOptions.enableSubAnims && master.evaluation.extraTrackEnable;
    // With modes of 0 or 1 each pair gets its own number: motion flow alone is 1, the mixer alone
    // 2.
    now.source = master.modes.motionFlowMode + 2 * master.modes.mixerMode;
    now.layer = master.records.record->layerNumber;  // its keys tell where a hand or foot is held
    // Clips and mixes are told of.
    if (now.source) now.told = CountToldChanges();
    const Matrix3 place = GetOwnPlacement(master);
    std::copy_n(&place.m[0][0], now.place.size(), now.place.begin());
    return now;
}

ChangedTimes MotionWatch::FindChanges(const std::vector<INode*>& measuredFrom) {
    // Leaves before anything is noted, so what changes while there is no record is still found by
    // a later call.
    if (!master.records.record) return {};
    const Surroundings former = std::exchange(surroundings, LookAround());
    // Stands outside the condition below, where a short circuit could skip it and leave the watch
    // on the former objects.
    const bool isSceneNew = scene.HasChanged(ListScene(master, measuredFrom));
    ChangedTimes changed;
    if (isSceneNew || !known || surroundings != former)
        changed = {Interval::AllTime()};
    else
        changed = FindMotionChanges(*known->current, *master.records.record);
    // With no changes the old copy still serves for the next comparison, which saves copying all
    // layers on each call.
    if (!changed.empty()) known = std::make_unique<LayersCopy>(*master.records.record);
    return changed;
}

}  // namespace kavel
