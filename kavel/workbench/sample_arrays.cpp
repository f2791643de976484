/*
 * Takes the motion of a track as evenly spaced samples and tells how fast it goes around one of
 * them. SampleRange lays the samples out through LayOutForTrack, then fills them from the curves
 * of the keys or from the node's matrix at each time; SampleKeyRange first finds the range from
 * the keys. The fromNodes flag that they set decides later how the samples are written back.
 * MoveStart and MoveEnd change the range without sampling again.
 */
#include "kavel/workbench/sample_arrays.h"

#include <cmath>

#include "kavel/curves/track_evaluators.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/workbench/curve_display.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// From the first to the last key, or the selected ones and so many beside them.
Interval FindKeySpan(const KavSlaveControl& track, bool selectedOnly, int margin) {
    std::vector<int> times;
    int first = -1, last = -1;
    const NodeKeys keys(track);
    for (int i = 0; keys && i < keys.track->GetNumKeys(); ++i) {
        const Key& key = keys.track->keys[i];
        if (!keys.Has(i)) continue;
        if (keys.IsSelected(key)) {
            // The key is not in the list yet, so the size is the index that it is about to get.
            last = int(times.size());
            if (first < 0) first = last;
        }
        times.push_back(key.time);
    }
    if (times.empty()) return {};
    const int end = int(times.size()) - 1;
    if (!selectedOnly) return {times.front(), times.back()};
    // The margin counts keys: with five keys, the third selected and a margin of 1, first and last
    // are both 2 and the span runs from index 1 to index 3. With none selected both are -1, and
    // the span begins at the first key and ends margin keys after it, or at the last.
    return {times[std::clamp(first - margin, 0, end)], times[std::clamp(std::max(last, 0) + margin, 0, end)]};
}

// Whoever asks for more than an hour at the finest step means all that moves.
bool IsTooLong(const Interval& range, int step) {
    constexpr int64_t MOST = 3600 * 30 * 8;
    // In 64 bits, as the distance between two far times need not fit an int.
    return int64_t(range.End()) - range.Start() > MOST * step;
}

template <class Samples>
bool LayOutForTrack(Samples& samples, KavSlaveControl& track, Interval& range, int margin,
                    int samplesPerFrame) {
    // The same step that LayOut will find: margin and length are measured in it before the samples
    // are laid out.
    const int step = std::max(1, GetTicksPerFrame() / std::max(1, samplesPerFrame));
    const int64_t wider = int64_t(margin) * step;
    const auto moved = [](int64_t t) { return int(std::clamp<int64_t>(t, EarliestTime, LatestTime)); };
    if (!range.IsEmpty()) range = Interval(moved(range.Start() - wider), moved(range.End() + wider));
    if (IsTooLong(range, step)) {
        Interval moving = GetCOREInterface()->GetAnimRange();
        // The animation range first grows by the span of the keys, then cuts the range. If that is
        // still too long, LayOut cuts it to the animation range alone.
        range &= moving += FindKeySpan(track, false, 0);
    }
    samples.LayOut(range, samplesPerFrame);
    // The caller gets back the range that was really laid out. True also promises a master, which
    // FillFromNodes uses without asking.
    range = Interval(samples.start, samples.end);
    return !samples.samples.empty() && track.master && track.master->records.record;
}

// Poses the rig at every sample, and then as it was. A pose that has no keys is no part of the motion.
template <class Samples, class GetValue>
void FillFromNodes(Samples& samples, KavSlaveControl& track, GetValue valueAt) {
    INode* node = track.GetNode();
    if (!node) return;
    // These scopes last until the final sample is taken, and end in reverse order.
    const EditScope quiet;
    const WhereMotionIs places;
    const MotionByKeys motion(*track.master);
    for (int i = 0; i < int(samples.samples.size()); ++i)
        samples.samples[i] = valueAt(node, samples.TimeOf(i));
}

// The steps from k to k + 1 around a sample.
struct Steps {
    // Near either end the window is cut short: among 10 samples with a half width of 2, sample 5
    // has the four steps from 3 to 7, sample 0 only the two from 0 to 2. Without samples last is
    // -1 and Count gives 0.
    Steps(int i, int halfWidth, size_t count)
        : first(std::max(i - halfWidth, 0)), last(std::min(i + halfWidth, int(count) - 1)) {}
    int Count() const { return std::max(last - first, 0); }
    int first, last;
};

}  // namespace

template <class T>
void BaseTime<T>::LayOut(const Interval& range, int samplesPerFrame) {
    frameTicks = GetTicksPerFrame();
    step = std::max(1, frameTicks / std::max(1, samplesPerFrame));
    Interval held = range;
    if (IsTooLong(range, step)) held = range & GetCOREInterface()->GetAnimRange();
    start = held.Start();
    end = held.End();
    // Both ends count: a range of 0 to 100 with a step of 40 gets 100 / 40 + 1 = 3 samples, at 0,
    // 40 and 80, while end stays 100. Resize keeps former samples by index, so after a new start
    // or step they stand for other times until they are filled again.
    Resize(end < start ? 0 : static_cast<int>((int64_t(end) - start) / step) + 1);
}

