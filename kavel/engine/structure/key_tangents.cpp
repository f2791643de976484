/*
 * Computes and edits the handles of keys whose parts turn by angles. FindLinkKeys gives the keys
 * of one link, ComputeTangents works out handles for a range of them and then for the neighbours
 * whose slopes depend on that range, and ComputeHandles does the three components of a single key.
 * When a part changes from tension to angles, RefreshPartKeys first switches its tracks and then
 * has FollowTension measure the old motion, so that the new handles lead the same way. Limbs and
 * fingers also have tangents for their pivot, which are computed along with those of the links.
 */
#include "kavel/engine/structure/key_tangents.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/curve_point.h"
#include "kavel/engine/math/curve_slopes.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/euler_values.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/limb_key_upkeep.h"
#include "kavel/engine/structure/link_curves.h"
#include "kavel/engine/structure/part_keys.h"
#include "platform/host/controllers/key_defaults.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

constexpr double kHandleLength = 0.33;  // of the way to the neighbour
constexpr int kPositionTracks[] = {part::Horizontal, part::Vertical};

// The sides are bits, so one value can name both.
bool Includes(TangentSides sides, TangentSides side) {
    return int(sides) & int(side);
}

bool IsSmooth(int type) {
    return type == TANGENT_AUTOMATIC || type == TANGENT_AUTOMATIC_OLD;
}

// Both are measured from the key, so the incoming one has a negative time.
struct Handles {
    CurvePoint in, out;
};

// Handles that lead smoothly through a key.
Handles GetSmoothHandles(const LinkKeys& keys, const ComponentCurve& curve, int key, int inType,
                         int outType) {
    const int previous = keys.Previous(key), next = keys.Next(key);
    // A link without a key on that side gives the key itself as its neighbour.
    const bool hasPrevious = previous != key, hasNext = next != key;
    if (!hasPrevious && !hasNext) {
        // A lone key has no way to measure by, so it gets level handles of two frames.
        const double length = 2.0 * GetTicksPerFrame();
        return {{-length, 0}, {length, 0}};
    }

    const CurvePoint here = curve.At(key), before = here - curve.At(previous), after = curve.At(next) - here;
    // True while the value keeps rising or falling through the key. For 10, 20, 15 the product is
    // 10 * -5, so the key is a turning point. At either end of the curve one way is zero, and this
    // is false too.
    const bool goesOn = before.value * after.value > 0;
    double slope;
    if (!hasPrevious)
        slope = GetEndSlope(after, curve.At(keys.Next(next)) - curve.At(next));
    else if (!hasNext)
        slope = GetEndSlope(before, curve.At(previous) - curve.At(keys.Previous(previous)));
    else  // stopped at once, a body would hurry to its place
        slope = keys.IsBodysPath() ? GetLineSlope(before, after) : GetSmoothSlope(before, after);

    const auto getHandle = [&](int type, bool leadsOn, CurvePoint way) {
        // A side without a neighbour is level. So is a turning point, except for
        // TANGENT_AUTOMATIC, which takes the slope there too.
        const bool isLevel = !leadsOn || (!goesOn && type != TANGENT_AUTOMATIC);
        // Time and value go into the length together, so a steep handle spans less time than a
        // level one of the same length.
        return Unit({1, isLevel ? 0 : slope}) * (kHandleLength * Length(way));
    };
    // The incoming handle is turned round to point back in time. An end takes its missing side's
    // length from the side it has.
    return {getHandle(inType, hasPrevious, hasPrevious ? before : after) * -1,
            getHandle(outType, hasNext, hasNext ? after : before)};
}

// Straight towards the neighbour, or level.
CurvePoint GetStraightHandle(int type, CurvePoint way) {
    // For a way of 300 in time and 30 in value, a linear handle is (99, 9.9), a flat one (99, 0)
    // and one of half time (49.5, 9.9).
    if (type == TANGENT_STEPPED || type == TANGENT_FLAT) way.value = 0;
    if (type == TANGENT_LINEAR_HALF) way.time /= 2;
    return way * kHandleLength;
}

