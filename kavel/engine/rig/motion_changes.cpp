/*
 * Compares two states of a rig and collects the intervals in which their motion can differ.
 * FindMotionChanges pairs the layers from the base upwards, and AddLayerChanges compares each
 * pair: a difference in structure, settings or footsteps gives all time, otherwise the key lists
 * are compared one by one. FindKeyChanges looks for runs of unequal keys, and ReachOfKeys widens
 * each run to the times that those keys help to shape. The Same overloads at the top decide what
 * counts as equal, and a type with unused bytes or places needs one of its own there.
 */
#include "kavel/engine/rig/motion_changes.h"

#include <algorithm>
#include <cstring>
#include <type_traits>

#include "kavel/engine/rig/airborne_period.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// ---- Values, bit by bit. Who is told of a change drops a pose without keys: records must not differ by bits
// that have no meaning.

bool Same(const KeyTangents& a, const KeyTangents& b);  // which has a gap

template <typename T>
bool Same(const T& a, const T& b) {
    // Plain values, though some leave out spares when assigned.
    static_assert(std::is_trivially_destructible_v<T>);
    // Bytes are compared, not values: 0.0 and -0.0 differ, and padding would count too.
    return std::memcmp(&a, &b, sizeof a) == 0;
}

template <typename T>
bool Same(const std::vector<T>& a, const std::vector<T>& b) {
    // With both ends given, vectors of different length are unequal and nothing is read past the
    // shorter one.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const T& x, const T& y) { return Same(x, y); });
}

bool Same(const ChainKeyRecord& a, const ChainKeyRecord& b) {
    // Each link has three Euler values and one rotation, so a count of 12 compares 12 eulers and 4
    // rotations. What lies behind them is left over and ignored. The clamp keeps a bad count from
    // running beyond kMaxChainLinks.
    const int values = std::clamp(a.valueCount, 0, 3 * kMaxChainLinks);
    return a.valueCount == b.valueCount && a.base == b.base &&
           std::equal(a.eulers, a.eulers + values, b.eulers) &&
           std::equal(a.rotations, a.rotations + values / 3, b.rotations);
}

bool Same(const HeadKeyRecord& a, const HeadKeyRecord& b) {
    return a.rotation == b.rotation && a.euler == b.euler && a.headBlend == b.headBlend &&
           Same(a.neck, b.neck);
}

template <typename Owner, typename... Members>
bool SameIn(const Owner& a, const Owner& b, Members... members) {
    // Stops at the first member that differs.
    return (Same(a.*members, b.*members) && ...);
}

bool Same(const KeyTangents& a, const KeyTangents& b) {
    return SameIn(a, b, &KeyTangents::inHandle, &KeyTangents::outHandle, &KeyTangents::componentType,
                  &KeyTangents::inType, &KeyTangents::outType);
}

// What is selected and where a drag has led moves nothing.
bool Same(const Key& a, const Key& b) {
    return SameIn(a, b, &Key::time, &Key::linkTracks, &Key::tcb, &Key::linkTcb, &Key::linkTangents,
                  &Key::tangents, &Key::ikKind, &Key::footstepFraction, &Key::footstepIndex,
                  &Key::footstepPeriodKind, &Key::footstepPeriodStart, &Key::footstepPeriodLength);
}

// ---- Keys.

// What the keys from first to last shape: it goes to the second key on either side, in each link track, and
// beyond an outer one to the end of time.
Interval ReachOfKeys(const KeyTrack& track, int first, int last) {
    // Open at both ends until a second key is found on that side. With keys at 0, 10, 20, 30 and
    // 40, a change of the one at 20 reaches from 0 to 40; a change of the one at 10 has a single
    // key before it, so it reaches from the beginning of time to 30.
    Interval reach = Interval::AllTime();
    const int count = track.GetNumKeys();
    LinkTrackSet linkTracks;
    for (int i = first; i <= last; ++i) linkTracks |= track.keys[i].linkTracks;
    // The counters live inside the lambda, so the two copies made below count each direction for
    // itself.
    const auto isSecond = [&track, linkTracks, once = LinkTrackSet(), twice = LinkTrackSet(),
                           keys = 0](int i) mutable {
        if (!track.separateTracks) return ++keys == 2;
        // This has to come before `once` is extended, or a key would count as its own second. For
        // link tracks 0 and 1, keys in {0}, {0, 1} and {1} complete both only at the third.
        twice |= once & track.keys[i].linkTracks;
        once |= track.keys[i].linkTracks;
        // Link tracks that the changed keys aren't in don't hold up the search.
        return !(linkTracks - twice);
    };
    auto isSecondBefore = isSecond, isSecondBehind = isSecond;
    for (int i = first - 1; i >= 0; --i) {
        if (!isSecondBefore(i)) continue;
        reach.SetStart(track.keys[i].time);
        break;
    }
    for (int i = last + 1; i < count; ++i) {
        if (!isSecondBehind(i)) continue;
        reach.SetEnd(track.keys[i].time);
        break;
    }
    return reach;
}

