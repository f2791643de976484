// Scenes of animated host nodes, side by side and as one chain: every road through them costs time in
// proportion to the nodes. Run with --benchmark_filter=... for one of them.

#include <benchmark/benchmark.h>

#include <string>

#include "platform/host/base/matrix3.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"

namespace {

enum Shape { FLAT, CHAIN };

// Gives each node three keys, in which y goes from 0 over 0.5 to 1. In a chain each node hangs
// below the one made before it, so the last of 10000 has 9999 others above it.
void MakeScene(Shape shape, int count) {
    Interface* host = GetCOREInterface();
    host->NewScene();
    // Has to last through the loop: while it is on, a move at a frame sets a key there instead of
    // shifting the node for all times.
    AnimateScope keys(true);
    INode* parent = nullptr;
    for (int i = 0; i < count; ++i) {
        auto* object = static_cast<Object*>(ClassDirectory::Get().NewObject(SUPER_CLASS_DUMMY, DUMMY_CLASS));
        INode* node = host->NewNode(object);
        for (int frame : {0, 50, 100}) {
            node->Move(frame * GetTicksPerFrame(), Matrix3(), Point3(1, frame * 0.01f, 0));
        }
        if (parent) parent->Attach(node, false);
        // In a flat scene parent stays null, so nothing is ever attached.
        if (shape == CHAIN) parent = node;
    }
}

std::string ScenePath() {
    return GetCOREInterface()->Folder(Interface::FOLDER_TEMPORARY) + "/nodes.tavo";
}

void WorldTransforms(benchmark::State& state, Shape shape) {
    MakeScene(shape, static_cast<int>(state.range(0)));
    Interface* host = GetCOREInterface();
    std::vector<INode*> nodes = SceneTree::Nodes();
    int t = 0;
    for (auto _ : state) {
        // One tick further each round, back to 0 after 15999, so that no two rounds in a row ask
        // for the same time and get the transforms of the last one.
        t = (t + 1) % 16000;
        host->SetTime(t, 0);
        for (INode* node : nodes) benchmark::DoNotOptimize(node->WorldMatrix(t));
    }
    state.SetComplexityN(state.range(0));
}

void Save(benchmark::State& state, Shape shape) {
    MakeScene(shape, static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // When saving fails, the benchmark reports the scene file's error rather than a time that
        // means nothing.
        if (!GetCOREInterface()->SaveScene(ScenePath().c_str()))
            state.SkipWithError(SceneFileError().c_str());
    }
    // The number of nodes is what the linear fit asked for in Sizes is made against.
    state.SetComplexityN(state.range(0));
}

void Open(benchmark::State& state, Shape shape) {
    MakeScene(shape, static_cast<int>(state.range(0)));
    // Each size saves its own scene first, outside the timed loop, because the path is shared with
    // the other benchmarks.
    GetCOREInterface()->SaveScene(ScenePath().c_str());
    for (auto _ : state) {
        if (!GetCOREInterface()->OpenScene(ScenePath().c_str()))
            state.SkipWithError(SceneFileError().c_str());
    }
    state.SetComplexityN(state.range(0));
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
    // The library takes the two ends and the powers of the multiplier between them, not doublings
    // of the lower end: 1250, 2048, 4096, 8192 and 10000.
    benchmark->RangeMultiplier(2)
        ->Range(1250, 10000)
        ->Complexity(benchmark::oN)
        ->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(WorldTransforms, flat, FLAT)->Apply(Sizes);
BENCHMARK_CAPTURE(WorldTransforms, chain, CHAIN)->Apply(Sizes);
BENCHMARK_CAPTURE(Save, flat, FLAT)->Apply(Sizes);
BENCHMARK_CAPTURE(Save, chain, CHAIN)->Apply(Sizes);
BENCHMARK_CAPTURE(Open, flat, FLAT)->Apply(Sizes);
BENCHMARK_CAPTURE(Open, chain, CHAIN)->Apply(Sizes);

}  // namespace
