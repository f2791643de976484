// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/conversion_dialog.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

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

bool AskHowToConvert(MocapImport&) {
    Unbuilt("AskHowToConvert");
    return true;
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
