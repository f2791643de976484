// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

<<<<<<< HEAD
#include "kavel/mocap/posture_arithmetic.h"

namespace kavel {

void AddSkeletonPostures(const SkeletonRecord&, const SkeletonRecord&, SkeletonRecord&) {
    Unbuilt("AddSkeletonPostures");
=======
#include "kavel/plugin/master.h"

namespace kavel {

// The figure of a motion-capture talent.

int KavMaster::SaveTalentFigFile(const char* fileName) {
    Unbuilt("IKavMaster::SaveTalentFigFile");
    return 0;
}

int KavMaster::SaveTalentPoseFile(const char* fileName) {
    Unbuilt("IKavMaster::SaveTalentPoseFile");
    return 0;
>>>>>>> de00714 (The master's headers: its state by subject, all its operations, the interfaces of other plug-ins and the settings of all rigs)
}

}  // namespace kavel
