/*
 * Remembers the places in the world that keys hold and, after the figure has changed its size,
 * writes them back scaled. The constructor collects pivots and targets of limb keys and the points
 * of props without a parent, and measures where the former figure stood and when. Fit measures the
 * ground again for the same time and carries the places from the one ground to the other. Places
 * are kept by limb pointer and key index, so between the two calls the limb records must not move
 * and their keys must keep their order.
 */
#include "kavel/files/motions/held_places.h"

#include <optional>
#include <utility>

#include "kavel/engine/editing/former_figure.h"
#include "kavel/engine/editing/placed_motion.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/host_axes.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/followed_nodes.h"

namespace kavel {

// How far the figure has grown, by the limb that holds on to it.
static float SizeRatio(const SkeletonRecord& record, const FormerFigure& former, int part) {
    for (int i = 0; i < 2; ++i)
        if (GetLimbPartId(record, record.arms[i]) == part)
            return RatioTo(former.armLengths[i], GetArmLength(record.arms[i]));
    // A part that matched no arm counts as a leg: the comparison gives 1 for the left leg and 0
    // for the right one, which is how legs is ordered.
    const int side = part == part::LeftLeg;
    return RatioTo(former.legs[side].totalLength, record.legs[side].totalLength);
}

HeldPlaces::HeldPlaces(SkeletonRecord& record, const FormerFigure& former, const KavMaster* master)
    : freeForm_(record.freeForm),
      ratio_(LegRatio(record, former)),
      plantsFeet_(record.freeForm && DoFeetStandElsewhere(record, former)) {
    const auto find = [&](SkeletonRecord& layer, int part) {
        INode* const object = master ? GetIKObject(*master, part) : nullptr;
        // What follows an object outside this master is left out. Without an object the ratio
        // stays 0, the mark of a place in the world.
        if (object && GetNodeMaster(object) != master) return;
        LimbRecord& limb = *GetLimbRecordOfPart(layer, part);
        const float partRatio = object ? SizeRatio(record, former, part) : 0;
        const auto& keys = limb.keys.records;
        for (std::size_t k = 0; k < keys.size(); ++k) {
            const LimbKeyRecord& key = keys[k];
            if (HoldsPlace(key))
                places_.push_back({&limb, int(k), key.firstPivot, key.secondPivot, key.ikTarget, partRatio});
        }
    };
    for (LimbRecord& arm : record.Arms()) find(record, GetLimbPartId(record, arm));
    for (LimbRecord& leg : record.legs)
        if (record.freeForm) find(record, GetLimbPartId(record, leg));
    for (SkeletonRecord& layer : LayersAbove(record))
        for (int part : kLimbs) find(layer, part);
    for (int prop = 0; prop < 3; ++prop) {
        const auto& keys = record.props[prop].keys.records;
        for (std::size_t k = 0; k < keys.size(); ++k)
            if (keys[k].posSpace == NoPropParent) propPlaces_.push_back({prop, int(k), keys[k].points[0]});
    }
    if (places_.empty() && propPlaces_.empty()) return;
    // Lives to the end of the constructor, so that time and ground are both found while it is in
    // effect.
    std::optional<OnFormerLegs> legs;
    if (!record.verticalKeys.records.empty()) legs.emplace(record, former);  // else it stands as it will
    time_ = FindStandingTime(record);
    ground_ = WhereItStands(record, time_);
}

void HeldPlaces::Fit(SkeletonRecord& record, bool scaleAll) const {
    const bool holdsAny = !places_.empty() || !propPlaces_.empty();
    // Copied footsteps were scaled as if there were none: then it stands on its feet, not where its path
    // begins.
    const int freeForm = std::exchange(record.freeForm, freeForm_);
    const Point ground = holdsAny ? WhereItStands(record, time_) : Point();
    record.freeForm = freeForm;
    // From the ground, or from the part that is held.
    const auto growthOf = [&](float partRatio) {
        const float path = scaleAll ? ratio_ : 1;
        // The second axis takes ratio_ in either case, the others only with scaleAll. With ratio_
        // 2 and scaleAll false, a place (3, 4, 5) from the former ground comes to (3, 8, 5) from
        // the new one.
        return partRatio > 0 ? AffineScale(partRatio, partRatio, partRatio) : AffineScale(path, ratio_, path);
    };
    const auto fitted = [&](float partRatio, Point point) {
        if (partRatio <= 0) point -= ground_;
        point = growthOf(partRatio) * point;
        if (partRatio <= 0) point += ground;
        return point;
    };
    for (const Place& place : places_) {
        LimbKeyRecord& key = place.limb->keys.records.Edit(place.key);
        key.firstPivot = fitted(place.partRatio, place.pivot);
        key.secondPivot = fitted(place.partRatio, place.formerPivot);
        key.ikTarget = fitted(place.partRatio, place.end);
        // Tangents get the growth alone: as directions they have no part in the shift from ground
        // to ground.
        MovePivotTangents(place.limb->keys, place.key, growthOf(place.partRatio));
    }
    for (auto [prop, key, place] : propPlaces_) {
        // The point is a copy, turned to engine axes because both ground points are in these, and
        // back before it is stored.
        PointToEngineAxes(place);
        place = fitted(0, place);
        PointToHostAxes(place);
        record.props[prop].keys.records.Edit(key).points[0] = place;
    }
    if (plantsFeet_) HoldPlacedFeet(record);
}

}  // namespace kavel
