// Footsteps make a motion when the user asks for it, and change it with every drag of a footstep. Both should
// take no longer than a blink for a walk of 50 footsteps, and for longer ones grow with their number at most.

#include <benchmark/benchmark.h>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/legs/footstep_leg_keys.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace {

using namespace kavel;

void SetWalk(SkeletonRecord& rig, int footsteps) {
    constexpr int kFrame = 160, kCycle = 15 * kFrame, kGround = 18 * kFrame;
    FootprintTrack& track = rig.footsteps;
    for (int i = 0; i < footsteps; ++i) {
        const Point position = {150.0f * i, 0, i % 2 == 0 ? 20.0f : -20.0f, 1};
        track.InsertStep(i, i % 2, i * kCycle, kGround, position, 0);
    }
    SetFootstepMatrices(track);
    rig.freeForm = 0;
}

void GenerateWalk(benchmark::State& state) {
    for (auto _ : state) {
        SkeletonRecord rig(true, false);
        SetWalk(rig, int(state.range(0)));
        GenerateFootstepAnimation(rig);
        benchmark::DoNotOptimize(rig.comMatrix.origin.x);
    }
    state.SetComplexityN(state.range(0));
}
BENCHMARK(GenerateWalk)->Unit(benchmark::kMillisecond)->Arg(50)->Arg(250)->Arg(500)->Arg(1000)->Complexity();

void MoveFootstep(benchmark::State& state) {
    const int moved = int(state.range(0)) / 2;
    SkeletonRecord rig(true, false);
    SetWalk(rig, int(state.range(0)));
    GenerateFootstepAnimation(rig);
    UpdateLegKeysFromFootsteps(rig, 0, rig.motionEndFrame);
    RefitComKeysToFootsteps(rig);
    float step = 1;
    for (auto _ : state) {
        rig.footsteps.positions[moved].z += step;
        step = -step;
        RebuildFootstepMatrices(rig.footsteps);
        UpdateFootstepMotion(rig, moved, moved);
    }
    state.SetComplexityN(state.range(0));
}
BENCHMARK(MoveFootstep)->Unit(benchmark::kMillisecond)->Arg(50)->Arg(250)->Arg(500)->Arg(1000)->Complexity();

}  // namespace
