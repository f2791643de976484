// How strongly something takes part in a mix: a clip, a track, the balance of the body. Without keys the
// weight is the same at all times; between two keys it goes over in half a cosine wave.
//
// Times are ticks from the owner's origin: a clip's keys move with it. Of the edits, those that drag start
// from a snapshot of the keys; a drag that copies moves the pending values and leaves the keys alone.
#pragma once

#include <vector>

namespace kavel {

struct WeightKey {
    float weight = 1;
    int time = 0;
    int savedTime = 0;
    float savedWeight = 1;
    int pendingTime = 0;
    float pendingWeight = 1;
    int selected = 0;
};

class WeightCurve {
  public:
    float GetWeightAtTime(int t) const;
    int SetWeightAtTime(float weight, int t);  // replaces the key there, or makes one. Returns its index
    void Reset() { *this = WeightCurve(); }

    // Keys that fall out of the range go; the others count from its start. The offset is their former origin.
    void CropToRange(int offset, int start, int end);

    // From the snapshot.
    void SnapshotKeys();
    void ShiftFromSnapshot(int offset);
    void ScaleTimesFromSnapshot(float factor) { OffsetScaleTimesFromSnapshot(0, factor); }
    void OffsetScaleTimesFromSnapshot(int offset, float factor);
    void ScaleTimesAboutPivot(int pivot, float factor, int offset);

    // Selection.
    int CountSelected() const;
    void DeselectAll();
    void SelectKeysUpTo(int key);  // as a click with the shift key
    bool DeleteSelectedKeys();
    void SetSelectedWeights(float weight);

    // Drags of the selected keys. The clamps shorten a change until all keys can follow it.
    void ClampWeightDelta(float& delta) const;
    void ClampTimeDelta(int origin, int end, bool allowPassing, bool clampToRange, int step,
                        int& delta) const;
    bool MoveSelectedTimes(int delta, bool toPending);
    void SnapSelectedTimes(int low, int high, bool pending);  // to frames, in their order
    bool MoveSelectedWeights(float delta, bool toPending);
    void PlaceCopiesAtPending();

    // What a spinner shows that edits them: their weight, or an offset when they differ.
    struct SpinnerState {
        float value = 0, low = 0, high = 1;
        bool isOffset = false;
    };
    bool GetSelectionSpinnerState(SpinnerState& state) const;  // false: none is selected

    float defaultWeight = 1;
    std::vector<WeightKey> keys;  // by time
};

}  // namespace kavel
