/*
 * Converts between the matrices that forward kinematics leaves in the skeleton and the transforms
 * of the host's nodes. On the way out, GetNodeTransform tries a node's own matrix, then digit and
 * chain ends, twist links and the few special nodes. On the way in, SetLinkTransform stores the
 * new matrix, undoes any mirroring and lets SetPostureFromNode derive the part's rotations.
 * FindNodeMatrix and IsMirroredNode serve both directions, so a change to either must suit both.
 * Positions of other links are stale after setting until forward kinematics runs again.
 */
#include "kavel/engine/posture/link_transforms.h"

#include <algorithm>
#include <cmath>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/host_axes.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_sizes.h"
#include "kavel/engine/posture/node_posture.h"
#include "kavel/engine/posture/part_kinematics.h"
#include "kavel/engine/posture/prop_keys.h"
#include "kavel/engine/posture/twist_links.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr int kClavicle = 0;

// The dummies at the ends of fingers, toes and chains.
enum Dummy : int {
    RightFingerEnds = part::FirstDummy,
    LeftFingerEnds,
    LeftToeEnds,
    RightToeEnds,
    TailEnd,
    HeadEnd,
    Pony1End,
    Pony2End,
};

struct DigitPlace {
    int digit = -1;
    int link = 0;
};

// -1 for a finger or toe that the rig does not have.
DigitPlace FindDigit(const SkeletonRecord& record, int id, int index) {
    DigitPlace place;
    // Parts without links leave before their index is split and before their limb's record is
    // used.
    if (index < 0 || GetLinkCount(record, id) == 0) return place;
    SplitLinkIndex(record, id, index, &place.digit, &place.link);
    if (place.digit >= GetLimbRecordOfPart(record, id)->hand.digitCount) place.digit = -1;
    return place;
}

// The last link of a leg, wherever that is: link 2 of 3, or link 3 of 4 when there is an extra
// link.
bool IsFoot(const SkeletonRecord& record, int id, int link) {
    return link == GetLinkCount(record, id) - 1;
}

// Limbs on the right are mirror images of those on the left, but for the clavicle and the foot. Digits and
// the clavicle follow from how they are mounted.
bool IsMirroredNode(const SkeletonRecord& record, int id, int link) {
    switch (id) {
        case part::LeftArm: return link == kClavicle;
        case part::RightArm: return link != kClavicle;
        case part::RightLeg: return !IsFoot(record, id, link);
        case part::RightFingers:
        case part::LeftToes: return true;
        default: return false;
    }
}

// Turning the axis around twice restores it, so the same step serves both directions.
void MirrorNode(Matrix& node) {
    node.z *= -1;
}

// The matrix that forward kinematics left for a node. Null for nodes that the rig does not have and for those
// that have none of their own.
const Matrix* FindNodeMatrix(const SkeletonRecord& record, int id, int link) {
    if (link < 0) return nullptr;
    if (IsDigitPartId(id)) {
        const DigitPlace place = FindDigit(record, id, link);
        const HandFootRecord& hand = GetLimbRecordOfPart(record, id)->hand;
        return place.digit < 0 ? nullptr : &hand.digits[place.digit].links[place.link].node;
    }
    if (IsChainPartId(id)) {
        const ChainRecord* chain = GetChainRecord(record, id);
        return link < GetLinkCount(record, id) ? &chain->links[link].node : nullptr;
    }
    switch (id) {
        case part::LeftArm:
        case part::RightArm: {
            const LimbRecord& arm = *GetLimbRecordOfPart(record, id);
            if (link > kHandLink) return nullptr;
            // The clavicle has a matrix of its own, so arm link 1 is links[0]. Legs have no such
            // shift.
            return link == kClavicle   ? &arm.clavicleNode
                   : link == kHandLink ? &arm.hand.node
                                       : &arm.links[link - 1].node;
        }
        case part::LeftLeg:
        case part::RightLeg: {
            const LimbRecord& leg = *GetLimbRecordOfPart(record, id);
            if (link >= GetLinkCount(record, id)) return nullptr;
            return IsFoot(record, id, link) ? &leg.hand.node : &leg.links[link].node;
        }
        case part::Head: return &record.headLink.node;
        case part::Pelvis: return &record.pelvisMatrix;
        // The three tracks of the centre of mass share one matrix.
        case part::Vertical:
        case part::Horizontal:
        case part::Turn: return &record.comHostMatrix;
        default: return nullptr;
    }
}