void ComputeHandles(const LinkKeys& keys, int key, TangentSides sides, bool newKey) {
    KeyTangents& tangents = keys.EditTangentsOf(key);
    // The default types are written into the key and not just used here, so later computations
    // find them.
    if (newKey) GetDefaultTangentTypes(&tangents.inType, &tangents.outType);
    const auto typeOf = [newKey](int stored) {
        // A new key has no drawn handle to respect yet, so it is computed as automatic, while the
        // stored type stays custom.
        return newKey && stored >= TANGENT_CUSTOM ? int(TANGENT_AUTOMATIC) : stored;
    };
    const int inType = typeOf(tangents.inType), outType = typeOf(tangents.outType);
    const int previous = keys.Previous(key), next = keys.Next(key);

    const bool setsIn = Includes(sides, TangentSides::In), setsOut = Includes(sides, TangentSides::Out);
    for (int slot = 0; slot < 3; ++slot) {
        const ComponentCurve curve(keys, slot);
        // One smooth side is enough to compute both. If the other side asked for isn't smooth, it
        // is set here first and replaced below.
        if ((setsIn && IsSmooth(inType)) || (setsOut && IsSmooth(outType))) {
            const Handles smooth = GetSmoothHandles(keys, curve, key, inType, outType);
            // What the user has drawn stays.
            if (setsIn && inType != TANGENT_CUSTOM) curve.SetIn(key, smooth.in);
            if (setsOut && outType != TANGENT_CUSTOM) curve.SetOut(key, smooth.out);
        }
        const auto mend = [&](bool sets, int type, int neighbour, CurvePoint former) {
            const CurvePoint way = curve.At(neighbour) - curve.At(key);
            // Three cases leave the handle as it is: the side wasn't asked for, there is no
            // neighbour to lead to, or the smooth step above has just set it.
            if (!sets || neighbour == key || IsSmooth(type)) return former;
            // A custom handle keeps its direction, and its length follows the distance to the
            // neighbour: for a way of length 300 it becomes 99 long.
            return type == TANGENT_CUSTOM ? Unit(former) * (kHandleLength * Length(way))
                                          : GetStraightHandle(type, way);
        };
        // Read after the smooth step, so that a handle set there isn't overwritten with an older
        // one.
        curve.SetIn(key, mend(setsIn, inType, previous, curve.GetIn(key)));
        curve.SetOut(key, mend(setsOut, outType, next, curve.GetOut(key)));
    }
}

bool ComputeTangents(const LinkKeys& keys, int first, int last, TangentSides sides, bool newKeys) {
    const KeyTrack& track = keys.track;
    // A single key out of range is moved to the nearest one there is, while a range is cut to the
    // link's own keys below.
    if (first == last) first = last = std::clamp(first, 0, track.GetNumKeys() - 1);
    const int firstOfLink = track.FirstKeyInLinkTracks(keys.linkTracks);
    // The first key found may still lie outside these link tracks, which means that the link has
    // no key at all.
    if (!track.IsKeyInLinkTracks(firstOfLink, keys.linkTracks)) return false;
    first = std::max(first, firstOfLink);
    last = std::min(last, track.LastKeyInLinkTracks(keys.linkTracks));
    if (first > last) return false;

    for (int key = first; key <= last; ++key)
        if (track.IsKeyInLinkTracks(key, keys.linkTracks)) ComputeHandles(keys, key, sides, newKeys);

    // The curve's ends follow the parabola through three keys.
    const int previous = keys.Previous(first), next = keys.Next(last);
    const int start = keys.Previous(previous), end = keys.Next(next);
    const auto isEnd = [&](int key) { return keys.Previous(key) == key || keys.Next(key) == key; };
    // The direct neighbours are computed again in any case, the keys beyond them only where the
    // curve ends. With keys 0 to 5 and a change at 2, these are 0, 1 and 3, while 4 stays because
    // 5 follows it. Their types are kept, since they aren't new.
    for (int key : {start, previous, next, end})
        if ((key < first || key > last) && (key == previous || key == next || isEnd(key)))
            ComputeHandles(keys, key, TangentSides::Both, false);
    return true;
}

// The values at a time between two keys as their tension shaped them, while the link had no handles.
EulerAngles GetValuesByTension(const LinkKeys& keys, int time) {
    // The lowest link track stands for the whole set.
    const int linkTrack = keys.linkTracks.Lowest();
    KeySegment s = keys.track.GetLinkTrackSegment(time, linkTrack);
    const SegmentShape shape(keys.track, linkTrack, s);
    // A place takes its outer keys from its own list of keys. The shape above was already made
    // from the segment as the track gave it.
    if (keys.isPlace) s.previous = keys.Previous(s.first), s.following = keys.Next(s.second);
    const EulerAngles first = keys.GetValues(s.first), second = keys.GetValues(s.second);
    // Values that aren't three angles are blended as a vector; angles go through rotations below,
    // as they did under tension.
    if (!keys.HasThreeAngles())
        return InterpolateTCBVector(shape, keys.GetValues(s.previous), first, second,
                                    keys.GetValues(s.following));

    const auto rotationOf = [&keys](int key) { return keys.ToRotation(keys.GetValues(key)); };
    Rotation out;
    InterpolateTCBQuat(shape, rotationOf(s.previous), rotationOf(s.first), rotationOf(s.second),
                       rotationOf(s.following), out);
    // One rotation can be written with different angles, so the values of the nearer key go along
    // as a reference. From the middle of the segment on, that is the second key.
    return keys.ToValues(out, s.fraction < 0.5f ? first : second);
}

