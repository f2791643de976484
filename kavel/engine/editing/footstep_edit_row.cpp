/*
 * Lets keys follow a row of footstep edits from the state before its first one. FollowedEdits
 * looks in a static list, shared by all records, for a row whose last result has the same keys as
 * the record had before this edit. If there is one, it joins the edit to it and gives the record
 * either the keys from the row's start or the present ones. The caller then moves the keys, and
 * Finish stores the result for the next edit to be compared with. KeysSolvedAnew replaces that
 * stored result when keys change in between.
 */
#include "kavel/engine/editing/footstep_edit_row.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <utility>
#include <vector>

#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/motion_changes.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

// An edit that joins a row makes a new one that shares its start, and leaves the older in the
// list, so that an undone edit finds it again. The result is null until Finish; rows enter the
// list there, so those in it have one.
struct FootstepEditRow {
    std::shared_ptr<const SkeletonRecord> before;
    std::unique_ptr<const SkeletonRecord> after;  // the last edit
    EditedFootsteps edited;
    std::array<int, AdaptLockCount> locks;
};

namespace {

// Rows that may go on, the last one first. A rig is known by its motion: so nobody has to end a row when he
// edits something else, and one whose last edit is undone goes on from there.
class RecentRows {
  public:
    static RecentRows& Get() {
        static RecentRows rows;
        return rows;
    }
    // The seventeenth row pushes out the oldest. One that a KeysSolvedAnew still holds lives on
    // until that is gone.
    void Add(std::shared_ptr<FootstepEditRow> row) {
        constexpr std::size_t kMost = 16;
        rows.push_front(std::move(row));
        if (rows.size() > kMost) rows.pop_back();
    }
    // The search runs from the front, so the newest row wins where several match. Null when none
    // does.
    template <typename Condition>
    std::shared_ptr<FootstepEditRow> Find(const Condition& isThat) const {
        const auto found = std::ranges::find_if(rows, [&](const auto& row) { return isThat(*row); });
        return found == rows.end() ? nullptr : *found;
    }

  private:
    std::deque<std::shared_ptr<FootstepEditRow>> rows;
};

// Stored results and the state they are compared with are both made here, so HaveSameKeys gets two
// copies of the same kind.
std::unique_ptr<SkeletonRecord> CopyLayer(const SkeletonRecord& record) {
    return std::make_unique<SkeletonRecord>(record, FlowState());
}

std::array<int, AdaptLockCount> GetAdaptLocks() {
    std::array<int, AdaptLockCount> locks;
    std::ranges::copy(adaptLocks, locks.begin());
    return locks;
}

// Widens the row to span both, with what lies between: 2 to 3 and 5 to 6 become 2 to 6. Without
// more the row stays as it is.
void Add(std::optional<FootstepRow>& row, const std::optional<FootstepRow>& more) {
    if (row && more)
        row = {std::min(row->first, more->first), std::max(row->last, more->last)};
    else if (more)
        row = more;
}

// What lies between footsteps far apart isn't to follow both.
bool IsBeside(const std::optional<FootstepRow>& row, const std::optional<FootstepRow>& next) {
    // A missing range is beside everything. Footstep 6 goes on from a row that ends with 4,
    // footstep 7 doesn't. The second half tests the same backwards, for edits before the row.
    constexpr int kBeside = 2;  // the next one of the same foot
    return !row || !next || (next->first <= row->last + kBeside && row->first <= next->last + kBeside);
}

// What moves nothing, or nothing yet. All members of a key have their names here, so that a new one can't be
// forgotten.
bool HaveSameMarks(const Key& a, const Key& b) {
    // Times and tangents are named but not compared here: HaveSameKeys leaves the motion to
    // FindMotionChanges.
    const auto& [time, linkTracks, tcb, linkTcb, linkTangents, tangents, posedBy, partlyDeleted, selected,
                 linkSelected, linkTimes, footstepLocked, ikKind, carried, footstepFraction, footstepIndex,
                 footstepPeriodKind, footstepPeriodStart, footstepPeriodLength] = a;
    for (int i = 0; i < kMaxLinkTracks; ++i)
        if (linkSelected.Test(i) != b.linkSelected.Test(i)) return false;
    return posedBy == b.posedBy && partlyDeleted == b.partlyDeleted && selected == b.selected &&
           std::ranges::equal(linkTimes, b.linkTimes) && footstepLocked == b.footstepLocked &&
           carried == b.carried;
}

bool HaveSameMarks(const KeyTrack& a, const KeyTrack& b) {
    return a.linkCount == b.linkCount && a.baseLinks == b.baseLinks && a.digits == b.digits &&
           a.linksPerDigit == b.linksPerDigit && a.wholeTangents == b.wholeTangents &&
           a.linkTrackCount == b.linkTrackCount && a.omitFirst == b.omitFirst && a.omitLast == b.omitLast &&
           a.linkTimesInUse == b.linkTimesInUse && a.linkTimesChanged == b.linkTimesChanged &&
           std::ranges::equal(a.keys, b.keys, [](const Key& x, const Key& y) { return HaveSameMarks(x, y); });
}

// All that the next edit would put back.
bool HaveSameKeys(const SkeletonRecord& a, const SkeletonRecord& b) {
    const FootprintTrack &steps = a.footsteps, &others = b.footsteps;
    bool areSame = a.motionStartFrame == b.motionStartFrame && a.motionEndFrame == b.motionEndFrame &&
                   steps.freeFormEnd == others.freeFormEnd;
    ForEachKeyList(a, b, [&areSame](const auto& x, const auto& y) {
        // Both lists must have a track or both lack one, and marks are read just where there is
        // one. After the first difference the remaining lists are skipped.
        areSame = areSame && !x.track == !y.track && (!x.track || HaveSameMarks(*x.track, *y.track));
    });
    return areSame && FindMotionChanges(a, b).empty();
}

void TakeKeys(SkeletonRecord& record, const SkeletonRecord& before) {
    record.motionStartFrame = before.motionStartFrame;
    record.motionEndFrame = before.motionEndFrame;
    ForEachKeyList(record, before, [](auto& to, const auto& from) { to.Assign(from); });
}

// What belongs to those keys. A footstep may have come past some of the other foot.
void TakeGait(FootprintTrack& footsteps, const FootprintTrack& before) {
    // Free form is stored by footstep index, which changes when footsteps of both feet swap their
    // order. So each footstep is looked up by its foot and its slot among that foot's: if the
    // right foot's second was number 3 and is now 2, it takes the entries of 3. Both tracks need
    // the same number of footsteps per foot.
    footsteps.transitions = before.transitions;
    footsteps.segments = before.segments;
    for (int i = 0; i < footsteps.count; ++i) {
        const int former = before.sideLists[int(footsteps.sides[i])][footsteps.sideSlots[i]].step;
        before.freeFormSteps.Test(former) ? footsteps.freeFormSteps.Set(i) : footsteps.freeFormSteps.Clear(i);
        footsteps.freeFormStart[i] = before.freeFormStart[former];
        footsteps.freeFormEnd[i] = before.freeFormEnd[former];
    }
    // The periods come last, once all footsteps have their free form back.
    footsteps.StoreFreeFormPeriods();
}

// Compares the footsteps of each foot in their order, so one that came past the other foot still
// meets its former self. Another number of footsteps on a side counts as different.
template <typename Condition>
bool AreAllSame(const FootprintTrack& footsteps, const FootprintTrack& before, const Condition& areSame) {
    for (int side = 0; side < 2; ++side)
        if (!std::ranges::equal(footsteps.sideLists[side], before.sideLists[side], areSame)) return false;
    return true;
}

bool HaveSameTimes(const FootprintTrack& footsteps, const FootprintTrack& before) {
    return AreAllSame(footsteps, before, [](const StepEntry& step, const StepEntry& former) {
        return step.start == former.start && step.duration == former.duration;
    });
}

bool HaveSamePlaces(const FootprintTrack& footsteps, const FootprintTrack& before) {
    return AreAllSame(footsteps, before, [&](const StepEntry& step, const StepEntry& former) {
        // Places are floats and rarely come back exactly, so a small difference is let pass; times
        // have to be equal.
        constexpr double kSame = 1e-3;
        return Distance(footsteps.positions[step.step], before.positions[former.step]) <= kSame &&
               std::abs(footsteps.headings[step.step] - before.headings[former.step]) <= kSame;
    });
}

}  // namespace