// How it is interpolated.
template <typename List>
bool IsSameMode(const List& a, const List& b) {
    // Lists without rotation settings, such as those that hold only positions, have nothing to
    // compare here.
    if constexpr (std::is_base_of_v<RotationMode, List>) {
        if (a.eulerMode != b.eulerMode || a.eulerOrder != b.eulerOrder) return false;
    }
    if constexpr (std::is_same_v<List, LimbKeyList>) {
        if (a.digitEulerMode != b.digitEulerMode || a.digitEulerOrder != b.digitEulerOrder) return false;
    }
    return true;
}

template <typename List>
void FindKeyChanges(const List& before, const List& now, ChangedTimes& changed) {
    // A track that came or went changes everything; where neither has one there is nothing to
    // compare.
    if (!before.track || !now.track) {
        if (before.track || now.track) MergeChangedInterval(changed, Interval::AllTime());
        return;
    }
    const KeyTrack &formerTrack = *before.track, &track = *now.track;
    // These decide how all keys of the track are read, so equal keys would still give another
    // motion.
    if (!IsSameMode(before, now) || formerTrack.separateTracks != track.separateTracks ||
        formerTrack.type != track.type)
        return void(MergeChangedInterval(changed, Interval::AllTime()));

    const auto isSame = [&](size_t i, size_t k) {
        return Same(formerTrack.keys[i], track.keys[k]) && Same(before.records[i], now.records[k]);
    };
    // A key needs both its entry in the track and its record, so the shorter of the two lists sets
    // the count.
    const size_t formerCount = std::min(formerTrack.keys.size(), before.records.size()),
                 count = std::min(track.keys.size(), now.records.size()), both = std::min(formerCount, count);
    const auto findChange = [&](size_t i) {
        while (i < both) {
            // Stretches that both states still share are skipped without a look at their values,
            // which makes the comparison of a barely edited copy cheap. Keys and records are
            // shared independently, so the shorter stretch counts.
            const size_t shared = std::min(formerTrack.keys.CountShared(track.keys, i),
                                           before.records.CountShared(now.records, i));
            if (shared == 0 && !isSame(i, i)) break;
            // An unshared but equal key advances by one.
            i += std::max<size_t>(shared, 1);
        }
        // A shared stretch can end beyond the shorter list.
        return std::min(i, both);
    };
    // Takes a half-open range, while ReachOfKeys wants the last key itself. Empty ranges add
    // nothing.
    const auto add = [&changed](const KeyTrack& in, size_t first, size_t end) {
        if (first < end) MergeChangedInterval(changed, ReachOfKeys(in, int(first), int(end) - 1));
    };

    size_t i = findChange(0);
    // Equal keys are matched from the end as well, but never into those matched from the front.
    // From A B C D to A B X C D, i is 2 and same is 2: the former range is empty and the present
    // one holds X alone.
    if (formerCount != count) {
        // Keys were put in or taken out: what lies behind them has only moved on.
        size_t same = 0;
        while (same < both - i && isSame(formerCount - 1 - same, count - 1 - same)) ++same;
        add(formerTrack, i, formerCount - same);
        add(track, i, count - same);
        if (std::min(formerCount, count) == 0) MergeChangedInterval(changed, Interval::AllTime());
        return;
    }
    // Each run is added for both tracks, because a key that moved in time shaped the motion around
    // its old place as well as its new one.
    while (i < both) {
        size_t end = i + 1;
        while (end < both && !isSame(end, end)) ++end;
        add(formerTrack, i, end);
        add(track, i, end);
        i = findChange(end);
    }
}

// ---- The figure, and poses that no key says.

bool IsSamePoseWithoutKeys(const auto& before, const auto& now, const auto& formerPose, const auto& pose) {
    // Stored poses count only when neither side has keys. If just one side has some,
    // FindKeyChanges reports the difference.
    return !now.records.empty() || !before.records.empty() || Same(formerPose, pose);
}

