/*
 * Reads and edits a list of weight keys that the lookups expect sorted by time, since they search
 * it by halves. Single edits go through SetWeightAtTime, which keeps that order. A drag first
 * calls SnapshotKeys, then shortens its change with the clamps and applies it to the saved values,
 * so that repeated mouse moves do not add up. A drag that copies works on the pending values until
 * PlaceCopiesAtPending turns them into keys. The selection is a mark in the keys themselves and so
 * survives insertions.
 */
#include "kavel/mixer/weight_curve.h"

#include <algorithm>
#include <numeric>

#include "kavel/engine/math/scalars.h"
#include "kavel/mixer/mixer_options.h"

namespace kavel {
namespace {

int Rounded(double time) {
    return int(time + 0.5);
}

}  // namespace

float WeightCurve::GetWeightAtTime(int t) const {
    if (keys.empty()) return defaultWeight;
    if (t <= keys.front().time) return keys.front().weight;
    if (t >= keys.back().time) return keys.back().weight;
    // The two returns above leave t strictly between the first and the last key, so there is a key
    // on either side. The later one lies after t, which also keeps the division below from being
    // by zero. With keys at 100 and 200, a t of 125 gives the fraction 0.25.
    const auto next = std::upper_bound(keys.begin(), keys.end(), t,
                                       [](int time, const WeightKey& key) { return time < key.time; });
    const WeightKey& from = next[-1];
    if (from.time == t) return from.weight;
    return float(SineEaseLerp(from.weight, next->weight, float(t - from.time) / (next->time - from.time)));
}

int WeightCurve::SetWeightAtTime(float weight, int t) {
    const auto place = std::lower_bound(keys.begin(), keys.end(), t,
                                        [](const WeightKey& key, int time) { return key.time < time; });
    // Taken before the insertion, which makes the iterator invalid.
    const int index = int(place - keys.begin());
    if (place != keys.end() && place->time == t) {
        place->weight = weight;
    } else {
        // Saved and pending values start out equal to the new key's own, so it can be dragged
        // without a stale snapshot. A key that was already there keeps its own, and its selection.
        keys.insert(place, WeightKey{weight, t, t, weight, t, weight, 0});
    }
    return index;
}

void WeightCurve::CropToRange(int offset, int start, int end) {
    // Read in the middle of the range while the keys still exist, for the case that none of them
    // survives.
    const float weight = GetWeightAtTime(std::midpoint(start, end) - offset);
    std::erase_if(keys,
                  [&](const WeightKey& key) { return key.time + offset < start || key.time + offset > end; });
    if (keys.empty()) defaultWeight = weight;  // what is left keeps it
    // With an offset of 100 and a range from 150 to 250, a key at 80 lies at 180 and becomes 30.
    // Its saved time follows, so that a later shift does not bring back the old origin.
    for (WeightKey& key : keys) key.savedTime = key.time += offset - start;
}

void WeightCurve::SnapshotKeys() {
    for (WeightKey& key : keys) {
        key.savedTime = key.pendingTime = key.time;
        key.savedWeight = key.pendingWeight = key.weight;
    }
}

void WeightCurve::ShiftFromSnapshot(int offset) {
    for (WeightKey& key : keys) key.time = key.savedTime + offset;
}

void WeightCurve::OffsetScaleTimesFromSnapshot(int offset, float factor) {
    // A saved time of 100 with factor 1.5 and offset 20 becomes 170. The offset is added after
    // scaling and is not scaled itself.
    for (WeightKey& key : keys) key.time = Rounded(key.savedTime * factor + offset);
}

void WeightCurve::ScaleTimesAboutPivot(int pivot, float factor, int offset) {
    // The distance to the pivot is scaled: a saved 140 about pivot 100, with factor 2 and offset
    // 10, gives 190.
    for (WeightKey& key : keys) key.time = Rounded((key.savedTime - pivot) * factor) + pivot + offset;
}

int WeightCurve::CountSelected() const {
    return int(
        std::count_if(keys.begin(), keys.end(), [](const WeightKey& key) { return key.selected != 0; }));
}

void WeightCurve::DeselectAll() {
    for (WeightKey& key : keys) key.selected = 0;
}

void WeightCurve::SelectKeysUpTo(int key) {
    if (CountSelected() == 1 && keys[key].selected) return;
    // The run starts at the first selected key before the clicked one and ends at the clicked one:
    // with key 1 selected, a click on 3 selects 1 to 3. Without one before it, the run starts at
    // the clicked key and goes to the next selected key, or to the last key.
    int i = 0;
    while (i < key && !keys[i].selected) ++i;
    const bool startsHere = i == key;
    for (; i < int(keys.size()); ++i) {
        const bool ends = startsHere ? i != key && keys[i].selected : i == key;
        keys[i].selected = 1;
        if (ends) return;
    }
}

bool WeightCurve::DeleteSelectedKeys() {
    return std::erase_if(keys, [](const WeightKey& key) { return key.selected != 0; }) > 0;
}

void WeightCurve::SetSelectedWeights(float weight) {
    for (WeightKey& key : keys)
        if (key.selected) key.weight = weight;
}

void WeightCurve::ClampWeightDelta(float& delta) const {
    // The sign is fixed before the loop, as delta shrinks on the way. Saved weights of 0.7 and 0.9
    // cut a rise of 0.5 to about 0.1, so that the selected keys keep their differences.
    const bool rises = delta > 0;
    for (const WeightKey& key : keys)
        if (key.selected)
            delta = rises ? std::min(delta, 1 - key.savedWeight) : std::max(delta, -key.savedWeight);
}

void WeightCurve::ClampTimeDelta(int origin, int end, bool allowPassing, bool clampToRange, int step,
                                 int& delta) const {
    for (std::size_t i = 0; i < keys.size() && delta != 0; ++i) {
        const WeightKey& key = keys[i];
        if (!key.selected) continue;
        // The inner maximum keeps the upper bound from falling below the lower one when the end
        // lies before the origin; std::clamp requires that.
        if (clampToRange)
            delta = std::clamp(delta, -key.savedTime, std::max(end - origin - key.savedTime, -key.savedTime));
        if (allowPassing) continue;
        // Only unselected neighbours stop a key, since selected ones move by the same amount. For
        // a saved 500, a neighbour at 400 and a step of 10, delta may not go below -90.
        if (i > 0 && !keys[i - 1].selected) delta = std::max(delta, keys[i - 1].time - key.savedTime + step);
        if (i + 1 < keys.size() && !keys[i + 1].selected)
            delta = std::min(delta, keys[i + 1].time - key.savedTime - step);
    }
}

bool WeightCurve::MoveSelectedTimes(int delta, bool toPending) {
    for (WeightKey& key : keys)
        if (key.selected) (toPending ? key.pendingTime : key.time) = key.savedTime + delta;
    return CountSelected() > 0;
}

void WeightCurve::SnapSelectedTimes(int low, int high, bool pending) {
    const auto fit = [&](int t) { return std::max(std::min(SnapTimeToFrame(t), high), low); };
    for (WeightKey& key : keys) {
        if (!key.selected) continue;
        key.time = fit(key.time);
        if (pending) key.pendingTime = fit(key.pendingTime);
    }
    // Copies need no order here: PlaceCopiesAtPending finds the place of each by its time.
    if (pending) return;
    for (std::size_t i = 0; i + 1 < keys.size(); ++i)
        if (keys[i].selected) keys[i].time = std::min(keys[i].time, keys[i + 1].time);
    for (std::size_t i = 1; i < keys.size(); ++i)
        if (keys[i].selected) keys[i].time = std::max(keys[i].time, keys[i - 1].time);
}

bool WeightCurve::MoveSelectedWeights(float delta, bool toPending) {
    // Nothing is limited here; the caller has to pass a delta that went through ClampWeightDelta
    // if the weights are to stay between 0 and 1.
    for (WeightKey& key : keys)
        if (key.selected) (toPending ? key.pendingWeight : key.weight) = key.savedWeight + delta;
    return CountSelected() > 0;
}

void WeightCurve::PlaceCopiesAtPending() {
    // The selected keys are copied out first because SetWeightAtTime inserts into the list that
    // would otherwise be walked. A copy that lands on the time of an existing key replaces its
    // weight.
    std::vector<WeightKey> copies;
    for (WeightKey& key : keys)
        if (key.selected) copies.push_back(key);
    DeselectAll();
    for (const WeightKey& copy : copies)
        keys[SetWeightAtTime(copy.pendingWeight, copy.pendingTime)].selected = 1;
}

bool WeightCurve::GetSelectionSpinnerState(SpinnerState& state) const {
    // Both start outside the range of weights and the wrong way round, so high stays below low
    // when no key is selected.
    float low = 2, high = -1;
    for (const WeightKey& key : keys) {
        if (!key.selected) continue;
        low = std::min(low, key.weight);
        high = std::max(high, key.weight);
    }
    if (high < low) return false;
    state =
        low == high ? SpinnerState{low, 0, 1, false} : SpinnerState{0, -low, std::max(1.0f, 1 - high), true};
    return true;
}

}  // namespace kavel
