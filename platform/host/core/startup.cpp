/*
 * Opens a single plug-in library and takes the host apart again at the end. StartHost looks up the
 * exports, checks the version, initializes the library and enters its classes in the class
 * directory before it sends the host-ready notification. ExitHost goes the other way: once no exit
 * callback refuses, it clears the scene and windows, ends the scripts, removes the classes and
 * only then unloads the library. Both work on one HostState, whose library handle also tells
 * whether the host is running.
 */
#include "platform/host/core/startup.h"

#include <algorithm>
#include <vector>

#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/scene/references.h"
#include "platform/host/script/script_thread.h"
#include "platform/windows/module.h"
#include "platform/windows/window.h"

namespace {

constexpr unsigned LIBRARY_VERSION = 0x2EE02100;

// What a plug-in library exports.
struct EntryPoints {
    const char* (*description)() = nullptr;
    unsigned (*version)() = nullptr;
    int (*initialize)() = nullptr;
    int (*classCount)() = nullptr;
    ClassDesc* (*classDescription)(int) = nullptr;
    int (*shutdown)() = nullptr;
};

template <class Function>
bool Find(HMODULE module, const char* name, Function& function, std::string& error) {
    function = reinterpret_cast<Function>(GetProcAddress(module, name));
    if (!function) error = std::string("is no plug-in library: it has no ") + name;
    return function != nullptr;
}

// The chain stops at the first export that is missing, so error names that one and the later
// pointers stay null.
bool FindEntryPoints(HMODULE module, EntryPoints& entries, std::string& error) {
    return Find(module, "LibDescription", entries.description, error) &&
           Find(module, "LibVersion", entries.version, error) &&
           Find(module, "LibInitialize", entries.initialize, error) &&
           Find(module, "LibNumberClasses", entries.classCount, error) &&
           Find(module, "LibClassDesc", entries.classDescription, error) &&
           Find(module, "LibShutdown", entries.shutdown, error);
}

// entries may be called only while library is not null. The pointers in both lists are borrowed:
// nothing here deletes a class description or a callback.
struct HostState {
    HMODULE library = nullptr;
    EntryPoints entries;
    std::vector<ClassDesc*> classes;  // of the library
    std::vector<ExitCallback*> exitCallbacks;
};

HostState& Host() {
    static auto* host = new HostState;  // outlives every plug-in
    return *host;
}

}  // namespace

// Null and repeated callbacks are ignored, so one that registers twice is still asked once.
void Interface::AddExitCallback(ExitCallback* callback) {
    std::vector<ExitCallback*>& callbacks = Host().exitCallbacks;
    if (callback && std::find(callbacks.begin(), callbacks.end(), callback) == callbacks.end()) {
        callbacks.push_back(callback);
    }
}

bool HostIsRunning() {
    return Host().library != nullptr;
}

bool StartHost(const std::string& pluginPath, std::string& error) {
    HostState& host = Host();
    if (host.library) {
        error = pluginPath + ": a plug-in library is open already";
        return false;
    }
    HMODULE library = LoadLibraryA(pluginPath.c_str());
    if (!library) {
        error = LoadLibraryError();  // names the file itself
        return false;
    }
    EntryPoints entries;
    bool good = FindEntryPoints(library, entries, error);
    // Asked first: a library that is refused must not have left anything behind.
    if (good && entries.version() != LIBRARY_VERSION) {
        error = "is made for another version of the host";
        good = false;
    }
    if (good && !entries.initialize()) {
        error = "could not be started";
        good = false;
    }
    // Up to here nothing is stored in the HostState, so a refused library is simply freed and
    // StartHost may be called again. The path goes in front of the reason, as in "path: could not
    // be started".
    if (!good) {
        error = pluginPath + ": " + error;
        FreeLibrary(library);
        return false;
    }

    // Stored before the classes are asked for, so HostIsRunning is already true when the library's
    // code is called below.
    host.library = library;
    host.entries = entries;
    for (int i = 0, count = entries.classCount(); i < count; ++i) {
        ClassDesc* description = entries.classDescription(i);
        // A null description leaves a gap that is skipped; host.classes holds just what was added,
        // which is what ExitHost removes.
        if (!description) continue;
        host.classes.push_back(description);
        ClassDirectory::Get().Add(description);
    }
    GetCOREInterface()->TrackViewRoot();
    BroadcastNotification(NOTIFY_HOST_READY);
    GetCOREInterface()->RedrawAll();
    return true;
}

bool ExitHost() {
    HostState& host = Host();
    // A copy is walked because Exit may register another callback, which could move the list. The
    // first refusal returns before anything is taken apart, and the whole list is asked again next
    // time.
    for (ExitCallback* callback : std::vector<ExitCallback*>(host.exitCallbacks)) {
        if (!callback->Exit()) return false;
    }
    host.exitCallbacks.clear();
    theHold.End();
    {
        SuspendedHold noRecords;
        BroadcastNotification(NOTIFY_HOST_CLOSING);
        ClosePanel();
        GetCOREInterface()->SetTool(Interface::TOOL_SELECT);  // no mode of the library's stays
        ClearScene();
        DestroyWindow(GetCOREInterface()->MainWindow());
    }
    exit_TAVOScript();
    // The descriptions come from the library, so the directory must let go of them before
    // FreeLibrary makes the pointers invalid.
    for (ClassDesc* description : host.classes) ClassDirectory::Get().Remove(description);
    host.classes.clear();
    // Without an open library the entry points are null and must not be called.
    if (host.library) {
        host.entries.shutdown();
        FreeLibrary(host.library);
        host.library = nullptr;
    }
    return true;
}
