// What a rig costs doesn't depend on how many there are: neither in a frame of a crowd whose rigs find their
// ways through a motion flow that they share, nor when a script makes them.
#include <benchmark/benchmark.h>

#include <chrono>
#include <filesystem>
#include <string>

#include "platform/host/core/startup.h"
#include "platform/host/script/parser.h"
#include "tests/fixtures/crowd.h"

namespace {

bool StartEmpty(benchmark::State& state) {
    std::string error;
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    if (!HostIsRunning() && !StartHost((folder / "kavel.dlc").string(), error)) {
        state.SkipWithError(error.c_str());
        return false;
    }
    GetCOREInterface()->ResetScene();
    return true;
}

void DriveCrowd(benchmark::State& state) {
    if (!StartEmpty(state)) return;
    const int rigs = int(state.range(0));
    Crowd crowd(rigs, std::filesystem::temp_directory_path().string());
    int frame = 0;
    for (auto _ : state) crowd.Step(++frame);
    state.counters["per rig"] = benchmark::Counter(
        double(rigs), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

BENCHMARK(DriveCrowd)->Arg(5)->Arg(15)->Arg(50)->Iterations(600)->Unit(benchmark::kMillisecond);

double MeasureScript(const std::string& script) {
    const auto start = std::chrono::steady_clock::now();
    run_script(script.c_str());
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Four times as much work should take four times as long: "growth" tells how long it takes.
template <class Measure>
void ShowGrowth(benchmark::State& state, Measure measure) {
    if (!StartEmpty(state)) return;
    const int much = int(state.range(0));
    for (auto _ : state) {
        const double little = measure(much / 4);
        GetCOREInterface()->ResetScene();
        const double seconds = measure(much);
        GetCOREInterface()->ResetScene();
        state.SetIterationTime(seconds);
        state.counters["growth"] = seconds / little;
    }
}

void CreateRigs(benchmark::State& state) {
    ShowGrowth(state, [](int rigs) {
        return MeasureScript("for i in range 1 " + std::to_string(rigs) +
                             " {kavel.createNew 180 0 [i * 100, 0, 0]}");
    });
}

void KeyEveryFrame(benchmark::State& state) {
    ShowGrowth(state, [](int frames) {
        run_script(("hand = kavel.getNode (kavel.createNew 180 0 [0, 0, 0]).controller #rarm link:2\n"
                    "for frame in #[0, " +
                    std::to_string(frames) +
                    "] {\n"
                    "    within animate:true time:frame {kavel.setTransform hand #pos [30, -30, 120] true}\n"
                    "}")
                       .c_str());
        return MeasureScript("KavFilter.keyPerFrame #[hand]");
    });
}

BENCHMARK(CreateRigs)->Arg(640)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(KeyEveryFrame)->Arg(10000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
