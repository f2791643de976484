// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/com_generation.h"
#include "kavel/engine/feet_on_footsteps.h"
#include "kavel/engine/footstep_com_keys.h"
#include "kavel/engine/footstep_frames.h"
#include "kavel/engine/footstep_leg_keys.h"
#include "kavel/engine/footstep_phases.h"
#include "kavel/engine/footstep_update.h"
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/layer_collapse.h"
#include "kavel/engine/leg_generation.h"
#include "kavel/engine/limb_evaluation.h"
#include "kavel/engine/link_transforms.h"
#include "kavel/engine/motion_ranges.h"
#include "kavel/engine/node_posture.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_copies.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/engine/upper_body_generation.h"
#include "kavel/engine/vertical_key_heights.h"

namespace kavel {

void KeyLayeredPostureOntoScratch(SkeletonRecord&, KavMaster*) {
    Unbuilt("KeyLayeredPostureOntoScratch");
}

void CopyLimbKeyIKFields(LimbRecord&, const LimbRecord&, int) {
    Unbuilt("CopyLimbKeyIKFields");
}

void CopySkeletonRecord(SkeletonRecord&, const SkeletonRecord&) {
    Unbuilt("CopySkeletonRecord");
}

void CopyBodyAndLegKeyLists(const SkeletonRecord&, SkeletonRecord&) {
    Unbuilt("CopyBodyAndLegKeyLists");
}

void CopyUpperBodyKeyLists(const SkeletonRecord&, SkeletonRecord&) {
    Unbuilt("CopyUpperBodyKeyLists");
}

void ExtractMotionRange(const SkeletonRecord&, SkeletonRecord&, int, int) {
    Unbuilt("ExtractMotionRange");
}

bool InsertMotionAtFootstep(SkeletonRecord&, SkeletonRecord&, int) {
    Unbuilt("InsertMotionAtFootstep");
    return {};
}

void AppendMotion(SkeletonRecord&, const SkeletonRecord&, SkeletonRecord&) {
    Unbuilt("AppendMotion");
}

void ReplaceMotionFromTime(SkeletonRecord&, const SkeletonRecord&, int) {
    Unbuilt("ReplaceMotionFromTime");
}

void RebuildMotionFromFootsteps(SkeletonRecord&, SkeletonRecord&, int) {
    Unbuilt("RebuildMotionFromFootsteps");
}

void MergeRegeneratedMotion(SkeletonRecord&, SkeletonRecord&, SkeletonRecord&, bool, bool) {
    Unbuilt("MergeRegeneratedMotion");
}

void MergeBodyAndLegsInRange(SkeletonRecord&, const SkeletonRecord&, const SkeletonRecord&, bool, bool) {
    Unbuilt("MergeBodyAndLegsInRange");
}

void MergeUpperBodyInRange(SkeletonRecord&, const SkeletonRecord&, const SkeletonRecord&) {
    Unbuilt("MergeUpperBodyInRange");
}

}  // namespace kavel
