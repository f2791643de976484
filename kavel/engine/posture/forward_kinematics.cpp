/*
 * Turns the current posture into world and node matrices by walking each part from its parent
 * outward. RunRecord fixes the order: the pelvis comes before the legs, the spine before neck,
 * arms and head, which start from where it ends, and props and Xtras come last because they hang
 * from other parts. Parts hand results on through the record, such as baseWorld and endWorld, so
 * running one alone uses whatever its parent last left there. Boxes are made apart, by the Update
 * functions near the end, and are only read during a run.
 */
#include "kavel/engine/posture/forward_kinematics.h"

#include <algorithm>

#include "kavel/engine/math/frames.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/host_axes.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The node of the centre of mass is a small part of the pelvis.
float ComNodeSize(const SkeletonRecord& record) {
    return record.scaledDisplay ? 0.05f * record.pelvisDims[CentreToHip] : 1.0f;
}

// out = parent x local; local takes effect first.
void Place(const Matrix& parent, const Matrix& local, Matrix& out) {
    out = parent * local;
}

// From a link's place to its node's: the box, then the link, then the host's axes.
void StoreNode(const Frame& link, const Matrix& box, Matrix& node) {
    StoreFrame(InHostAxes(Placed(link, box)), node);
}

// Node goes in holding the link's world matrix and comes out finished. Callers copy the world
// matrix into it anew each time; a second call on the result would apply box and axes twice.
void FinishNode(const Matrix& box, Matrix& node) {
    StoreNode(LoadFrame(node), box, node);
}

// The links of a finger or toe run along their x axis, and turn at their start.
void RunDigit(const Frame& hand, const DigitRecord& pose, bool isToe, DigitChain& digit) {
    const Frame base = Placed(hand, digit.base);
    StoreFrame(base, digit.worldBase);
    Frame end = Turned(base, pose.links[0].rotation);
    for (int k = 0; k < digit.linkCount; ++k) {
        DigitLink& link = digit.links[k];
        // The first link was turned freely above, for toes as well; from there on a toe has only a
        // bend angle for each link, while a finger has a whole rotation.
        if (k > 0) end = isToe ? Bent(end, pose.GetBendAngle(k)) : Turned(end, pose.links[k].rotation);
        end.origin += end.x * link.length;
        const Vec& size = link.boxSize;
        StoreFrame(
            InHostAxes({end.x * size.x, end.y * size.y, end.z * size.z, end.origin + end.x * link.boxShift}),
            link.node);
    }
    StoreFrame(end, digit.linkEnd);
}

void SetTranslation(Matrix& m, const Vec& p) {
    m.origin = p;
}

void RunLegs(SkeletonRecord& record) {
    for (LimbRecord& leg : record.Legs()) {
        UpdateLegWorldBase(record, leg);
        RunLimbForwardKinematics(leg, record.comMatrix, record.scaledDisplay);
    }
}

void RunNeck(SkeletonRecord& record) {
    ChainRecord& neck = record.neck;
    // Here the neck takes its axes from the body, so bending the spine does not turn it. The
    // origin that Place made is then replaced by the attachment point carried by the spine's end,
    // or the neck would come off the spine.
    if (record.bodySpaceNeckRotation) {
        Place(record.comMatrix, neck.baseOffset, neck.baseWorld);
        neck.baseWorld.origin = AffineTransformPoint(neck.baseOffset.origin, record.spine.endWorld);
    } else {
        Place(record.spine.endWorld, neck.baseOffset, neck.baseWorld);
    }
    RunChainForwardKinematics(neck);
}

void RunClavicle(SkeletonRecord& record, LimbRecord& arm) {
    Place(record.spine.endWorld, arm.clavicleLocal, arm.clavicleWorld);
    Matrix box = ClavicleNodeMount();
    if (record.scaledDisplay) {
        const Matrix scale = AffineScale(arm.baseSize[0], arm.baseSize[1], arm.baseSize[2]);
        // AffineMultiply applies its first operand first: the box gets its size along its own
        // axes, and the mount then turns it.
        box = AffineMultiply(scale, box);
    }
    arm.clavicleNode = arm.clavicleWorld;
    FinishNode(box, arm.clavicleNode);
}

