// Undo copies the whole rig once for each edit, but shares its keys until they are edited, and each step of a
// drag starts from the copy. With a key in every part at each of 1000 frames, as captured motion has them,
// neither may hold up the mouse.

#include <benchmark/benchmark.h>

#include <memory>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"

namespace {

using namespace kavel;

std::unique_ptr<SkeletonRecord> CapturedMotion() {
    constexpr int kFrames = 1000, kFrame = 160;
    auto rig = std::make_unique<SkeletonRecord>(true, false);
    rig->freeForm = rig->footsteps.allFreeForm = 1;
    for (int frame = 0; frame < kFrames; ++frame) {
        for (int part : {part::LeftArm, part::RightArm, part::LeftLeg, part::RightLeg, part::Spine,
                         part::Neck, part::Pelvis, part::Vertical, part::Horizontal, part::Turn}) {
            SetPartKeyAtTime(*rig, part, frame * kFrame, SetKeyOnly, LinkTrackSet::All());
        }
    }
    return rig;
}

void SaveRig(benchmark::State& state) {
    const auto rig = CapturedMotion();
    for (auto _ : state) {
        SkeletonRecord copy;
        CopyAllLayers(copy, *rig);
        benchmark::DoNotOptimize(copy.comMatrix.origin.x);
    }
}
BENCHMARK(SaveRig)->Unit(benchmark::kMillisecond);

void RestoreRig(benchmark::State& state) {
    const auto rig = CapturedMotion();
    SkeletonRecord copy;
    CopyAllLayers(copy, *rig);
    for (auto _ : state) CopyAllLayers(*rig, copy);
}
BENCHMARK(RestoreRig)->Unit(benchmark::kMillisecond);

}  // namespace