// Where a finger, toe or chain ends, in engine axes.
const Matrix* FindEndMatrix(const SkeletonRecord& record, int id, int link) {
    if (link < 0) return nullptr;
    const auto digitEnd = [link](const LimbRecord& limb) {
        // The limit is the array's size and not the number of digits that the rig has.
        return link < kMaxDigits ? &limb.hand.digits[link].linkEnd : nullptr;
    };
    switch (id) {
        case RightFingerEnds: return digitEnd(record.arms[0]);
        case LeftFingerEnds: return digitEnd(record.arms[1]);
        case LeftToeEnds: return digitEnd(record.legs[1]);
        case RightToeEnds: return digitEnd(record.legs[0]);
        case TailEnd:
        case Pony1End:
        case Pony2End: return &GetChainRecord(record, id)->endWorld;
        default: break;
    }
    const ChainRecord* xtra = IsXtraBaseId(id) && link == 0 ? GetChainRecord(record, id) : nullptr;
    return xtra ? &xtra->endWorld : nullptr;
}

// One head's length along the head's node, whose axes carry the size in scaled display.
Matrix HeadEndNode(const SkeletonRecord& record) {
    Matrix node = record.headLink.node;
    // In scaled display the first axis is already as long as the head, so it is taken once.
    // Otherwise it is a unit vector: a head of length 8 is added as 1 * 8 or as 8 * 1, with the
    // same result.
    const float length = record.scaledDisplay ? 1 : record.pelvisDims[HeadLength];
    for (int i = 0; i < 3; ++i) node[12 + i] += length * node[i];
    // Only after the step along the head, which needs the size in the axis.
    if (record.scaledDisplay)
        for (int column = 0; column < 3; ++column) node.Column(column) = Unit(node.Column(column));
    return node;
}

// Takes its place on the ground from the centre of mass.
Matrix FootstepsNode(const SkeletonRecord& record) {
    // Size and height come from ComputeGroundLevel; only x and y are replaced.
    Matrix node = record.comScaleMatrix;
    node.origin.x = record.comHostMatrix.origin.x;
    node.origin.y = record.comHostMatrix.origin.y;
    return node;
}

// False, and nothing written, for a node that the rig does not have.
bool GetNodeTransform(const SkeletonRecord& record, int id, int link, Matrix3& out) {
    if (const Matrix* found = FindNodeMatrix(record, id, link)) {
        MatrixToHostMatrix3(*found, out);
        if (IsMirroredNode(record, id, link))
            for (float& component : out.m[2]) component = -component;
        return true;
    }
    if (const Matrix* found = FindEndMatrix(record, id, link)) {
        Matrix node = *found;
        // Unlike the node matrices above, the end matrices are kept in engine axes and have to be
        // turned first, on a copy.
        TurnToHostAxes(node);
        MatrixToHostMatrix3(node, out);
        return true;
    }
    int limb = 0, limbLink = 0;
    if (GetTwistLinkLimb(id, &limb, &limbLink)) {
        // Twist links have no stored matrix; theirs is computed from the limb link that they
        // subdivide.
        const float bias = record.twistBias[TwistIdToIndex(id)];
        ComputeTwistLinkTransform(record, link, out, GetLinkCount(record, id), bias, limb, limbLink);
        return true;
    }
    switch (id) {
        case part::Footprints: MatrixToHostMatrix3(FootstepsNode(record), out); return true;
        case HeadEnd: MatrixToHostMatrix3(HeadEndNode(record), out); return true;
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: out = record.props[id - part::Prop1].node; return true;
        default: return false;
    }
}

