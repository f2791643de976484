/*
 * Builds one posture out of two, part by part, and then puts right what the blending alone can't:
 * the height of the body, feet that dip too low, and the lean. The parts share the out record's
 * comMatrix. Height, ground position and turn are written into it, and legs and spine are placed
 * from it, so the body has to be done before them. Stances are measured by placing the feet of a
 * record, and the corrections compare such heights with each other. MoveFoot then moves a single
 * leg without touching the body.
 */
#include "kavel/engine/clips/posture_blending.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "kavel/engine/clips/flow_path.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/key_marks.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/limbs/limb_pivots.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

void BlendLimb(const LimbRecord& a, const LimbRecord& b, float weight, LimbRecord& out) {
    BlendLimbKeyRecords(weight, out.hasExtraLink, a.current, b.current, out.current);
    // A leg without a horse link may have been one with it, whose last pose it still names.
    if (out.hasExtraLink && !b.hasExtraLink) out.current.joint[HorseAnkle] = kHorseAngle;
    // Has to come last, because it works on the blended joints, with the horse angle already put
    // right.
    LimbForwardKinematics(out);
}

// The out record decides how many digits and links are blended. Both counts are cut to the size of
// the arrays, so a larger count can't run past them.
void BlendDigits(const LimbRecord& a, const LimbRecord& b, bool isToe, float weight, LimbRecord& out) {
    for (int digit = 0; digit < std::min(out.hand.digitCount, kMaxDigits); ++digit) {
        const DigitRecord& from = a.current.pose.digits[digit];
        const DigitRecord& to = b.current.pose.digits[digit];
        DigitRecord& result = out.current.pose.digits[digit];
        for (int link = 0; link < std::min(out.hand.digits[digit].linkCount, kMaxDigitLinks); ++link) {
            // Of a toe only the first link has its rotation blended; the links behind it get their
            // angles and nothing else. Fingers get both for each link.
            if (!isToe || link == 0)
                result.links[link].rotation =
                    SlerpAligned(from.links[link].rotation, to.links[link].rotation, weight);
            result.links[link].angles = Lerp(from.links[link].angles, to.links[link].angles, weight);
        }
    }
}

// The values are Euler angles, three to a link: a valueCount of 9 blends nine angles and three
// rotations. The count is that of the out chain, cut to what the arrays hold. Only the Xtra chains
// blend their base as well.
void BlendChain(const ChainRecord& a, const ChainRecord& b, float weight, bool withBase, ChainRecord& out) {
    const int values = std::clamp(out.current.valueCount, 0, 3 * kMaxChainLinks);
    for (int i = 0; i < values; ++i)
        out.current.eulers[i] = std::lerp(a.current.eulers[i], b.current.eulers[i], weight);
    for (int i = 0; i < values / 3; ++i)
        out.current.rotations[i] = SlerpAligned(a.current.rotations[i], b.current.rotations[i], weight);
    if (withBase) {
        out.current.base = Lerp(a.current.base, b.current.base, weight);
        out.current.base.w = 1;
    }
    UpdateChainCentre(out);
}

void BlendHead(const SkeletonRecord& a, const SkeletonRecord& b, float weight, SkeletonRecord& out) {
    BlendChain(a.neck, b.neck, weight, false, out.neck);
    // The neck is kept twice, as a chain and within the head's posture. The copy is made after the
    // blend, so that both say the same.
    out.headCurrent.neck = out.neck.current;
    out.headCurrent.rotation = SlerpAligned(a.headCurrent.rotation, b.headCurrent.rotation, weight);
}

void TakeTurn(SkeletonRecord& record) {
    SetTurn(record.comMatrix, QuatToMatrix(record.turnCurrent.rotation));
}

// Height is left out: it belongs to the vertical part, which may have been set before.
void TakeGroundPosition(SkeletonRecord& record) {
    record.comMatrix.origin.x = record.horizontalCurrent.position.x;
    record.comMatrix.origin.z = record.horizontalCurrent.position.z;
}

// The height stands in the matrix and in the horizontal record. Whoever changes it has to write
// both, or a later blend of the ground position would keep the old one.
void SetHeight(SkeletonRecord& record, float height) {
    record.comMatrix.origin.y = record.horizontalCurrent.position.y = height;
}

// The base of the leg is renewed first, since the body may have moved since the leg was last
// placed.
void PlaceFoot(SkeletonRecord& record, LimbRecord& leg) {
    UpdateLegWorldBase(record, leg);
    PlaceHandFoot(leg, record.comMatrix, GetLimbEndPosition(leg));
}

// The smallest y of the sole pivots, counted from 1, and of one point for each digit, taken at its
// link count. The limb has to be placed before, or old heights are compared.
float GetLowestPoint(LimbRecord& limb) {  // of a foot or hand that was placed
    float lowest = std::numeric_limits<float>::max();
    const auto see = [&lowest](const Point& point) { lowest = std::min(lowest, point.y); };
    for (int pivot = 1; pivot < kSolePivots; ++pivot) see(GetFootPivotPosition(limb, pivot, 0, 0, false));
    for (int digit = 0; digit < std::min(limb.hand.digitCount, kMaxDigits); ++digit)
        see(GetFootPivotPosition(limb, 0, digit, limb.hand.digits[digit].linkCount, true));
    return lowest;
}

