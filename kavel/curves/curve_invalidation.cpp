// Which times of a track are stale, and which other tracks follow.
#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "kavel/curves/base_curve.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/curves/curve_undo.h"
#include "kavel/curves/ghost_curves.h"
#include "kavel/engine/rig/chain_record.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/workbench/curve_display.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// What hangs on a part, or shares its keys. Xtras tell themselves what they hang on.
struct Follower {
    int part;
    int follower;
};
// Only direct pairs stand here; CollectFollowingParts walks them onward. Neck and Head, or an arm
// and its fingers, follow each other in both directions.
constexpr Follower FOLLOWERS[] = {
    {part::Vertical, part::Pelvis},
    {part::Horizontal, part::Pelvis},
    {part::Turn, part::Pelvis},
    {part::Pelvis, part::Spine},
    {part::Pelvis, part::LeftLeg},
    {part::Pelvis, part::RightLeg},
    {part::Spine, part::Neck},
    {part::Spine, part::LeftArm},
    {part::Spine, part::RightArm},
    {part::Spine, part::Tail},
    {part::Neck, part::Head},
    {part::Head, part::Neck},
    {part::Head, part::Pony1},
    {part::Head, part::Pony2},
    {part::LeftArm, part::LeftFingers},
    {part::LeftFingers, part::LeftArm},
    {part::RightArm, part::RightFingers},
    {part::RightFingers, part::RightArm},
    {part::LeftLeg, part::LeftToes},
    {part::LeftToes, part::LeftLeg},
    {part::RightLeg, part::RightToes},
    {part::RightToes, part::RightLeg},
    {part::LeftArm, part::Prop1},
    {part::LeftArm, part::Prop2},
    {part::LeftArm, part::Prop3},
    {part::RightArm, part::Prop1},
    {part::RightArm, part::Prop2},
    {part::RightArm, part::Prop3},
};

bool HasHeldFeet(const SkeletonRecord& record) {
    const auto isHeld = [](const LimbKeyRecord& key) { return key.ikSpace == kObjectSpace; };
    return std::any_of(std::begin(record.legs), std::end(record.legs), [&](const LimbRecord& leg) {
        return std::any_of(leg.keys.records.begin(), leg.keys.records.end(), isHeld);
    });
}

// The part and all that follows it, directly or not.
std::vector<int> CollectFollowingParts(const SkeletonRecord& record, int first) {
    std::vector<int> parts{first};
    const auto add = [&parts](int part) {
        if (std::find(parts.begin(), parts.end(), part) == parts.end()) parts.push_back(part);
    };
    // The list grows while it is walked, so the loop goes by index; an iterator might not survive
    // push_back. As add takes a part only once, cycles end: from Neck come Head, then Pony1 and
    // Pony2, and Head's way back to Neck adds nothing.
    for (size_t i = 0; i < parts.size(); ++i) {
        for (const Follower& pair : FOLLOWERS)
            if (pair.part == parts[i]) add(pair.follower);
        // The body shifts to keep its balance.
        if (parts[i] == part::Spine && HasHeldFeet(record)) add(part::Pelvis);
        // An Xtra that hangs on another Xtra is found too, because added ids are walked in turn.
        for (int xtra = 0; xtra < GetXtraCount(record); ++xtra)
            if (GetXtra(record, xtra)->parentPart == parts[i]) add(XtraIndexToId(xtra));
    }
    return parts;
}

// A key shapes the motion as far as the second key on either side, and an outer one all that lies beyond it.
Interval WidenToNeighbours(const NodeKeys& keys, const Interval& range) {
    // Starts from all time and narrows a side only if a second key is found there. With keys at 0,
    // 10, 20, 30 and 40, the range 20 to 20 becomes 0 to 40, while 10 to 10 stays open to the left
    // and ends at 30. Keys that the node lacks are passed over uncounted.
    Interval wide = Interval::AllTime();
    if (!keys) return wide;
    const SharedList<Key>& all = keys.track->keys;
    int left = 2, right = 2;
    for (auto key = std::ranges::lower_bound(all, range.Start(), {}, &Key::time); key != all.begin() && left;)
        if (keys.Has(int(--key - all.begin())) && --left == 0) wide.SetStart(key->time);
    for (auto key = std::ranges::upper_bound(all, range.End(), {}, &Key::time); key != all.end() && right;
         ++key)
        if (keys.Has(int(key - all.begin())) && --right == 0) wide.SetEnd(key->time);
    return wide;
}

}  // namespace

