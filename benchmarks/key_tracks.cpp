// A track is played frame after frame. What a frame costs hardly depends on the number of keys: with 100,000
// it is at most 1.5 times what it is with 100.

#include <benchmark/benchmark.h>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_lists.h"

namespace {

using namespace kavel;

constexpr int kTicksPerFrame = 160;
constexpr int kStep = 100;  // most steps end between two keys
constexpr int kLinks = 4;

HorizontalKeyList MakeKeys(int count, bool separate) {
    HorizontalKeyList list;
    list.track = NewKeyTrack(kLinks, false, kLinks, 0, 0);
    list.track->SetNumLinkTracks(kLinks);
    list.track->SetSeparateTracks(separate);
    for (int i = 0; i < count; ++i) {
        HorizontalKeyRecord record;
        record.position.x = float(i % 7);
        // Each link is keyed at three of four keys.
        list.InsertKeyLinks(record, i, i * kTicksPerFrame,
                            LinkTrackSet::First(kLinks) - LinkTrackBit(i % kLinks));
    }
    return list;
}

Vec Evaluate(const HorizontalKeyList& list, int time) {
    const KeySegment s = list.track->GetLinkTrackSegment(time, 1);
    const auto placeOf = [&list](int key) -> const float* { return list.records[key].position.Floats(); };
    return InterpolateTCBVector(*list.track, LoadVec(placeOf(s.previous)), LoadVec(placeOf(s.first)),
                                LoadVec(placeOf(s.second)), LoadVec(placeOf(s.following)), 1, s);
}

void Play(benchmark::State& state, bool separate) {
    const int count = int(state.range(0));
    const HorizontalKeyList list = MakeKeys(count, separate);
    const int end = count * kTicksPerFrame;
    int time = 0;
    for (auto _ : state) {
        Vec position = Evaluate(list, time);
        benchmark::DoNotOptimize(position.Floats());
        time = (time + kStep) % end;
    }
}

BENCHMARK_CAPTURE(Play, Whole, false)->Arg(100)->Arg(100000);
BENCHMARK_CAPTURE(Play, SeparateLinks, true)->Arg(100)->Arg(100000);

}  // namespace
