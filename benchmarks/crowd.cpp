// One frame of a crowd whose rigs find their ways through a motion flow that they share. What a rig costs
// doesn't depend on how many there are.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "benchmarks/empty_host.h"
#include "tests/fixtures/crowd.h"

namespace {

void DriveCrowd(benchmark::State& state) {
    if (!StartEmptyHost(state)) return;
    const int rigs = int(state.range(0));
    Crowd crowd(rigs, std::filesystem::temp_directory_path().string());
    int frame = 0;
    for (auto _ : state) crowd.Step(++frame);
    state.counters["per rig"] = benchmark::Counter(
        double(rigs), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

BENCHMARK(DriveCrowd)->Arg(5)->Arg(15)->Arg(50)->Iterations(600)->Unit(benchmark::kMillisecond);

}  // namespace
