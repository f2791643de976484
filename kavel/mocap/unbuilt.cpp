// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/posture/posture_arithmetic.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/conversion_dialog.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

void MocapImport::BuildCaptureFileFilters() {
    Unbuilt("MocapImport::BuildCaptureFileFilters");
}

bool AskHowToConvert(MocapImport&) {
    Unbuilt("AskHowToConvert");
    return true;
}

}  // namespace kavel
