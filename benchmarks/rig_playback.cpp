// One frame of playback: every node of every rig is asked for its place, as when the viewports are drawn. A
// rig of a hundred nodes takes 10 microseconds, and three times as much among a thousand, which no longer fit
// into the processor's caches.
#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"

namespace {

using namespace kavel;

constexpr int TICKS_PER_FRAME = 160;
constexpr int FRAMES = 300;

// Puts the rigs on a grid, ten to a row and 60 units apart: rig 23 stands at x = 180, y = 120. The
// body moves on by 10 units before each set of keys, so that neighbouring keys differ and the
// frames between them have to be interpolated.
KavMaster& MakeMovingRig(int i) {
    auto* made = CreateNewKavel(180, 0, Point3(60.0f * float(i % 10), 60.0f * float(i / 10), 100), 1, 0, 1, 4,
                                3, 0, 0, 0, 5, 3, 5, 3, 0.2f, 0, 0, 0, 0, 0, 0, 0, 0);
    auto& rig = *static_cast<KavMaster*>(static_cast<IKavMaster12*>(made));
    SkeletonRecord& record = *rig.records.record;
    record.freeForm = record.footsteps.allFreeForm = 1;
    // The last frame is included, which makes 31 key times. PlayFrame asks for frames 0 to 299, so
    // there is a key at or after each of them.
    for (int frame = 0; frame <= FRAMES; frame += 10) {
        record.comMatrix.origin.x += 10;
        for (int part = -1; NextPartId(record, part);)
            SetPartKeyAtTime(record, part, frame * TICKS_PER_FRAME, SetKeyOnly, LinkTrackSet::All());
    }
    // The keys went straight into the record, so the master is told that its evaluation no longer
    // holds.
    rig.evaluation.evalValid = 0;
    return rig;
}

void PlayFrame(benchmark::State& state) {
    GetCOREInterface()->ResetScene();
    const int rigs = static_cast<int>(state.range(0));
    for (int i = 0; i < rigs; ++i) MakeMovingRig(i);
    // Collected after the last rig is made and before the timing starts.
    const std::vector<INode*> nodes = GetCOREInterface()->Root()->Subtree();
    int frame = 0;
    for (auto _ : state) {
        // Consecutive rounds ask for different frames, so a pose kept from the round before can't
        // answer for this one.
        frame = (frame + 1) % FRAMES;
        for (INode* node : nodes) benchmark::DoNotOptimize(node->WorldMatrix(frame * TICKS_PER_FRAME));
    }
    state.counters["nodes"] = double(nodes.size());
    // The rate is inverted into seconds per rig and frame: 100 rigs that take 2 ms a frame show 20
    // microseconds.
    state.counters["per rig"] = benchmark::Counter(
        double(rigs), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

BENCHMARK(PlayFrame)->Arg(1)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

// Each of the rig's nodes has an extra turn.
void PlayFrameWithExtraTracks(benchmark::State& state) {
    GetCOREInterface()->ResetScene();
    KavMaster& rig = MakeMovingRig(0);
    const std::unique_ptr<Control> rotation(CreateInterpRotation());
    // The tracks have to exist before the loop below can give each node its value in them.
    rig.CreateRotSubAnims(rotation.get(), false);
    const std::vector<INode*> nodes = GetCOREInterface()->Root()->Subtree();
    // A turn of about 4.3 degrees: the sine of half the angle is the root of 0.0014, or 0.037.
    for (INode* node : nodes) rig.SetRotSubAnim(Quat(0.02f, 0.03f, 0.01f, 0.999f), 0, node, false);
    int frame = 0;
    for (auto _ : state) {
        frame = (frame + 1) % FRAMES;
        for (INode* node : nodes) benchmark::DoNotOptimize(node->WorldMatrix(frame * TICKS_PER_FRAME));
    }
    state.counters["nodes"] = double(nodes.size());
}

BENCHMARK(PlayFrameWithExtraTracks)->Unit(benchmark::kMillisecond);

}  // namespace
