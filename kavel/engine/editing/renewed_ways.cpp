/*
 * Makes the motion around edited footsteps anew and puts back what was not the gait's to change.
 * RenewWaysAstray starts from the swings that SwingWays reports as astray, RenewMotionOfGaits from
 * feet that now land elsewhere than before the edit. Both widen the footsteps to a span of time
 * and cut it off before the motion's last frame. What has to survive is copied before RenewMotion
 * runs and written back after it. Settling the motion and taking the generated angles come last,
 * over the same span.
 */
#include "kavel/engine/editing/renewed_ways.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "kavel/engine/editing/merged_keys.h"
#include "kavel/engine/editing/posed_body.h"
#include "kavel/engine/editing/regenerated_motion.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/wanted_heights.h"
#include "kavel/engine/gait/footstep_update.h"
#include "kavel/engine/gait/generated_angles.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/legs/leg_generation.h"
#include "kavel/engine/gait/legs/swing_ways.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Poses of arms, spine and head. They have their places between the footsteps, and need no others.
class UpperBody {
  public:
    // Whole key lists are copied, so Restore undoes whatever was written to these parts anywhere
    // in the motion, not just within the renewed span.
    explicit UpperBody(const SkeletonRecord& record) {
        for (int i = 0; i < record.armCount; ++i) arms[i].Assign(record.arms[i].keys);
        spine.Assign(record.spine.keys);
        head.Assign(record.headKeys);
    }
    void Restore(SkeletonRecord& record) const {
        for (int i = 0; i < record.armCount; ++i) record.arms[i].keys.Assign(arms[i]);
        record.spine.keys.Assign(spine);
        record.headKeys.Assign(head);
    }

  private:
    std::array<LimbKeyList, 2> arms;
    ChainKeyList spine;
    HeadKeyList head;
};

// Recorded feet stand as they did before swings that keep their keys: else these would begin with a leap. A
// stand before a new swing goes with that.
class RecordedStands {
  public:
    // Has to be built before RenewMotion: it judges by the swings' keys as they are then, and
    // keeps the legs' former keys for Restore.
    explicit RecordedStands(const SkeletonRecord& record) {
        for (int side = 0; side < 2; ++side) {
            legs[side].Assign(record.legs[side].keys);
            const KeyTrack& track = *legs[side].track;
            const StepList& steps = record.footsteps.sideLists[side];
            for (std::size_t i = 0; i < steps.size(); ++i) {
                const Interval stand(steps[i].start, steps[i].End());
                // True where no key lies between the stand's end and the next footstep. With a
                // stand that ends at 100 and a next start at 160, keys at 100 and 160 give the
                // same index twice; one at 130 makes them differ. The last stand of a side has no
                // swing behind it and so doesn't count as followed by a new one.
                const bool swingsAnew =
                    i + 1 < steps.size() &&
                    track.FindKeyAfterTime(stand.End()) == track.FindKeyAtOrAfterTime(steps[i + 1].start);
                if (!swingsAnew && IsRecorded(track, stand)) stands[side].push_back(stand);
            }
        }
    }
    void Restore(SkeletonRecord& record) const {
        for (int side = 0; side < 2; ++side)
            for (const Interval& stand : stands[side]) {
                LimbKeyList& leg = record.legs[side].keys;
                const KeyTrack& former = *legs[side].track;
                // Both ends of the stand belong to it, in the former keys as in the new ones. The
                // two lists are indexed apart, since regeneration may have shifted the keys.
                const int first = former.FindKeyAtOrAfterTime(stand.Start());
                const int end = former.FindKeyAfterTime(stand.End());
                const int firstNew = leg.track->FindKeyAtOrAfterTime(stand.Start());
                const int endNew = leg.track->FindKeyAfterTime(stand.End());
                if (endNew - firstNew == end - first) continue;  // it has them still
                // Backwards, so that the indices still to be deleted stay valid.
                for (int k = endNew - 1; k >= firstNew; --k) leg.DeleteKey(k);
                for (int k = first; k < end; ++k) InsertKeyOf(leg, legs[side], k);
            }
    }

  private:
    std::array<LimbKeyList, 2> legs;
    std::array<std::vector<Interval>, 2> stands;
};

