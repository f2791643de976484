/*
 * Copies the limb keys of a motion file with their times and puts them back once the motion has
 * been fitted to a figure. The constructor goes through the layers from the base up, and Restore
 * matches them in the same order and the keys by time. HoldsOf derives from the copies the spans
 * in which a limb holds on, and Open lends the base layer the file's poses for as long as it
 * lives. The copies must be made before the fitting changes the keys, while fileReading still
 * describes that file.
 */
#include "kavel/files/motions/kept_grips.h"

#include <algorithm>
#include <array>
#include <memory>

#include "kavel/copypaste/retargeting.h"
#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/motions/loaded_layer.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/keytools/motion_placement.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/shown_pose.h"

namespace kavel {
namespace {

// The same toe may be elsewhere on the foot. Where it was the key knows: the file may have more of them.
void HoldByOwnFoot(const LimbRecord& leg, const LimbRecord& former, LimbKeyRecord& key) {
    const Matrix turn = QuatToMatrix(key.pose.orientation);
    // The way from target to pivot is taken in the foot's own axes, freed of the former footstep
    // offset and scaled to the new leg. If 4 is left along an axis, the legs' ratio is 1.5 and the
    // own foot has 7 there, the pivots shift by 7 - 6 = 1. The target stays.
    Point formerWay = InverseRigid(turn) * (key.firstPivot - key.ikTarget);
    formerWay -= GetPlaceOnFootstep(former);
    formerWay *= RatioTo(former.totalLength, leg.totalLength);
    Point shift = WayToPivot(leg, key) - formerWay;
    shift.w = 0;  // a direction
    shift = turn * shift;
    key.firstPivot += shift;
    key.secondPivot += shift;
}

}  // namespace

bool KeptGrips::Grip::IsHeld() const {
    return key.ikSpace == kObjectSpace;
}

KeptGrips::KeptGrips(const SkeletonRecord& base, bool withLayers) {
    if (fileReading.FileVersion >= kFigureVersion)
        maker = std::make_shared<const FormerFigure>(GetFileFigureRecord());
    for (const SkeletonRecord& layer : LayersOf(base)) {
        // The base has no layer below and so gets past this, which gives HoldsOf and Open their
        // layers[0].
        if (layer.layerBelow && !withLayers) break;
        Grips& grips = layers.emplace_back();
        for (std::size_t limb = 0; limb < 4; ++limb) {
            const LimbKeyList& keys = GetLimbRecordOfPart(layer, kLimbs[limb])->keys;
            for (std::size_t k = 0; k < keys.records.size(); ++k)
                grips[limb].push_back({keys.track->keys[k].time, keys.records[k]});
        }
    }
}

void KeptGrips::Restore(const KavMaster& master, SkeletonRecord& layer, const Grips& grips,
                        const std::array<float, 4>& growth) const {
    for (std::size_t i = 0; i < 4; ++i) {
        if (!master.ik.ikObjects[i]) continue;
        LimbRecord& limb = *GetLimbRecordOfPart(layer, kLimbs[i]);
        const LimbRecord* former = nullptr;
        if (maker && IsLegLimb(limb)) former = &maker->legs[kLimbs[i] == part::LeftLeg];
        for (const Grip& grip : grips[i]) {
            // The fitting may have dropped a key. With one at exactly this time, the search below
            // finds that key and no earlier one.
            if (!limb.keys.track->HasKeyAtTime(grip.time)) continue;
            LimbKeyRecord& key = limb.keys.records.Edit(limb.keys.track->FindKeyAtOrBeforeTime(grip.time));
            // A key that held nothing in the file keeps its fitted pose and takes back just its
            // space and blend.
            if (!grip.IsHeld()) {
                key.ikSpace = grip.key.ikSpace;
                key.ikBlend = grip.key.ikBlend;
                continue;
            }
            key = grip.key;
            if (former) HoldByOwnFoot(limb, *former, key);
            // The first pivot grows from the origin of the object's space and takes the other
            // points along unscaled. With growth 1.5, a pivot at 10 and a target at 12 go to 15
            // and 17.
            Point way = key.firstPivot * (growth[i] - 1);
            way.w = 0;  // a direction
            for (Point* place : {&key.firstPivot, &key.secondPivot, &key.ikTarget}) *place += way;
        }
    }
}

void KeptGrips::Restore(KavMaster& master, const std::array<float, 4>& growth) const {
    std::size_t number = 0;
    for (SkeletonRecord& layer : LayersOf(*master.records.record))
        if (number < layers.size()) Restore(master, layer, layers[number++], growth);
}

std::vector<HostObjectAnims::Hold> KeptGrips::HoldsOf(std::size_t limb) const {
    std::vector<HostObjectAnims::Hold> holds;
    const std::vector<Grip>& keys = layers[0][limb];
    for (std::size_t k = 0; k < keys.size(); ++k) {
        // The last key is paired with itself. Held keys at 0 and 10 and a loose one at 20 give the
        // span 0 to 10; were the one at 20 held too, 10 to 20 and 20 to 20 would follow.
        const Grip& next = keys[std::min(k + 1, keys.size() - 1)];
        if (keys[k].IsHeld() && next.IsHeld()) holds.push_back({keys[k].time, next.time});
    }
    return holds;
}

KeptGrips::Open::Open(KavMaster& master, const KeptGrips& grips) : master(master) {
    for (std::size_t limb = 0; limb < 4; ++limb) {
        LimbKeyList& keys = KeysOf(limb);
        held[limb] = keys.records;
        for (const Grip& grip : grips.layers[0][limb]) {
            if (!grip.IsHeld() || !keys.track->HasKeyAtTime(grip.time)) continue;
            LimbKeyRecord& key = keys.records.Edit(keys.track->FindKeyAtOrBeforeTime(grip.time));
            key = grip.key;
            key.ikBlend = 0;
            key.ikSpace = 0;
        }
    }
    ForgetPose(master);
}

KeptGrips::Open::~Open() {
    // Records go in step with the keys of the track, so the former list is put back only while its
    // length still fits.
    for (std::size_t limb = 0; limb < 4; ++limb)
        if (KeysOf(limb).records.size() == held[limb].size()) KeysOf(limb).records = held[limb];
    ForgetPose(master);
}

LimbKeyList& KeptGrips::Open::KeysOf(std::size_t limb) const {
    return GetLimbRecordOfPart(*master.records.record, kLimbs[limb])->keys;
}

}  // namespace kavel
