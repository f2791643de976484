// What the host calls by name when it loads, asks and unloads the library. The first call that needs the user
// interface's texts opens the resource library beside it; the rest of the start waits for the first redraw.
#include <string>

#include "kavel/core/resource_texts.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/exit_callback.h"
#include "kavel/script/script_interface.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/module.h"

namespace kavel {

static HMODULE library = nullptr;

// Runs once, at the first redraw, and deletes itself.
class InitParamsCB : public RedrawViewsCallback {
  public:
    void proc(Interface* host) override {
        RegisterExitCallback(0);
        InitScriptInterface();
        host->RemoveRedrawCallback(this);
        delete this;
    }
};

static void InitializeOnce() {
    static bool isDone = false;
    if (isDone) return;
    isDone = true;
    char path[260];
    if (GetModuleFileNameA(library, path, sizeof path) > 0) {
        const std::string own = path;
        resourceLibrary = LoadLibraryA((own.substr(0, own.find_last_of('/') + 1) + "kavrc.str").c_str());
    }
    GetCOREInterface()->AddRedrawCallback(new InitParamsCB);
}

}  // namespace kavel

extern "C" {

int DllMain(HMODULE module, unsigned reason, void*) {
    constexpr unsigned LOADED = 1;
    if (reason == LOADED) {
        kavel::library = module;
        DisableThreadLibraryCalls(module);
    }
    return 1;
}

const char* LibDescription() {
    constexpr int DESCRIPTION = 589;
    static std::string text;
    const char* loaded = kavel::GetString(DESCRIPTION);
    text = loaded ? loaded : "";
    return text.c_str();
}

unsigned LibVersion() { return 0x2EE02100; }

int LibInitialize() {
    kavel::InitializeOnce();
    return 1;
}

int LibNumberClasses() { return kavel::CLASS_COUNT; }

ClassDesc* LibClassDesc(int i) {
    kavel::InitializeOnce();
    return i >= 0 && i < kavel::CLASS_COUNT ? kavel::ClassDescriptor(i) : nullptr;
}

int LibShutdown() {
    if (kavel::resourceLibrary) FreeLibrary(kavel::resourceLibrary);
    kavel::resourceLibrary = nullptr;
    return 1;
}

}  // extern "C"