FollowedEdits::FollowedEdits(SkeletonRecord& record, const FootprintTrack& former,
                             const EditedFootsteps& edited)
    : row(std::make_shared<FootstepEditRow>()) {
    // The record already has the new footsteps. With the former track put back, this copy is the
    // state before the edit, which is what the last row's result has to match.
    std::unique_ptr<SkeletonRecord> now = CopyLayer(record);
    now->footsteps = former;
    const auto last = RecentRows::Get().Find([&](const FootstepEditRow& row) {
        return IsBeside(row.edited.retimed, edited.retimed) && IsBeside(row.edited.moved, edited.moved) &&
               row.locks == GetAdaptLocks() && HaveSameKeys(*row.after, *now);
    });
    if (last) {
        row->before = last->before;
        row->edited = last->edited;
    } else {
        // The copy is given away here, so it may be used further down only where a row was found.
        row->before = std::move(now);
    }
    Add(row->edited.retimed, edited.retimed);
    Add(row->edited.moved, edited.moved);
    toFollow = edited;
    if (!last) return;
    const bool sameTimes = HaveSameTimes(record.footsteps, row->before->footsteps);
    const bool samePlaces = HaveSamePlaces(record.footsteps, row->before->footsteps);
    // Everything is back where the row began: nothing is left to follow, and the next edit starts
    // with empty ranges.
    if (sameTimes && samePlaces) row->edited = {};
    TakeKeys(record, *row->before);
    TakeGait(record.footsteps, row->before->footsteps);
    // Where footsteps only make room, or lie elsewhere, each edit keeps what the last one has made.
    if (sameTimes || samePlaces) {
        // From the row's start all its edits have to be followed at once: after footstep 3 and
        // then 5 were moved, 3 to 5.
        toFollow = row->edited;
    } else {
        // Both times and places differ from the start, so the present keys return and follow this
        // edit alone.
        TakeKeys(record, *now);
        TakeGait(record.footsteps, now->footsteps);
    }
}

// Called once, after the keys have followed: the row is handed to the list and is gone from here.
void FollowedEdits::Finish(const SkeletonRecord& record) {
    row->after = CopyLayer(record);
    row->locks = GetAdaptLocks();
    RecentRows::Get().Add(std::move(row));
}

// The row has to be found before the keys change, since it is known by them. Without a match
// nothing happens in the end.
KeysSolvedAnew::KeysSolvedAnew(const SkeletonRecord& record) : record(record) {
    const std::unique_ptr<SkeletonRecord> layer = CopyLayer(record);
    row =
        RecentRows::Get().Find([&](const FootstepEditRow& row) { return HaveSameKeys(*row.after, *layer); });
}

// The record is held by reference and read here, so it has to outlive this object.
KeysSolvedAnew::~KeysSolvedAnew() {
    if (row) row->after = CopyLayer(record);
}

}  // namespace kavel
