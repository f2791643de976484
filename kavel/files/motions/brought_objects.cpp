/*
 * Settles what hands and feet follow once a motion file has been read. LetGoOfLostObjects serves
 * both ends of the loading: by default it clears limbs for which the file brings nothing, and with
 * inTheEnd those whose object was announced but didn't arrive. TakeHostObjects does the work
 * between: it merges the objects into the scene, applies them to the rig, restores the grips and
 * then makes that final call itself. The host object table and the rig's ikObjects are the state
 * that they share.
 */
#include "kavel/files/motions/brought_objects.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>

#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/host_objects/host_object_roles.h"
#include "kavel/files/host_objects/ik_object_places.h"
#include "kavel/files/motions/kept_grips.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/plugin/extra_tracks/rig_extra_tracks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/node.h"

namespace kavel {

std::unique_ptr<SkeletonRecord> CopyOfMaker(const SkeletonRecord& record) {
    if (fileReading.FileVersion < kFigureVersion) return nullptr;
    auto maker = std::make_unique<SkeletonRecord>(true, false);
    // The figure from the file has to be in place before the motion is copied onto it. Gravity
    // comes last, as the copying would overwrite it.
    CopyStructureAndPosture(*maker, GetFileFigureRecord(), true);
    CopySkeletonRecord(*maker, record);
    if (record.footsteps.refGravity > 0)
        maker->gravity = record.footsteps.refGravity;  // the rig's has grown with it
    return maker;
}

// The first object whose role names the part wins; kinds without a role are passed over. The
// pointer leads into the table's own list and is void once that list changes.
const HostObjectAnims::Object* FindBroughtObject(const HostObjectAnims& table, int part) {
    const auto found = std::ranges::find_if(table.objects, [part](const auto& object) {
        const FollowerRole* role = FindRole(object.record.kind);
        return role && role->part == part;
    });
    return table.BringsObjects() && found != table.objects.end() ? &*found : nullptr;
}

// Only layers that were just read are touched: with layersRead 2, layer number 1 may lose its keys
// and number 2 keeps them. An upper layer whose limb has no retargetState is left alone too.
static void LetGoOnLayers(SkeletonRecord& base, int part, int layersRead) {
    for (SkeletonRecord& layer : LayersOf(base)) {
        const bool addsToLayers = layer.layerBelow && !GetLimbRecordOfPart(layer, part)->retargetState;
        if (layer.layerNumber < layersRead && !addsToLayers) ClearLimbObjectSpaceKeys(layer, part);
    }
}

void LetGoOfLostObjects(KavMaster& master, const IKObjectPlaces& places, const KeptGrips& grips,
                        bool inTheEnd) {
    SkeletonRecord& record = *master.records.record;
    const HostObjectAnims& table = *master.sources.hostObjects;
    // In the end the record itself stands in for the maker, as it does for files too old to tell
    // their figure.
    const std::unique_ptr<SkeletonRecord> maker = inTheEnd ? nullptr : CopyOfMaker(record);
    for (int limb = 0; limb < 4; ++limb) {
        // Skips limbs that have their object, and those that belong to the other of the two calls.
        // So a limb isn't cleared early when its object is still to come.
        if (master.ik.ikObjects[limb] || bool(FindBroughtObject(table, kLimbs[limb])) != inTheEnd) continue;
        if (places.limbs[limb].IsFollowed()) {
            LetGoOnLayers(record, kLimbs[limb], grips.CountLayers());
            continue;
        }
        ClearLostObjectKeys(record, maker ? *maker : record, kLimbs[limb], [&](int time) {
            const float unknown =
                GetLimbRecordOfPart(record, kLimbs[limb])->totalLength;  // that of the file's
            // With extra tracks in the file, the limb's whole length is allowed at least: a way of
            // 3 and a length of 40 give 40. Without them it stays at 3.
            return std::max(GetWayOfExtraTracks(master, kLimbs[limb], time),
                            table.subAnims.empty() ? 0 : unknown);
        });
    }
}

// The length of the first row is the scale along the object's x axis, taken at the start of the
// animation. It stands for the whole size, so uneven scaling doesn't show.
static float GetSize(INode& object) {
    return Length(object.WorldMatrix(GetCOREInterface()->GetAnimStart()).Row(0));
}

std::vector<std::string> TakeHostObjects(KavMaster& master, const KeptGrips& grips,
                                         const IKObjectPlaces& places) {
    HostObjectAnims& table = *master.sources.hostObjects;
    // Nothing to bring means nothing is missing, and the scene's time and range stay untouched.
    if (!table.applyFlag || !table.blockFound || (!table.loadHostObjects && !table.loadControllers))
        return {};
    ExtendAnimRangeToMotion(master);
    GetCOREInterface()->SetTime(GetCOREInterface()->GetAnimStart());
    const std::vector<std::string> missing = table.MergeHostObjectScene();
    // The scene may have the objects already, as large as the rig.
    std::array<float, 4> sizes = {}, growth;
    for (std::size_t limb = 0; limb < 4; ++limb)
        if (const auto* object = FindBroughtObject(table, kLimbs[limb]); object && object->node)
            sizes[limb] = GetSize(*object->node);
    {
        std::optional<KeptGrips::Open> open;
        if (table.RetargetChoice != 0) open.emplace(master, grips);
        for (std::size_t limb = 0; limb < 4; ++limb) table.holds[limb] = grips.HoldsOf(limb);
        // Hands were where these had them when the objects' places were noted. The figure stays without them.
        StoreLinkDimensions(*master.evaluation.postMatrices, *master.records.record);
        // Extra tracks count while the objects are applied. The former setting has to be back
        // before the matrices are updated below.
        const int resting = std::exchange(master.evaluation.extraTrackEnable, 1);
        table.ApplyLoadedHostObjects();
        master.evaluation.extraTrackEnable = resting;
        UpdatePostMatrices(master, *master.records.record);
    }
    // Measured only now, as applying the objects may have changed their size. A limb without an
    // object counts with 1.
    for (std::size_t limb = 0; limb < 4; ++limb)
        growth[limb] =
            master.ik.ikObjects[limb] ? RatioTo(sizes[limb], GetSize(*master.ik.ikObjects[limb])) : 1;
    if (table.loadHostObjects) grips.Restore(master, growth);
    // Has to be last: only now does ikObjects show which of the announced objects really arrived.
    LetGoOfLostObjects(master, places, grips, true);
    return missing;
}

}  // namespace kavel
