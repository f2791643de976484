/*
 * Changes keys of a part and lets the motion on footsteps follow. SetPartKeyAtTime makes the
 * change and hands its time to FollowKey, which updates the motion at once, or only notes the time
 * while a KeysSetTogether is open for the record. In that case the destructor of the outermost one
 * does the update for all noted keys together. UpdateMotion drops the changes that footsteps need
 * not follow, and FollowKeysOnFootsteps widens the rest to the neighbouring keys and has the
 * motion worked out anew there.
 */
#include "kavel/engine/keying/key_setting.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/gait/body/footstep_com_keys.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/footstep_key_places.h"
#include "kavel/engine/gait/footsteps_from_keys.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/settled_motion.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/own_figure.h"
#include "kavel/engine/structure/part_keys.h"

namespace kavel {
namespace {

// The times between which footstep motion follows changed keys.
Interval GetFollowingRange(const SkeletonRecord& record, int part, LinkTrackSet linkTracks,
                           const Interval& changed) {
    const KeyTrack& track = *GetPartKeyTrack(record, part);
    const bool isOfWholeTrack = part == part::Vertical;
    int start, end;
    if (isOfWholeTrack)
        track.ExpandTimeRangeByOneKey(changed.Start(), changed.End(), &start, &end);
    else
        track.ExpandLinkTimeRangeByTwoKeys(changed.Start(), changed.End(), &start, &end, linkTracks);
    // The part is as its first key has it before that, and as the last one has it up to the end.
    bool isFirst = true, isLast = true;
    // Only keys of the same link tracks count. If the sole key was removed, both flags stay true
    // and the range covers the whole motion, from the first footsteps to its end.
    for (int k = 0; k < track.GetNumKeys(); ++k) {
        if (!isOfWholeTrack && !track.IsKeyInLinkTracks(k, linkTracks)) continue;
        if (track.keys[k].time < changed.Start()) isFirst = false;
        if (track.keys[k].time > changed.End()) isLast = false;
    }
    if (isFirst) start = std::min(start, record.footsteps.GetStartTime());
    if (isLast) end = std::max(end, record.motionEndFrame);
    return {start, end};
}

// Parts other than legs whose keys make the motion on footsteps follow. Changes of arms or head
// are dropped in UpdateMotion.
bool MovesHips(int part) {
    return part == part::Spine || part == part::Pelvis || IsBodyTrackPartId(part);
}

// A key that only holds the part where it is changes nothing beside it.
bool IsPosedOrGone(const KeyTrack& track, const Interval& changed) {
    int k = track.FindKeyAtOrAfterTime(changed.Start());
    // No key is left in the range, so one was removed, and the motion beside it has to change.
    if (k >= track.GetNumKeys() || track.keys[k].time > changed.End()) return true;
    for (; k < track.GetNumKeys() && track.keys[k].time <= changed.End(); ++k)
        if (track.keys[k].posedBy == PosedBy::Animator) return true;
    return false;
}

// Where the gait has no keys of its own.
bool IsInLongStand(const FootprintTrack& track, int time) {
    // The first segment that starts at or after the time, and the one before it, must both stand
    // still. With starts at 0, 30 and 60, time 30 asks segments 0 and 1, time 31 asks 1 and 2. The
    // search relies on segments in order of time.
    const auto next = std::ranges::lower_bound(track.segments, time, {}, &StepSegment::time);
    const int segment = int(next - track.segments.begin());
    return StandsStill(track, segment - 1) && StandsStill(track, segment);
}

void FollowKeysOnFootsteps(SkeletonRecord& record, const std::vector<ChangedKeys>& changed) {
    const OnOwnFigure own(record);
    const KeyTrack& heights = *record.verticalKeys.track;
    ChangedTimes following, placed;  // by keys of the body itself
    for (const ChangedKeys& keys : changed)
        for (const Interval& range : keys.times) {
            // The last index is the one before the first key behind the range. With keys at 0, 10
            // and 20 a change at 10 gives 1 to 1; a key removed at 15 gives 2 to 1, which is
            // empty.
            if (keys.part == part::Vertical)  // for when footsteps move
                UpdateVerticalKeyHeights(record, heights.FindKeyAtOrAfterTime(range.Start()),
                                         heights.FindKeyAtOrAfterTime(range.End() + 1) - 1);
            if (keys.part == part::Horizontal && record.footsteps.count > 0 &&
                IsPosedOrGone(*record.horizontalKeys.track, range))
                FollowPosesAside(record, range);
            MergeChangedInterval(IsBodyTrackPartId(keys.part) ? placed : following,
                                 GetFollowingRange(record, keys.part, keys.linkTracks, range));
        }
    // Heights of vertical keys are brought up to date above even without footsteps; what follows
    // needs them.
    if (record.footsteps.count == 0) return;
    // The hips give way where the spine bends: the feet still have to reach the ground. A body that was put
    // beyond that stays there.
    for (const Interval& range : placed) RecomputeFootstepMotion(record, false, range.Start(), range.End());
    for (const Interval& range : following) SettleFootstepMotion(record, range.Start(), range.End());
}

// The list is taken by value because entries are erased from it. Rotations are made continuous a
// second time at the end, since following the footsteps can change keys again.
void UpdateMotion(SkeletonRecord& record, std::vector<ChangedKeys> changed) {
    MakeRotationsContinuous(record);
    if (record.freeForm) return;
    RecordKeyFootstepPhases(record);
    // Where legs are posed freely, or change their footsteps first, nothing else follows them.
    const bool areLegsFollowed = record.footsteps.count > 0 &&
                                 std::ranges::any_of(changed, IsLegGroupPartId, &ChangedKeys::part) &&
                                 DoLegKeysFitFootsteps(record);
    // A leg stays in the list only if legs are followed and at least one of its ranges has an end
    // outside free form. Only the two ends of a range are tested, not what lies between.
    std::erase_if(changed, [&](const ChangedKeys& keys) {
        const auto isPosed = [&record](const Interval& range) {
            return IsFreeFormAtTime(record, range.Start()) && IsFreeFormAtTime(record, range.End());
        };
        return !MovesHips(keys.part) &&
               (!IsLegGroupPartId(keys.part) || !areLegsFollowed || std::ranges::all_of(keys.times, isPosed));
    });
    if (!changed.empty()) FollowKeysOnFootsteps(record, changed);
    MakeRotationsContinuous(record);
}

// A single leg key passes an empty list, so phases and rotations are brought up to date but no
// footstep motion follows. Leg keys noted in a KeysSetTogether do reach UpdateMotion as changes,
// as the pose is complete by then.
void FollowKey(SkeletonRecord& record, int part, LinkTrackSet linkTracks, int time) {
    if (KeysSetTogether* keys = KeysSetTogether::FindOf(record)) return keys->Add(part, linkTracks, time);
    if (LimbRecord* limb = GetLimbRecordOfPart(record, part)) UpdateLimbKeyTypes(limb->keys);
    if (IsLegGroupPartId(part))  // its caller keys the other parts of the pose first
        UpdateMotion(record, {});
    else
        UpdateMotion(record, {{part, linkTracks, {Interval(time, time)}}});
}

}  // namespace

bool SetPartKeyAtTime(SkeletonRecord& record, int part, int time, int setting, LinkTrackSet linkTracks) {
    const std::optional<ChangedKey> key = ChangePartKey(record, part, time, setting, linkTracks);
    // With these two settings the motion is left as it is, and a caller that wants it to follow
    // has to see to that.
    if (!key || setting == SetKeyOnly || setting == RemoveKeyOnly) return key.has_value();
    FollowKey(record, part, key->linkTracks, time);
    return record.freeForm || !key->isReplaced;
}

// Open objects form one static chain across all records, with the newest in front. They have to go
// in reverse order of their making, as local variables do, or the chain would point to one that is
// gone.
KeysSetTogether::KeysSetTogether(SkeletonRecord& record)
    : record(record), outer(std::exchange(innermost, this)) {}

KeysSetTogether::~KeysSetTogether() {
    // Leaves the chain first: a key set by a follow-up would otherwise be noted in this object,
    // after its changes were dealt with, and never be followed. Follow-ups come last, so they find
    // the motion already updated.
    innermost = outer;
    for (const ChangedKeys& keys : changed)
        if (LimbRecord* limb = GetLimbRecordOfPart(record, keys.part)) UpdateLimbKeyTypes(limb->keys);
    if (!changed.empty()) UpdateMotion(record, changed);
    for (const FollowedKeys& keys : followed) keys.followUp(keys.times);
}

// The search goes on after a match, so the last one found is the outermost. Nested objects for the
// same record thus stay empty, and their ends cost no update.
KeysSetTogether* KeysSetTogether::FindOf(const SkeletonRecord& record) {
    KeysSetTogether* outermost = nullptr;
    for (KeysSetTogether* keys = innermost; keys; keys = keys->outer)
        if (&keys->record == &record) outermost = keys;
    return outermost;
}

// One entry for each part, with the link tracks of all its keys joined: a key of one track at 10
// and of another at 50 make both tracks count at both times.
void KeysSetTogether::Add(int part, LinkTrackSet linkTracks, int time) {
    auto known = std::ranges::find(changed, part, &ChangedKeys::part);
    if (known == changed.end()) known = changed.insert(known, {part, linkTracks, {}});
    known->linkTracks |= linkTracks;
    AddChangedTime(known->times, time);
}

// Only the first follow-up given for a part is kept; later calls just add their time.
void KeysSetTogether::AddFollowUp(int part, int time, FollowUp followUp) {
    auto known = std::ranges::find(followed, part, &FollowedKeys::part);
    if (known == followed.end()) known = followed.insert(known, {part, std::move(followUp), {}});
    AddChangedTime(known->times, time);
}

// Takes the index of a key, not its time, so the index must still be valid for the track as it is
// now.
void FollowBodyKey(SkeletonRecord& record, int part, int key, LinkTrackSet linkTracks) {
    FollowKey(record, part, linkTracks, GetPartKeyTrack(record, part)->keys[key].time);
}

void TellHeld(SkeletonRecord& record, int part, int time) {
    const bool holdsHeight = part == part::Vertical && IsInLongStand(record.footsteps, time);
    if (IsLegGroupPartId(part) || (IsBodyTrackPartId(part) && !holdsHeight)) return;
    const KeyTrack* track = GetPartKeyTrack(record, part);
    // Once a key is known to lie right at this time, the search below cannot end on an earlier
    // one.
    if (!track || !track->HasKeyAtTime(time)) return;
    const int key = track->FindKeyAtOrBeforeTime(time);
    TellPosed(record, part, key);
    if (holdsHeight) StoreVerticalKeyHeights(record, key, key);  // not as high as the gait would have it
}

}  // namespace kavel
