#pragma once

#include <benchmark/benchmark.h>

#include <filesystem>
#include <string>

#include "platform/host/core/core_interface.h"
#include "platform/host/core/startup.h"

// Starts the host with the plug-in, or empties its scene. False, and the benchmark is skipped, where that
// fails.
inline bool StartEmptyHost(benchmark::State& state) {
    std::string error;
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    if (!HostIsRunning() && !StartHost((folder / "kavel.dlc").string(), error)) {
        state.SkipWithError(error.c_str());
        return false;
    }
    GetCOREInterface()->ResetScene();
    return true;
}
