#include "kavel/workbench/sample_arrays.h"

#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

template <class T>
void BaseTime<T>::LayOut(const Interval& range, int samplesPerFrame) {
    // A day at the finest step; whoever asks for more means all that moves.
    constexpr int64_t MOST = 24 * 3600 * 30 * 8;
    frameTicks = GetTicksPerFrame();
    step = std::max(1, frameTicks / std::max(1, samplesPerFrame));
    Interval held = range;
    if (int64_t(range.End()) - range.Start() > MOST * step) held = range & GetCOREInterface()->GetAnimRange();
    start = held.Start();
    end = held.End();
    Resize(end < start ? 0 : static_cast<int>((int64_t(end) - start) / step) + 1);
}

template <class T>
void BaseTime<T>::MoveStart(int t) {
    if (t == start || samples.empty() || step <= 0) return;
    const int count = t > end ? 0 : static_cast<int>((int64_t(end) - t) / step) + 1;
    std::vector<T> moved(count);
    for (int i = 0; i < count; ++i) {
        const int64_t former = (int64_t(t) - start) / step + i;
        if (former >= 0 && former < int64_t(samples.size())) moved[i] = samples[former];
    }
    samples = std::move(moved);
    start = t;
}

template <class T>
void BaseTime<T>::MoveEnd(int t) {
    if (t == end || samples.empty() || step <= 0) return;
    Resize(t < start ? 0 : static_cast<int>((int64_t(t) - start) / step) + 1);
    end = t;
}

template struct BaseTime<Quat>;
template struct BaseTime<Point3>;

}  // namespace kavel
