/*
 * Keeps what is derived from limb keys in line with them: the kind of hold that the track shows,
 * and the tangent handles of the path that a held pivot takes. For the handles, each key is joined
 * with the neighbours that belong to its path, split into three curves of value over time, and
 * given a handle towards either side. The keys next to a changed range are done again as well,
 * since their handles depend on the pivots inside it.
 */
#include "kavel/engine/structure/limb_key_upkeep.h"

#include <algorithm>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/curve_point.h"
#include "kavel/engine/math/curve_slopes.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/limbs/limb_key_evaluation.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/controllers/key_defaults.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// The blend comes first: a key without any holds nothing, whatever its space says.
HoldKind KindOf(const LimbKeyRecord& key) {
    if (IsNearZero(key.ikBlend)) return HoldsNothing;
    if (key.ikSpace == 0) return HoldsInBody;
    if (key.ikSpace != kObjectSpace) return HoldsNothing;
    return key.ikJoinedPivot ? HoldsPlanted : HoldsSliding;
}

// Pivot tangents

// The curve of one component around a key. Neighbours that are no part of it are null.
struct PivotCurve {
    CurvePoint GetSmoothDirection(bool leansAtPeaks) const {
        if (!previous || !next) return {1, 0};
        const CurvePoint before = key - *previous, after = *next - key;
        // With values 2, 5 and 3 the differences are 3 and -2, their product is negative and the
        // key is a peak, so its tangent is level. With 2, 5 and 9 it gets the smooth slope. A
        // value equal to a neighbour's counts as a peak too.
        const bool isLevel = !leansAtPeaks && before.value * after.value <= 0;
        return Unit(CurvePoint{1, isLevel ? 0 : GetSmoothSlope(before, after)});
    }

    CurvePoint GetLinearDirection(int type, CurvePoint way) const {
        if (type == TANGENT_STEPPED || type == TANGENT_FLAT) way.value = 0;
        // Twice the time gives half the slope: a way of 10 in time and 4 in value leans by 0.2
        // instead of 0.4. Only the direction counts here, as the caller sets the length.
        if (type == TANGENT_LINEAR_HALF) way.time *= 2;
        return Unit(way);
    }

    // sign: -1 for the handle towards the previous key, 1 towards the next. It is a third as long as the way.
    // What the user has drawn keeps its direction.
    CurvePoint GetHandle(int type, int sign, CurvePoint former) const {
        constexpr double kThird = 0.33;
        const CurvePoint* neighbour = sign < 0 ? previous : next;
        const bool isDrawn = type == TANGENT_CUSTOM;
        // At an end of the path a drawn handle stays as it is, and others lie level, two frames
        // long.
        if (!neighbour) return isDrawn ? former : CurvePoint{sign * 2.0 * GetTicksPerFrame(), 0};
        const CurvePoint way = *neighbour - key;
        // A way of 3 in time and 4 in value is 5 long, which makes the handle 1.65.
        if (isDrawn) return Unit(former) * (kThird * Length(way));
        const bool isSmooth = type == TANGENT_AUTOMATIC || type == TANGENT_AUTOMATIC_OLD;
        // The smooth direction points forward in time and needs the sign. The linear one comes
        // from the way to the neighbour, which points to the right side already.
        const CurvePoint direction =
            isSmooth ? GetSmoothDirection(type == TANGENT_AUTOMATIC) * sign : GetLinearDirection(type, way);
        return direction * (kThird * Length(way));
    }

    CurvePoint key;
    const CurvePoint* previous;
    const CurvePoint* next;
};

// The keys beside one that hold the limb in the same space; -1: none. The one before must have the same
// pivot.
struct Neighbours {
    int previous = -1;
    int next = -1;
};
Neighbours GetObjectSpaceNeighbourKeys(const LimbKeyList& list, int i) {
    const auto& keys = list.records;
    const auto isHeld = [&keys](int k) {
        return k >= 0 && k < int(keys.size()) && keys[k].ikSpace == kObjectSpace;
    };
    Neighbours neighbours;
    if (!isHeld(i)) return neighbours;
    // Only this side asks for an equal pivot. The following key may have changed it, and
    // ComputePivotTangentsAt then takes its place from PivotAtNextKey.
    if (isHeld(i - 1) && !LimbKeyIKStateDiffers(keys[i - 1], keys[i])) neighbours.previous = i - 1;
    if (isHeld(i + 1)) neighbours.next = i + 1;
    return neighbours;
}

