// Motion files: saving and loading costs time in proportion to the keys of each track.

#include <benchmark/benchmark.h>

#include <memory>
#include <string>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motions/motion_file.h"
#include "platform/windows/runtime.h"

namespace {

using namespace kavel;

// Both benchmarks use this one file. LoadMotion writes it anew before it reads, so it doesn't
// depend on SaveMotion having run or on the size that was saved last.
std::string Path() {
    return TemporaryFolder() + "/benchmark_motion";
}

// Keys ten parts at each frame from 0 on: 100 keys lie at the ticks 0 to 15840, and 10000 keys
// take 100,000 calls. Nothing here poses the rig between them, as only the number of keys matters.
std::unique_ptr<SkeletonRecord> RigWithKeys(int keys) {
    constexpr int kFrame = 160;
    auto rig = std::make_unique<SkeletonRecord>(true, false);
    rig->freeForm = rig->footsteps.allFreeForm = 1;
    for (int frame = 0; frame < keys; ++frame) {
        for (int part : {part::LeftArm, part::RightArm, part::LeftLeg, part::RightLeg, part::Spine,
                         part::Neck, part::Pelvis, part::Vertical, part::Horizontal, part::Turn}) {
            SetPartKeyAtTime(*rig, part, frame * kFrame, SetKeyOnly, LinkTrackSet::All());
        }
    }
    return rig;
}

void SaveMotion(benchmark::State& state) {
    const auto rig = RigWithKeys(int(state.range(0)));
    for (auto _ : state) WriteMotionFile(*rig, Path().c_str(), nullptr, nullptr, nullptr);
}
BENCHMARK(SaveMotion)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

void LoadMotion(benchmark::State& state) {
    const auto rig = RigWithKeys(int(state.range(0)));
    // Written once ahead of the loop, so that only reading is timed. Each round reads into the
    // same rig that the file came from.
    WriteMotionFile(*rig, Path().c_str(), nullptr, nullptr, nullptr);
    for (auto _ : state) ReadMotionFile(*rig, Path().c_str(), nullptr, nullptr);
}
BENCHMARK(LoadMotion)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
