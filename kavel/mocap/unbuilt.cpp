// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

// The figure of a motion-capture talent.

int KavMaster::SaveTalentFigFile(const char* fileName) {
    Unbuilt("IKavMaster::SaveTalentFigFile");
    return 0;
}

int KavMaster::SaveTalentPoseFile(const char* fileName) {
    Unbuilt("IKavMaster::SaveTalentPoseFile");
    return 0;
}

std::shared_ptr<const MocapImportState> SaveMocapImportState(bool) {
    Unbuilt("SaveMocapImportState");
    return nullptr;
}

void RestoreMocapImportState(const MocapImportState&) {
    Unbuilt("RestoreMocapImportState");
}

void MocapImport::BuildCaptureFileFilters() {
    Unbuilt("MocapImport::BuildCaptureFileFilters");
}

CaptureLoad MocapImport::LoadCaptureFile(KavMaster&, const char*, bool, int) {
    Unbuilt("MocapImport::LoadCaptureFile");
    return CaptureLoad::Failed;
}

int ConvertMotionCapture(MocapImport&, KavMaster&, bool) {
    Unbuilt("ConvertMotionCapture");
    return 0;
}

int CaptureTalentPose(MocapImport&, SkeletonRecord&, int) {
    Unbuilt("CaptureTalentPose");
    return 0;
}

int ReadMarkerNameFile(const char*) {
    Unbuilt("ReadMarkerNameFile");
    return 0;
}

int ReadJointNameFile(const char*) {
    Unbuilt("ReadJointNameFile");
    return 0;
}

int LoadMocapParameterFile(MocapImport&, const char*) {
    Unbuilt("LoadMocapParameterFile");
    return 0;
}

int SaveMocapParameterFile(MocapImport&, const char*) {
    Unbuilt("SaveMocapParameterFile");
    return 0;
}

}  // namespace kavel