template <class T>
void BaseTime<T>::MoveStart(int t) {
    if (t == start || samples.empty() || step <= 0) return;
    const int count = t > end ? 0 : static_cast<int>((int64_t(end) - t) / step) + 1;
    std::vector<T> moved(count);
    for (int i = 0; i < count; ++i) {
        // Where the new sample i was before. With a step of 40, a start moved from 0 to 80 makes
        // the former sample 2 the first; one moved to -80 puts the former first at index 2, behind
        // two default values.
        const int64_t former = (int64_t(t) - start) / step + i;
        if (former >= 0 && former < int64_t(samples.size())) moved[i] = samples[former];
    }
    samples = std::move(moved);
    start = t;
}

template <class T>
void BaseTime<T>::MoveEnd(int t) {
    if (t == end || samples.empty() || step <= 0) return;
    // The start stays, so kept samples have the same index and time as before, and added ones are
    // default values.
    Resize(t < start ? 0 : static_cast<int>((int64_t(t) - start) / step) + 1);
    end = t;
}

void QuatTime::SampleRange(KavSlaveControl& track, INode* reference, Interval& range, int margin,
                           int samplesPerFrame, bool fromNodesNow) {
    fromNodes = fromNodesNow;
    if (!LayOutForTrack(*this, track, range, margin, samplesPerFrame)) return;
    if (!fromNodes) return SampleQuatCurve(track, *this, range);
    FillFromNodes(*this, track, [reference](INode* node, int t) {
        Matrix3 shown = node->WorldMatrix(t), frame = reference ? reference->WorldMatrix(t) : Matrix3();
        // Scale has to go before a matrix is read as a rotation. The quotient below is what
        // WriteToNode undoes when it multiplies by the reference's rotation.
        shown.NoScale();
        frame.NoScale();
        return Quat(shown) * Inverse(Quat(frame));
    });
    // A quaternion and its negative are the same rotation. Each is turned to the side of the one
    // before it, which is already settled, so that the difference of neighbours is the short way
    // round when SpeedAt measures it.
    for (size_t i = 1; i < samples.size(); ++i)
        if (samples[i] % samples[i - 1] < 0) samples[i] = -samples[i];
}

void QuatTime::SampleKeyRange(KavSlaveControl& track, INode* reference, bool selectedOnly, int margin,
                              int samplesPerFrame, bool fromNodesNow) {
    // The margin is spent here, in keys, so SampleRange gets 0 and does not widen the range by
    // steps as well.
    Interval range = FindKeySpan(track, selectedOnly, margin);
    SampleRange(track, reference, range, 0, samplesPerFrame, fromNodesNow);
}

void PosTime::SampleRange(KavSlaveControl& track, INode* reference, Interval& range, int margin,
                          int samplesPerFrame, bool fromNodesNow) {
    fromNodes = fromNodesNow;
    if (!LayOutForTrack(*this, track, range, margin, samplesPerFrame)) return;
    if (fromNodes) {
        FillFromNodes(*this, track, [reference](INode* node, int t) {
            // Only places are subtracted, so the offset lies along the world's axes however the
            // reference is turned.
            const Point3 place = node->WorldMatrix(t).Translation();
            return reference && reference != node ? place - reference->WorldMatrix(t).Translation() : place;
        });
    } else if (IsComPositionPart(track.part)) {
        // WriteToKey chooses between positions and angles by the same test; the two have to agree.
        SamplePositionCurve(track, *this, range);
    } else {
        SampleEulerCurve(track, *this, range);
    }
}

void PosTime::SampleKeyRange(KavSlaveControl& track, INode* reference, bool selectedOnly, int margin,
                             int samplesPerFrame, bool fromNodesNow) {
    Interval range = FindKeySpan(track, selectedOnly, margin);
    SampleRange(track, reference, range, 0, samplesPerFrame, fromNodesNow);
}

float QuatTime::SpeedAt(int i, int halfWidth) const {
    constexpr double DEGREES = 114.59166;  // of half angles
    const Steps steps(i, halfWidth, samples.size());
    if (int(samples.size()) < halfWidth + 1 || steps.Count() == 0) return 0;
    double sum = 0;
    for (int k = steps.first; k < steps.last; ++k) {
        const Quat turn = LogN(Inverse(samples[k]) * samples[k + 1]);
        sum += Length(Point3(turn.x, turn.y, turn.z));
    }
    // The mean step times the half width. At 1 degree for each step and a half width of 5, ten
    // steps add up to 10 degrees, and 10 / 10 * 5 gives 5. Near the ends fewer steps are summed,
    // but the mean keeps the result comparable.
    return float(halfWidth * DEGREES / steps.Count() * sum);
}

float PosTime::SpeedAt(int i, int halfWidth) const {
    const Steps steps(i, halfWidth, samples.size());
    if (steps.Count() == 0) return 0;
    Point3 sum;
    // Distances add up without sign on each axis, so going to and fro counts as movement: x values
    // of 0, 3 and 0 with a half width of 1 sum to 6 over two steps, which makes 3.
    for (int k = steps.first; k < steps.last; ++k)
        for (int axis = 0; axis < 3; ++axis) sum[axis] += std::abs(samples[k + 1][axis] - samples[k][axis]);
    return Length(sum * (float(halfWidth) / float(steps.Count())));
}

// The header declares these two as extern templates, so this is where their code comes from for
// everyone who includes it.
template struct BaseTime<Quat>;
template struct BaseTime<Point3>;

}  // namespace kavel