bool IsSameHand(const HandFootRecord& a, const HandFootRecord& b) {
    // Equal counts come first, so that those of `a` can bound the loops over both hands.
    if (!SameIn(a, b, &HandFootRecord::size, &HandFootRecord::digitCount)) return false;
    for (int d = 0; d < std::min(a.digitCount, kMaxDigits); ++d) {
        const DigitChain &x = a.digits[d], &y = b.digits[d];
        if (!SameIn(x, y, &DigitChain::linkCount, &DigitChain::base)) return false;
        for (int k = 0; k < std::min(x.linkCount, kMaxDigitLinks); ++k)
            if (x.links[k].length != y.links[k].length) return false;
    }
    return true;
}

bool IsSameLimb(const LimbRecord& a, const LimbRecord& b, bool isBase) {
    using L = LimbRecord;
    return (isBase || a.retargetState == b.retargetState) &&  // which moves limbs on layers alone
           SameIn(a, b, &L::holdFlag, &L::heldTime, &L::hasExtraLink, &L::linkLength, &L::heightOffset,
                  &L::legOffset, &L::baseSize, &L::baseOffset) &&
           Same(a.second.clavicle, b.second.clavicle) &&  // from which keys turn it
           IsSameHand(a.hand, b.hand) &&
           (!isBase || IsSamePoseWithoutKeys(a.keys, b.keys, a.current, b.current));
}

bool AreSameLinks(const ChainRecord& a, const ChainRecord& b) {
    // Equal entry counts let the loop below index both chains; three entries make one link.
    if (!SameIn(a, b, &ChainRecord::entryCount, &ChainRecord::baseOffset)) return false;
    for (int link = 0; link < a.entryCount / 3; ++link)
        if (a.links[link].length != b.links[link].length) return false;
    return true;
}

bool IsSameChain(const ChainRecord& a, const ChainRecord& b, bool isBase) {
    return AreSameLinks(a, b) && (!isBase || IsSamePoseWithoutKeys(a.keys, b.keys, a.current, b.current));
}

bool IsSameXtra(const XtraRecord& a, const XtraRecord& b, bool isBase) {
    return SameIn(a, b, &XtraRecord::parentPart, &XtraRecord::parentLink) && IsSameChain(a, b, isBase);
}

bool IsSameWithoutKeys(const SkeletonRecord& a, const SkeletonRecord& b) {
    using R = RigState;
    // Poses without keys are compared on the base layer alone, and it is the present record that
    // says whether it is one.
    const bool isBase = !b.layerBelow;
    const RigState &x = a, &y = b;
    // The number of xtras is part of this test because the loops here and in AddLayerChanges index
    // both lists by one count.
    if (!SameIn(x, y, &R::layerActive, &R::figureMode, &R::freeForm, &R::inPlace, &R::inPlaceKind,
                &R::bodySpaceNeckRotation, &R::dynamicsType, &R::motionEndFrame, &R::legCount, &R::armCount,
                &R::tailExists, &R::pony1Exists, &R::pony2Exists, &R::propExists, &R::pelvisDims,
                &R::headAttach, &R::kneeDirection, &R::gravity, &R::clipEditActive, &R::clipEditPosition,
                &R::clipEditPivot, &R::clipEditAngle) ||
        a.xtras.size() != b.xtras.size())
        return false;
    for (int i = 0; i < 2; ++i) {
        if (!IsSameLimb(a.legs[i], b.legs[i], isBase) || !IsSameLimb(a.arms[i], b.arms[i], isBase) ||
            !IsSameChain(a.ponytails[i], b.ponytails[i], isBase))
            return false;
    }
    // The neck's pose is left to the end of the function, since it depends on the head's keys and
    // not on keys of its own.
    if (!IsSameChain(a.spine, b.spine, isBase) || !IsSameChain(a.tail, b.tail, isBase) ||
        !AreSameLinks(a.neck, b.neck))
        return false;
    for (size_t i = 0; i < a.xtras.size(); ++i)
        if (!IsSameXtra(*a.xtras[i], *b.xtras[i], isBase)) return false;
    for (int i = 0; i < 3; ++i) {
        const PropRecord &prop = a.props[i], &other = b.props[i];
        // The existence flags are known to be equal by now, so one side's is enough.
        if (b.propExists[i] && isBase &&
            !IsSamePoseWithoutKeys(prop.keys, other.keys, prop.current, other.current))
            return false;
    }
    return !isBase ||
           (IsSamePoseWithoutKeys(a.headKeys, b.headKeys, a.headCurrent, b.headCurrent) &&
            IsSamePoseWithoutKeys(a.headKeys, b.headKeys, a.neck.current, b.neck.current) &&
            IsSamePoseWithoutKeys(a.pelvisKeys, b.pelvisKeys, a.pelvisCurrent, b.pelvisCurrent) &&
            IsSamePoseWithoutKeys(a.turnKeys, b.turnKeys, a.turnCurrent.rotation, b.turnCurrent.rotation) &&
            IsSamePoseWithoutKeys(a.horizontalKeys, b.horizontalKeys, a.horizontalCurrent.position,
                                  b.horizontalCurrent.position) &&
            IsSamePoseWithoutKeys(a.verticalKeys, b.verticalKeys, a.verticalCurrent.comHeight,
                                  b.verticalCurrent.comHeight));
}

