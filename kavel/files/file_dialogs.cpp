/*
 * Settles a prompt mode: AskUser becomes ReportToLog when the host is quiet.
 */
#include "kavel/files/file_dialogs.h"

#include "platform/host/core/core_interface.h"

namespace kavel {

int ResolveQuietPromptMode(int mode) {
    return mode == AskUser && GetCOREInterface()->IsQuiet() ? int(ReportToLog) : mode;
}

}  // namespace kavel