// Handles that lead as the keys' tension did. Two times near each end of the way to the next key tell how
// steep the curve is there.
void FollowTension(const LinkKeys& keys) {
    constexpr int STEPS = 32;
    const KeyTrack& track = keys.track;
    for (int key = 0; key < track.GetNumKeys(); ++key) {
        const int next = keys.Next(key);
        if (next == key || !track.IsKeyInLinkTracks(key, keys.linkTracks)) continue;
        const int start = track.keys[key].time, end = track.keys[next].time;
        // A way of 3200 ticks is measured 100 and 200 ticks from each end. Very short ways use
        // steps of one tick, so the step can't become zero.
        const int step = std::max((end - start) / STEPS, 1);
        // Tension is what these read, so handles that were set for earlier keys in this loop don't
        // disturb the later ones.
        const EulerAngles leaving[] = {GetValuesByTension(keys, start + step),
                                       GetValuesByTension(keys, start + 2 * step)};
        const EulerAngles arriving[] = {GetValuesByTension(keys, end - step),
                                        GetValuesByTension(keys, end - 2 * step)};
        for (int slot = 0; slot < 3; ++slot) {
            const ComponentCurve curve(keys, slot);
            const double length = kHandleLength * Length(curve.At(next) - curve.At(key));
            const auto getHandle = [&](int at, const EulerAngles(&values)[2], int sign) {
                const auto valueOf = [&](int i) { return curve.ToPoint(0, values[i]).value; };
                // The slope of the parabola through the key and the two samples, multiplied by
                // twice the step. For values 0, 1 and 2 the rise is 4 - 2 - 0 = 2 over two steps,
                // a slope of 1. For 0, 1 and 4 it is 0, as t squared starts level.
                const double rise = 4 * valueOf(0) - valueOf(1) - 3 * curve.At(at).value;
                return Unit({2.0 * sign * step, rise}) * length;
            };
            curve.SetOut(key, getHandle(key, leaving, 1));
            // The sign is negative, so the handle points back from the next key. That key's
            // outgoing handle is set when the loop reaches it.
            curve.SetIn(next, getHandle(next, arriving, -1));
        }
    }
}

bool KeepsPivotTangents(int part) {
    return IsLimbPartId(part) || IsFingersPartId(part);
}

bool RecomputePivotTangents(SkeletonRecord& record, int part, int first, int last, TangentSides sides,
                            bool newKeys) {
    LimbKeyList& list = GetLimbRecordOfPart(record, part)->keys;
    // Without a track there is nothing to compute, and the result is false.
    return list.track && ComputeLimbPivotTangents(list, first, last, sides, newKeys);
}

void RecomputeAllLinks(SkeletonRecord& record, int part, bool newKeys) {
    const KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track || track->keys.empty()) return;
    const int last = track->GetNumKeys() - 1;
    // The pivot belongs to the limb as a whole, so it is computed once, after the links.
    for (int link = 0; link < CountAllLinks(record, part); ++link)
        ComputeKeyTangents(record, 0, last, part, link, TangentSides::Both, newKeys);
    if (KeepsPivotTangents(part)) RecomputePivotTangents(record, part, 0, last, TangentSides::Both, newKeys);
}

// The part and the one that turns by angles along with it.
template <typename Do>
void ForEachPartWithAngles(const SkeletonRecord& record, int part, Do action) {
    action(part);
    if (part == part::Neck) action(part::Head);
    if (part == part::Head) action(part::Neck);
    int limb = 0, digits = 0;
    // Toes turn with the leg that they belong to, so that limb is visited as well.
    if (IsToesPartId(part) && GetLimbGroupParts(part, &limb, &digits)) action(limb);
}

// And for the body's turn the tracks of its place, which share its mode.
template <typename Do>
void ForEachPartInMode(const SkeletonRecord& record, int part, Do action) {
    ForEachPartWithAngles(record, part, action);
    if (part == part::Turn)
        for (int position : kPositionTracks) action(position);
}

}  // namespace

