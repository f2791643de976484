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
#include "kavel/engine/node_posture.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_copies.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/engine/upper_body_generation.h"
#include "kavel/engine/vertical_key_heights.h"

namespace kavel {

// Callers link against this definition, so its parameter types must stay those of the declaration
// they use; another type would define an overload and leave them unresolved.
void KeyLayeredPostureOntoScratch(SkeletonRecord&, KavMaster*) {
    Unbuilt("KeyLayeredPostureOntoScratch");
}

// The parameters are unnamed because the body reads none of them. The text handed to Unbuilt
// repeats the function's name and has to change along with it.
void CopyLimbKeyIKFields(LimbRecord&, const LimbRecord&, int) {
    Unbuilt("CopyLimbKeyIKFields");
}

}  // namespace kavel