void SetTurnFromNode(SkeletonRecord& record, const Matrix3& transform) {
    Matrix turn = Matrix3ToMatrix4SwapYZ(transform);
    for (int column = 0; column < 3; ++column) {
        turn.Column(column) = Unit(turn.Column(column));  // the node may carry its size
        // Just the three axes are written, so the centre of mass stays where it is.
        record.comMatrix.Column(column) = Vec(turn.Column(column));
    }
    record.turnCurrent.rotation = MatrixToQuat(record.comMatrix);
}

void SetPropFromNode(SkeletonRecord& record, PropRecord& prop, const Matrix3& transform) {
    // The order matters: first the prop is placed by its parents, then its rotation alone is
    // replaced, and last the offsets to the parents are computed from the result. The transform's
    // translation is not used.
    ComputePropFromParents(record, prop.current);  // it stays where they hold it now
    const Quat rotation(transform);
    prop.current.rotations[0] = {rotation.x, rotation.y, rotation.z, rotation.w};
    ComputePropParentOffsetsEx(record, prop.current, true);
}

// From a node's own matrix, already mirrored, to the posture of its part.
void SetPostureFromNode(SkeletonRecord& record, int id, int link, const Matrix& node) {
    LimbRecord* limb = GetLimbRecordOfPart(record, id);
    if (IsDigitPartId(id)) {
        const DigitPlace place = FindDigit(record, id, link);
        SetDigitLinkFromNodeMatrix(limb->hand, limb->hand.digits[place.digit], place.link,
                                   limb->current.pose.digits[place.digit], node);
    } else if (IsChainPartId(id)) {
        SetChainLinkFromNodeMatrix(*GetChainRecord(record, id), link, node);
    } else if (id == part::LeftArm || id == part::RightArm) {
        if (link == kClavicle)
            SetClavicleFromNodeMatrix(record, id == part::LeftArm ? 1 : 0, node);
        else if (link == kHandLink)
            SetHandFootFromNodeMatrix(*limb, limb->lastLinkWorld, node);
        else
            SetLimbLinkFromNodeMatrix(*limb, link - 1, node);
    } else if (limb) {
        if (IsFoot(record, id, link))
            SetHandFootFromNodeMatrix(*limb, record.comMatrix, node);
        else
            SetLimbLinkFromNodeMatrix(*limb, link, node);
    } else if (id == part::Head) {
        SetHeadFromNodeMatrix(record, node);
    } else if (id == part::Pelvis) {
        SetPelvisFromNodeMatrix(record, node);
        // The hips move with the pelvis, so the points where the legs attach must follow.
        UpdateHipAttachPoints(record);
    }
}

}  // namespace

void GetLinkTransform(const SkeletonRecord& record, int id, int link, Matrix3& out) {
    if (!GetNodeTransform(record, id, link, out)) {
        out.IdentityMatrix();
        return;
    }
    // Everything below is skipped unless scale is to be removed for all rigs.
    if (!removeNonUniformScale) return;
    // Must be found out before the scale is stripped, as StripScale returns a pure rotation and
    // loses the mirroring. Three axes with a negative triple product are left-handed; negating all
    // of them afterwards restores that.
    const bool isMirrored =
        Dot(CrossProd(out.Row(0), out.Row(1)), out.Row(2)) < 0;  // the ends of some digits are
    StripScale(out, out);
    if (isMirrored) out.PreScale({-1, -1, -1});
}

