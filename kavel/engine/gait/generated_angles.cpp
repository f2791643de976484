/*
 * Hands newly generated motion over to the parts that move by Euler angles. For a whole rig the
 * Euler values are refreshed first, then the tangents of the new keys are recomputed part by part,
 * and last the body's keys and the swinging feet are fitted over the same time. The variant for a
 * single part ends after the tangents.
 */
#include "kavel/engine/gait/generated_angles.h"

#include <algorithm>

#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/legs/swinging_foot_lift.h"
#include "kavel/engine/gait/settled_motion.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/rotation_mode.h"

namespace kavel {
namespace {

bool HasEulerParts(const SkeletonRecord& record) {
    int order = 0;
    for (int part = -1; NextPartId(record, part);)
        if (GetPartRotationSettings(record, part, &order) > 0) return true;
    return false;
}

// Parts with Euler angles move by the tangents of their keys, which new ones don't have yet.
void SmoothNewKeys(SkeletonRecord& record, int part, const NewKeys& newKeys) {
    int order = 0;
    const KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track || track->keys.empty() || GetPartRotationSettings(record, part, &order) <= 0) return;
    // Without a key between from and to, first ends up behind last and the loop below does
    // nothing: with keys at 0 and 100 and a range from 20 to 60, first is 1 and last is 0.
    const int first = track->FindKeyAtOrAfterTime(newKeys.from);
    const int last = track->FindKeyAtOrBeforeTime(newKeys.to);
    // A part that reports no links still gets one pass, as link 0.
    const int links = std::max(GetLinkCount(record, part), 1);
    for (int link = 0; link < links && first <= last; ++link)
        RecomputeKeyTangentsInRange(record, part, link, first, last, TangentSides::Both, true);
}

void FollowBody(SkeletonRecord& record, const NewKeys& newKeys) {
    int from = 0, to = 0;
    // The range may reach past the end of the motion, so it is cut there before it is widened.
    GetWidenedKeyRange(record, newKeys.from, std::min(newKeys.to, record.motionEndFrame), &from, &to);
    FollowBodysAngles(record, from, to);
    if (record.freeForm) return;
    const SolvedLegs legs(record);
    // Again: swinging legs lost that when they were made anew over the body's way.
    LiftSwingingFeet(record, from, to, Swings::Edited);
}

}  // namespace

void TakeGeneratedAnglesOf(SkeletonRecord& record, int part) {
    RefreshEulerPart(record, part, NewKeys());
    SmoothNewKeys(record, part, NewKeys());
}

void TakeGeneratedAngles(SkeletonRecord& record, const NewKeys& newKeys) {
    RefreshEulerParts(record, newKeys);
    if (!HasEulerParts(record)) return;
    for (int part = -1; NextPartId(record, part);) SmoothNewKeys(record, part, newKeys);
    FollowBody(record, newKeys);
}

}  // namespace kavel