// Other links of the same part are included, as the part itself heads the list; only this track is
// left out. Without a master or record the answer is empty.
std::vector<TVCurveHandler*> TVCurveHandler::CollectDependents() const {
    std::vector<TVCurveHandler*> handlers;
    KavMaster* master = controller ? controller->master : nullptr;
    if (!master || !master->records.record) return handlers;
    const std::vector<int> parts = CollectFollowingParts(*master->records.record, controller->part);
    const auto isMoved = [&parts](int part) {
        return std::find(parts.begin(), parts.end(), part) != parts.end();
    };
    // Places that are measured from a moved node change too.
    const auto isMeasuredFromMoved = [&](const KavSlaveControl& track) {
        int part = -1, link = -1;
        return curveDisplay.positionSpace == SPACE_NODE &&
               GetNodePartLink(*master, track.curveHandler->GetReferenceNode(), part, link) && isMoved(part);
    };
    ForEachLink(*master, [&](int part, int link) {
        KavSlaveControl* track = GetTrackControl(*master, part, link);
        if (!track || !track->curveHandler || track == controller) return;
        if (isMoved(part) || isMeasuredFromMoved(*track)) handlers.push_back(track->curveHandler.get());
    });
    return handlers;
}

// Gives the record in which the caller notes what became stale. It is null if no undo is being
// recorded, or if neither this track nor a dependent has a curve. While undoRecord is set, later
// calls get the same one, so that one edit does not put many on the hold.
BaseCurveUndoRedo* TVCurveHandler::RecordForUndo() {
    if (!controller || !theHold.Holding()) return nullptr;
    if (undoRecord) return undoRecord;
    if (TVBaseCurve::count == 0) return nullptr;  // mostly, and quicker than to look at each track that follows
    const auto isShown = [](const TVCurveHandler* handler) { return handler->curve != nullptr; };
    const std::vector<TVCurveHandler*> dependents = CollectDependents();
    if (!isShown(this) && std::none_of(dependents.begin(), dependents.end(), isShown)) return nullptr;
    undoRecord = new BaseCurveUndoRedo(*controller);
    theHold.Put(undoRecord);
    return undoRecord;
}

void TVCurveHandler::MarkStale() {
    DeleteGhostCurve();
    state = SAMPLES_STALE;
    changedTimes.clear();
}

// Once all is stale it stays so, since SAMPLES_STALE_AT_TIMES would forget the rest. The answer is
// then false, as nothing new became stale.
bool TVCurveHandler::MarkStale(const ChangedTimes& stretches) {
    DeleteGhostCurve();
    if (state == SAMPLES_STALE) return false;
    state = SAMPLES_STALE_AT_TIMES;
    return MergeChangedIntervals(changedTimes, stretches);
}

void TVCurveHandler::MarkFollowersStale(const ChangedTimes& stretches) {
    for (TVCurveHandler* handler : CollectDependents()) {
        // Keys of limbs and props are solved again when what they hang on moves, and so shape more than that.
        const int part = handler->controller->part;
        const bool isSolved = IsLimbPartId(part) || IsDigitPartId(part) || IsPropPartId(part);
        // A handler that is wholly stale gains nothing from wider times, so the search through its
        // keys is spared.
        if (handler->state == SAMPLES_STALE || !isSolved) {
            handler->MarkStale(stretches);
            continue;
        }
        // The stretches were widened by the keys of the edited track; here the follower's own keys
        // widen them once more. With keys at 0, 5, 15, 30 and 40, a stretch from 10 to 20 becomes
        // 0 to 40.
        const NodeKeys keys(*handler->controller);
        ChangedTimes wider;
        for (const Interval& stretch : stretches)
            MergeChangedInterval(wider, WidenToNeighbours(keys, stretch));
        handler->MarkStale(wider);
    }
}

