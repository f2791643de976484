// What the host calls by name when it loads, asks and unloads the library. The first call that needs the user
// interface's texts opens the resource library beside it; the rest of the start waits for the first redraw.
#include <string>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/class_descriptors.h"
#include "kavel/plugin/exit_callback.h"
#include "kavel/plugin/master/scratch_masters.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/script/script_interface.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/module.h"

namespace kavel {

// Runs once, at the first redraw, and deletes itself; or goes with the library when there was none.
class InitParamsCB : public RedrawViewsCallback {
  public:
    void proc(Interface* host) override {
        RegisterExitCallback();
        InitScriptInterface();
        host->RemoveRedrawCallback(this);
        waiting = nullptr;
        delete this;
    }

    static void Await() {
        waiting = new InitParamsCB;
        GetCOREInterface()->AddRedrawCallback(waiting);
    }
    static void Forget() {
        if (!waiting) return;
        GetCOREInterface()->RemoveRedrawCallback(waiting);
        delete waiting;
        waiting = nullptr;
    }

  private:
    static inline InitParamsCB* waiting = nullptr;
};

static bool isInitialized = false;

static void InitializeOnce() {
    if (isInitialized) return;
    isInitialized = true;
    char path[260];
    const unsigned length = GetModuleFileNameA(pluginLibrary, path, sizeof path);
    if (length > 0 && length < sizeof path) {  // else it was cut, and names another file
        const std::string own = path;
        resourceLibrary = LoadLibraryA((own.substr(0, own.find_last_of('/') + 1) + "kavrc.str").c_str());
    }
    GetStringBuf(text::Original, baseLayerName, sizeof baseLayerName);
    InitParamsCB::Await();
    ScratchMaster(0);  // hears that the host is ready, before any rig does
}

}  // namespace kavel

extern "C" {

int DllMain(HMODULE module, unsigned reason, void*) {
    constexpr unsigned LOADED = 1;
    if (reason == LOADED) {
        kavel::pluginLibrary = module;
        DisableThreadLibraryCalls(module);
    }
    return 1;
}

const char* LibDescription() {
    static std::string text;
    const char* loaded = kavel::GetString(kavel::text::Description);
    text = loaded ? loaded : "";
    return text.c_str();
}

unsigned LibVersion() {
    return 0x2EE02100;
}

int LibInitialize() {
    kavel::InitializeOnce();
    kavel::StartWorkbench();
    return 1;
}

int LibNumberClasses() {
    return static_cast<int>(kavel::PluginClass::Count);
}

ClassDesc* LibClassDesc(int i) {
    kavel::InitializeOnce();
    return kavel::ClassDescriptor(static_cast<kavel::PluginClass>(i));
}

int LibShutdown() {
    kavel::InitParamsCB::Forget();
    kavel::EndWorkbench();
    kavel::ReleaseWorkbenchRigs();
    kavel::DeleteScratchMasters();
    if (kavel::resourceLibrary) FreeLibrary(kavel::resourceLibrary);
    kavel::resourceLibrary = nullptr;
    kavel::isInitialized = false;  // where something else keeps the library in memory, it may start again
    return 1;
}

}  // extern "C"