bool AreSameFootsteps(const FootprintTrack& a, const FootprintTrack& b) {
    using F = FootprintTrack;
    return SameIn(a, b, &F::timeBase, &F::allFreeForm, &F::count, &F::positions, &F::headings,
                  &F::supportHeadings, &F::sides, &F::freeFormStart) &&
           Same(a.sideLists[0], b.sideLists[0]) && Same(a.sideLists[1], b.sideLists[1]);
}

void AddLimbChanges(const LimbRecord& before, const LimbRecord& now, ChangedTimes& changed) {
    // Gathered apart from the other changes, to see whether this limb itself has any.
    ChangedTimes own;
    FindKeyChanges(before.keys, now.keys, own);
    if (now.holdFlag && !own.empty())
        own = {Interval::AllTime()};  // it does at all times what it does at one
    MergeChangedIntervals(changed, own);
}

// Of what carries the limbs.
void AddBodyChanges(const SkeletonRecord& before, const SkeletonRecord& now, ChangedTimes& changed) {
    FindKeyChanges(before.horizontalKeys, now.horizontalKeys, changed);
    // Kept apart because only a change of the vertical keys leads on to the flights below.
    ChangedTimes heights;
    FindKeyChanges(before.verticalKeys, now.verticalKeys, heights);
    MergeChangedIntervals(changed, heights);
    FindKeyChanges(before.turnKeys, now.turnKeys, changed);
    FindKeyChanges(before.pelvisKeys, now.pelvisKeys, changed);
    FindKeyChanges(before.spine.keys, now.spine.keys, changed);
    // The body flies between keys as the whole flight asks.
    if (heights.empty()) return;
    const std::vector<AirbornePeriod> flights[] = {FindAirbornePeriods(before), FindAirbornePeriods(now)};
    if (Same(flights[0], flights[1])) return;
    // The former flights count too: where one has gone or become shorter, the body no longer moves
    // as it did.
    for (const std::vector<AirbornePeriod>& layer : flights)
        for (const AirbornePeriod& flight : layer)
            MergeChangedInterval(changed, {flight.liftOffTime, flight.landingTime});
}

void AddLayerChanges(const SkeletonRecord& before, const SkeletonRecord& now, ChangedTimes& changed) {
    // Returning here also guards the loop over the xtras below, which relies on equal numbers.
    if (!IsSameWithoutKeys(before, now) || !AreSameFootsteps(before.footsteps, now.footsteps))
        return void(MergeChangedInterval(changed, Interval::AllTime()));
    const auto compare = [&changed](const auto& a, const auto& b) {
        FindKeyChanges(a.keys, b.keys, changed);
    };
    AddBodyChanges(before, now, changed);
    // Covers the neck as well, whose values are in the head's records.
    FindKeyChanges(before.headKeys, now.headKeys, changed);
    for (int i = 0; i < 2; ++i) {
        AddLimbChanges(before.legs[i], now.legs[i], changed);
        AddLimbChanges(before.arms[i], now.arms[i], changed);
        compare(before.ponytails[i], now.ponytails[i]);
    }
    for (int i = 0; i < 3; ++i) compare(before.props[i], now.props[i]);
    compare(before.tail, now.tail);
    for (size_t i = 0; i < now.xtras.size(); ++i) compare(*before.xtras[i], *now.xtras[i]);
}

}  // namespace

ChangedTimes FindMotionChanges(const SkeletonRecord& before, const SkeletonRecord& now) {
    ChangedTimes changed;
    // Whichever layer is passed, the comparison starts at the bottom, so that layers are paired by
    // their height in the stack.
    const SkeletonRecord *former = &GetBaseLayer(before), *layer = &GetBaseLayer(now);
    for (; former && layer; former = former->layerAbove, layer = layer->layerAbove)
        AddLayerChanges(*former, *layer, changed);
    // One stack is higher than the other, and what a layer adds or takes away can be anywhere.
    if (former || layer) MergeChangedInterval(changed, Interval::AllTime());
    return changed;
}

}  // namespace kavel
