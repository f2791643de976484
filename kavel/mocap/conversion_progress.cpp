/*
 * Runs the host's progress display for conversions that may take several steps or captures. Begin
 * opens the display when a start is pending and otherwise reuses the open one, Update reports a
 * fraction, and both end by asking whether to go on. Their shared state lies in the import, and
 * End closes the display, after a stop as well.
 */
#include "kavel/mocap/conversion_progress.h"

#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

unsigned DoNothing(void*) {
    return 0;
}

// While the display is shown the user can do anything, also delete the rig.
bool GoesOn(const MocapImport& import) {
    Interface* host = GetCOREInterface();
    auto* master = static_cast<KavMaster*>(import.progress.master.Get());
    // A deleted rig ends the conversion without a question, since nothing is left to convert.
    if (!master || master->IsKavelDeleted()) return false;
    if (!host->ProgressCancelled()) return true;
    const int answer = MessageBox(host->MainWindow(), LoadResourceCStr(text::StopConversion).Data(),
                                  LoadResourceCStr(text::Title).Data(), MB_YESNO | MB_ICONQUESTION);
    if (answer == IDYES) return false;
    // The host's flag is cleared after a No, or the next call would ask again.
    host->SetProgressCancelled(0);
    return true;
}

}  // namespace

bool BeginConversionProgress(MocapImport& import, const std::string& title) {
    Interface* host = GetCOREInterface();
    ConversionProgress& progress = import.progress;
    const bool starts = progress.startPending;
    progress.running = true;
    progress.startPending = false;
    progress.title = title;
    if (import.batchMode) {
        if (starts)
            host->StartProgress(LoadResourceCStr(text::ConvertingCaptures).Data(), true, DoNothing, nullptr);
        // A cancel left from the capture before must not stop this one.
        host->SetProgressCancelled(0);
    } else if (starts) {
        host->StartProgress(title.c_str(), true, DoNothing, nullptr);
    } else {
        host->UpdateProgress(0, false, title.c_str());
    }
    return GoesOn(import);
}

bool UpdateConversionProgress(MocapImport& import, float fraction) {
    const ConversionProgress& progress = import.progress;
    if (!progress.running) return true;
    // The fraction runs from 0 to 1 and is cut to whole percents: 0.256 shows 25.
    GetCOREInterface()->UpdateProgress(int(fraction * 100), !import.batchMode, progress.title.c_str());
    return GoesOn(import);
}

void EndConversionProgress(MocapImport& import) {
    if (import.progress.running) GetCOREInterface()->EndProgress();
    import.progress.running = import.progress.startPending = false;
}

}  // namespace kavel
