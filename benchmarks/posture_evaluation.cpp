// A rig is evaluated once for each time. This one has fingers, toes, a tail and ponytails, a key on every
// part each five frames, and is asked for the frames of a long animation as they are played, or for random
// ones. The yardstick is the least that a rig takes, one 4x4 matrix product for each link: the counter
// "products" tells how many times as much an evaluation takes.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <limits>
#include <memory>
#include <random>
#include <vector>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"

namespace {

using namespace kavel;

constexpr int kTicksPerFrame = 160;
constexpr int kLastTime = 10000 * kTicksPerFrame;
constexpr int kKeyDistance = 5 * kTicksPerFrame;

void Pose(SkeletonRecord& rig, int key, bool held) {
    const float angle = 0.02f * float(key % 7);
    const EulerAngles turn = {angle, 0, -angle};
    rig.comMatrix.origin.x = angle * 100;
    for (ChainRecord* chain : {&rig.spine, &rig.neck, &rig.tail, &rig.ponytails[0], &rig.ponytails[1]})
        for (int k = 0; k < chain->entryCount / 3; ++k)
            chain->current.rotations[k] = QuatRotateByEuler(Rotation(), turn);
    for (LimbRecord* limb : {&rig.legs[0], &rig.legs[1], &rig.arms[0], &rig.arms[1]}) {
        limb->current.upperRotation = QuatRotateByEuler(limb->second.upperRotation, turn);
        limb->current.pose.rotation = QuatRotateByEuler(limb->second.pose.rotation, turn);
        limb->current.joint[ElbowOrKnee] = 2.5f + angle;
        limb->current.ikSpace = held ? 2 : 0;
        limb->current.ikBlend = held;
        LimbForwardKinematics(*limb);
    }
    RunForwardKinematics(rig, false);
}

std::unique_ptr<SkeletonRecord> AnimatedRig(bool held) {
    StructureParams figure;
    figure.fingers = figure.toes = 5;
    figure.fingerLinks = figure.toeLinks = 3;
    figure.tailLinks = figure.pony1Links = figure.pony2Links = 5;
    const Vec origin = {0, 0, 0};
    auto rig = std::make_unique<SkeletonRecord>(origin, 0, figure, false, false);
    rig->freeForm = rig->footsteps.allFreeForm = 1;
    for (int time = 0; time <= kLastTime; time += kKeyDistance) {
        Pose(*rig, time / kKeyDistance, held);
        for (int part = -1; NextPartId(*rig, part);)
            if (GetPartKeyTrack(*rig, part) && PartExists(*rig, part))
                SetPartKeyAtTime(*rig, part, time, SetKeyOnly, LinkTrackSet::All());
    }
    return rig;
}

int CountLinks(const SkeletonRecord& rig) {
    int links = 2;  // pelvis and head
    for (const ChainRecord* chain : {&rig.spine, &rig.neck, &rig.tail, &rig.ponytails[0], &rig.ponytails[1]})
        links += chain->entryCount / 3;
    for (const LimbRecord* limb : {&rig.legs[0], &rig.legs[1], &rig.arms[0], &rig.arms[1]}) {
        links += 3 + (limb->hand.kind == 1);  // arms have a clavicle
        for (int d = 0; d < limb->hand.digitCount; ++d) links += limb->hand.digits[d].linkCount;
    }
    return links;
}

struct Matrix {
    float m[4][4];
};

Matrix operator*(const Matrix& a, const Matrix& b) {
    Matrix product = {};
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k)
            for (int j = 0; j < 4; ++j) product.m[i][j] += a.m[i][k] * b.m[k][j];
    return product;
}

// What a run of the work takes, in seconds of this processor. The shortest round counts: other programs that
// run at the same time only add to it.
template <class Work>
double Seconds(Work work) {
    constexpr int kRounds = 50, kRuns = 1024;
    std::clock_t shortest = std::numeric_limits<std::clock_t>::max();
    for (int round = 0; round < kRounds; ++round) {
        const std::clock_t start = std::clock();
        for (int i = 0; i < kRuns; ++i) work();
        shortest = std::min(shortest, std::clock() - start);
    }
    return double(shortest) / CLOCKS_PER_SEC / kRuns;
}

// Repeats the work and tells what it takes, in units of the rig's products too.
template <class Work>
void Measure(benchmark::State& state, const SkeletonRecord& rig, Work work) {
    for (auto _ : state) work();
    const Matrix turn = {{{0.6f, 0.8f, 0, 0}, {-0.8f, 0.6f, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    std::vector<Matrix> matrices(CountLinks(rig), turn);
    const auto multiply = [&] {
        for (Matrix& matrix : matrices) matrix = matrix * turn;
        benchmark::ClobberMemory();
    };
    state.counters["products"] = Seconds(work) / Seconds(multiply);
}

std::vector<int> Frames(bool played) {
    std::mt19937 random(1);
    std::vector<int> times(1024);
    for (int i = 0; i < int(times.size()); ++i)
        times[i] = played ? i * kTicksPerFrame : int(random() % kLastTime);
    return times;
}

void Evaluate(benchmark::State& state, bool held, bool played) {
    const auto rig = AnimatedRig(held);
    const std::vector<int> times = Frames(played);
    size_t next = 0;
    Measure(state, *rig, [&] { EvaluatePosture(*rig, times[next++ % times.size()]); });
}

void ForwardKinematics(benchmark::State& state) {
    const auto rig = AnimatedRig(false);
    Measure(state, *rig, [&] { RunForwardKinematics(*rig, true); });
}

BENCHMARK_CAPTURE(Evaluate, FreePlayed, false, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Evaluate, HeldPlayed, true, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Evaluate, FreeRandom, false, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Evaluate, HeldRandom, true, false)->Unit(benchmark::kMicrosecond);
BENCHMARK(ForwardKinematics)->Unit(benchmark::kMicrosecond);

}  // namespace