// The body's way to where the animator posed it, through his poses, and back.
class WayThroughPoses {
  public:
    // Where a gap closes the body was far from its way over that, and only told poses are the animator's. A
    // recorded body would leap to any other key.
    WayThroughPoses(const SkeletonRecord& record, bool closesGap) {
        constexpr float kPosed = 0.1f;  // in leg lengths
        former.Assign(record.horizontalKeys);
        for (int k = 0; k < int(former.records.size()); ++k) {
            // Where a gap closes, distance from the way says nothing about who posed the key, and
            // only recorded keys pass this test.
            const auto looksPosed = [&] {
                return IsRecorded(*former.track, k) ||
                       (!closesGap && former.records[k].polarDistance > kPosed);
            };
            if (IsOwn(former.track->keys[k], looksPosed)) AddToRows(rows, k, kOneBetween);
        }
        // The gait's keys next to them belonged to another way.
        for (const auto [first, last] : rows)
            for (const int k : {first - 1, last + 1})
                if (k >= 0 && k < int(former.records.size()) &&
                    former.track->keys[k].posedBy == PosedBy::Gait)
                    former.records.Edit(k).polarDistance = 0;
    }

    void RestoreIn(SkeletonRecord& record, const FootstepSpan& span) const {
        HorizontalKeyList& path = record.horizontalKeys;
        const SharedList<Key>& keys = former.track->keys;
        for (const auto [first, last] : rows) {
            // A row that reaches into the span is restored whole. For a span from 100 to 200 a row
            // from 180 to 240 comes back up to 240, while one from 210 to 240 is left alone.
            if (keys[last].time < span.start || span.end < keys[first].time) continue;
            // One former key on either side comes along, to lead into the row and out of it. At
            // the ends of the list there is none, and the join on that side is skipped.
            const int before = std::max(first - 1, 0), behind = std::min(last + 1, int(keys.size()) - 1);
            // New keys between the two outer ones, these included, have to go first, or they would
            // stand among the restored ones.
            for (int k = int(path.records.size()) - 1; k >= 0; --k) {
                const int time = path.track->keys[k].time;
                if (keys[before].time <= time && time <= keys[behind].time) path.DeleteKey(k);
            }
            for (int k = before; k <= behind; ++k) InsertKeyOf(path, former, k);
            // The ranges end one tick before the row and begin one tick behind it, so the posed
            // keys themselves are not in them.
            if (before < first) JoinBesidePath(path, keys[before].time, keys[first].time - 1);
            if (last < behind) JoinBesidePath(path, keys[last].time + 1, keys[behind].time);
        }
        ReapplyComKeysToFootsteps(record);
    }

  private:
    HorizontalKeyList former;
    std::vector<KeyRow> rows;
};

// By far, and not all of them: a foot rolls and swings otherwise for such strides.
bool WereMovedApart(const SkeletonRecord& record, const std::array<std::vector<Vec>, 2>& former) {
    constexpr float kFar = 0.9f;  // in leg lengths
    const std::array<std::vector<Vec>, 2> landings = GetLandings(record);
    // The first landing's move is the measure for the others, so a gait that was shifted as a
    // whole doesn't count. With legs of length 40, moves of 100 everywhere differ by 0; if one
    // foot stays where it was, the difference of 100 exceeds 36. Landings are paired by their
    // order, and surplus ones are ignored.
    std::optional<Vec> first;
    for (int side = 0; side < 2; ++side)
        for (std::size_t i = 0; i < std::min(landings[side].size(), former[side].size()); ++i) {
            const Vec moved = landings[side][i] - former[side][i];
            if (!first) first = moved;
            if (Distance(moved, *first) > kFar * GetLegLength(record)) return true;
        }
    return false;
}

// A single key in the span that somebody else posed is enough to say no, and so is a body key in a
// free form period. Keys exactly on the span's ends count.
bool IsMadeByGaits(const SkeletonRecord& record, const FootstepSpan& span) {
    const auto isWithin = [&span](const Key& key) { return span.start <= key.time && key.time <= span.end; };
    for (const LimbRecord& leg : record.legs)
        for (int k = 0; k < int(leg.keys.records.size()); ++k) {
            const LimbKeyRecord& pose = leg.keys.records[k];
            const Key& key = leg.keys.track->keys[k];
            // A foot in the air that is tied to a target counts as held even if the gait made its
            // key.
            const bool isHeld = pose.footstepPhase == InAir && pose.ikBlend > 0;
            if (isWithin(key) && (isHeld || key.posedBy != PosedBy::Gait)) return false;
        }
    return std::ranges::none_of(record.horizontalKeys.track->keys, [&](const Key& key) {
        return isWithin(key) &&
               (key.posedBy != PosedBy::Gait || record.footsteps.IsInFreeFormPeriod(key.time));
    });
}

}  // namespace

