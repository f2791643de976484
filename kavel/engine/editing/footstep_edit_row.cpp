#include "kavel/engine/editing/footstep_edit_row.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <deque>
#include <utility>
#include <vector>

#include "kavel/engine/gait/body_key_lists.h"
#include "kavel/engine/gait/cut_strides.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/motion_changes.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

struct FootstepEditRow {
    std::shared_ptr<const SkeletonRecord> before;
    std::unique_ptr<const SkeletonRecord> after;  // the last edit
    EditedFootsteps edited;
    std::array<int, AdaptLockCount> locks;
    bool cutsStrides = false;  // footsteps that then get other times again find them gone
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
    void Add(std::shared_ptr<const FootstepEditRow> row) {
        constexpr std::size_t kMost = 16;
        rows.push_front(std::move(row));
        if (rows.size() > kMost) rows.pop_back();
    }
    template <typename Condition>
    std::shared_ptr<const FootstepEditRow> Find(const Condition& isThat) const {
        const auto found = std::ranges::find_if(rows, [&](const auto& row) { return isThat(*row); });
        return found == rows.end() ? nullptr : *found;
    }

  private:
    std::deque<std::shared_ptr<const FootstepEditRow>> rows;
};

std::unique_ptr<SkeletonRecord> CopyLayer(const SkeletonRecord& record) {
    return std::make_unique<SkeletonRecord>(record, FlowState());
}

std::array<int, AdaptLockCount> GetAdaptLocks() {
    std::array<int, AdaptLockCount> locks;
    std::ranges::copy(adaptLocks, locks.begin());
    return locks;
}

void Add(std::optional<FootstepRow>& row, const std::optional<FootstepRow>& more) {
    if (row && more)
        row = {std::min(row->first, more->first), std::max(row->last, more->last)};
    else if (more)
        row = more;
}

// What lies between footsteps far apart isn't to follow both.
bool IsBeside(const std::optional<FootstepRow>& row, const std::optional<FootstepRow>& next) {
    constexpr int kBeside = 2;  // the next one of the same foot
    return !row || !next || (next->first <= row->last + kBeside && row->first <= next->last + kBeside);
}

// Legs are solved again whenever somebody is told of an edit, and come out a little otherwise.
bool AreAlike(const LimbKeyRecord& a, const LimbKeyRecord& b) {
    constexpr float kALittle = 0.01f;
    const auto isNear = [](const Point& p, const Point& q, float length) {
        return Distance(p, q) <= kALittle * length;
    };
    const HandFootPose &pose = a.pose, &other = b.pose;
    const float limb = float(Length(Vec(a.endPosition)));
    return a.keyedPosition == b.keyedPosition && a.footstepPoint == b.footstepPoint && a.gait == b.gait &&
           a.footstepPhase == b.footstepPhase && a.ikBlend == b.ikBlend && a.ikSpace == b.ikSpace &&
           a.ikAnkleTension == b.ikAnkleTension && a.pivotLink == b.pivotLink &&
           a.pivotDigit == b.pivotDigit && a.solePivot == b.solePivot && a.digitPivot == b.digitPivot &&
           a.ikJoinedPivot == b.ikJoinedPivot && pose.footstepRotation == other.footstepRotation &&
           std::ranges::equal(a.clavicle, b.clavicle) && isNear(a.endPosition, b.endPosition, limb) &&
           isNear(a.pole, b.pole, 1) &&
           QuatDifference(a.upperRotation, b.upperRotation) < kALittle * kALittle &&
           QuatDifference(pose.rotation, other.rotation) < kALittle * kALittle &&
           std::memcmp(pose.digits, other.digits, sizeof pose.digits) == 0;
}

// Takes how the legs are solved now, unless somebody keyed them otherwise.
bool SolveAlike(LimbKeyList& leg, const LimbKeyList& now) {
    const std::size_t count = leg.records.size();
    if (now.records.size() != count) return false;
    for (std::size_t k = 0; k < count; ++k) {
        if (!AreAlike(leg.records[k], now.records[k])) return false;
        leg.records.Edit(k) = now.records[k];
    }
    return true;
}

std::vector<bool> GetSelection(SkeletonRecord& record) {
    std::vector<bool> selected;
    const auto add = [&selected](const auto& list) {
        for (const Key& key : list.track->keys) {
            selected.push_back(key.selected);
            for (int i = 0; i < kMaxLinkTracks; ++i) selected.push_back(key.linkSelected.Test(i));
        }
    };
    ForEachBodyKeyList(record, add);
    for (const LimbRecord& leg : record.legs) add(leg.keys);
    return selected;
}

