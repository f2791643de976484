/*
 * Has the settings saved when the host exits, through one callback registered with it.
 */
#include "kavel/plugin/exit_callback.h"

#include "kavel/files/settings_file.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/startup.h"

namespace kavel {
namespace {

class KavExitTAVOCallback : public ExitCallback {
  public:
    int Exit() override {
        SaveSettingsFile();
        return 1;
    }
};

KavExitTAVOCallback onExit;

}  // namespace

void RegisterExitCallback() {
    // Stays set after LibShutdown, so a library that starts again in the same memory doesn't add
    // the callback twice.
    static bool isRegistered = false;
    if (isRegistered) return;
    isRegistered = true;
    GetCOREInterface()->AddExitCallback(&onExit);
}

}  // namespace kavel
