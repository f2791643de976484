#include "kavel/engine/editing/poses_over_footsteps.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/work_records.h"

namespace kavel {
namespace {

int GetEndOfMotion(const FootprintTrack& footsteps) {
    int end = -1;
    for (int i = 0; i < footsteps.count; ++i)
        if (footsteps.activeSteps.Test(i)) end = std::max(end, footsteps.EntryOf(i).End());
    return end;
}

// Of a height in leg lengths, from those that the gait has next to a time.
float DistanceFromGait(const VerticalKeyList& gait, float height, int time) {
    const int last = int(gait.records.size()) - 1, before = gait.track->FindKeyAtOrBeforeTime(time);
    const float from = gait.records[std::clamp(before, 0, last)].legFraction;
    const float to = gait.records[std::clamp(before + 1, 0, last)].legFraction;
    return std::max({std::min(from, to) - height, height - std::max(from, to), 0.0f});
}

// Where the last footsteps were deleted the body ends in mid-stride, on its way to them. Nobody posed that.
bool EndsAheadOfFootsteps(const HorizontalKeyList& path, const HorizontalKeyList& gait, float legLength) {
    constexpr float kAhead = 0.1f;  // in leg lengths: a short stride's
    const int last = int(path.records.size()) - 1;
    if (last < 1 || gait.records.empty()) return false;
    // From farther back: a pose at the end may lead aside.
    Vec way = path.records[last].position - path.records[std::max(last - 2, 0)].position;
    Vec beside = path.records[last].position - gait.records[gait.records.size() - 1].position;
    way.y = beside.y = 0;
    return Dot(beside, way) > kAhead * legLength * Length(way);
}

// The keys from a time on that the animator posed. Where nobody tells, these lie farther from the gait than
// this body does in all of its motion: a recorded one is always a little off. On footsteps that had motion
// the way to a pose is the animator's, too.
template <typename List>
std::vector<KeyRow> FindPoses(const List& list, const std::vector<float>& distances, float posed, int start,
                              int motionEnd) {
    std::vector<float> usual = distances;
    if (usual.empty()) return {};
    std::ranges::nth_element(usual, usual.begin() + usual.size() / 2);
    const float farthest = posed + 2 * usual[usual.size() / 2];
    std::vector<KeyRow> rows;
    const int first = list.track->FindKeyAtOrAfterTime(start);
    for (int k = first; k < int(distances.size()); ++k) {
        if (!IsOwn(list.track->keys[k], [&] { return distances[k] > farthest; })) continue;
        if (list.track->keys[k].time <= motionEnd)
            rows = {{first, k}};
        else
            AddToRows(rows, k, 1);
    }
    return rows;
}

// The last thing that the animator has any part do.
int GetEndOfActing(const SkeletonRecord& record, int motionEnd) {
    int end = -1;
    ForEachKeyList(record, [&](const auto& list) {
        for (const Key& key : list.track->keys)
            if (key.posedBy == PosedBy::Animator && key.time <= motionEnd) end = std::max(end, key.time);
    });
    return end;
}

// Of somebody who is posed until then on footsteps that he has stood on for long, and goes on from a time on.
// The other foot needs time for its way to the next one.
int FindEndOfStand(const FootprintTrack& footsteps, int time, int posed) {
    constexpr int kLongStand = 30 * kGaitFrame, kSwing = 12 * kGaitFrame;
    int stand = posed, next = INT_MAX;
    for (const StepList& steps : footsteps.sideLists)
        for (const StepEntry& step : steps) {
            if (step.start <= posed && posed <= step.End()) stand = std::min(stand, step.start);
            if (step.start > time) next = std::min(next, step.start);
        }
    return posed - stand > kLongStand ? std::min(posed, next - kSwing) : -1;
}

bool IsOnGround(const FootprintTrack& footsteps, int time) {
    return footsteps.GetPhaseAt(0, time) == OnGround || footsteps.GetPhaseAt(1, time) == OnGround;
}

// The gait takes off and lands also where poses took the place of its keys beside them: without one of these
// the body would fly on over a footstep. Beside a pose on the ground it does so at that height.
void KeepFlightEnds(VerticalKeyList& out, const VerticalKeyList& gait, const NewRange& range) {
    const auto flies = [&gait](int k) {
        return gait.records[k].phase[0] >= LiftOff && gait.records[k].phase[1] >= LiftOff;
    };
    const auto standsBeside = [&](int k, int time) {
        if (k < 0 || k >= int(out.records.size())) return false;
        const int posed = out.track->keys[k].time;
        return std::abs(posed - time) < kLeadOver && IsOnGround(range.footsteps, posed);
    };
    for (int i = 1; i < int(gait.records.size()); ++i) {
        const int place = flies(i) != flies(i - 1) ? TakeKey(out, gait, i, range) : -1;
        if (place < 0) continue;
        for (const int posed : {place - 1, place + 1}) {
            if (!standsBeside(posed, gait.track->keys[i].time)) continue;
            for (const auto height : {&VerticalKeyRecord::comHeight, &VerticalKeyRecord::height,
                                      &VerticalKeyRecord::legFraction, &VerticalKeyRecord::heightFraction})
                out.records.Edit(place).*height = out.records[posed].*height;
            break;
        }
    }
}

}  // namespace

PosesOverFootsteps::PosesOverFootsteps(const SkeletonRecord& record, const FormerWalk& walk, int time)
    : start(time), placesEnd(time - 1), standEnd(time - 1) {
    // In leg lengths. A stride that was cut short ends as low as a run lands, where the gait now stands.
    constexpr float kPosedHeight = 0.12f, kPosedPlace = 0.06f;
    const int motionEnd = GetEndOfMotion(record.footsteps);
    SkeletonRecord& gait = GetWorkRecord(WorkRecord::FootstepMerge);
    CopyStructureAndPosture(gait, record, true);
    gait.footsteps.CopyFrom(walk.footsteps);
    ClearAllKeyLists(gait);
    GenerateFootstepAnimation(gait);
    if (gait.verticalKeys.records.empty()) return;

    const VerticalKeyList& vertical = record.verticalKeys;
    const HorizontalKeyList& path = record.horizontalKeys;
    std::vector<float> distances;
    for (int k = 0; k < int(vertical.records.size()); ++k) {
        const int keyed = vertical.track->keys[k].time;
        const bool isOverFeet = !IsInFlight(vertical.records[k]) && !walk.IsPosedFreely(keyed);
        distances.push_back(
            isOverFeet ? DistanceFromGait(gait.verticalKeys, vertical.records[k].legFraction, keyed) : 0);
    }
    heights = FindPoses(vertical, distances, kPosedHeight, time, motionEnd);
    distances.clear();
    const bool isOnItsWay = EndsAheadOfFootsteps(path, gait.horizontalKeys, GetLegLength(record));
    for (int k = 0; k < int(path.records.size()); ++k) {
        const bool isOverFeet =
            !isOnItsWay && !IsRecorded(*path.track, k) && !walk.IsPosedFreely(path.track->keys[k].time);
        distances.push_back(isOverFeet ? path.records[k].polarDistance : 0);
    }
    places = FindPoses(path, distances, kPosedPlace, time, motionEnd);

    const auto getEnd = [motionEnd](const auto& list, const std::vector<KeyRow>& rows) {
        const int end = rows.empty() ? -1 : list.track->keys[rows[0].last].time;
        return end <= motionEnd ? end : -1;
    };
    const int placed = getEnd(path, places),
              posed = std::max({placed, getEnd(vertical, heights), GetEndOfActing(record, motionEnd)});
    standEnd = std::max(standEnd, FindEndOfStand(record.footsteps, time, posed));
    placesEnd = std::max(standEnd, placed);
    if (standEnd < time) return;
    const auto keepStand = [this, time](const auto& list, int end, std::vector<KeyRow>& rows) {
        const KeyRow stand{list.track->FindKeyAtOrAfterTime(time),
                           list.track->FindKeyAtOrBeforeTime(standEnd)};
        if (stand.last < stand.first) return;
        if (end < 0)
            rows.insert(rows.begin(), stand);
        else
            rows[0].last = std::max(rows[0].last, stand.last);
    };
    keepStand(path, placed, places);
    keepStand(vertical, getEnd(vertical, heights), heights);
}

void PosesOverFootsteps::Keep(SkeletonRecord& next, SkeletonRecord& record) const {
    constexpr float kStill = 50;  // tension: nobody swings back before he goes on
    const auto insert = [&](auto& list, const auto& former, const KeyRow& row, int after) {
        const int first = former.track->keys[row.first].time, last = former.track->keys[row.last].time;
        const auto isOnStand = [&](int time) {
            return first <= standEnd && time < last + after && IsOnGround(record.footsteps, time);
        };
        for (int i = int(list.records.size()) - 1; i >= 0; --i) {
            const int time = list.track->keys[i].time;
            const bool isBeside = first - kLeadOver < time && time < last + kLeadOver;
            if (time >= start && (isBeside || isOnStand(time))) list.DeleteKey(i);
        }
        for (int k = row.first; k <= row.last; ++k) InsertKeyOf(list, former, k);
    };
    VerticalKeyList gait;
    gait.Assign(next.verticalKeys);
    for (const KeyRow& row : heights) insert(next.verticalKeys, record.verticalKeys, row, 0);
    const FootstepChangeRange range{.start = start, .end = INT_MAX, .active = 1};
    KeepFlightEnds(next.verticalKeys, gait, {range, record.footsteps});
    HorizontalKeyList path;
    path.Assign(record.horizontalKeys);
    std::vector<KeyRow> rows = places;
    int last = path.track->FindKeyAtOrBeforeTime(standEnd);
    if (standEnd >= start && last >= 0) {
        if (path.track->keys[last].time < standEnd) {
            EvaluateComTracks(record, standEnd);
            HorizontalKeyRecord shown = path.records[last];
            shown.position.x = record.comMatrix.origin.x;
            shown.position.z = record.comMatrix.origin.z;
            path.InsertKeyAtTime(shown, standEnd);
            ++last;
            for (KeyRow& row : rows) {
                row.first += row.first >= last;
                row.last += row.last + 1 >= last;
            }
        }
        BuildFootstepMotionInScratch(record);
        const SkeletonRecord& gait = *record.scratch;
        for (int k = path.track->FindKeyAtOrAfterTime(start); k <= last; ++k)
            StoreHorizontalKeyPolar(path.records.Edit(k), path.track->keys[k].time, gait.horizontalKeys,
                                    GetLegLength(record), gait.turnKeys);
        path.track->keys.Edit(last).tcb.tension = kStill;
    }
    // In the middle of a long footstep its gait has the body over it. Who stands there needn't go back.
    for (const KeyRow& row : rows) insert(next.horizontalKeys, path, row, kAfterStand);
}

}  // namespace kavel
