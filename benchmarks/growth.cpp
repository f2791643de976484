// What should take a time in proportion to its size: the rigs of a scene, the layers of a rig, the frames of
// a motion. Four times as much work should take four times as long: "growth" tells how long it takes.
#include <benchmark/benchmark.h>

#include <string>

#include "benchmarks/empty_host.h"
#include "platform/host/script/parser.h"

namespace {

// In seconds of this processor: what other programs take meanwhile doesn't count.
double MeasureScript(const std::string& script) {
    const std::clock_t start = std::clock();
    run_script(script.c_str());
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// Runs the measurement with a quarter of the benchmark's argument and then with all of it, in one
// iteration. Only the larger run is reported as the time. With 640 the sizes are 160 and 640, so a
// cost in proportion to size gives a "growth" near 4, and a quadratic one near 16.
template <class Measure>
void ShowGrowth(benchmark::State& state, Measure measure) {
    if (!StartEmptyHost(state)) return;
    const int much = int(state.range(0));
    for (auto _ : state) {
        const double little = measure(much / 4);
        // Without this the larger run would start among the rigs that the smaller one left behind,
        // and its time would include them.
        GetCOREInterface()->ResetScene();
        const double seconds = measure(much);
        GetCOREInterface()->ResetScene();
        state.SetIterationTime(seconds);
        state.counters["growth"] = seconds / little;
    }
}

// The action is script text and may use the loop's variable i: a count of 3 and "f i" make "for i
// in range 1 3 {f i}".
std::string ForEach(int count, const std::string& action) {
    return "for i in range 1 " + std::to_string(count) + " {" + action + "}";
}

double MeasureCreation(int rigs) {
    return MeasureScript(ForEach(rigs, "kavel.createNew 180 0 [i * 100, 0, 0]"));
}

void CreateRigs(benchmark::State& state) {
    ShowGrowth(state, MeasureCreation);
}

void ClearRigs(benchmark::State& state) {
    // The time to create the rigs is dropped; only that of the reset is returned.
    ShowGrowth(state, [](int rigs) {
        MeasureCreation(rigs);
        return MeasureScript("resetScene()");
    });
}

void OpenRigs(benchmark::State& state) {
    ShowGrowth(state, [](int rigs) {
        MeasureCreation(rigs);
        // Saving and emptying the scene stay out of the returned time. Both sizes write the same
        // file, so each opens what it has just saved.
        MeasureScript("saveScene \"/tmp/growth.tavo\"\nresetScene()");
        return MeasureScript("openScene \"/tmp/growth.tavo\"");
    });
}

// Leaves "rig" and "hand" behind as script variables. The measured scripts run separately
// afterwards and refer to them by name, so this has to run first.
constexpr const char* kHand =
    "rig = (kavel.createNew 180 0 [0, 0, 0]).controller\nhand = kavel.getNode rig #rarm link:2\n";

double MeasureLayers(int layers) {
    // The hand gets its keys before the clock starts, so the layers are added to a rig that
    // already moves.
    run_script(
        (kHand +
         std::string("for frame in #[0, 10, 20] {\n"
                     "    within animate:true time:frame {kavel.setTransform hand #pos [30, -30, 120] true}\n"
                     "}"))
            .c_str());
    return MeasureScript(ForEach(layers, "kavel.createLayer rig i \"\""));
}

void InsertLayers(benchmark::State& state) {
    ShowGrowth(state, MeasureLayers);
}

void CollapseLayers(benchmark::State& state) {
    ShowGrowth(state, [](int layers) {
        MeasureLayers(layers);
        const std::string top = std::to_string(layers);
        // The index falls as i rises: with 250 layers the first round passes 249 and the next 248,
        // so the layers go from the top down.
        return MeasureScript(ForEach(layers, "kavel.collapseAtLayer rig (" + top + " - i)"));
    });
}

void KeyEveryFrame(benchmark::State& state) {
    ShowGrowth(state, [](int frames) {
        // Keys at the first and last frame only, so that the measured call has the whole span
        // between them to fill.
        run_script((kHand +
                    ("for frame in #[0, " + std::to_string(frames) +
                     "] {\n"
                     "    within animate:true time:frame {kavel.setTransform hand #pos [30, -30, 120] true}\n"
                     "}"))
                       .c_str());
        return MeasureScript("KavFilter.keyPerFrame #[hand]");
    });
}

// The feet follow a body that is keyed.
void KeyEveryFrameOfWalk(benchmark::State& state) {
    ShowGrowth(state, [](int frames) {
        constexpr int kFramesPerFootstep = 15;
        // The number of footsteps follows from the frames, rounded down: 10000 frames make 666
        // footsteps and 2500 make 166, which keeps the ratio near four. All of this is setup and
        // isn't timed.
        run_script(("rig = (kavel.createNew 180 0 [0, 0, 0]).controller\n"
                    "rig.footstepMode = true\n"
                    "row = kavel.getMultipleFSParams #walk\n"
                    "row.numFootsteps = " +
                    std::to_string(frames / kFramesPerFootstep) +
                    "\n"
                    "kavel.addMultipleFootprints rig row\n"
                    "kavel.newFootprintKeys rig\n"
                    "rig.footstepMode = false")
                       .c_str());
        return MeasureScript("KavFilter.keyPerFrame #[kavel.getNode rig #vertical]");
    });
}

// One iteration already holds both sizes. Manual time makes the library report what ShowGrowth
// hands to SetIterationTime; otherwise its own clock would count the setup and the resets too.
void OnceWithArgument(benchmark::internal::Benchmark* benchmark, int size) {
    benchmark->Arg(size)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}
void OfRigs(benchmark::internal::Benchmark* benchmark) {
    OnceWithArgument(benchmark, 640);
}
void OfLayers(benchmark::internal::Benchmark* benchmark) {
    OnceWithArgument(benchmark, 250);
}
void OfFrames(benchmark::internal::Benchmark* benchmark) {
    OnceWithArgument(benchmark, 10000);
}

BENCHMARK(CreateRigs)->Apply(OfRigs);
BENCHMARK(OpenRigs)->Apply(OfRigs);
BENCHMARK(ClearRigs)->Apply(OfRigs);
BENCHMARK(InsertLayers)->Apply(OfLayers);
BENCHMARK(CollapseLayers)->Apply(OfLayers);
BENCHMARK(KeyEveryFrame)->Apply(OfFrames);
BENCHMARK(KeyEveryFrameOfWalk)->Apply(OfFrames);

}  // namespace