void TVCurveHandler::Invalidate(bool propagate) {
    MarkStale();
    if (propagate)
        for (TVCurveHandler* handler : CollectDependents()) handler->MarkStale();
    if (BaseCurveUndoRedo* record = RecordForUndo()) record->wholeCurve = true;
}

bool TVCurveHandler::InvalidateKeyAt(int t, bool propagate) {
    return InvalidateKeys(Interval(t, t), propagate);
}

bool TVCurveHandler::InvalidateKeys(const Interval& range, bool propagate) {
    return InvalidateRanges({range}, propagate);
}

// Widens the ranges by neighbouring keys and marks them here and, if asked, on the followers. The
// undo record gets the ranges as they came, before widening. The answer tells of this track alone.
bool TVCurveHandler::InvalidateRanges(const ChangedTimes& ranges, bool propagate) {
    if (!controller || ranges.empty()) return false;
    const NodeKeys keys(*controller);
    ChangedTimes stretches;
    for (const Interval& range : ranges) MergeChangedInterval(stretches, WidenToNeighbours(keys, range));
    const bool isNew = MarkStale(stretches);
    // A track that nobody shows stays stale, and those that follow it may be current all the same.
    if (propagate) MarkFollowersStale(stretches);
    if (BaseCurveUndoRedo* record = RecordForUndo()) MergeChangedIntervals(record->changedTimes, ranges);
    return isNew;
}

// With the times at which dragged keys were.
void TVCurveHandler::InvalidateSelectedKeys(bool propagate) {
    // Taken and emptied before the test for a controller, so that the times of one drag do not
    // reach the next.
    ChangedTimes times = std::exchange(movedTimes, {});
    if (!controller) return;
    if (const NodeKeys keys(*controller); keys) {
        for (int i = 0; i < keys.track->GetNumKeys(); ++i) {
            const Key& key = keys.track->keys[i];
            if (keys.Has(i) && keys.IsSelected(key)) AddChangedTime(times, keys.TimeOf(key));
        }
    }
    InvalidateRanges(times, propagate);
}

void TVCurveHandler::InvalidateSpanFromTime(int t, bool towardEnd) {
    if (!controller) return;
    const int keys = controller->NumKeys();
    // Without keys the animation range stands in for the first and last key. With keys from 0 to
    // 100, t at 30 gives 30 to 100 toward the end and 0 to 30 the other way. If t is 120, past the
    // last key, min and max turn 120 to 100 into 100 to 120.
    const Interval animation = GetCOREInterface()->GetAnimRange();
    const int end = !towardEnd ? t : keys ? controller->GetKeyTime(keys - 1) : animation.End();
    const int start = towardEnd ? t : keys ? controller->GetKeyTime(0) : animation.Start();
    InvalidateKeys(Interval(std::min(start, end), std::max(start, end)));
}

void TVCurveHandler::OnKeysMoved(int from, int to) {
    DeleteGhostCurve();
    if (curve) curve->RetimeSelectedKey(from, to);
    // Both ends are kept for InvalidateSelectedKeys. A key dragged from 10 to 20 and on to 30 is
    // found at 30 only, yet the motion around 10 has changed as well.
    AddChangedTime(movedTimes, from);
    AddChangedTime(movedTimes, to);
}

// A curve that exists hears of the change itself. Otherwise sliding keys make all stale from the
// earliest time in the given direction, and without sliding the selected keys and the times they
// left are enough.
void TVCurveHandler::OnKeysMapped(KavSlaveControl& source, bool othersSlide, int earliest, bool firstToLast) {
    if (curve) {
        curve->OnKeyChanged(source, othersSlide, earliest, firstToLast);
    } else if (othersSlide) {
        InvalidateSpanFromTime(earliest, firstToLast);
    } else {
        InvalidateSelectedKeys();
    }
}

}  // namespace kavel
