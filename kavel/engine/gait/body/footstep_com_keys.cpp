/*
 * Ties the body's turn and horizontal keys to the footsteps by measuring them against a reference
 * motion, generated from the footsteps alone into the scratch record. Storing writes a key's
 * difference from it into relativeRotation, or into polarAngle and polarDistance; reapplying
 * computes rotation or position from these against a rebuilt reference. Other functions treat the
 * polar pair as a flat vector beside the path, to blend, shift or join keys. PutBesidePath,
 * TakePosesAlongPath and JoinBesidePath leave key.position alone, so it has to be reapplied after
 * them, while FollowPosesAside writes both.
 */
#include "kavel/engine/gait/body/footstep_com_keys.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

#include "kavel/engine/gait/body/com_generation.h"
#include "kavel/engine/gait/body/vertical_key_heights.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/gait/key_posers.h"
#include "kavel/engine/gait/keys_beside_poses.h"
#include "kavel/engine/gait/values_by_time.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/centre_of_mass_keys.h"
#include "kavel/engine/posture/turn_keys.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_frames.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/free_form_periods.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/keyed_footsteps.h"
#include "kavel/engine/rig/leg_length.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"

namespace kavel {

namespace {

// The heading that the footsteps alone give.
Rotation ReferenceTurnAt(const TurnKeyList& reference, int time) {
    // A key exactly at this time gives its stored rotation unchanged. Between keys the rotation is
    // interpolated at the track's eased parameter.
    const int i = reference.track->FindKeyAtOrBeforeTime(time);
    if (i >= 0 && reference.track->keys[i].time == time) return reference.records[i].rotation;
    TurnKeyRecord turn;
    InterpolateRotationList(reference, float(reference.track->GetEasedKeyParameter(time, true)), turn, true);
    return turn.rotation;
}

// Same scheme as ReferenceTurnAt: the stored position on a key, an interpolated one between keys.
Point ReferencePositionAt(const HorizontalKeyList& reference, int time) {
    const int i = reference.track->FindKeyAtOrBeforeTime(time);
    if (i >= 0 && reference.track->keys[i].time == time) return reference.records[i].position;
    Point position;
    EvaluateHorizontalAtTime(reference, float(reference.track->GetEasedKeyParameter(time, true)), position);
    return position;
}

// The direction in which the body faces, on the ground.
Vec ReferenceFacingAt(const TurnKeyList& referenceTurn, int time) {
    TurnKeyRecord turn;
    Matrix m;
    InterpolateRotationListToMatrix(referenceTurn,
                                    float(referenceTurn.track->GetEasedKeyParameter(time, true)), turn, m);
    // The facing is the x axis of the turn matrix. It is flattened before it is brought to length
    // one: a leaning body would otherwise give a shorter vector on the ground, and PlaceByPolar
    // would put keys too near.
    Vec facing = m.x;
    facing.y = 0;
    facing = Unit(facing);
    return facing;
}

// Inverse of StoreHorizontalKeyPolar; it writes x and z and leaves the height. With the reference
// facing along +x, a polarDistance of 0.5 and legs of 80, angle 0 puts the key 40 further along x,
// and a quarter turn puts it 40 towards -z.
void PlaceByPolar(HorizontalKeyRecord& key, int time, const HorizontalKeyList& reference, float legLength,
                  const TurnKeyList& referenceTurn) {
    const Vec facing = ReferenceFacingAt(referenceTurn, time);
    const float c = std::cos(key.polarAngle), s = std::sin(key.polarAngle);
    const Point centre = ReferencePositionAt(reference, time);
    const float distance = key.polarDistance * legLength;
    key.position.x = centre.x + (c * facing.x + s * facing.z) * distance;
    key.position.z = centre.z + (c * facing.z - s * facing.x) * distance;
}

bool IsSameStep(const StepEntry& a, const StepEntry& b) {
    return a.start == b.start && a.duration == b.duration && a.step == b.step;
}

// The same footsteps, walked by a figure with legs as far apart and as long, give the same motion.
bool HasSameFootsteps(const SkeletonRecord& a, const SkeletonRecord& b) {
    const FootprintTrack &own = a.footsteps, &other = b.footsteps;
    // Leg lengths and hip distance are compared exactly, so the slightest change of the figure
    // counts as another motion.
    if (own.count != other.count || a.legs[0].totalLength != b.legs[0].totalLength ||
        a.legs[1].totalLength != b.legs[1].totalLength ||
        a.pelvisDims[CentreToHip] != b.pelvisDims[CentreToHip])
        return false;
    for (int side = 0; side < 2; ++side) {
        // With both ends given, std::equal also tells lists of different lengths apart.
        const StepList &steps = own.sideLists[side], &others = other.sideLists[side];
        if (!std::equal(steps.begin(), steps.end(), others.begin(), others.end(), IsSameStep)) return false;
    }
    for (int i = 0; i < own.count; ++i) {
        // Headings are compared by the shortest angle, since those in the scratch record have been
        // unwrapped and may differ from the rig's by whole turns. Positions have to match exactly.
        const float turn = ShortestAngleBetween(own.headings[i], other.headings[i]);
        if (!IsNearZero(turn) || !std::equal(own.positions[i].Floats(), own.positions[i].Floats() + 3,
                                             other.positions[i].Floats()))
            return false;
    }
    return true;
}

}  // namespace

// Takes both the lock and a free-form time; with the lock off, keys in free form are reapplied
// like the others.
bool IsLockedInFreeForm(const SkeletonRecord& record, int time) {
    return adaptLocks[AdaptLockFreeForm] && IsFreeFormAtTime(record, time);
}

// The offset stands on the left, rotation = relativeRotation * reference, and ReapplyTurnKeys has
// to multiply in the same order. Without reference keys the former offset stays.
void StoreTurnKeyOffset(TurnKeyRecord& key, int time, const TurnKeyList& reference) {
    if (reference.records.empty()) return;
    key.relativeRotation = key.rotation * Inverse(ReferenceTurnAt(reference, time));
}

void StoreTurnKeyOffsets(TurnKeyList& list, const TurnKeyList& reference) {
    for (size_t i = 0; i < list.records.size(); ++i)
        StoreTurnKeyOffset(list.records.Edit(i), list.track->keys[i].time, reference);
}

void ReapplyTurnKeys(const SkeletonRecord& record, TurnKeyList& list, const TurnKeyList& reference) {
    if (reference.records.empty()) return;
    for (size_t i = 0; i < list.records.size(); ++i) {
        const int time = list.track->keys[i].time;
        TurnKeyRecord& key = list.records.Edit(i);
        // A locked key keeps its rotation and has its offset measured anew, so that the two agree
        // again under the changed reference.
        if (IsLockedInFreeForm(record, time))
            StoreTurnKeyOffset(key, time, reference);
        else
            key.rotation = key.relativeRotation * ReferenceTurnAt(reference, time);
    }
    // A quaternion and its negative are the same rotation, and the products above may come out
    // with either sign. Neighbours of opposite sign would make the body turn the long way round
    // between them.
    list.EnforceQuatContinuity();
}

// Splits the ground offset into a part along the reference facing and a part along the side
// vector. Facing +x with an offset of (30, 0, -40) gives 30 along and 40 aside, so an angle of
// about 53 degrees; the distance of 50 is 0.5 for legs of 100. Without both reference lists the
// key keeps its former values.
void StoreHorizontalKeyPolar(HorizontalKeyRecord& key, int time, const HorizontalKeyList& reference,
                             float legLength, const TurnKeyList& referenceTurn) {
    if (reference.records.empty() || referenceTurn.records.empty()) return;
    const Vec facing = ReferenceFacingAt(referenceTurn, time);
    Vec offset = key.position - ReferencePositionAt(reference, time);
    // Height is no part of the offset; left in, it would lengthen the distance of a key that is
    // merely higher than the reference.
    offset.y = 0;
    const Vec side = {facing.z, 0, -facing.x};
    key.polarAngle = float(SafeAtan2(float(Dot(side, offset)), float(Dot(facing, offset))));
    key.polarDistance = float(Length(offset) / legLength);
}

void StoreHorizontalKeyPolars(HorizontalKeyList& list, const HorizontalKeyList& reference, float legLength,
                              const TurnKeyList& referenceTurn) {
    for (size_t i = 0; i < list.records.size(); ++i)
        StoreHorizontalKeyPolar(list.records.Edit(i), list.track->keys[i].time, reference, legLength,
                                referenceTurn);
}

// Each key goes back to its stored angle and distance around the new reference. One locked in free
// form keeps its position and gets new polar values instead, as in ReapplyTurnKeys.
void ReapplyHorizontalKeys(const SkeletonRecord& record, HorizontalKeyList& list,
                           const HorizontalKeyList& reference, float legLength,
                           const TurnKeyList& referenceTurn) {
    if (reference.records.empty() || referenceTurn.records.empty()) return;
    for (size_t i = 0; i < list.records.size(); ++i) {
        const int time = list.track->keys[i].time;
        HorizontalKeyRecord& key = list.records.Edit(i);
        if (IsLockedInFreeForm(record, time)) {
            StoreHorizontalKeyPolar(key, time, reference, legLength, referenceTurn);
            continue;
        }
        PlaceByPolar(key, time, reference, legLength, referenceTurn);
    }
}

// Works on a copy, so the rig's own keys and headings are untouched. The old key lists are cleared
// first, the footsteps rebuilt next, and the body's keys generated last from the result.
void BuildFootstepMotionInScratch(SkeletonRecord& record) {
    SkeletonRecord& scratch = GetScratchRecord(record);
    CopyStructureAndPosture(scratch, record, true);
    scratch.motionEndFrame = record.motionEndFrame;
    scratch.footsteps.CopyFrom(record.footsteps);
    scratch.footsteps.allFreeForm = 0;  // captures are in free form until they are on their footsteps
    ClearAllKeyLists(scratch);
    // Holds until the function returns, so the animator's locks do not affect the reference.
    const SuspendedAdaptLocks unlocked;
    // Set only while the steps are rebuilt and the keys generated; it is taken back below.
    scratch.footsteps.makesMotion = true;
    scratch.footsteps.UnwrapHeadings();
    scratch.footsteps.Rebuild();
    GenerateComKeysFromSegments(scratch);
    scratch.footsteps.makesMotion = false;
}

void UpdateFootstepMotionInScratch(SkeletonRecord& record) {
    // Compares just what HasSameFootsteps looks at. When that matches, the scratch motion is used
    // again, which saves generating it at each call.
    if (!record.scratch || !HasSameFootsteps(*record.scratch, record)) BuildFootstepMotionInScratch(record);
}

// Changes only the stored offsets; the rotations and positions of the keys stay. The reference is
// built afresh here, without asking whether the scratch motion would still do.
void RefitComKeysToFootsteps(SkeletonRecord& record) {
    const WithoutNewFootsteps own(record);
    BuildFootstepMotionInScratch(record);
    const SkeletonRecord& reference = *record.scratch;
    StoreTurnKeyOffsets(record.turnKeys, reference.turnKeys);
    StoreHorizontalKeyPolars(record.horizontalKeys, reference.horizontalKeys, GetLegLength(record),
                             reference.turnKeys);
}

// Horizontal keys are placed against the reference turns, not the rig's own, so the result for one
// list does not depend on the other having been done.
void ReapplyComKeysToFootsteps(SkeletonRecord& record) {
    const WithoutNewFootsteps own(record);
    BuildFootstepMotionInScratch(record);
    const SkeletonRecord& reference = *record.scratch;
    const float legLength = GetLegLength(record);
    // Locked keys stay where they are, also when the lock is off again: that is their place from now on.
    if (adaptLocks[AdaptLockTurn])
        StoreTurnKeyOffsets(record.turnKeys, reference.turnKeys);
    else
        ReapplyTurnKeys(record, record.turnKeys, reference.turnKeys);
    if (adaptLocks[AdaptLockHorizontal]) {
        StoreHorizontalKeyPolars(record.horizontalKeys, reference.horizontalKeys, legLength,
                                 reference.turnKeys);
    } else {
        ReapplyHorizontalKeys(record, record.horizontalKeys, reference.horizontalKeys, legLength,
                              reference.turnKeys);
        // Between the keys the body follows the new path, too.
        RecomputePartTangents(record, part::Horizontal, false);
    }
    // Comes last because it reads both lists, which have to be in their final places.
    UpdateHorizontalKeyFacing(record.horizontalKeys, record.turnKeys, legLength);
}

// How far the legs that stand carry the posed body at a time. Nothing where none does.
static std::optional<float> GetSupportedHeight(SkeletonRecord& record, int time) {
    const int phases[2] = {record.footsteps.GetPhaseAt(0, time), record.footsteps.GetPhaseAt(1, time)};
    if (phases[0] == InAir && phases[1] == InAir) return {};
    // ComputeSupportComHeight leaves its result in the body's own matrix. The posed height is kept
    // here and put back while the result is read out, so callers see their pose at its former
    // height.
    const float posed = record.comMatrix.origin.y;
    ComputeSupportComHeight(record, phases[0], phases[1], time);
    return std::exchange(record.comMatrix.origin.y, posed);
}

// Stores the body's offset from the reference at one time and applies it at the other, first on
// the ground, then in height and turn. Does nothing if the reference has no keys.
void MoveBodyAlongFootsteps(SkeletonRecord& record, int from, int to) {
    UpdateFootstepMotionInScratch(record);
    constexpr float kRaised = 0.02f;  // in leg lengths: by the animator
    const HorizontalKeyList& places = record.scratch->horizontalKeys;
    const TurnKeyList& turns = record.scratch->turnKeys;
    if (places.records.empty() || turns.records.empty()) return;
    const float legLength = GetLegLength(record);
    Point& position = record.comMatrix.origin;
    // Has to be asked before the body is moved, as the answer belongs to the pose at the first
    // time.
    const std::optional<float> supported = GetSupportedHeight(record, from);
    // With legs of 100 that carry the body at 95, the limit is 97: a body at 98 counts as raised
    // on purpose, one at 96 does not.
    const bool isRaised = supported && position.y > *supported + kRaised * legLength;
    HorizontalKeyRecord key;
    // A key on the stack, so that the functions for keys can be used on a body that has none.
    key.position = position;
    StoreHorizontalKeyPolar(key, from, places, legLength, turns);
    PlaceByPolar(key, to, places, legLength, turns);
    position.x = key.position.x;
    position.z = key.position.z;
    // The height changes by as much as the ground under the footsteps: from a step at 10 to one at
    // 25 the body rises by 15, and a crouch stays as deep.
    position.y += GetLowerFootstepHeightAt(record.footsteps, to, legLength) -
                  GetLowerFootstepHeightAt(record.footsteps, from, legLength);
    Rotation& rotation = record.turnCurrent.rotation;
    // The same offset as in StoreTurnKeyOffset, taken at one time and applied at the other in one
    // go.
    rotation = (rotation * Inverse(ReferenceTurnAt(turns, from))) * ReferenceTurnAt(turns, to);
    SetTurn(record.comMatrix, QuatToMatrix(rotation));
    // Asked again at the new place, after position and turn are set. The legs can only lower the
    // body here, so one that is crouching is not lifted; one raised before, or with no foot down,
    // keeps its height.
    if (const std::optional<float> height = GetSupportedHeight(record, to); height && !isRaised)
        position.y = std::min(position.y, *height);
}

// x is along the reference facing and y to its side, in leg lengths. Vectors can be averaged where
// angles cannot: 170 and -170 degrees have a mean of 0, but their vectors meet at 180.
static Vec PlaceBesidePath(const HorizontalKeyRecord& key) {
    return Vec{std::cos(key.polarAngle), std::sin(key.polarAngle), 0} * key.polarDistance;
}

// Inverse of PlaceBesidePath. Only the polar values change, not the key's position.
static void PutBesidePath(HorizontalKeyRecord& key, const Vec& place) {
    key.polarAngle = std::atan2(place.y, place.x);
    key.polarDistance = float(Length(place));
}

void PutBesidePath(HorizontalKeyList& list, int place) {
    const int last = int(list.records.size()) - 1;
    // The first key takes its successor on both sides and the last key its predecessor, so either
    // is simply given its neighbour's place.
    const int before = place > 0 ? place - 1 : std::min(place + 1, last),
              after = place < last ? place + 1 : before;
    HorizontalKeyRecord& key = list.records.Edit(place);
    // A key that is alone in the list has nothing to go by and lies on the path itself.
    key.polarDistance = 0;
    if (before == place) return;
    const SharedList<Key>& keys = list.track->keys;
    const int start = keys[before].time, length = keys[after].time - start;
    // Part of the time between the neighbours: a key at 20 between keys at 10 and 40 gets 1/3.
    // Where both neighbours are the same key the length is 0, and the part too.
    const float part = length > 0 ? float(keys[place].time - start) / float(length) : 0;
    PutBesidePath(key,
                  Lerp(PlaceBesidePath(list.records[before]), PlaceBesidePath(list.records[after]), part));
}

void TakePosesAlongPath(HorizontalKeyList& list) {
    ValuesByTime<Vec> moved;
    const SharedList<Key>& keys = list.track->keys;
    // A gait key close to a pose may have been drawn aside by it, and so does not tell how far the
    // path has moved.
    const auto followsPose = [&](std::size_t k) {
        // For the first key, k - 1 wraps round to a huge number, which the comparison with the
        // size rejects.
        const auto isPose = [&](std::size_t other) {
            return other < keys.size() && std::abs(keys[other].time - keys[k].time) <= kBesidePose &&
                   MayBeFollowed(*list.track, int(other));
        };
        return isPose(k - 1) || isPose(k + 1);
    };
    for (std::size_t k = 0; k < list.records.size(); ++k)
        if (keys[k].posedBy == PosedBy::Gait && !followsPose(k))
            moved[list.track->keys[k].time] = PlaceBesidePath(list.records[k]);
    // Without gait keys to measure by, the poses stay as they are.
    for (std::size_t k = 0; k < list.records.size() && !moved.IsEmpty(); ++k) {
        if (list.track->keys[k].posedBy != PosedBy::Animator) continue;
        // The shift at the pose's time is blended from the gait keys around it and taken off. With
        // 0.2 before and 0.4 after, a pose halfway at 0.5 has moved by 0.3 and ends at 0.2.
        const auto [before, after, part] = moved.Around(list.track->keys[k].time);
        PutBesidePath(list.records.Edit(k), PlaceBesidePath(list.records[k]) - Lerp(before, after, part));
    }
}

void JoinBesidePath(HorizontalKeyList& list, int from, int to) {
    // From the pose to the key next to it. Before a pose the feet still carry the body, which has to be
    // nearer.
    constexpr int kBehind = 6 * kGaitFrame, kBefore = 3 * kGaitFrame;
    const SharedList<Key>& keys = list.track->keys;
    // At least 1, so that there is a key before the range to come from.
    const int first = std::max(list.track->FindKeyAtOrAfterTime(from), 1);
    const int last = std::min(list.track->FindKeyAfterTime(to), int(keys.size())) - 1;
    // Moves key k towards the posed one until it is no further away than the pace allows in the
    // time between them, and tells whether it had to. False ends the walk through the range.
    const auto join = [&](int k, int posed) {
        const int away = std::abs(keys[k].time - keys[posed].time);
        const bool isNextToIt = std::abs(k - posed) == 1;
        // Only the key right next to the pose is held to this limit; once it has been joined,
        // those beyond it follow by pace alone.
        if (isNextToIt && away > (posed < k ? kBehind : kBefore)) return false;
        const Vec pose = PlaceBesidePath(list.records[posed]), way = PlaceBesidePath(list.records[k]) - pose;
        const double reached = kPaceFromPose * float(away);
        if (Length(way) <= reached) return false;
        // If 0.2 can be reached in the time and the key lies 0.5 away, it is put at 0.4 of the way
        // from the pose.
        PutBesidePath(list.records.Edit(k), pose + way * float(reached / Length(way)));
        return true;
    };
    // Forwards from the key before the range, up to the first key that is already within reach.
    for (int k = first; k <= last && join(k, first - 1);) ++k;
    if (last + 1 == int(keys.size())) return;
    // Backwards from the key after the range, starting from what the first walk has left.
    for (int k = last; k >= first && join(k, last + 1);) --k;
}

void FollowPosesAside(SkeletonRecord& record, const Interval& changed) {
    constexpr float kNoticeable = 0.03f;  // in leg lengths
    HorizontalKeyList& list = record.horizontalKeys;
    const SharedList<Key>& keys = list.track->keys;
    // The changed interval, or a single pose, widened by kBesidePose at both ends.
    const auto isNear = [&](int k, const Interval& range) {
        return keys[k].time >= range.Start() - kBesidePose && keys[k].time <= range.End() + kBesidePose;
    };
    // May have followed a pose, or does so now.
    const auto isBesidePose = [&](int k) {
        return isNear(k, changed) || std::ranges::any_of(std::array{k - 1, k + 1}, [&](int pose) {
                   return pose >= 0 && pose < int(keys.size()) && keys[pose].posedBy == PosedBy::Animator &&
                          isNear(k, {keys[pose].time, keys[pose].time});
               });
    };
    // Such keys are the measure for the gait's way. The loop below edits only keys beside a pose,
    // so it never measures by a key that it has moved itself.
    const auto isOnItsWay = [&](int k) { return keys[k].posedBy == PosedBy::Gait && !isBesidePose(k); };
    // From one to the other nobody goes back to the gait's way for a moment.
    const auto isBetweenPoses = [&](int k) {
        return k > 0 && k + 1 < int(keys.size()) && keys[k - 1].posedBy == PosedBy::Animator &&
               keys[k + 1].posedBy == PosedBy::Animator &&
               keys[k + 1].time - keys[k - 1].time <= 2 * kBesidePose;
    };
    UpdateFootstepMotionInScratch(record);
    // A pose beside the changed one may be one of many, frame by frame, from now on, or no longer.
    const int first = list.track->FindKeyAtOrAfterTime(changed.Start() - 2 * kBesidePose);
    for (int k = first; k < int(keys.size()) && keys[k].time <= changed.End() + 2 * kBesidePose; ++k) {
        // Left alone are keys not set by the gait, those away from any pose, those keyed frame by
        // frame and those in free form.
        if (keys[k].posedBy != PosedBy::Gait || !isBesidePose(k) || IsKeyedFrameByFrame(*list.track, k) ||
            IsFreeFormAtTime(record, keys[k].time))
            continue;
        // Where the gait has the body, as its next keys on both sides tell.
        int before = k - 1, after = k + 1;
        while (before >= 0 && !isOnItsWay(before)) --before;
        while (after < int(keys.size()) && !isOnItsWay(after)) ++after;
        const Vec from = before >= 0 ? PlaceBesidePath(list.records[before]) : Vec(),
                  to = after < int(keys.size()) ? PlaceBesidePath(list.records[after]) : Vec();
        // Starts from the middle between the gait's places on both sides and is then drawn towards
        // the poses.
        Vec place = (from + to) * 0.5f;
        const Vec former = PlaceBesidePath(list.records[k]);
        for (const int pose : {k - 1, k + 1}) {
            if (pose < 0 || pose >= int(keys.size()) || !MayBeFollowed(*list.track, pose)) continue;
            const int away = std::abs(keys[pose].time - keys[k].time);
            const Vec posed = PlaceBesidePath(list.records[pose]), way = place - posed;
            const double reached = GetWayFromPose(away);
            // With a pose at 0.5, the gait's way at 0 and 0.2 within reach, the key goes to 0.3.
            // The later neighbour is handled second and starts from what the earlier one has left.
            if (away <= kBesidePose && Length(way) > reached)
                place = posed + way * float(reached / Length(way));
        }
        // Replaces what was found above by the straight way between the two poses. The length is
        // at least 1, so poses at one time do not divide by zero.
        if (isBetweenPoses(k)) {
            const int start = keys[k - 1].time, length = std::max(keys[k + 1].time - start, 1);
            place = Lerp(PlaceBesidePath(list.records[k - 1]), PlaceBesidePath(list.records[k + 1]),
                         float(keys[k].time - start) / float(length));
        }
        // Measured against the key's place before this call, so a change too small to see does not
        // touch it.
        if (Length(place - former) < kNoticeable) continue;
        HorizontalKeyRecord& key = list.records.Edit(k);
        PutBesidePath(key, place);
        // Polar values and position are written together, so the key needs no reapplying
        // afterwards.
        PlaceByPolar(key, keys[k].time, record.scratch->horizontalKeys, GetLegLength(record),
                     record.scratch->turnKeys);
    }
}

}  // namespace kavel
