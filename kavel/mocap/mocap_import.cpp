/*
 * Keeps the one import object that settings, dialogs and scripts share, and puts it back to its
 * defaults while saving a few values from the old state.
 */
#include "kavel/mocap/mocap_import.h"

#include <algorithm>
#include <iterator>

#include "kavel/mocap/batch_conversion.h"
#include "kavel/mocap/name_files.h"

namespace kavel {

MocapImport& GetMocapImport() {
    static MocapImport import;
    return import;
}

void MocapImport::SetDefaults() {
    MocapSettings defaults;
    defaults.startFrame = startFrame;
    defaults.endFrame = endFrame;
    defaults.frameTime = frameTime;
    std::copy(std::begin(sourceFileName), std::end(sourceFileName), defaults.sourceFileName);
    // The filter and tolerance survive, but the spacing goes back to 3.
    const KeyReduction& all = Of(CapturePart::All);
    defaults.Of(CapturePart::All) = {all.filter, all.tolerance, defaults.Of(CapturePart::All).spacing};
    // Replaces only the inherited settings; what MocapImport adds is reset one by one below.
    static_cast<MocapSettings&>(*this) = defaults;
    capture = converted = nullptr;
    convertedRange = {};
    chosenRange = {};
    reference = {};
    GetUserNames().markers.fill("");
    GetBatchRun().folder.clear();
}

}  // namespace kavel
