/*
 * Gives a motion without footsteps temporary keys for turn, height and place at its start time,
 * and takes them away again at the end of its life. The constructor notes in three flags which
 * empty tracks it fills, and the destructor clears just those, so keys that others add to them
 * meanwhile are lost.
 */
#include "kavel/files/motions/placed_body.h"

#include <algorithm>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {

WithPlacedBody::WithPlacedBody(SkeletonRecord& record) : record(record) {
    if (record.footsteps.count > 0) return;
    const bool holds = std::ranges::any_of(kLimbs, [&](int limb) {
        const auto& keys = GetLimbRecordOfPart(record, limb)->keys.records;
        return std::any_of(keys.begin(), keys.end(), HoldsPlace);
    });
    // A way over the ground without held limbs needs the turn alone; height and place are added
    // only where a limb holds.
    const bool needsTurn = holds || !record.horizontalKeys.records.empty();
    addsTurn = needsTurn && record.turnKeys.records.empty();
    addsHeight = holds && record.verticalKeys.records.empty();
    addsPlace = holds && record.horizontalKeys.records.empty();
    if (!addsTurn && !addsHeight && !addsPlace) return;
    const int start = GetMotionStartTime(record);
    // Has to precede EvaluatePosture, which puts the record into the posture of the start time. As
    // a member it is destroyed after the destructor's body, thus after the keys are cleared.
    shown.emplace(record);
    EvaluatePosture(record, start);
    RunForwardKinematics(record, true);
    const auto key = [&](int part) {
        SetPartKeyAtTime(record, part, start, SetKeyOnly, GetPartAllLinkTracksMask(record, part));
    };
    if (addsTurn) key(part::Turn);
    if (addsHeight) key(part::Vertical);
    if (addsPlace) key(part::Horizontal);
}

WithPlacedBody::~WithPlacedBody() {
    if (addsTurn) record.turnKeys.Clear();
    if (addsHeight) record.verticalKeys.Clear();
    if (addsPlace) record.horizontalKeys.Clear();
}

}  // namespace kavel