float GetFootHeight(SkeletonRecord& record, LimbRecord& leg) {
    PlaceFoot(record, leg);
    return GetLowestPoint(leg);
}

}  // namespace

float ComputeEaseInOutWeight(double x, double easeIn, double easeOut) {
    constexpr double kSlope = 0.6366197723857773, kQuarter = 1.5707950592041016, kRest = 0.3633802276142228;
    if (x <= 0) return 0;
    if (x >= 1) return 1;
    const double easeEnd = 1 - easeOut;
    // The speed of the straight part, chosen so that the rises of both curves and of the line
    // between them add up to 1.
    const double speed = 1 / ((easeIn - easeEnd + 1) * kSlope + (easeEnd - easeIn));
    // The line is lowered by what the slow beginning has lost, so that it meets the first curve at
    // easeIn without a jump.
    double weight = speed * x - kRest * easeIn * speed;
    if (x < easeIn) weight = kSlope * speed * easeIn * (1 - std::cos(x / easeIn * kQuarter));
    if (x > easeEnd)
        weight = 1 + kSlope * speed * easeOut * (std::sin((x - easeEnd) * kQuarter / easeOut) - 1);
    return float(std::clamp(weight, 0.0, 1.0));
}

void BlendPartPosture(int part, const SkeletonRecord& a, const SkeletonRecord& b, float weight,
                      SkeletonRecord& out) {
    if (part >= part::FirstXtra) {
        const int index = part - part::FirstXtra;
        if (HasXtra(a, index) && HasXtra(b, index) && HasXtra(out, index))
            BlendChain(*GetXtra(a, index), *GetXtra(b, index), weight, true, *GetXtra(out, index));
        return;
    }
    // A part that one of the three records lacks is left as it is in out.
    if (!PartExists(a, part) || !PartExists(b, part) || !PartExists(out, part)) return;
    const LimbRecord* limbA = GetLimbRecordOfPart(a, part);
    const LimbRecord* limbB = GetLimbRecordOfPart(b, part);
    LimbRecord* limb = GetLimbRecordOfPart(out, part);
    switch (part) {
        case part::LeftArm:
        case part::RightArm:
            BlendLimb(*limbA, *limbB, weight, *limb);
            for (int i = 0; i < 2; ++i)
                limb->current.clavicle[i] =
                    std::lerp(limbA->current.clavicle[i], limbB->current.clavicle[i], weight);
            UpdateClavicleMatrices(out);
            break;
        case part::LeftLeg:
        case part::RightLeg:
            // The base comes from the body and pelvis of out, so these have to be blended before
            // the leg.
            UpdateLegWorldBase(out, *limb);
            BlendLimb(*limbA, *limbB, weight, *limb);
            break;
        case part::LeftFingers:
        case part::RightFingers:
        case part::LeftToes:
        case part::RightToes: BlendDigits(*limbA, *limbB, part >= part::LeftToes, weight, *limb); break;
        // Set on the body as it is now, then blended like the other chains; without that it would
        // hang where the body was before.
        case part::Spine: PlaceOnComMatrix(out, out.spine); [[fallthrough]];
        case part::Tail:
        case part::Pony1:
        case part::Pony2:
            BlendChain(*GetChainRecord(a, part), *GetChainRecord(b, part), weight, false,
                       *GetChainRecord(out, part));
            break;
        case part::Head:  // with the neck: what is blended into itself must not be so twice
            BlendHead(a, b, weight, out);
            break;
        case part::Pelvis:
            out.pelvisCurrent.rotation =
                SlerpAligned(a.pelvisCurrent.rotation, b.pelvisCurrent.rotation, weight);
            UpdateHipAttachPoints(out);
            break;
        case part::Vertical:
            SetHeight(out, std::lerp(a.comMatrix.origin.y, b.comMatrix.origin.y, weight));
            break;
        case part::Horizontal: {
            // The blend of the positions would take their heights along. The height of out is kept
            // aside and put back, so that vertical and horizontal can be blended in either order.
            const float height = out.horizontalCurrent.position.y;
            out.horizontalCurrent.position =
                Lerp(a.horizontalCurrent.position, b.horizontalCurrent.position, weight);
            out.horizontalCurrent.position.y = height;
            TakeGroundPosition(out);
            break;
        }
        case part::Turn:
            out.turnCurrent.rotation = SlerpAligned(a.turnCurrent.rotation, b.turnCurrent.rotation, weight);
            TakeTurn(out);
            break;
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: {
            const int i = part - part::Prop1;
            BlendPropKeyRecords(weight, a.props[i].current, b.props[i].current, out.props[i].current);
            break;
        }
    }
}