void SetLinkTransform(SkeletonRecord& record, int id, int link, const Matrix3& transform) {
    switch (id) {
        case part::Vertical:
        case part::Horizontal: record.comMatrix.origin = Vec(record.horizontalCurrent.position); return;
        case part::Turn: SetTurnFromNode(record, transform); return;
        case part::Footprints: record.comScaleMatrix = HostMatrix3ToMatrix(transform); return;
        case part::Prop1:
        case part::Prop2:
        case part::Prop3: SetPropFromNode(record, record.props[id - part::Prop1], transform); return;
        default: break;
    }
    // The matrix found is the record's own, so it is overwritten in place. Ends of digits and
    // chains, twist links and other nodes without one return below.
    Matrix* node = const_cast<Matrix*>(FindNodeMatrix(record, id, link));
    if (!node) return;
    *node = HostMatrix3ToMatrix(transform);
    if (IsMirroredNode(record, id, link)) MirrorNode(*node);
    // A copy is passed because the setters may run forward kinematics, which can rewrite the
    // stored matrix while they still read it.
    SetPostureFromNode(record, id, link, Matrix(*node));
}

void SetLinkRotation(SkeletonRecord& record, int id, int link, const Rotation& q) {
    SetLinkTransform(record, id, link, Matrix3(Quat(q.x, q.y, q.z, q.w)));
}

void SetLimbEndTarget(SkeletonRecord& record, int id, const Vec& point) {
    if (!IsLimbPartId(id)) return;
    LimbRecord& limb = *GetLimbRecordOfPart(record, id);
    LimbKeyRecord& pose = limb.current;
    // The fourth component 1 marks a point, so that the product below applies the limb's
    // translation too.
    pose.ikTarget = {point.x, point.y, point.z, 1};
    PointToEngineAxes(pose.ikTarget);
    // From the world into the limb's own space, where the end position is kept. The inverse holds
    // only for a matrix without scale.
    const Matrix toLimb = InverseRigid(limb.baseWorld);
    pose.endPosition = toLimb * pose.ikTarget;
    SolveLimbIK(limb);
}

// Works in two rounds. The first brings the wrist or ankle to the place and lets forward
// kinematics renew the links above it; only then can the end's rotation be derived relative to its
// parent. If the point is out of reach, the rotation is still taken over.
void PutLimbEnd(SkeletonRecord& record, int id, const Matrix3& end) {
    const Point3 place = end.Translation();
    SetLimbEndTarget(record, id, {place.x, place.y, place.z});
    RunForwardKinematicsOf(record, id);
    SetLinkTransform(record, id, GetLinkCount(record, id) - 1, end);
    RunForwardKinematicsOf(record, id);  // fingers and toes go along
}

void GetLinkDrawMatrix(const SkeletonRecord& record, int id, int link, Matrix& out) {
    if (!record.scaledDisplay) {
        float x = 1, y = 1, z = 1;
        // A node without a size is drawn as a unit box.
        if (!GetLinkSize(record, id, link, &x, &y, &z)) x = y = z = 1;
        out = AffineScale(x, y, z);
    }
    Matrix3 transform;
    if (!GetNodeTransform(record, id, link, transform)) return;
    Matrix node = HostMatrix3ToMatrix(transform);
    if (IsPropPartId(id)) MirrorNode(node);
    if (record.scaledDisplay)
        out = node;
    else
        out = AffineMultiply(out, node);
}