void RunArms(SkeletonRecord& record) {
    for (LimbRecord& arm : record.Arms()) {
        UpdateArmWorldBase(record, arm);
        RunClavicle(record, arm);
        RunLimbForwardKinematics(arm, record.comMatrix, record.scaledDisplay);
    }
}

void RunRecord(SkeletonRecord& record) {
    UpdatePelvisMatrix(record);
    RunLegs(record);
    Place(record.comMatrix, record.spine.baseOffset, record.spine.baseWorld);
    RunChainForwardKinematics(record.spine);
    if (record.tailExists > 0) {
        Place(record.comMatrix, record.tail.baseOffset, record.tail.baseWorld);
        RunChainForwardKinematics(record.tail);
    }
    RunNeck(record);
    RunArms(record);
    RunHeadForwardKinematics(record);
    UpdateComHostMatrix(record);
    for (int i = 0; i < 3; ++i)
        if (record.propExists[i]) RunPropForwardKinematics(record.props[i], record);
    RunXtraForwardKinematics(record);
    // The diagonal of a 4 x 4 matrix without its last element. With scaled display and a
    // CentreToHip of 10 the node has size 0.5, otherwise 1.
    for (int diagonal : {0, 5, 10}) record.comScaleMatrix[diagonal] = ComNodeSize(record);
}

}  // namespace

void RunForwardKinematics(SkeletonRecord& record, bool allLayers) {
    if (!allLayers) return RunRecord(record);
    for (SkeletonRecord& layer : LayersOf(record)) RunRecord(layer);
}

void UpdateComHostMatrix(SkeletonRecord& record) {
    Matrix com = record.comMatrix;
    // Done on a copy: the offset moves only the node, in engine axes and thus before the swap,
    // while the limbs go on from comMatrix without it.
    for (int i = 0; i < 3; ++i) com[12 + i] += record.comOffset[i];
    Matrix3 host;
    Matrix4ToMatrix3SwapYZ(com, host);
    record.comHostMatrix = HostMatrix3ToMatrix(host);
    if (!record.scaledDisplay) return;
    const float size = ComNodeSize(record);
    const Matrix scale = AffineScale(size, size, size);
    record.comHostMatrix = AffineMultiply(scale, record.comHostMatrix);
}

void UpdatePelvisMatrix(SkeletonRecord& record) {
    Place(record.comMatrix, record.pelvisLocal, record.pelvisWorld);
    Matrix3 host;
    Matrix4ToMatrix3SwapYZ(record.pelvisWorld, host);
    record.pelvisMatrix = HostMatrix3ToMatrix(host);
    record.pelvisMatrix = AffineMultiply(PelvisNodeMount(), record.pelvisMatrix);
}

void RunChainForwardKinematics(ChainRecord& chain) {
    chain.centre = Point();
    Frame end = LoadFrame(chain.baseWorld);
    // There are three entries to a link, so an entryCount of 6 means links 0 and 1. A link without
    // length is passed over together with its rotation: the next one goes on from the same frame,
    // and the skipped one's world and node keep their old values.
    for (int k = 0; k < chain.entryCount / 3; ++k) {
        ChainLinkEntry& link = chain.links[k];
        if (!(link.length > 0)) continue;
        end = Turned(end, chain.current.rotations[k]);
        end.origin += end.y * link.length;  // runs along y
        StoreFrame(end, link.world);
        StoreNode(end, link.box, link.node);
    }
    StoreFrame(end, chain.endWorld);
}