// Other parts than these two are left alone, and a time before the start counts as 0.
void SetPartFromFlowPath(int part, int time, SkeletonRecord& record) {
    time = std::max(time, 0);
    if (part == part::Horizontal) {
        record.horizontalCurrent.position = GetFlowPathPosition(record, time);
        TakeGroundPosition(record);
    } else if (part == part::Turn) {
        GetFlowPathRotation(record, time, record.turnCurrent.rotation);
        TakeTurn(record);
    }
}

void TakePosture(const SkeletonRecord& from, const std::function<bool(int part)>& isTaken,
                 SkeletonRecord& out) {
    const int body[] = {part::Vertical, part::Horizontal, part::Turn};  // the others hang from it
    const auto take = [&](int part) {
        if (!isTaken(part)) return;
        // With weight 1 the result is that of from. The out record serves as the first posture
        // too, so what can't be blended simply stays.
        BlendPartPosture(part, out, from, 1, out);
        if (std::ranges::count(kLimbs, part))
            CarryLimbState(GetLimbRecordOfPart(from, part)->current, GetLimbRecordOfPart(out, part)->current);
    };
    for (int part : body) take(part);
    for (int part = -1; NextPartId(out, part);)
        if (std::find(std::begin(body), std::end(body), part) == std::end(body)) take(part);
    // The horizontal blend has put the body straight over its ground position. Here the lean comes
    // along: factor, offset, and the x and z of the matrix that already contain it. Who doesn't
    // take the ground position keeps his own lean.
    if (!isTaken(part::Horizontal)) return;
    out.balanceFactor = from.balanceFactor;
    out.comOffset = from.comOffset;
    for (int i : {12, 14}) out.comMatrix[i] = from.comMatrix[i];
}

void TakePostureWithoutKeys(const SkeletonRecord& from, SkeletonRecord& out) {
    const auto hasNoKeys = [&](int part) {
        // A part without a track isn't taken; only one that has a track with no keys in it.
        const KeyTrack* track = GetPartKeyTrack(out, part);
        return track && track->keys.empty();
    };
    TakePosture(from, hasNoKeys, out);
}

// Not a mere reading: the feet of the record are placed for it, and with hands the forward
// kinematics are run. Hands can only make the lowest point lower.
Stance MeasureStance(SkeletonRecord& record, bool withHands) {
    const float feet[] = {GetFootHeight(record, record.legs[0]), GetFootHeight(record, record.legs[1])};
    Stance stance = {record.comMatrix.origin.y, {feet[0], feet[1]}, std::min(feet[0], feet[1])};
    if (!withHands) return stance;
    RunForwardKinematics(record, false);
    for (LimbRecord& arm : record.Arms()) stance.lowest = std::min(stance.lowest, GetLowestPoint(arm));
    return stance;
}

void MoveFoot(const Point& way, LimbRecord& leg, SkeletonRecord& out) {
    ComputeLegLengths(out);
    UpdateLegWorldBase(out, leg);
    Point end = leg.current.endPosition;
    // A leg may be stretched up to kStretched of its length, or as far as it is already. With a
    // length of 100 a leg at 90 may reach 99.8, while one at 99.9 may stay there. What goes beyond
    // is shortened towards the hip.
    const double farthest = std::max(Length(end), kStretched * leg.totalLength);
    end += InverseRigid(leg.baseWorld) * way;
    if (Length(end) > farthest) end *= float(farthest / Length(end));
    MoveLegEnd(leg, end);
}

void StandAsHigh(const Stance& figure, SkeletonRecord& out) {
    const Stance own = MeasureStance(out, true);
    // The lowest point comes to that of the figure, plus whatever the body was raised over the
    // figure's. Figure: body 90, lowest 0. Own body 90, lowest -10: it goes to 100. Had it been
    // raised by 20 first, to 110 with lowest 10, it goes to 120, and the lowest point to 20.
    SetHeight(out, own.body + (own.body - figure.body) + (figure.lowest - own.lowest));
}

void KeepFeetOverGround(float weight, const Stance& a, const Stance& b, SkeletonRecord& out) {
    // The blend may take place higher than the clips.
    const float raised = out.comMatrix.origin.y - std::lerp(a.body, b.body, weight);
    if (weight <= 0 || weight >= 1) return;
    for (int foot : {0, 1}) {
        const float lowest = std::min(a.feet[foot], b.feet[foot]) + raised;
        // With feet at 2 and 5 in the clips and nothing raised, the limit is 2; a blended foot at
        // -1 is lifted by 3. A foot above its limit is left alone.
        const float lift = lowest - GetFootHeight(out, out.legs[foot]);
        if (lift > 0) MoveFoot({0, lift, 0, 0}, out.legs[foot], out);
    }
}

void ApplyBalanceOffset(float weight, const SkeletonRecord& a, const SkeletonRecord& b, SkeletonRecord& out) {
    out.balanceFactor = std::lerp(a.balanceFactor, b.balanceFactor, weight);
    UpdateBalanceOffset(out);
    // Any later write of the ground position into the matrix drops the offset again, so this comes
    // after the horizontal blend.
    for (int i : {0, 2}) out.comMatrix[12 + i] = out.horizontalCurrent.position[i] - out.comOffset[i];
}

}  // namespace kavel
