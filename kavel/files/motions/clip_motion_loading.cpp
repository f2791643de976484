#include "kavel/files/motions/clip_motion_loading.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/scratch_masters.h"
#include "kavel/plugin/transforms/post_mat_manager.h"

namespace kavel {
namespace {

constexpr int kClipLoadingMaster = 0;

}  // namespace

bool LoadClipMotion(SkeletonRecord& record, const std::string& path, MotionLoad load) {
    // Its limbs reach for no objects, whatever those of the rig do that it was copied from.
    for (LimbRecord* limb : {&record.legs[0], &record.legs[1], &record.arms[0], &record.arms[1]})
        limb->limbMatrix = {};
    load.hasHostObjects = load.undo = false;
    KavMaster& master = ScratchMaster(kClipLoadingMaster);
    bool isLoaded = false;
    {
        const OtherRecord asClip(master, record);
        // The clip before may have been one of another figure, whose links these would be scaled to.
        StoreLinkDimensions(*master.evaluation.postMatrices, record);
        isLoaded = LoadMotionFile(master, path.c_str(), load);
    }
    record.rootMatrix = Matrix();
    record.clipEdited = 0;
    return isLoaded;
}

}  // namespace kavel
