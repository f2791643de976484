#include "kavel/engine/keying/carried_pose.h"

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// Where feet stand is up to the footsteps. A copied leg brings its pose along, not the place that held it.
static void FitToFootsteps(SkeletonRecord& record, int part, int from, int to) {
    if (IsFreeFormAtTime(record, to)) return;
    const FootprintTrack& track = record.footsteps;
    LimbRecord& leg = *GetLimbRecordOfPart(record, part);
    const int side = &leg == &record.legs[0] ? 0 : 1;
    const auto stands = [&](int time) { return track.GetPhaseAt(side, time) != InAir; };
    if (!stands(to)) {
        leg.current.ikBlend = leg.current.ikSpace = leg.current.ikJoinedPivot = 0;
    } else if (!stands(from) || track.GetFootstepIndexAt(side, from) != track.GetFootstepIndexAt(side, to)) {
        EvaluatePosture(record, to);
        RunForwardKinematics(record, true);
    }
}

void CarryPose(SkeletonRecord& record, int part, int from, int to) {
    EvaluatePosture(record, from);
    RunForwardKinematics(record, true);
    if (IsLegGroupPartId(part)) FitToFootsteps(record, part, from, to);
    // The body would go back to where it was then, while the feet stay on their footsteps.
    const bool isOnFootsteps = !IsFreeFormAtTime(record, from) || !IsFreeFormAtTime(record, to);
    if (IsBodyTrackPartId(part) && isOnFootsteps) MoveBodyAlongFootsteps(record, from, to);
}

}  // namespace kavel
