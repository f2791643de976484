/*
 * Reads the values of a limb at a time from its keys: upper rotation, bend, blend, swivel,
 * clavicle, end position, target and pivot. Each reading finds the keys around the time, as a
 * KeySegment, and runs a curve through them: a Bezier between two keys for angles in Euler mode,
 * otherwise mostly a TCB curve through four. A limb's links may have keys of their own or share
 * them, so a single link looks in its own track, while values of the whole limb use the tracks of
 * all its links together. Without keys the functions leave their outputs as they were.
 */
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"

#include <algorithm>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/keys/rotation_curves.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/part_accessors.h"

namespace kavel {
namespace {

// Both sides share their layout.
int PartOf(const LimbRecord& limb) {
    return IsLegLimb(limb) ? part::LeftLeg : part::LeftArm;
}

// Hand or foot.
int EndLinkIndex(const LimbRecord& limb) {
    // Arms count clavicle 0, upper 1, lower 2 and hand 3. Legs count upper 0 and lower 1, which
    // puts the foot at 2 unless a horse link takes that place.
    return IsLegLimb(limb) && !limb.hasExtraLink ? 2 : 3;
}

// The place of a time among the keys of a link.
struct LinkSegment {
    // The track decides which keys are found, the link which curve parameters apply; the two may
    // differ when links share their keys. The shape is built from keys, so keys has to stay
    // declared before it.
    LinkSegment(const KeyTrack& track, int time, int link, int linkTrack)
        : link(link), keys(track.GetLinkTrackSegment(time, linkTrack)), shape(track, link, keys) {}
    int link;
    KeySegment keys;
    SegmentShape shape;
};

// A number of the keys around a time.
template <typename Get>
float InterpolateNumber(const LimbKeyList& list, const LinkSegment& s, Get get) {
    const auto& keys = list.records;
    return InterpolateTCB(s.shape, get(keys[s.keys.previous]), get(keys[s.keys.first]),
                          get(keys[s.keys.second]), get(keys[s.keys.following]));
}

// The same for an angle that has tangents in Euler mode.
template <typename Get>
float InterpolateAngle(const LimbKeyList& list, const LinkSegment& s, int component, Get get) {
    // Outside Euler mode the component isn't used, since the TCB parameters belong to the link.
    if (!list.eulerMode) return InterpolateNumber(list, s, get);
    return InterpolateKeysBezier(*list.track, get(list.records[s.keys.first]),
                                 get(list.records[s.keys.second]), s.link, component, s.keys, false);
}

// The curve may swing past keys at which the limb is stretched: it doesn't bend backwards there.
float InterpolateBend(const LimbKeyList& list, const LinkSegment& s) {
    constexpr float kStraight = 0.001f;
    const auto bendOf = [](const LimbKeyRecord& key) { return key.joint[ElbowOrKnee]; };
    const float ofKeys = std::max(bendOf(list.records[s.keys.first]), bendOf(list.records[s.keys.second]));
    const float bend = InterpolateAngle(list, s, kBendComponent, bendOf);
    // Between keys at 3.0 and 3.1 a curve that swings to 3.2 is cut to pi. If one of the two keys
    // is itself bent beyond pi by more than the tolerance, the curve stays as it is.
    return ofKeys > kPi + kStraight ? bend : std::min(bend, kPi);
}

Point InterpolateEnd(const LimbRecord& limb, const KeySegment& s) {
    const auto& keys = limb.keys.records;
    Point end = InterpolateTCBVector(*limb.keys.track, keys[s.previous].endPosition,
                                     keys[s.first].endPosition, keys[s.second].endPosition,
                                     keys[s.following].endPosition, EndLinkIndex(limb), s);
    // Marks the result as a position, so that a matrix applied to it also moves it.
    end.w = 1;
    return end;
}

bool GetSegment(const SkeletonRecord& record, const LimbKeyList& list, int part, int time,
                KeySegment* segment) {
    // The check comes before the track is touched, and on false the segment isn't written.
    if (list.records.empty()) return false;
    *segment = list.track->GetLinkTrackSegmentForMask(time, GetLimbLinkTracks(record, part));
    return true;
}

bool IsHeldInObjectSpace(const LimbKeyRecord& key) {
    // Stricter than a test of the space alone: a key that holds the limb in part doesn't count.
    return key.ikSpace == kObjectSpace && key.ikBlend == 1;
}

// The pivot's path between two keys. Its tangents belong to the whole key and count in the host's axes.
Point InterpolatePivot(const LimbKeyList& list, const KeySegment& s, const SegmentShape& shape) {
    Point pivot;
    const LimbKeyRecord &former = list.records[s.previous], &first = list.records[s.first],
                        &second = list.records[s.second];
    pivot.w = 1;
    // A joined key takes over the pivot of the key before it, so the pivot rests there for the
    // whole segment and isn't interpolated.
    if (second.ikJoinedPivot && first.ikBlend > 0) {  // else nothing is held yet
        pivot = Vec(first.firstPivot);
        return pivot;
    }
    const bool changes = LimbKeyIKStateDiffers(first, second);
    const Point& from = first.firstPivot;
    // Where the choice of pivot changes, the path runs to the second pivot of the later key
    // instead of its first.
    const Point& to = changes ? second.secondPivot : second.firstPivot;
    if (!list.eulerMode) {
        // A neighbour with another choice of pivot must not bend the curve, so the near end stands
        // in for it. If the choice changes within this segment, both neighbours are replaced and
        // the two ends alone shape the path.
        const Point& before = changes || LimbKeyIKStateDiffers(former, first) ? from : former.firstPivot;
        const Point& after = changes ? to : PivotAtNextKey(second, list.records[s.following]);
        pivot = InterpolateTCBVector(shape, before, from, to, after);
        return pivot;
    }
    const auto along = [&](float v1, float v2, int component) {
        return InterpolateKeysBezier(*list.track, v1, v2, 0, component, s, true);
    };
    // The tangents have y and z swapped: y uses component 2 and z component 1. That axis also
    // points the other way, so a z from 3 to 5 is run from -3 to -5 and the result is negated
    // again.
    const float x = along(from.x, to.x, 0), y = along(from.y, to.y, 2), z = -along(-from.z, -to.z, 1);
    pivot.x = x;
    pivot.y = y;
    pivot.z = z;
    return pivot;
}

}  // namespace

void EvaluateLimbAtTime(const SkeletonRecord& record, LimbRecord& limb, int time) {
    RotationCurves curves;
    EvaluateLimbAtTime(record, limb, time, curves);
}

void EvaluateLimbAtTime(const SkeletonRecord& record, LimbRecord& limb, int time, RotationCurves& curves) {
    const LimbKeyList& list = limb.keys;
    if (list.records.empty()) return;
    const auto& keys = list.records;
    const int part = PartOf(limb);
    const int upper = IsLegLimb(limb) ? 0 : 1, lower = upper + 1, horse = 2;
    const KeyTrack& track = *list.track;
    const bool isSeparate = track.separateTracks;  // else all links share their keys
    // Found through the track of the upper link. With shared keys the other links copy this
    // segment and change just the link number, which saves a search for each and still selects
    // their own Euler tangents.
    const LinkSegment shared(track, time, upper, GetLinkTrackIndex(record, part, upper, false));
    const auto segmentOf = [&](int link) {
        if (isSeparate) return LinkSegment(track, time, link, GetLinkTrackIndex(record, part, link, false));
        LinkSegment segment = shared;
        segment.link = link;
        return segment;
    };

    LimbKeyRecord& pose = limb.current;
    if (IsLegLimb(limb) && limb.hasExtraLink) {
        const LinkSegment segment = segmentOf(horse);
        const auto jointOf = [](int j) { return [j](const LimbKeyRecord& key) { return key.joint[j]; }; };
        pose.joint[HorseAnkle] = InterpolateAngle(list, segment, kBendComponent, jointOf(HorseAnkle));
        // Pitch and yaw use the TCB curve in Euler mode too, unlike the ankle's bend.
        for (int j : {HorsePitch, HorseYaw}) pose.joint[j] = InterpolateNumber(list, segment, jointOf(j));
    }

    KeySegment s = shared.keys;
    // Euler mode writes both the angles and the rotation. Otherwise the curve is added with
    // upperRotation as its destination, and upperEuler keeps its former value.
    if (list.eulerMode) {
        const auto [angles, rotation] = InterpolateEulerKeysBezier(
            track, keys[s.first].upperEuler, keys[s.second].upperEuler, list.eulerOrder, upper, s);
        pose.upperEuler = angles;
        pose.upperRotation = rotation;
    } else {
        curves.Add(shared.shape, keys[s.previous].upperRotation, keys[s.first].upperRotation,
                   keys[s.second].upperRotation, keys[s.following].upperRotation, pose.upperRotation);
    }
    pose.joint[ElbowOrKnee] = InterpolateBend(list, segmentOf(lower));

    // With separate tracks the upper link's keys aren't enough: blend and swivel belong to the
    // whole limb, so the segment is searched again over all its tracks.
    if (isSeparate) GetSegment(record, list, part, time, &s);
    const LimbKeyRecord &first = keys[s.first], &second = keys[s.second];
    pose.ikBlend = float(SineEaseLerp(first.ikBlend, second.ikBlend, s.fraction));
    // Two keys in different spaces have no common target to blend. Between a holding key at 10 and
    // one in another space at 20 the blend is 0 at 15, while at 10 it keeps the key's own value.
    if (first.ikSpace != second.ikSpace &&
        !list.track->HasLinkKeyAtTime(time, GetLimbLinkTracks(record, part)))
        pose.ikBlend = 0;
    pose.swivel = float(SineEaseLerp(first.swivel, second.swivel, s.fraction));
}

void InterpolateLimbKeyScalars(const LimbKeyList& list, int time, float clavicle[2]) {
    constexpr int kClavicle = 0;
    if (list.records.empty()) return;
    // The clavicle is link 0 and its track is 0 as well.
    const LinkSegment segment(*list.track, time, kClavicle, kClavicle);
    for (int i = 0; i < 2; ++i)
        clavicle[i] = InterpolateAngle(list, segment, kClavicleComponents[i],
                                       [i](const LimbKeyRecord& key) { return key.clavicle[i]; });
}

bool EvaluateLimbTargetAtTime(const SkeletonRecord& record, const LimbRecord& limb, int time, Point& target,
                              Point& pivot) {
    KeySegment s;
    if (!GetSegment(record, limb.keys, PartOf(limb), time, &s)) return false;
    const auto& keys = limb.keys.records;
    // Targets of keys that don't fully hold the limb would pull the curve aside, so the nearer key
    // takes their place. This has to happen before the shape is built from the segment.
    if (!IsHeldInObjectSpace(keys[s.previous])) s.previous = s.first;
    if (!IsHeldInObjectSpace(keys[s.following])) s.following = s.second;
    const SegmentShape shape(*limb.keys.track, EndLinkIndex(limb), s);
    target = InterpolateTCBVector(shape, keys[s.previous].ikTarget, keys[s.first].ikTarget,
                                  keys[s.second].ikTarget, keys[s.following].ikTarget);
    target.w = 1;
    pivot = InterpolatePivot(limb.keys, s, shape);
    return true;
}

bool EvaluateLimbEndAtTime(const SkeletonRecord& record, const LimbRecord& limb, int time, Point& end) {
    KeySegment s;
    if (!GetSegment(record, limb.keys, PartOf(limb), time, &s)) return false;
    end = InterpolateEnd(limb, s);
    return true;
}

bool InterpolateLimbEndAtKeyIndex(const LimbRecord& limb, double keyIndex, Point& end) {
    const int count = int(limb.keys.records.size());
    // Written as a negated range, so that NaN is refused too. Without keys no index passes.
    if (!(keyIndex >= 0 && keyIndex < count)) return false;
    KeySegment s;
    s.first = int(keyIndex);
    // Neighbours beyond the ends are replaced by the end keys: index 2.3 among four keys gives
    // keys 1, 2, 3 and 3 with a fraction of 0.3.
    s.previous = std::max(s.first - 1, 0);
    s.second = std::min(s.first + 1, count - 1);
    s.following = std::min(s.first + 2, count - 1);
    s.fraction = float(keyIndex - s.first);
    end = InterpolateEnd(limb, s);
    return true;
}

bool GetLimbKeySegment(const SkeletonRecord& record, int id, int time, KeySegment* segment) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, id);
    // An id without a limb gives false before anything is read from it.
    return limb && GetSegment(record, limb->keys, PartOf(*limb), time, segment);
}