void ComputePivotTangentsAt(LimbKeyList& list, int i, TangentSides sides, bool useHostDefaults) {
    // The track must keep tangents, which ComputeLimbPivotTangents finds out before it calls this.
    KeyTangents& tangents = *list.track->EditTangents(i, 0, true);
    if (useHostDefaults) GetDefaultTangentTypes(&tangents.inType, &tangents.outType);
    // A new key has no drawn handle whose direction could be kept, so a custom default is computed
    // as automatic. The stored type doesn't change.
    const auto typeOf = [useHostDefaults](int stored) {
        return useHostDefaults && stored >= TANGENT_CUSTOM ? int(TANGENT_AUTOMATIC) : stored;
    };
    const int inType = typeOf(tangents.inType), outType = typeOf(tangents.outType);

    const Neighbours neighbours = GetObjectSpaceNeighbourKeys(list, i);
    const LimbKeyRecord& key = list.records[i];
    const Vec values = ToCurveValues(key.firstPivot);
    Vec before, after;
    if (neighbours.previous >= 0) before = ToCurveValues(list.records[neighbours.previous].firstPivot);
    if (neighbours.next >= 0) after = ToCurveValues(PivotAtNextKey(key, list.records[neighbours.next]));
    const auto timeOf = [&list](int k) { return double(list.track->keys[k].time); };
    for (int c = 0; c < 3; ++c) {
        CurvePoint previous, next;
        // The curve points to locals of this round and mustn't outlive it.
        PivotCurve curve = {{timeOf(i), values[c]}, nullptr, nullptr};
        if (neighbours.previous >= 0) {
            previous = {timeOf(neighbours.previous), before[c]};
            curve.previous = &previous;
        }
        if (neighbours.next >= 0) {
            next = {timeOf(neighbours.next), after[c]};
            curve.next = &next;
        }
        const auto mend = [&curve](int type, int sign, float(&handle)[2]) {
            const CurvePoint mended = curve.GetHandle(type, sign, {handle[0], handle[1]});
            handle[0] = float(mended.time);
            handle[1] = float(mended.value);
        };
        if (sides != TangentSides::Out) mend(inType, -1, tangents.inHandle[c]);
        if (sides != TangentSides::In) mend(outType, 1, tangents.outHandle[c]);
    }
}

}  // namespace

// The point 1, 2, 3 becomes 1, -3, 2. MovePathTangents undoes this by hand, so both have to change
// together.
Vec ToCurveValues(const Point& pivot) {
    return {pivot.x, -pivot.z, pivot.y};
}

bool ShareKeysPivotPath(const LimbKeyList& list, int key, int neighbour) {
    const LimbKeyRecord &a = list.records[key], &b = list.records[neighbour];
    return a.ikSpace == kObjectSpace && b.ikSpace == kObjectSpace && !LimbKeyIKStateDiffers(a, b);
}

void UpdateLimbKeyTypes(LimbKeyList& list) {
    for (std::size_t i = 0; i < list.records.size(); ++i) {
        list.track->keys.Set(i, &Key::footstepLocked, 0);
        list.track->keys.Set(i, &Key::ikKind, KindOf(list.records[i]));
    }
}

void FollowFormerPivots(SkeletonRecord& record, LimbRecord& limb) {
    if (IsLegLimb(limb) && !record.freeForm) return;  // its footsteps say where it stands
    // Goes upwards, so that what one key takes over can reach the next. Key 0 has none before it.
    for (int key = 1; key < int(limb.keys.records.size()); ++key) FollowFormerPivot(record, limb, key);
    UpdateLimbKeyTypes(limb.keys);
}

void AssignLimbKeyBody(LimbKeyRecord& destination, const LimbKeyRecord& source) {
    DigitRecord digits[kMaxDigits];
    // The assignment of the whole record would overwrite the digits, so they are set aside and put
    // back.
    std::copy_n(destination.pose.digits, kMaxDigits, digits);
    destination = source;
    std::copy_n(digits, kMaxDigits, destination.pose.digits);
}

bool ComputeLimbPivotTangents(LimbKeyList& list, int first, int last, TangentSides sides,
                              bool useHostDefaults) {
    first = std::max(first, 0);
    last = std::min(last, int(list.records.size()) - 1);
    // The first key answers for the whole track.
    if (first > last || !list.track->GetTangents(first, 0, true)) return false;
    for (int i = first; i <= last; ++i) ComputePivotTangentsAt(list, i, sides, useHostDefaults);
    // For a range from 3 to 5 these are keys 2 and 6, if they belong to the path. They keep their
    // types, and drawn handles their direction, but the length follows the new way.
    for (int i :
         {GetObjectSpaceNeighbourKeys(list, first).previous, GetObjectSpaceNeighbourKeys(list, last).next})
        if (i >= 0) ComputePivotTangentsAt(list, i, TangentSides::Both, false);
    return true;
}

void MovePivotTangents(LimbKeyList& list, int key, const Matrix& matrix) {
    if (KeyTangents* tangents = list.track->EditTangents(key, 0, true)) MovePathTangents(*tangents, matrix);
}

void MovePathTangents(KeyTangents& tangents, const Matrix& matrix) {
    for (auto* handle : {tangents.inHandle, tangents.outHandle}) {
        // Without a length in time there is no slope to turn.
        if (handle[0][0] == 0 || handle[1][0] == 0) continue;
        const auto slope = [handle](int i) { return handle[i][0] == 0 ? 0 : handle[i][1] / handle[i][0]; };
        // The three components may have handles of different lengths in time, so their slopes are
        // turned, not their values. The last 0 keeps the matrix's translation out.
        const Vec moved = ToCurveValues(matrix * Point(slope(0), slope(2), -slope(1), 0));
        // The time stays and the value follows the slope: at a time of 10, a slope turned from 0.5
        // to 0.2 changes the value from 5 to 2.
        for (int i = 0; i < 3; ++i) handle[i][1] = moved[i] * handle[i][0];
    }
}

}  // namespace kavel
