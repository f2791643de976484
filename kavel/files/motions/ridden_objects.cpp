/*
 * Keeps the body over an object that holds both feet after a motion was fitted to a figure with
 * other legs. The constructor copies the heights of the body, so it has to run before the fitting,
 * and CarryBody after it. For each key CarryBody asks where the feet are held, then shifts the way
 * and works out the height from the copied one. Times at which a foot isn't held give no place of
 * their own.
 */
#include "kavel/files/motions/ridden_objects.h"

#include <algorithm>
#include <optional>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_target.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/files/motions/former_figure.h"
#include "kavel/files/motions/motion_refit.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int kFeet[] = {part::LeftLeg, part::RightLeg};

// The ankle, on the object as it is then. Null: the foot isn't held.
std::optional<Point> GetHeldPlace(KavMaster& master, int foot, int time) {
    const SkeletonRecord& record = *master.records.record;
    const LimbRecord& leg = *GetLimbRecordOfPart(record, foot);
    const auto& keys = leg.keys.records;
    const auto& times = leg.keys.track->keys;
    const int before = leg.keys.track->FindKeyAtOrBeforeTime(time);
    if (before < 0) return {};
    // At the last key next equals k, so isBetween is false and that key's place goes on holding
    // after it.
    const std::size_t k = std::size_t(before), next = std::min(k + 1, keys.size() - 1);
    const bool isBetween = time > times[k].time && next > k;
    // Between two keys both must hold; exactly on a key only that one has to.
    if (!HoldsPlace(keys[k]) || (isBetween && !HoldsPlace(keys[next]))) return {};
    Point place = keys[k].ikTarget;
    // A straight line between the two places: with keys at 0 and 100, time 25 gives a quarter of
    // the way.
    if (isBetween)
        place += (keys[next].ikTarget - place) *
                 (float(time - times[k].time) / float(times[next].time - times[k].time));
    GetIKObjectTM(master, time, foot);
    return LimbPointFromLocal(leg, record.rootMatrix, place);
}

// Between the feet, as high as the lower sole. Null: not both are held.
std::optional<Point> GetCarriedPlace(KavMaster& master, const SkeletonRecord& maker, int time) {
    std::optional<Point> carried;
    for (int foot : kFeet) {
        std::optional<Point> place = GetHeldPlace(master, foot, time);
        if (!place) return {};
        // From the ankle down to the sole, by the maker's foot. With ankles at 12 and 30 and an
        // ankle height of 10 the soles are at 2 and 20, and the result is 2.
        place->y -= GetLimbRecordOfPart(maker, foot)->hand.size[AnkleHeight];
        if (carried) {
            place->x = (place->x + carried->x) / 2;
            place->y = std::min(place->y, carried->y);
            place->z = (place->z + carried->z) / 2;
        }
        carried = place;
    }
    return carried;
}

}  // namespace

RiddenObjects::RiddenObjects(const SkeletonRecord& record) {
    for (const VerticalKeyRecord& key : record.verticalKeys.records) heights_.push_back(key.comHeight);
}

void RiddenObjects::CarryBody(KavMaster& master, const SkeletonRecord& maker, bool isPathScaled) const {
    SkeletonRecord& record = *master.records.record;
    const float ratio = RatioTo(GetLegLength(maker), GetLegLength(record));
    const auto isRidden = [&](int foot) {  // what hangs from the rig goes the rig's way
        INode* const object = GetIKObject(master, foot);
        return object && !object->DependsOn(&master);
    };
    if (!record.freeForm || IsOne(ratio) || !std::ranges::all_of(kFeet, isRidden)) return;

    auto& path = record.horizontalKeys.records;
    if (isPathScaled && !path.empty()) {
        // A copy, because the first key may itself be moved below while the later ones still
        // measure from its old place.
        const Vec start = path[0].position;
        // Who comes to the board, or leaves it, does so where it is.
        std::optional<Vec> way;
        std::size_t first = 0;
        for (std::size_t k = 0; k < path.size(); ++k) {
            if (const auto carried =
                    GetCarriedPlace(master, maker, record.horizontalKeys.track->keys[k].time)) {
                const bool isFirst = !way;
                // Gives back what the scaling took: with a ratio of 0.5, a start at 0 and the feet
                // at 100, a key that was scaled to 50 moves by 50 and is at 100 again.
                way = {(carried->x - start.x) * (1 - ratio), 0, (carried->z - start.z) * (1 - ratio)};
                // Keys before the first held one get the same shift, up to but not including k,
                // which is moved below. Later keys without held feet keep the last shift, as way
                // isn't reset.
                if (isFirst)
                    for (; first < k; ++first) path.Edit(first).position += *way;
            }
            if (way) path.Edit(k).position += *way;
        }
        if (way) RecomputePartTangents(record, part::Horizontal, false);
    }
    auto& heights = record.verticalKeys.records;
    // Old and new heights are matched by index, which works only while the number of keys is the
    // same.
    if (heights.size() == heights_.size()) {
        bool isCarried = false;
        for (std::size_t k = 0; k < heights.size(); ++k) {
            const auto carried = GetCarriedPlace(master, maker, record.verticalKeys.track->keys[k].time);
            if (!carried) continue;
            // Scales only the part above the sole: a sole at 20, an old height of 100 and a ratio
            // of 0.5 give 20 + 80 * 0.5 = 60.
            SetKeyHeight(record, heights.Edit(k), carried->y + (heights_[k] - carried->y) * ratio);
            isCarried = true;
        }
        if (isCarried) RecomputePartTangents(record, part::Vertical, false);
    }
    ForgetPose(master);
}

}  // namespace kavel
