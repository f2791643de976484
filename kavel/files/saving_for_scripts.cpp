// Files that a rig writes for scripts and other plug-ins, without a dialog.
#include "kavel/engine/skeleton_record.h"
#include "kavel/files/figure_file.h"
#include "kavel/files/footstep_file.h"
#include "kavel/files/ik_object_places.h"
#include "kavel/files/motion_file.h"
#include "kavel/plugin/master.h"

namespace kavel {

int KavMaster::SaveFigFile(const char* fileName) {
    return records.record && WriteFigureFile(*records.record, fileName);
}

int KavMaster::SaveStpFile(const char* fileName) {
    return records.record && WriteFootstepFile(*records.record, fileName);
}

// Host objects, extra tracks and the motion of a motion flow go the longer way.
int KavMaster::SaveKavFile(const char* fileName, bool saveExtraTracks, bool saveHostObjects,
                           const std::vector<NodeTrack>*, const INodeTab*) {
    if (!records.record) return 0;
    if (saveExtraTracks || saveHostObjects || modes.motionFlowMode)
        return SaveMotionWithHostObjects(fileName, saveExtraTracks);
    IKObjectPlaces places;
    places.Capture(this);
    const bool isWritten = WriteMotionFile(*records.record, fileName, nullptr, nullptr, &places);
    evaluation.evalValid = 0;
    return isWritten;
}

}  // namespace kavel
