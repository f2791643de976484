// A rig is evaluated once for each frame. With keys on every part that takes well under a tenth of a
// millisecond, also when hands and feet are held; forward kinematics alone is a small share of it.

#include <benchmark/benchmark.h>

#include <memory>

#include "kavel/core/limb_kinematics.h"
#include "kavel/core/matrices.h"
#include "kavel/core/part_ids.h"
#include "kavel/engine/forward_kinematics.h"
#include "kavel/engine/key_setting.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_record.h"

namespace {

using namespace kavel;

constexpr int kTicksPerFrame = 160;
constexpr int kKeys = 50;
constexpr int kKeyDistance = 10 * kTicksPerFrame;

void Pose(SkeletonRecord& rig, int key, bool held) {
    const float angle = 0.02f * float(key % 7);
    const float turn[3] = {angle, 0, -angle};
    rig.comMatrix[12] = angle * 100;
    for (int k = 0; k < 4; ++k) QuatRotateByEuler(rig.spine.current.rotations[k] = Rotation(), turn);
    for (LimbRecord* limb : {&rig.legs[0], &rig.legs[1], &rig.arms[0], &rig.arms[1]}) {
        limb->current.joint[0] = 2.5f + angle;
        limb->current.ikSpace = held ? 2 : 0;
        limb->current.ikBlend = held;
        LimbForwardKinematics(*limb);
    }
    RunForwardKinematics(rig, false);
}

std::unique_ptr<SkeletonRecord> AnimatedRig(bool held) {
    auto rig = std::make_unique<SkeletonRecord>(true, false);
    rig->freeForm = rig->footsteps.allFreeForm = 1;
    for (int key = 0; key < kKeys; ++key) {
        Pose(*rig, key, held);
        for (int part = -1; NextPartId(*rig, part);)
            if (GetPartKeyTrack(*rig, part) && PartExists(*rig, part))
                SetPartKeyAtTime(*rig, part, key * kKeyDistance, SetKeyOnly, ~0u);
    }
    return rig;
}

void Play(benchmark::State& state, bool held) {
    const auto rig = AnimatedRig(held);
    int time = 0;
    for (auto _ : state) {
        EvaluatePosture(*rig, time, 1);
        RunForwardKinematics(*rig, true);
        time = (time + kTicksPerFrame) % (kKeys * kKeyDistance);
    }
}

void ForwardKinematics(benchmark::State& state) {
    const auto rig = AnimatedRig(false);
    for (auto _ : state) RunForwardKinematics(*rig, true);
}

BENCHMARK_CAPTURE(Play, Free, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Play, Held, true)->Unit(benchmark::kMicrosecond);
BENCHMARK(ForwardKinematics)->Unit(benchmark::kMicrosecond);

}  // namespace
