/*
 * Flattens the rotations held by a limb, chain or head key into one list, so that two poses can be
 * compared link by link with AngleBetween. Single joint angles become rotations as well, and the
 * order is fixed, so an index means the same link in both lists.
 */
#include "kavel/engine/gait/pose_turns.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/head_keys.h"

namespace kavel {
namespace {

Rotation TurnBy(float angle) {
    return QuatFromYZXAngles(angle, 0, 0);
}

}  // namespace

std::vector<Rotation> TurnsOf(const LimbKeyRecord& arm) {
    std::vector<Rotation> turns = {arm.upperRotation, arm.pose.rotation, TurnBy(arm.joint[ElbowOrKnee]),
                                   TurnBy(arm.clavicle[0]), TurnBy(arm.clavicle[1])};
    for (const DigitRecord& digit : arm.pose.digits)
        for (const DigitRecord::Link& link : digit.links) turns.push_back(link.rotation);
    return turns;
}

std::vector<Rotation> TurnsOf(const ChainKeyRecord& chain) {
    return {chain.rotations, chain.rotations + chain.valueCount / 3};
}

std::vector<Rotation> TurnsOf(const HeadKeyRecord& head) {
    std::vector<Rotation> turns = TurnsOf(head.neck);
    turns.push_back(head.rotation);
    return turns;
}

double AngleBetween(const Rotation& a, const Rotation& b) {
    // Rounding may leave the difference slightly below zero, where sqrt would give NaN. A
    // difference of 0.02 gives sqrt(0.16) = 0.4.
    return std::sqrt(8 * std::max(QuatDifference(a, b), 0.0));
}

}  // namespace kavel