bool IsLimbKeyBodySpaceAtTime(const SkeletonRecord& record, const LimbRecord& limb, int time) {
    constexpr int kFrontEdge = 4;
    KeySegment s;
    if (!GetSegment(record, limb.keys, PartOf(limb), time, &s)) return false;
    // The key at or before the time decides alone; the next one has no say.
    const LimbKeyRecord& key = limb.keys.records[s.first];
    return !key.digitPivot && key.solePivot >= kFrontEdge;
}

// For a joined key the pivot stays at that of the key before it. The result refers into one of the
// arguments, so it must not outlive them.
const Point& PivotAtNextKey(const LimbKeyRecord& key, const LimbKeyRecord& next) {
    if (!LimbKeyIKStateDiffers(key, next)) return next.firstPivot;
    return next.ikJoinedPivot ? key.firstPivot : next.secondPivot;
}

bool LimbKeyIKStateDiffers(const LimbKeyRecord& a, const LimbKeyRecord& b) {
    if (a.digitPivot != b.digitPivot) return true;
    // The sole's pivot counts if neither key uses a digit. Two keys on the same digit are equal
    // even with sole pivots 2 and 5.
    if (!a.digitPivot && a.solePivot != b.solePivot) return true;
    return a.pivotLink != b.pivotLink || a.pivotDigit != b.pivotDigit;
}

}  // namespace kavel
