// Mixes of many clips. A mixdown takes a time for each clip, whatever their number; so does an edit, after
// which the way through all of them is put together anew.
#include <benchmark/benchmark.h>

#include "benchmarks/empty_host.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/edit/hold.h"
#include "platform/host/script/parser.h"

namespace {

using namespace kavel;

constexpr const char* kWalk = R"(
rig = (kavel.createNew 180 0 [0, 0, 0]).controller
rig.footstepMode = true
kavel.addMultipleFootprints rig (kavel.getMultipleFSParams #walk)
kavel.newFootprintKeys rig
rig.footstepMode = false
kavel.saveKavFile rig "/tmp/mixes_walk.kav"
)";

// A rig that walks through so many clips of one track.
Mixer* Walk(benchmark::State& state) {
    if (!StartEmptyHost(state)) return nullptr;
    run_script(kWalk);
    KavMaster& rig = *CollectSceneRigs().at(0);
    Mixer& mixer = *rig.sources.mixer;
    mixer.AddTrackgroup(0);
    MXtrack& track = *mixer.trackgroups[0]->tracks[0];
    track.ChangeType(kTransitionTrack);
    theHold.Begin();  // one step for all
    for (int i = 0; i < state.range(0); ++i) track.AppendClip("/tmp/mixes_walk.kav", 1, 0);
    theHold.Accept("Clips");
    EnterMixerMode(rig, true);
    return &mixer;
}

void MixDown(benchmark::State& state) {
    Mixer* const mixer = Walk(state);
    if (!mixer) return;
    for (auto _ : state) mixer->Mixdown(0, 1, 6, 0, 2.9f);
    state.counters["per clip"] = benchmark::Counter(
        double(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(MixDown)->Arg(50)->Arg(1000)->Iterations(1)->Unit(benchmark::kMillisecond);

// The clip in the middle, to and fro, and the pose of the frame that is shown.
void MoveClip(benchmark::State& state) {
    Mixer* const mixer = Walk(state);
    if (!mixer) return;
    mixer->EvaluateMix(0);
    MXclip& clip = *mixer->trackgroups[0]->tracks[0]->rowA[state.range(0) / 4];
    int way = GetTicksPerFrame();
    for (auto _ : state) {
        clip.MoveClip(way = -way);
        mixer->EvaluateMix(0);
    }
}
BENCHMARK(MoveClip)->Arg(50)->Arg(1000)->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace
