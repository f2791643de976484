#include "kavel/files/motions/clip_motion_loading.h"

#include <cstdlib>

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/scratch_masters.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr int kClipLoadingMaster = 0;

bool Load(SkeletonRecord& record, const std::string& path, const MotionLoad& load) {
    KavMaster& master = ScratchMaster(kClipLoadingMaster);
    bool isLoaded = false;
    {
        const OtherRecord asClip(master, record);
        // The clip before may have been one of another figure, whose links these would be scaled to.
        StoreLinkDimensions(*master.evaluation.postMatrices, record);
        isLoaded = LoadMotionFile(master, path.c_str(), load);
        record.figureMode = 0;  // the rig that it was copied from may be in that
        if (isLoaded)
            ResetAllLimbKeys(record, nullptr);  // the file's were bent for the extra tracks of their rig
    }
    record.rootMatrix = Matrix();
    record.clipEdited = 0;
    return isLoaded;
}

}  // namespace

bool LoadClipMotion(SkeletonRecord& record, const std::string& path, MotionLoad load, int formerEnd) {
    // Its limbs reach for no objects, whatever those of the rig do that it was copied from.
    for (LimbRecord* limb : {&record.legs[0], &record.legs[1], &record.arms[0], &record.arms[1]})
        limb->limbMatrix = {};
    load.hasHostObjects = load.undo = false;
    for (const bool converts : {false, true}) {
        if (formerEnd <= 0) break;
        load.convertsFrameRate = converts;
        if (!Load(record, path, load)) return false;
        const bool isOfThisRate = fileReading.storedTicksPerFrame == GetTicksPerFrame();
        const int apart = std::abs(GetMotionEndTime(record) - formerEnd);
        // Edits lay a clip's times on frames.
        if (isOfThisRate || 2 * apart <= GetTicksPerFrame()) return true;
    }
    load.convertsFrameRate.reset();
    return Load(record, path, load);
}

}  // namespace kavel