Matrix GetLinkEngineMatrix(const SkeletonRecord& record, int id, int link) {
    Matrix out;
    // A link of -1 becomes 0 and one past the end the last. The inner max keeps the upper limit
    // from falling below 0 for a part without links.
    link = std::clamp(link, 0, std::max(CountAllLinks(record, id) - 1, 0));
    if (IsChainPartId(id) && GetChainRecord(record, id)) {
        // Chains keep a matrix in engine axes, so there is nothing to convert.
        out = GetChainRecord(record, id)->links[link].world;
        return out;
    }
    const LimbRecord* limb = GetLimbRecordOfPart(record, id);
    const Matrix* node = limb ? FindNodeMatrix(record, id, link) : nullptr;
    if (!node) {
        // Parts without a limb's matrix end here, and those other than head and pelvis get the
        // matrix of the centre of mass.
        out = id == part::Head     ? record.headLink.local
              : id == part::Pelvis ? record.pelvisWorld
                                   : record.comMatrix;
        return out;
    }
    // IsFoot compares with the last link, so this is true for hands as well. Their world matrix is
    // already in engine axes and free of the node's mounting.
    const bool isEnd = IsLimbPartId(id) && IsFoot(record, id, link);
    out = isEnd ? limb->hand.worldMatrix : *node;
    if (!isEnd) {
        TurnToEngineAxes(out);
        if (record.scaledDisplay)  // the sizes are the node's only
            for (int column = 0; column < 3; ++column) out.Column(column) = Unit(out.Column(column));
    }
    // Turns the z axis of the whole left arm, hand included, but of the left leg only above the
    // foot.
    if (id == part::LeftArm || (id == part::LeftLeg && !isEnd)) out.z *= -1;
    return out;
}

void ComputeGroundLevel(SkeletonRecord& record, int time) {
    // With 20 from centre to hip the node has size 1 in scaled display.
    const float size = record.scaledDisplay ? 0.05f * record.pelvisDims[CentreToHip] : 1.0f;
    record.comScaleMatrix = AffineScale(size, size, size);
    // A reference into the matrix, so assigning to it sets the node's height.
    float& ground = record.comScaleMatrix.origin.z;
    const FootprintTrack& footsteps = GetBaseLayer(record).footsteps;
    if (footsteps.count > 0) {
        ground = footsteps.GetGroundHeightAt(time);
        return;
    }
    const auto soleHeight = [](const LimbRecord& leg) {
        const Point ankle = GetLimbEndPosition(leg);
        // Height is y in engine axes and z in the host's. Ankles at 9 and 12 with a height of 8
        // put the soles at 1 and 4, and the ground at 1.
        return ankle.y - leg.hand.size[AnkleHeight];
    };
    ground = std::min(soleHeight(record.legs[0]), soleHeight(record.legs[1]));
}

void MatrixToHostMatrix3(const Matrix& m, Matrix3& host) {
    // The host's rows are the engine's columns: three axes and, as the fourth, the position.
    for (int row = 0; row < 4; ++row) Store(m.Column(row), host.m[row]);
    // Clears whatever flags the target held for its former contents.
    host.flags = 0;
}

Matrix HostMatrix3ToMatrix(const Matrix3& host) {
    Matrix m;
    for (int row = 0; row < 4; ++row) m.Column(row) = LoadVec(host.m[row]);
    return m;
}

static bool IsRotation(const Matrix3& m) {
    // Bounds the squared lengths: an axis scaled by 1.00001 has 1.00002 and no longer counts as a
    // rotation.
    constexpr float kRounding = 2e-6f;
    const Point3 x = m.Row(0), y = m.Row(1), z = m.Row(2);
    const auto isNone = [](float value) { return std::abs(value) < kRounding; };
    // The last condition rejects mirrored axes, which are otherwise just as perpendicular and as
    // long.
    return isNone(Dot(x, y)) && isNone(Dot(y, z)) && isNone(Dot(z, x)) && isNone(Dot(x, x) - 1) &&
           isNone(Dot(y, y) - 1) && isNone(Dot(z, z) - 1) && Dot(CrossProd(x, y), z) > 0;
}

void StripScale(Matrix3& out, const Matrix3& source) {
    if (IsRotation(source)) {  // most are, and to take them apart takes long
        out = source;
        return;
    }
    AffineParts parts;
    decomp_affine(source, &parts);
    // Rebuilt from the rotation and translation alone; the scale, shear and mirroring of the
    // decomposition are dropped.
    out = Matrix3(parts.q);
    out.SetTranslation(parts.t);
}

}  // namespace kavel
