/*
 * Brings matrices up to date after one part changed: a rig without xtras and props gets by with
 * running one limb, if the part has one and is no clavicle, and anything else goes through the
 * full forward kinematics.
 */
#include "kavel/engine/posture/part_kinematics.h"

#include <algorithm>
#include <functional>
#include <iterator>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

void RunForwardKinematicsOf(SkeletonRecord& record, int part) {
    LimbRecord* const limb = GetLimbRecordOfPart(record, part);
    const bool carries = !record.xtras.empty() || std::any_of(std::begin(record.propExists),
                                                              std::end(record.propExists), std::identity());
    // The clavicle belongs to the arm, but not to its limb.
    if (!limb || carries || part == part::LeftArm || part == part::RightArm)
        return RunForwardKinematics(record, true);
    // The base comes first, since the limb is run from it.
    if (IsLegLimb(*limb)) UpdateLegWorldBase(record, *limb);
    RunLimbForwardKinematics(*limb, record.comMatrix, record.scaledDisplay);
}

}  // namespace kavel