void UpdateLimbLinkMatrices(LimbRecord& limb, bool scaledDisplay) {
    const int links = limb.hasExtraLink ? 3 : 2;
    for (int k = 0; k < links; ++k) {
        LimbLinkRecord& link = limb.links[k];
        BuildLimbLinkMatrix(limb, k);
        // Every local matrix is relative to the limb's base, not to the link before. lastLinkWorld
        // serves each pass in turn and is left with the last link, which RunLimbForwardKinematics
        // needs as the parent of a hand.
        Place(limb.baseWorld, link.local, limb.lastLinkWorld);
        link.node = limb.lastLinkWorld;
        if (scaledDisplay) link.node = AffineMultiply(link.box, link.node);
        TurnToHostAxes(link.node);
    }
}

void RunLimbForwardKinematics(LimbRecord& limb, const Matrix& parent, bool scaledDisplay) {
    UpdateLimbLinkMatrices(limb, scaledDisplay);
    const Point end = GetLimbEndPosition(limb);
    // An arm ignores the parent handed in: its hand turns with the last link, which has just been
    // placed.
    RunHandFootForwardKinematics(limb, (IsLegLimb(limb) ? parent : limb.lastLinkWorld), end);
}

void PlaceHandFoot(LimbRecord& limb, const Matrix& parent, const Point& end) {
    HandFootRecord& hand = limb.hand;
    hand.parentMatrix = parent;
    // Only the axes of the parent are kept; the end of the limb replaces its origin.
    SetTranslation(hand.parentMatrix, end);
    hand.rotationMatrix = Matrix();
    SetTurn(hand.rotationMatrix, QuatToMatrix(limb.current.pose.rotation));
    Place(hand.parentMatrix, hand.rotationMatrix, hand.worldMatrix);
}

void RunHandFootForwardKinematics(LimbRecord& limb, const Matrix& parent, const Point& end) {
    PlaceHandFoot(limb, parent, end);
    HandFootRecord& hand = limb.hand;
    const Frame place = LoadFrame(hand.worldMatrix);
    for (int d = 0; d < hand.digitCount; ++d)
        RunDigit(place, limb.current.pose.digits[d], hand.kind, hand.digits[d]);
    // The box goes into the node alone; the digits started from the world matrix, so the size of
    // the palm does not stretch them.
    hand.node = hand.worldMatrix;
    FinishNode(hand.baseMatrix, hand.node);
}

void RunHeadForwardKinematics(SkeletonRecord& record) {
    LimbLinkRecord& head = record.headLink;
    const Matrix rotation = QuatToMatrix(record.headCurrent.rotation);
    // The head's axes come from the body and not from the neck: a bent neck carries the head along
    // but leaves its turn alone. The origin from Place is replaced below. In spite of its name,
    // local ends up as the head's world matrix, from which the ponytails hang.
    Place(record.comMatrix, rotation, head.local);
    if (record.neck.entryCount > 0) {
        head.local.origin = AffineTransformPoint(record.headAttach, record.neck.endWorld);
    } else {
        const Vec offset = head.local.y * record.pelvisDims[HeadBase];
        head.local.origin = record.spine.endWorld.origin + offset;
    }

    const int ponytailExists[2] = {record.pony1Exists, record.pony2Exists};
    for (int i = 0; i < 2; ++i) {
        if (!ponytailExists[i]) continue;
        Place(head.local, record.ponytails[i].baseOffset, record.ponytails[i].baseWorld);
        RunChainForwardKinematics(record.ponytails[i]);
    }

    Matrix box = HeadNodeMount();
    if (record.scaledDisplay) {
        const Matrix scale = AffineScale(record.pelvisDims[HeadLength], record.pelvisDims[HeadWidth],
                                         record.pelvisDims[HeadDepth]);
        // The other way round than for the clavicle: the mount turns first, so length, width and
        // depth lie along the head's own x, y and z.
        box = AffineMultiply(box, scale);
    }
    head.node = head.local;
    FinishNode(box, head.node);
}

void RunPropForwardKinematics(PropRecord& prop, SkeletonRecord& record) {
    PropKeyRecord pose = prop.current;
    ComputePropFromParents(record, pose);
    const Rotation& rotation = pose.rotations[0];
    const Point& position = pose.points[0];
    prop.node = Matrix3(Quat(rotation.x, rotation.y, rotation.z, rotation.w));
    prop.node.SetTranslation(Point3(position.x, position.y, position.z));
}

