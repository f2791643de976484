/*
 * Matches the extra chains of a rig with those of a file by name after the file was read by
 * number. FormerXtras holds the poses and keys from before that read. If the numbers turn out to
 * differ, TakeXtrasByName reads the file a second time onto its own figure through
 * MotionOnOwnFigure, puts the former keys back, copies the matching chains over them and renumbers
 * the host object table.
 */
#include "kavel/files/motions/loaded_xtras.h"

#include <algorithm>
#include <memory>

#include "kavel/copypaste/layer_commands.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/xtra_order.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Files name what goes by the numbers of their own Xtras.
void RenumberXtras(HostObjectAnims& table, const std::vector<int>& order) {
    // Entry i of order is the file's number for the rig's Xtra i, so this looks up the reverse.
    // With order {2, 0, 1} an entry for the file's Xtra 2 becomes one for the rig's Xtra 0.
    const auto renumber = [&order](auto& entry) {
        if (IsXtraId(entry.part))
            entry.part = XtraIndexToId(FindXtraInOrder(order, XtraIdToIndex(entry.part)));
        else if (IsXtraBaseId(entry.part))
            entry.part = XtraIndexToBaseId(FindXtraInOrder(order, XtraBaseIdToIndex(entry.part)));
    };
    for (HostObjectAnims::Object& object : table.objects)
        if (!object.record.dummyFlag) renumber(object.record);
    for (auto* tracks : {&table.subAnims, &table.selectedControllers})
        for (SubAnimRecord& track : *tracks) renumber(track);
}

}  // namespace

FormerXtras::FormerXtras(SkeletonRecord& base) {
    for (const SkeletonRecord& layer : LayersOf(base)) {
        // A layer without Xtras gets an empty list too, so that the index stays equal to the layer
        // number.
        std::vector<Xtra>& kept = layers.emplace_back();
        for (const auto& xtra : layer.xtras) kept.push_back({xtra->current, xtra->keys});
    }
}

void FormerXtras::RestorePoses(SkeletonRecord& base) const {
    for (std::size_t i = 0; i < layers[0].size(); ++i) base.xtras[i]->current = layers[0][i].pose;
}

void FormerXtras::RestoreKeys(SkeletonRecord& base) const {
    for (SkeletonRecord& layer : LayersOf(base))
        for (std::size_t i = 0; i < layer.xtras.size(); ++i) {
            ChainKeyList& keys = layer.xtras[i]->keys;
            // Layers that came with the file had no keys before: if the rig had 2 layers and now
            // has 3, layer 2 is cleared.
            if (std::size_t(layer.layerNumber) < layers.size())
                keys = layers[std::size_t(layer.layerNumber)][i].keys;
            else
                keys.Clear();
        }
}

MotionOnOwnFigure::~MotionOnOwnFigure() {
    // The layers that the read added go before the base record that the pointer owns.
    if (file) DeleteOtherLayers(*file);
}

SkeletonRecord* MotionOnOwnFigure::Read() {
    // A file that failed isn't tried again: the record exists after the first attempt, and isRead
    // remembers the outcome.
    if (!file) {
        file = std::make_unique<SkeletonRecord>(true, false);
        // Relies on the file figure still being that of this path, so no other motion file may be
        // read in between.
        CopyStructureAndPosture(*file, GetFileFigureRecord(), true);
        isRead = ReadMotionFile(*file, path, nullptr, nullptr, {.asksFrameRate = false});
    }
    return isRead ? file.get() : nullptr;
}

void TakeXtrasByName(SkeletonRecord& base, const FormerXtras& former, HostObjectAnims& table,
                     MotionOnOwnFigure& motion, int layer) {
    const std::vector<int> order = OrderXtrasLike(base, GetFileFigureRecord());
    if (AreXtrasInOrder(order)) return;
    SkeletonRecord* const file = motion.Read();
    if (!file) return;
    // Only after the second read has succeeded; until then neither rig nor table is touched.
    former.RestoreKeys(base);
    // With layer 2 the file's layer 0 goes into layer 2; with layer 0 its layer 1 goes into layer
    // 1. Xtras without a namesake are passed over and keep the restored keys.
    for (const SkeletonRecord& from : LayersOf(*file))
        for (int i = 0; i < GetXtraCount(base); ++i)
            if (order[std::size_t(i)] != kNoXtra)
                CopyChainTrack(*GetLayerRecord(base, std::max(layer, from.layerNumber)), from,
                               XtraIndexToId(order[std::size_t(i)]), XtraIndexToId(i));
    RenumberXtras(table, order);
}

}  // namespace kavel