void RenewWaysAstray(SkeletonRecord& record, const SwingWays& ways, bool withBody) {
    // Without ways astray nothing further is done, not even settling.
    const std::optional<NewWays> astray = ways.LeaveWaysAstray(record);
    if (!astray) return;
    FootstepSpan span = GetSpanToRenew(record, astray->footsteps.first, astray->footsteps.last);
    span.end = std::min(span.end, record.motionEndFrame - 1);  // the motion ends as it did
    {
        // The inner block matters: quaternions is destroyed at its end, before the motion is
        // settled and angles are taken.
        const QuaternionsOnly quaternions(record);
        const WantedHeights heights(record);
        if (withBody) {
            const UpperBody upperBody(record);
            const RecordedStands stands(record);
            const WayThroughPoses poses(record, astray->closesGap);
            RenewMotion(record, span, astray->sides);
            poses.RestoreIn(record, span);
            stands.Restore(record);
            // Over a gap that closes, arms, spine and head keep what RenewMotion gave them.
            if (!astray->closesGap) upperBody.Restore(record);
        }
        heights.RestorePoses(record);
        RenewLostSwings(record);
    }
    SettleFootstepMotion(record, span.start, span.end);  // it came down for knees that snapped on the way
    const NewKeys newKeys = {span.start, span.end};
    // Angles are taken for as much as was renewed: the whole figure, or the legs alone.
    withBody ? TakeGeneratedAngles(record, newKeys) : TakeGeneratedLegAngles(record, newKeys);
}

// One place for each touchdown key, in the order of the keys. Callers compare two such lists by
// index, so the former one has to be taken before the feet move.
std::array<std::vector<Vec>, 2> GetLandings(const SkeletonRecord& record) {
    std::array<std::vector<Vec>, 2> landings;
    for (int side = 0; side < 2; ++side)
        for (const LimbKeyRecord& key : record.legs[side].keys.records)
            if (key.footstepPhase == TouchDown) landings[side].push_back(key.ikTarget);
    return landings;
}

void RenewMotionOfGaits(SkeletonRecord& record, int first, int last,
                        const std::array<std::vector<Vec>, 2>& formerLandings) {
    if (!WereMovedApart(record, formerLandings)) return;
    // While the footsteps are out of reach there is no way that would be right.
    if (first > 0 &&
        AreOutOfReach(record, record.footsteps.EntryOf(first - 1), record.footsteps.EntryOf(first)))
        return;
    constexpr int kBeside = 3;  // up to the stand that a foot leaves for them
    // Clamped to footsteps that exist: of 7 footsteps with 1 to 5 changed, the range is 0 to 6.
    FootstepSpan span = GetSpanToRenew(record, std::max(first - kBeside, 0),
                                       std::min(last + kBeside, record.footsteps.count - 1));
    span.end = std::min(span.end, record.motionEndFrame - 1);
    // Nothing has been changed up to here, so each return above and this one leave the record as
    // it was.
    if (!IsMadeByGaits(record, span)) return;
    {
        const QuaternionsOnly quaternions(record);
        for (LimbRecord& leg : record.legs)
            for (int k = int(leg.keys.records.size()) - 1; k >= 0; --k) {
                const int time = leg.keys.track->keys[k].time;
                // Keys on the span's ends stay, as they belong to the motion around it too. The
                // check above has made sure that no pose of the animator's is lost here.
                if (leg.keys.records[k].footstepPhase == InAir && span.start < time && time < span.end)
                    leg.keys.DeleteKey(k);
            }
        PelvisKeyList pelvis;  // follows them already, as does the body's turn, and may be posed
        TurnKeyList turns;
        pelvis.Assign(record.pelvisKeys);
        turns.Assign(record.turnKeys);
        // What this writes to pelvis and turns is replaced by the copies right after.
        RenewMotion(record, span);
        record.pelvisKeys.Assign(pelvis);
        record.turnKeys.Assign(turns);
        RenewLostSwings(record);
        for (const int side : {0, 1}) {
            const StepList& steps = record.footsteps.sideLists[side];
            // Behind a side's last footstep there is no next one to swing to, so that piece is
            // handled by itself. The test for an empty side has to come first, because back()
            // needs an element.
            if (!steps.empty() && span.start <= steps.back().End() && steps.back().End() < span.end)
                RenewLastSwing(record, side);
        }
    }
    SettleFootstepMotion(record, span.start, span.end);
    TakeGeneratedAngles(record, {span.start, span.end});
}

}  // namespace kavel