bool ComputeKeyTangents(SkeletonRecord& record, int first, int last, int part, int link, TangentSides sides,
                        bool newKeys) {
    const std::optional<LinkKeys> keys = FindLinkKeys(record, part, link);
    if (!keys || !ComputeTangents(*keys, first, last, sides, newKeys)) return false;
    const std::optional<LinkKeys> start = FindXtraStart(record, part, link);
    // An xtra may have keys for its start besides those for its angles. The result tells about the
    // angles, whether or not there is a start.
    if (start) ComputeTangents(*start, first, last, sides, newKeys);
    return true;
}

bool RecomputeKeyTangentsInRange(SkeletonRecord& record, int part, int link, int first, int last,
                                 TangentSides sides, bool newKeys) {
    // The tracks of the body's place have one link, so whatever link was passed is replaced.
    if (part == part::Vertical || part == part::Horizontal) link = 0;
    const bool done = ComputeKeyTangents(record, first, last, part, link, sides, newKeys);
    // For limbs and fingers the result is that of the pivot, and the link's own is dropped.
    return KeepsPivotTangents(part) ? RecomputePivotTangents(record, part, first, last, sides, newKeys)
                                    : done;
}

void RecomputePartTangents(SkeletonRecord& record, int part, bool newKeys) {
    ForEachPartWithAngles(record, part, [&](int id) { RecomputeAllLinks(record, id, newKeys); });
}

void RecomputeLinkKeyTangentsAtTime(SkeletonRecord& record, int part, LinkTrackSet linkTracks, int key,
                                    bool newKey) {
    const KeyTrack* track = GetPartKeyTrack(record, part);
    // While tangents are suspended nothing is computed here, so the caller has to do it once its
    // changes are finished. Toes are left out.
    if (record.tangentsSuspended || !track || track->keys.empty() || IsToesPartId(part)) return;
    if (!track->separateTracks) linkTracks = LinkTrackSet::All();
    const auto compute = [&](int link) {
        ComputeKeyTangents(record, key, key, part, link, TangentSides::Both, newKey);
    };

    if (IsFingersPartId(part)) {
        const LimbRecord& arm = *GetLimbRecordOfPart(record, part);
        const int links = GetLinkCount(record, part);
        // Fingers are counted through digit by digit, so the index has to be translated into the
        // link track that the digit's link is in.
        for (int i = 0; i < links * arm.hand.digitCount; ++i)
            if (linkTracks.Has(GetLinkTrackIndex(record, part, i, false))) compute(i);
    } else if (IsLimbPartId(part) || IsChainPartId(part)) {
        for (int link = 0; link < GetLinkCount(record, part); ++link)
            if (linkTracks.Has(link)) compute(link);
    } else if (part != part::Footprints) {
        // Parts of a single link are computed whatever the set holds.
        compute(0);
    }
    // The pivot isn't tied to one link track, so it is computed for any set.
    if (KeepsPivotTangents(part))
        ComputeLimbPivotTangents(GetLimbRecordOfPart(record, part)->keys, key, key, TangentSides::Both,
                                 newKey);
}

// The former state is kept and put back, so blocks can lie in each other and an inner one doesn't
// end the suspension of the outer one.
SuspendedTangents::SuspendedTangents(SkeletonRecord& record)
    : record(record), wereSuspended(std::exchange(record.tangentsSuspended, 1)) {}

SuspendedTangents::~SuspendedTangents() {
    record.tangentsSuspended = wereSuspended;
}

static void MirrorComponent(const LinkKeys& keys, int component) {
    for (int key = 0; key < keys.track.GetNumKeys(); ++key) {
        KeyTangents& tangents = keys.EditTangentsOf(key);
        // Just the value half of a handle changes its sign; its time stays, so it still points to
        // the same side of the key.
        for (float* handle : {tangents.inHandle[component], tangents.outHandle[component]})
            handle[1] = -handle[1];
    }
}

void MirrorLinkTangents(SkeletonRecord& record, int part, int link) {
    const std::optional<LinkKeys> keys = FindLinkKeys(record, part, link);
    if (!keys) return;
    constexpr int kZ = 2, kAcross = 1;    // the slot of the path's values that change their sign
    constexpr int kSlots[3] = {1, 0, 2};  // of the angles, in the order that curves have
    for (int slot = 0; slot < 3; ++slot) {
        const bool stays =
            part == part::Horizontal ? slot != kAcross : EulerAxis(kSlots[slot], keys->order) == kZ;
        if (stays) continue;
        // The slot counts in the order that curves have, so it is translated to the component that
        // the handles are stored by.
        MirrorComponent(*keys, ReorderEulerComponents(slot, keys->order).axis);
    }
    // The start of an xtra is a place and not an angle, so there it is z that changes.
    if (const std::optional<LinkKeys> start = FindXtraStart(record, part, link)) MirrorComponent(*start, kZ);
}

