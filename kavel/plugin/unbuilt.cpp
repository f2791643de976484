// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/exit_callback.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/keying/multiple_keys_dialog.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/scratch_masters.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {

// Controls of the motion panel that follow the rig.

void KavMaster::UpdateRandMotionDialog(HWND window) {
    Unbuilt("KavMaster::UpdateRandMotionDialog");
}

}  // namespace kavel
