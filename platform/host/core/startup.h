// Opening the plug-in library, and leaving the host.
#pragma once

#include <string>

// Opens the library, takes over its classes, makes the empty scene, sends the host-ready notification and
// runs the first redraw. False when the library is missing or refused; error then says why, and names the
// file.
bool StartHost(const std::string& pluginPath, std::string& error);

// Asks the exit callbacks, of which one may refuse: false, and the host goes on. Otherwise tells everybody,
// takes the scene, the windows and the scripts apart and unloads the library.
bool ExitHost();

bool HostIsRunning();

// Asked before the host ends; registered with the core interface. Belongs to whoever made it.
class ExitCallback {
  public:
    virtual ~ExitCallback() = default;
    virtual int Exit() = 0;  // 1: may exit
};