void TurnPathTangents(SkeletonRecord& record, const Matrix& matrix, int firstKey) {
    const std::optional<LinkKeys> keys = FindLinkKeys(record, part::Horizontal, 0);
    // Keys before the first one given keep their handles. A link without keys ends the loop at
    // once.
    for (int key = firstKey; keys && key < keys->track.GetNumKeys(); ++key)
        MovePathTangents(keys->EditTangentsOf(key), matrix);
}

void ScalePathTangents(SkeletonRecord& record, int part, float factor) {
    const std::optional<LinkKeys> keys =
        IsXtraId(part) ? FindPlaceKeys(record, part) : FindLinkKeys(record, part, 0);
    for (int key = 0; keys && key < keys->track.GetNumKeys(); ++key) {
        KeyTangents& tangents = keys->EditTangentsOf(key);
        // Time isn't scaled: with a factor of 2 a handle of (100, 5) becomes (100, 10).
        for (auto* handle : {tangents.inHandle, tangents.outHandle})
            for (int axis = 0; axis < 3; ++axis) handle[axis][1] *= factor;
    }
}

static void RefreshAngles(SkeletonRecord& record, int part, const NewKeys& newKeys) {
    KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track) return;
    // The angles are brought up to date before the track is switched to handles.
    RefreshKeyEulerValues(record, part, newKeys);

    const bool keepsWholeTangents = GetLimbRecordOfPart(record, part) || IsXtraId(part);
    track->SetTangentMode(1, keepsWholeTangents);
    // The number of finger link tracks can depend on the mode, so the track is resized after the
    // switch.
    if (IsFingersPartId(part)) ResizePartTrackToStructure(record, part);
    // The body's place shares the mode of its turn, so its tracks switch along where they exist.
    if (part == part::Turn)
        for (int position : kPositionTracks)
            if (KeyTrack* other = GetPartKeyTrack(record, position)) other->SetTangentMode(1, false);
}

void RefreshPartKeys(SkeletonRecord& record, int part, bool hadAngles) {
    RefreshAngles(record, part, NewKeys());
    if (!GetPartKeyTrack(record, part)) return;

    // Custom handles keep the shape that the motion had.
    int in, out;
    GetDefaultTangentTypes(&in, &out);
    // RecomputeAllLinks gives new keys the default types, so the defaults are changed for the time
    // of this work and put back at the end. Otherwise later keys would become custom as well.
    SetDefaultTangentTypes(TANGENT_CUSTOM, TANGENT_CUSTOM);
    const auto refresh = [&](int id) {
        // Every key first gets smooth handles, which FollowTension then replaces wherever a key
        // has a neighbour to lead to.
        RecomputeAllLinks(record, id, true);
        // A part that already had angles has no tension to follow, so the smooth handles stand.
        if (hadAngles) return;
        for (int link = 0; link < CountAllLinks(record, id); ++link)
            if (const std::optional<LinkKeys> keys = FindLinkKeys(record, id, link)) FollowTension(*keys);
        if (const std::optional<LinkKeys> keys = FindPlaceKeys(record, id)) FollowTension(*keys);
    };
    ForEachPartInMode(record, part, refresh);
    SetDefaultTangentTypes(in, out);
}

void RefreshEulerPart(SkeletonRecord& record, int part, const NewKeys& newKeys) {
    int order;
    // Parts that don't exist or don't turn by angles are passed over, so callers may name any
    // part. The order is asked for but not used.
    if (PartExists(record, part) && GetPartRotationSettings(record, part, &order) > 0)
        RefreshAngles(record, part, newKeys);
}

void RefreshEulerParts(SkeletonRecord& record, const NewKeys& newKeys) {
    for (int part :
         {part::RightLeg, part::LeftLeg, part::RightArm, part::LeftArm, part::RightFingers, part::LeftFingers,
          part::Head, part::Pelvis, part::Turn, part::Spine, part::Tail, part::Pony1, part::Pony2})
        RefreshEulerPart(record, part, newKeys);
    for (int i = 0; i < GetXtraCount(record); ++i) RefreshEulerPart(record, XtraIndexToId(i), newKeys);
}

}  // namespace kavel
