/*
 * Carries an upper layer of a rig over the reading of a motion file. FollowersOnLayers looks at
 * the layer before the read; RestoreKeptKeys, FinishUpperLayer and Settle then use what it noted
 * to decide which keys and held places of the four limbs survive.
 */
#include "kavel/files/motions/loaded_layer.h"

#include <algorithm>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/motions/kept_grips.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/keytools/separate_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "platform/host/scene/node.h"

namespace kavel {

FollowersOnLayers::FollowersOnLayers(KavMaster& master, SkeletonRecord& base, int loaded) : master(master) {
    if (loaded > 0) layer = GetLayerRecord(base, loaded);
    // Without a layer all flags stay false and nothing is kept, so RestoreKeptKeys does nothing
    // and Settle skips its loop.
    for (int limb = 0; layer && limb < 4; ++limb) {
        const auto& keys = GetLimbRecordOfPart(*layer, kLimbs[limb])->keys.records;
        isMoved[limb] = !keys.empty();
        isHeld[limb] = std::any_of(keys.begin(), keys.end(), HoldsPlace);
        // An optional tells a limb without the mark from a marked one whose key list is empty.
        if (GetLimbRecordOfPart(*layer, kLimbs[limb])->retargetState)
            kept[limb] = GetLimbRecordOfPart(*layer, kLimbs[limb])->keys;
    }
}

void FollowersOnLayers::RestoreKeptKeys() const {
    for (int limb = 0; limb < 4; ++limb) {
        if (!kept[limb]) continue;
        // No null check is needed here: a kept list exists only if the constructor found the
        // layer.
        LimbRecord& marked = *GetLimbRecordOfPart(*layer, kLimbs[limb]);
        marked.keys = *kept[limb];
        marked.retargetState = 1;
    }
}

void FollowersOnLayers::Settle() const {
    // Only a limb with an IK object that had no keys here before loses what the file gave it.
    for (int limb = 0; layer && limb < 4; ++limb)
        if (master.ik.ikObjects[limb] && !isMoved[limb])
            GetLimbRecordOfPart(*layer, kLimbs[limb])->keys.Clear();
    KeepFollowingIKObjects(master);
}

void FinishUpperLayer(KavMaster& master, SkeletonRecord& layer, const FollowersOnLayers& followers) {
    for (int id : {part::LeftArm, part::LeftLeg, part::LeftFingers, part::LeftToes, part::Spine, part::Neck,
                   part::Tail, part::Pony1, part::Pony2})
        ChangeSeparateTracks(master, layer, id, false);
    for (int i = 0; i < GetXtraCount(layer); ++i)
        ChangeSeparateTracks(master, layer, XtraIndexToId(i), false);
    // Uses the state from before the read, as the layer's keys are the file's by now.
    for (int limb = 0; limb < 4; ++limb)
        if (!followers.IsHeld(limb)) ClearLeftPlaces(layer, kLimbs[limb]);
    layer.footsteps.Clear();
    layer.freeForm = layer.footsteps.allFreeForm = 1;
    ResizeAllTracksToStructure(layer);
    SyncLinkTrackCounts(layer);
}

}  // namespace kavel