// Nothing was edited or selected since then.
bool IsAsAfter(const FootstepEditRow& row, SkeletonRecord& now) {
    if (row.locks != GetAdaptLocks()) return false;
    const std::unique_ptr<SkeletonRecord> followed = CopyLayer(*row.after);
    for (int side = 0; side < 2; ++side)
        if (!SolveAlike(followed->legs[side].keys, now.legs[side].keys)) return false;
    return FindMotionChanges(*followed, now).empty() && GetSelection(*followed) == GetSelection(now);
}

void TakeKeys(SkeletonRecord& record, const SkeletonRecord& before) {
    record.motionStartFrame = before.motionStartFrame;
    record.motionEndFrame = before.motionEndFrame;
    record.horizontalKeys.Assign(before.horizontalKeys);
    record.verticalKeys.Assign(before.verticalKeys);
    record.turnKeys.Assign(before.turnKeys);
    record.pelvisKeys.Assign(before.pelvisKeys);
    record.headKeys.Assign(before.headKeys);
    record.spine.keys.Assign(before.spine.keys);
    record.tail.keys.Assign(before.tail.keys);
    for (int i = 0; i < 2; ++i) {
        record.ponytails[i].keys.Assign(before.ponytails[i].keys);
        record.legs[i].keys.Assign(before.legs[i].keys);
        record.arms[i].keys.Assign(before.arms[i].keys);
    }
    for (int i = 0; i < 3; ++i) record.props[i].keys.Assign(before.props[i].keys);
    for (std::size_t i = 0; i < record.xtras.size(); ++i) record.xtras[i]->keys.Assign(before.xtras[i]->keys);
}

// What belongs to those keys. A footstep may have come past some of the other foot.
void TakeGait(FootprintTrack& footsteps, const FootprintTrack& before) {
    footsteps.transitions = before.transitions;
    footsteps.segments = before.segments;
    for (int i = 0; i < footsteps.count; ++i) {
        const int former = before.sideLists[int(footsteps.sides[i])][footsteps.sideSlots[i]].step;
        before.freeFormSteps.Test(former) ? footsteps.freeFormSteps.Set(i) : footsteps.freeFormSteps.Clear(i);
        footsteps.freeFormStart[i] = before.freeFormStart[former];
        footsteps.freeFormEnd[i] = before.freeFormEnd[former];
    }
    footsteps.StoreFreeFormPeriods();
}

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
        constexpr double kSame = 1e-3;
        return Distance(footsteps.positions[step.step], before.positions[former.step]) <= kSame &&
               std::abs(footsteps.headings[step.step] - before.headings[former.step]) <= kSame;
    });
}

}  // namespace

FollowedEdits::FollowedEdits(SkeletonRecord& record, const FootprintTrack& former,
                             const EditedFootsteps& edited)
    : row(std::make_shared<FootstepEditRow>()) {
    std::unique_ptr<SkeletonRecord> now = CopyLayer(record);
    now->footsteps = former;
    const auto last = RecentRows::Get().Find([&](const FootstepEditRow& row) {
        return IsBeside(row.edited.retimed, edited.retimed) && IsBeside(row.edited.moved, edited.moved) &&
               !(edited.retimed && row.cutsStrides) && IsAsAfter(row, *now);
    });
    if (last) {
        row->before = last->before;
        row->edited = last->edited;
    } else {
        row->before = std::move(now);
    }
    Add(row->edited.retimed, edited.retimed);
    Add(row->edited.moved, edited.moved);
    toFollow = edited;
    if (!last) {
        StoreWhetherCut(record);
        return;
    }
    const bool sameTimes = HaveSameTimes(record.footsteps, row->before->footsteps);
    const bool samePlaces = HaveSamePlaces(record.footsteps, row->before->footsteps);
    if (sameTimes && samePlaces) row->edited = {};
    TakeKeys(record, *row->before);
    TakeGait(record.footsteps, row->before->footsteps);
    StoreWhetherCut(record);
    // Where footsteps only make room, or lie elsewhere, each edit keeps what the last one has made.
    if (sameTimes || samePlaces || row->cutsStrides) {
        toFollow = row->edited;
    } else {
        TakeKeys(record, *now);
        TakeGait(record.footsteps, now->footsteps);
    }
}

void FollowedEdits::StoreWhetherCut(SkeletonRecord& record) {
    record.footsteps.SaveTransitions();
    row->cutsStrides = row->edited.retimed && FindCutStrides(record);
}

void FollowedEdits::Finish(const SkeletonRecord& record) {
    row->after = CopyLayer(record);
    row->locks = GetAdaptLocks();
    RecentRows::Get().Add(std::move(row));
}

}  // namespace kavel
