/*
 * Tests whether the numbers in a rig record could belong to a rig in a scene, and changes nothing.
 * The overloads of IsPossible build on each other, from a single number through points and
 * matrices to limbs, chains and footstep tracks. HasPossibleLayer applies them to one layer, and
 * HasPossibleNumbers to each layer of the rig. The first number that fails ends the test.
 */
#include "kavel/files/possible_numbers.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <span>

#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"

namespace kavel {
namespace {

// Farther away single numbers are too coarse for any motion.
bool IsPossible(double value) {
    // At this distance neighbouring floats are a whole unit apart.
    constexpr double FARTHEST = 1e7;
    return std::abs(value) <= FARTHEST;  // neither is what is no number
}

// The fourth component is left out; tests that need it ask for it by itself, as with
// base.origin.w.
bool IsPossible(const Point& place) {
    return IsPossible(place.x) && IsPossible(place.y) && IsPossible(place.z);
}

// An empty span passes.
bool ArePossible(std::span<const float> values) {
    return std::ranges::all_of(values, [](float value) { return IsPossible(value); });
}

bool AreClose(std::initializer_list<double> values, double to) {
    constexpr double CLOSE = 0.01;  // files keep six decimals
    return std::ranges::all_of(values, [to](double value) { return std::abs(value - to) < CLOSE; });
}

// Of length 1, and at right angles to each other.
bool HasPlainAxes(const Matrix& matrix) {
    // Squares of lengths are compared: an axis of length 1.004 gives 1.008 and passes, one of
    // 1.006 gives 1.012 and is refused. Handedness is not tested, so the axes of a mirrored matrix
    // pass too.
    const auto& [x, y, z, origin] = matrix;
    return AreClose({Dot(x, x), Dot(y, y), Dot(z, z)}, 1) &&
           AreClose({Dot(x, y), Dot(y, z), Dot(z, x), x.w, y.w, z.w}, 0);
}

// Where a part sits on another one.
bool IsPossible(const Matrix& base) {
    return HasPlainAxes(base) && IsPossible(base.origin) && AreClose({base.origin.w}, 1);
}

// Target and pivot count only in a key that holds a place; whatever stands there in other keys
// does not refuse the rig.
bool IsPossible(const LimbKeyRecord& key) {
    return IsPossible(key.endPosition) && ArePossible(key.joint) &&
           (!HoldsPlace(key) || (IsPossible(key.ikTarget) && IsPossible(key.firstPivot)));
}

bool IsPossible(const DigitChain& digit) {
    return IsPossible(digit.base) && std::ranges::all_of(digit.links, [](const DigitLink& link) {
               return IsPossible(link.length) && IsPossible(link.width) && IsPossible(link.depth);
           });
}

// Only the digits in use are looked at, so the slots behind them may hold anything. digitCount
// must not exceed the size of the array, which first() takes for granted. Of baseInBody just the
// origin is tested, not the axes.
bool IsPossible(const LimbRecord& limb) {
    return ArePossible(limb.linkLength) && ArePossible(limb.hand.size) && ArePossible(limb.baseSize) &&
           IsPossible(limb.heightOffset) && IsPossible(limb.legOffset) && IsPossible(limb.baseOffset) &&
           IsPossible(limb.baseInBody.origin) && IsPossible(limb.second) &&
           std::ranges::all_of(std::span(limb.hand.digits).first(limb.hand.digitCount),
                               [](const DigitChain& digit) { return IsPossible(digit); }) &&
           std::ranges::all_of(limb.keys.records, [](const LimbKeyRecord& key) { return IsPossible(key); });
}

// Three entries make up one link: an entryCount of 6 tests links 0 and 1. A chain without entries
// passes whatever its offset is.
bool IsPossible(const ChainRecord& chain) {
    for (int link = 0; link < chain.entryCount / 3; ++link)
        if (!IsPossible(chain.links[link].length)) return false;
    return chain.entryCount == 0 || IsPossible(chain.baseOffset);
}

bool IsPossible(const FootprintTrack& footsteps) {
    return std::ranges::all_of(footsteps.matrices,
                               [](const Matrix3& step) {
                                   return std::ranges::all_of(
                                       step.m, [](const auto& row) { return ArePossible(row); });
                               }) &&
           IsPossible(footsteps.refHeight) && IsPossible(footsteps.refLegLength) &&
           IsPossible(footsteps.refPelvisWidth) && IsPossible(footsteps.refGravity);
}

bool HasPossibleLayer(const SkeletonRecord& layer) {
    // A set of overloads cannot be handed to all_of by name; this generic lambda lets the compiler
    // pick the right one for limbs and ponytails alike.
    const auto isPossible = [](const auto& part) { return IsPossible(part); };
    return HasPlainAxes(layer.comMatrix) && IsPossible(layer.comMatrix.origin) &&
           IsPossible(layer.horizontalCurrent.position.w) &&  // where talent poses have their height
           IsPossible(layer.horizontalSecond.position) && IsPossible(layer.balanceVector) &&
           IsPossible(layer.headAttach) && IsPossible(layer.gravity) && ArePossible(layer.pelvisDims) &&
           IsPossible(layer.footsteps) && std::ranges::all_of(layer.Legs(), isPossible) &&
           std::ranges::all_of(layer.Arms(), isPossible) &&
           std::ranges::all_of(
               std::initializer_list<const ChainRecord*>{&layer.spine, &layer.neck, &layer.tail},
               [](const ChainRecord* chain) { return IsPossible(*chain); }) &&
           std::ranges::all_of(layer.ponytails, isPossible) &&
           std::ranges::all_of(layer.xtras, [](const auto& xtra) { return IsPossible(*xtra); }) &&
           std::ranges::all_of(layer.horizontalKeys.records,
                               [](const HorizontalKeyRecord& key) { return IsPossible(key.position); }) &&
           std::ranges::all_of(
               layer.pelvisKeys.records,
               [](const PelvisKeyRecord& key) {
                   return ArePossible({key.rotation.Floats(), 4}) && ArePossible({key.euler.Floats(), 3});
               }) &&
           std::ranges::all_of(layer.verticalKeys.records, [](const VerticalKeyRecord& key) {
               return IsPossible(key.comHeight) && IsPossible(key.height);
           });
}

}  // namespace

// One bad layer refuses the whole rig, even if it is not the current one.
bool HasPossibleNumbers(const SkeletonRecord& rig) {
    for (const SkeletonRecord& layer : LayersOf(rig))
        if (!HasPossibleLayer(layer)) return false;
    return true;
}

}  // namespace kavel
