// Files that a rig writes for scripts and other plug-ins, without a dialog.
#include <algorithm>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/figures/figure_file.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/track_choices.h"
#include "kavel/files/kept_rig.h"
#include "kavel/files/motions/footstep_file.h"
#include "kavel/files/motions/motion_saving.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"

namespace kavel {
namespace {

// What hangs on the rig, or only what was chosen. Objects that have nothing to do with the rig come along as
// well.
void ChooseHostObjects(HostObjectAnims& table, bool saves, const INodeTab* chosen) {
    // The table belongs to the rig and may still hold the objects of an earlier save, so it is
    // emptied even if none are to be written.
    table.objects.clear();
    if (!saves) return;
    table.GatherHostObjects();
    // No list means all that was gathered; an empty list means none.
    if (!chosen) return;
    const auto isIn = [](const auto& nodes, const INode* node) {
        return std::find(nodes.begin(), nodes.end(), node) != nodes.end();
    };
    std::erase_if(table.objects, [&](const auto& object) { return !isIn(*chosen, object.node); });
    // Built after the objects that were not chosen have gone, so what is in it needs no second
    // entry. Chosen nodes that are not in it are added as free objects, and null entries are
    // skipped.
    std::vector<INode*> listed;
    for (const auto& object : table.objects) listed.push_back(object.node);
    for (INode* node : *chosen)
        if (node && !isIn(listed, node)) table.objects.push_back({node, FreeObject()});
}

// Works like ChooseHostObjects: the table is always emptied, null keeps all collected tracks and
// an empty list drops them all.
void ChooseControllers(KavMaster& master, bool saves, const std::vector<NodeTrack>* chosen) {
    constexpr int POSITION = 4;
    HostObjectAnims& table = *master.sources.hostObjects;
    table.subAnims.clear();
    if (!saves) return;
    table.CollectSubAnimRecords();
    if (!chosen) return;
    std::erase_if(table.subAnims, [&](const SubAnimRecord& record) {
        const INode* node = master.GetNode(record.part, record.link);
        // A record stays if at least one choice names both its node and its channel. Channel 0 in
        // a choice means position, so it matches a record with channel 4.
        return std::none_of(chosen->begin(), chosen->end(), [&](const NodeTrack& track) {
            return track.node == node && (track.channel ? track.channel : POSITION) == record.channel;
        });
    });
}

}  // namespace

// Null if the rig has no own record, if its base layer is free-form or if that has no footsteps.
// Callers need no further test.
const SkeletonRecord* GetRecordWithFootsteps(const KavMaster& rig) {
    const SkeletonRecord* own = GetOwnRecord(rig);
    const SkeletonRecord* base = own ? &GetBaseLayer(*own) : nullptr;
    return base && !base->freeForm && base->footsteps.count > 0 ? base : nullptr;
}

// Writes from the current record, whereas SaveStpFile goes to the base layer.
int KavMaster::SaveFigFile(const char* fileName) {
    if (!records.record) return 0;
    const KeptRig kept(*records.record);  // put back: in figure mode the pose is stored on the way
    return WriteFigureFile(*records.record, fileName);
}

int KavMaster::SaveStpFile(const char* fileName) {
    const SkeletonRecord* walking = GetRecordWithFootsteps(*this);
    // Without footsteps or a name the writer is not called, and the result is 0.
    return walking && fileName && WriteFootstepFile(*walking, fileName);
}

int KavMaster::SaveKavFile(const char* fileName, bool saveExtraTracks, bool saveHostObjects,
                           const std::vector<NodeTrack>* extraTracks, const INodeTab* hostObjects) {
    // The braces fill Companions in its own order, host objects before tracks, which is the
    // reverse of the parameters above. Swapping the two flags would still compile.
    return SaveMotionForScripts(*this, fileName,
                                {saveHostObjects, saveExtraTracks, hostObjects, extraTracks});
}

int SaveMotionForScripts(KavMaster& rig, const char* path, const Companions& companions, int layer) {
    if (!path) return 0;
    // Both tables must be filled before the motion is written. Host objects go only with a layer
    // of 0 or less: for layer 1 the table is emptied, while the tracks are still chosen as asked.
    ChooseHostObjects(*rig.sources.hostObjects, companions.hostObjects && layer <= 0,
                      companions.listedObjects);
    ChooseControllers(rig, companions.extraTracks, companions.listedTracks);
    return SaveMotionWithHostObjects(rig, path, layer);
}

int KavMaster::SaveKavFileSegment(const char* fileName, int start, int end, int keyPerFrame,
                                  bool saveExtraTracks, bool saveHostObjects,
                                  const std::vector<NodeTrack>* extraTracks, const INodeTab* hostObjects) {
    // Tested before the tables are touched, so a call without a name leaves them as they were.
    if (!fileName) return 0;
    ChooseHostObjects(*sources.hostObjects, saveHostObjects, hostObjects);
    ChooseControllers(*this, saveExtraTracks, extraTracks);
    return SaveMotionSegment(*this, fileName, start, end, keyPerFrame);
}

}  // namespace kavel
