// A key that comes to lie on the curve between its neighbours leaves the motion as it was, and so does one
// that goes from there. The keys' tension and bias make up for the tangents, which run from neighbour to
// neighbour and would turn with nearer ones.
#pragma once

#include <functional>
#include <vector>

namespace kavel {

struct KeyTrack;

// Leads from the values of one key to those of another: all that share their tension, each about as large as
// what it moves. Between two keys the motion may follow some of them only, as a hand that is held follows its
// place and not its arm: those that it doesn't follow count nothing there.
struct KeyWay {
    std::vector<float> values;
    std::vector<bool> counts;
};
using KeyDifference = std::function<KeyWay(int from, int to)>;

// Why a key may lie beside the curve. One that was posed there turns off by its own tension and that of the
// keys beside it, whatever these made up for.
enum class OffCurve { ByRounding, IsPosed };

// Nothing happens where the key is the first or last of the link track, or where the keys around it ease the
// motion. Values that it leads elsewhere go by the rules for new keys, as far as those on the curve let them.
void KeepCurveThroughKey(KeyTrack& track, int key, int linkTrack, const KeyDifference& difference,
                         OffCurve offCurve = OffCurve::ByRounding);                                  // after
void KeepCurveWithoutKey(KeyTrack& track, int key, int linkTrack, const KeyDifference& difference);  // before

// A key that was added to move the curve elsewhere does so between its neighbours only.
void KeepCurveBesideKey(KeyTrack& track, int key, int linkTrack, const KeyDifference& difference);

// The keys around one that goes elsewhere no longer make up for it. False where their tension doesn't come
// from keeping the curve through this key.
bool ReleaseCurve(KeyTrack& track, int key, int linkTrack, const KeyDifference& difference);

}  // namespace kavel
