/*
 * Hands out handles for two kinds of library: ELF shared libraries, which go through the dynamic
 * linker, and resource libraries, which are text files that ReadResources parses. Both end as a
 * Module in one process-wide table, and the list of open handles lets LoadLibraryA count a
 * repeated load instead of opening the file again. A load resolves the path, looks at the first
 * bytes, opens or parses, and registers the handle before DllMain runs. FreeLibrary undoes this
 * once the last use is gone.
 */
#include "platform/windows/module.h"

#include <dlfcn.h>

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "platform/windows/handle_table.h"
#include "platform/windows/resources.h"
#include "platform/windows/runtime.h"

namespace {

constexpr unsigned processDetach = 0, processAttach = 1;

struct Module {
    std::string path;
    int uses = 1;
    void* library = nullptr;  // of the dynamic linker; null for a resource library
    Resources resources;
};

struct Modules {
    HandleTable<HMODULE, Module> table;
    std::vector<HMODULE> open;
    std::string error;
};

// Allocated and not deleted, so that destructors running at exit can still free their libraries.
Modules& AllModules() {
    static Modules& modules = *new Modules;
    return modules;
}

// A library without DllMain leaves the answer as the caller set it, so the 1 from LoadLibraryA
// counts as consent.
void TellModule(HMODULE handle, Module& module, unsigned reason, int& answer) {
    auto* entry =
        reinterpret_cast<decltype(&DllMain)>(module.library ? dlsym(module.library, "DllMain") : nullptr);
    if (entry) answer = entry(handle, reason, nullptr);
}

// Both places change together, because LoadLibraryA dereferences what Find answers for an open
// handle without a check.
void Forget(HMODULE handle) {
    std::erase(AllModules().open, handle);
    AllModules().table.Remove(handle);
}

bool IsSharedLibrary(std::FILE* file) {
    // Moves the file position, hence the rewind in the caller. A file shorter than four bytes
    // counts as a resource library.
    char start[4];
    return std::fread(start, 1, sizeof start, file) == sizeof start && std::memcmp(start, "\177ELF", 4) == 0;
}

std::string ReadRest(std::FILE* file) {
    std::string text;
    char block[65536];
    while (std::size_t count = std::fread(block, 1, sizeof block, file)) text.append(block, count);
    return text;
}

}  // namespace

HMODULE LoadLibraryA(const char* path) {
    Modules& modules = AllModules();
    modules.error.clear();
    std::string name = PathWithSlashes(path ? path : "");
    // Resolving links and relative parts lets two spellings of one file share a handle; if
    // realpath fails, the name stays as it was.
    char* full = realpath(name.c_str(), nullptr);
    if (full) name = full;
    std::free(full);

    for (HMODULE handle : modules.open) {
        auto module = modules.table.Find(handle);
        if (module->path != name) continue;
        ++module->uses;
        return handle;
    }

    auto module = std::make_shared<Module>();
    module->path = name;
    std::FILE* file = OpenFile(name.c_str(), "rb");
    if (!file) {
        modules.error = name + ": cannot be read";
        return nullptr;
    }
    const bool shared = IsSharedLibrary(file);
    std::rewind(file);
    if (!shared) modules.error = ReadResources(ReadRest(file), name, module->resources);
    std::fclose(file);
    if (!modules.error.empty()) return nullptr;
    if (shared) {
        module->library = dlopen(name.c_str(), RTLD_NOW | RTLD_LOCAL);
        if (!module->library) {
            modules.error = dlerror();
            return nullptr;
        }
    }

    HMODULE handle = modules.table.Add(module);
    modules.open.push_back(handle);
    int accepted = 1;
    TellModule(handle, *module, processAttach, accepted);
    if (!accepted) {
        modules.error = name + ": the library refused to start";
        Forget(handle);
        dlclose(module->library);
        return nullptr;
    }
    return handle;
}

const char* LoadLibraryError() {
    return AllModules().error.c_str();
}

int FreeLibrary(HMODULE handle) {
    auto module = AllModules().table.Find(handle);
    if (!module) return 0;
    if (--module->uses > 0) return 1;
    int ignored = 0;
    // DllMain has to run while its code is still mapped and its handle can still be found.
    TellModule(handle, *module, processDetach, ignored);
    Forget(handle);
    if (module->library) dlclose(module->library);
    return 1;
}

void* GetProcAddress(HMODULE handle, const char* name) {
    auto module = AllModules().table.Find(handle);
    return module && module->library && name ? dlsym(module->library, name) : nullptr;
}

int GetModuleFileNameA(HMODULE handle, char* buffer, int size) {
    auto module = AllModules().table.Find(handle);
    // The strict comparison leaves room for the closing null: a path of 10 characters needs a size
    // of 11.
    bool fits = module && static_cast<int>(module->path.size()) < size;
    return CopyText(buffer, size, fits ? module->path : "");
}

const Resources* ResourcesOf(HMODULE handle) {
    auto module = AllModules().table.Find(handle);
    return module && !module->library ? &module->resources : nullptr;
}
