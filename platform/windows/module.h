// Library handles: the resource library and shared libraries such as the plug-in.
#pragma once

#include "platform/windows/handles.h"

// Opens a shared library or a resource library; null when it is missing, unreadable or refuses to start.
// Each call wants its FreeLibrary.
HMODULE LoadLibraryA(const char* path);
// Why the last LoadLibraryA answered null.
const char* LoadLibraryError();
// Really unloads a shared library, unless the program itself is linked against it.
int FreeLibrary(HMODULE module);

void* GetProcAddress(HMODULE module, const char* name);
// The library's full path; answers its length, 0 and an empty text when it does not fit.
int GetModuleFileNameA(HMODULE module, char* buffer, int size);
inline int DisableThreadLibraryCalls(HMODULE) {
    return 1;
}  // there is one thread only

// What a shared library may export: called with reason 1 once its static objects exist, and with 0 before
// they are destroyed. Answer 0 to the first refuses to be loaded.
extern "C" int DllMain(HMODULE module, unsigned reason, void* reserved);