void RunXtraForwardKinematics(SkeletonRecord& record) {
    for (const auto& xtra : record.xtras) {  // an Xtra comes after the one that it hangs from
        Matrix base = xtra->baseOffset;
        const Matrix parent = GetLinkEngineMatrix(record, xtra->parentPart, xtra->parentLink);
        // The shift is added before Place and so follows the axes of the parent. It goes into a
        // copy; baseOffset itself would gather it up again at each run.
        base.origin += xtra->current.base;
        Place(parent, base, xtra->baseWorld);
        RunChainForwardKinematics(*xtra);
    }
}

void UpdateLinkBoxMatrix(DigitLink& link, bool scaledDisplay) {
    // RunDigit stores a node when its frame already stands at the far end of the link. For a link
    // 3 long, the shift of -3 along x brings the node back to the start.
    link.boxShift = -link.length;
    link.boxSize = scaledDisplay ? Vec{link.length, link.width, link.depth} : Vec{1, 1, 1};
}

void UpdateHandFootBaseMatrix(HandFootRecord& hand, bool scaledDisplay) {
    constexpr float kPalmTurn = -1.57f;
    const float* size = hand.size;
    hand.baseMatrix = Matrix();
    if (hand.kind == 0) hand.baseMatrix = AffineRotationX(kPalmTurn);
    if (!scaledDisplay) return;
    // For a foot, y covers both parts of its length: heel 3 and front 9 make 12. The size is
    // applied after the palm turn, thus along the hand's own axes.
    Matrix scale;
    if (hand.kind == 0)
        scale = AffineScale(size[FrontLength], size[AnkleHeight], size[FrontWidth]);
    else
        scale = AffineScale(size[AnkleHeight], size[HeelLength] + size[FrontLength], size[FrontWidth]);
    hand.baseMatrix = AffineMultiply(hand.baseMatrix, scale);
}

void UpdateLimbLinkBoxes(SkeletonRecord& record) {
    for (LimbRecord* limb : {&record.legs[0], &record.arms[0], &record.legs[1], &record.arms[1]}) {
        for (int k = 0; k < std::min(limb->boxLinkCount, 4); ++k) {
            LimbLinkRecord& link = limb->links[k];
            // Made whatever the display is; UpdateLimbLinkMatrices applies the box only when it is
            // scaled.
            link.box = AffineScale(link.length, link.width, link.depth);
            link.volume = link.length * link.width * link.depth;
        }
    }
}

float ComputeLegLengths(SkeletonRecord& record) {
    for (LimbRecord& leg : record.legs) leg.totalLength = GetStraightLength(leg);
    return record.legs[0].totalLength;
}

const Matrix& ClavicleNodeMount() {
    static const Matrix mount = [] {
        constexpr float kQuarterTurn = 1.5707964f;
        Matrix m = AffineRotationY(-kQuarterTurn);
        const Matrix turn = AffineRotationZ(kQuarterTurn);
        m = AffineMultiply(m, turn);
        return m;
    }();
    return mount;
}

// Nearly quarter and half turns; the transforms in scenes have been made with these angles.
const Matrix& HeadNodeMount() {
    static const Matrix mount = [] {
        Matrix m = AffineRotationZ(1.570794940f);
        const Matrix turn = AffineRotationY(3.141589880f);
        m = AffineMultiply(m, turn);
        return m;
    }();
    return mount;
}

const Matrix& PelvisNodeMount() {
    static const Matrix mount = [] {
        // About 0.0000014 short of a quarter turn, unlike the clavicle's constant, so the two are
        // not interchangeable. The order of the axes, y and then z, matters too, since turns do
        // not commute.
        constexpr float kNearlyQuarterTurn = 1.5707949f;
        Matrix m = AffineRotationY(-kNearlyQuarterTurn);
        const Matrix turn = AffineRotationZ(-kNearlyQuarterTurn);
        m = AffineMultiply(m, turn);
        return m;
    }();
    return mount;
}

}  // namespace kavel
