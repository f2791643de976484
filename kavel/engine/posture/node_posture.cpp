#include "kavel/engine/posture/node_posture.h"

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/host_axes.h"
#include "kavel/engine/posture/limb_evaluation.h"
#include "kavel/engine/posture/limb_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr int kLeft = 1;
constexpr int kFoot = 1;

// From a node's matrix to that of its link: without the host's axes and the box.
Matrix LinkOfNode(const float node[16], const float box[16]) {
    Matrix3 inverse;
    MatrixToHostMatrix3(box, inverse);
    inverse.Invert();
    Matrix link, unbox;
    MatrixCopy(link, node);
    TurnToEngineAxes(link);
    HostMatrix3ToMatrix(unbox, inverse);
    AffineMultiply(unbox, link, link);
    return link;
}

// The sizes of scaled display.
void RemoveScale(Matrix& m) {
    for (int column = 0; column < 12; column += 4) VecNormalize(m + column);
}

void NegateZAxis(Matrix& m) {
    VecScale(-1, m + 8);
}

}  // namespace

void SetClavicleFromNodeMatrix(SkeletonRecord& record, int arm, const float node[16]) {
    LimbRecord& limb = record.arms[arm];
    Matrix clavicle = LinkOfNode(node, ClavicleNodeMount());
    RemoveScale(clavicle);
    MatrixInverseMultiply(record.spine.endWorld, clavicle, clavicle);
    const float side = arm == kLeft ? -1 : 1;
    if (arm == kLeft) NegateZAxis(clavicle);
    float angles[2], roll;
    MatrixToEulerReversed(&angles[0], &roll, &angles[1], clavicle);
    for (int i = 0; i < 2; ++i) {
        const float figure = record.figureMode ? 0 : limb.second.clavicle[i];
        limb.current.clavicle[i] = side * angles[i] - figure;
    }
    UpdateClavicleMatrices(record);
}

void SetHeadFromNodeMatrix(SkeletonRecord& record, const float node[16]) {
    Matrix& head = record.headLink.local;
    head = LinkOfNode(node, HeadNodeMount());
    RemoveScale(head);
    Matrix turn;
    MatrixInverseMultiply(record.comMatrix, head, turn);
    MatrixToQuat(turn, record.headCurrent.rotation);
}

void SetPelvisFromNodeMatrix(SkeletonRecord& record, const float node[16]) {
    Matrix mounted;
    Matrix3 host;
    MatrixInvertRigid(mounted, PelvisNodeMount());
    AffineMultiply(mounted, node, mounted);
    MatrixToHostMatrix3(mounted, host);
    Matrix3ToMatrix4SwapYZ(host, record.pelvisWorld);

    float origin[3];
    VecCopy(record.pelvisLocal + 12, origin);
    MatrixInverseMultiply(record.comMatrix, record.pelvisWorld, record.pelvisLocal);
    VecCopy(origin, record.pelvisLocal + 12);
    MatrixToQuat(record.pelvisLocal, record.pelvisCurrent.rotation);
}

void SetLimbLinkFromNodeMatrix(LimbRecord& limb, int link, const float node[16]) {
    Matrix& world = limb.linkWorld[5];
    Matrix& local = limb.links[link].local;
    MatrixCopy(world, node);
    TurnToEngineAxes(world);
    RemoveScale(world);
    float start[3];
    VecCopy(local + 12, start);
    MatrixInverseMultiply(limb.linkWorld[4], world, local);
    VecCopy(start, local + 12);
    SetLimbLinkFromMatrix(limb, local, link);
    LimbForwardKinematics(limb);  // the links below come along, and all stay in the plane of the bend
}

void SetChainLinkFromNodeMatrix(ChainRecord& chain, int link, const float node[16]) {
    Matrix start = chain.baseWorld, local;
    for (int k = 0; k < link; ++k) {
        if (!(chain.entries[3 * k + 2].length > 0)) continue;
        MatrixSetRotationFromQuat(chain.current.rotations[k], local);
        MatrixMultiply(start, local, start);
    }
    MatrixInverseMultiply(start, LinkOfNode(node, chain.entries[3 * link + 2].box), local);
    MatrixToQuat(local, chain.current.rotations[link]);
}

void SetHandFootFromNodeMatrix(LimbRecord& limb, const float parent[16], const float node[16]) {
    HandFootRecord& hand = limb.hand;
    HandFootPose& pose = limb.current.pose;
    hand.worldMatrix = LinkOfNode(node, hand.baseMatrix);
    MatrixCopy(hand.parentMatrix, parent);
    MatrixInverseMultiply(parent, hand.worldMatrix, hand.rotationMatrix);
    hand.rotationMatrix[12] = hand.rotationMatrix[13] = hand.rotationMatrix[14] = 0;
    MatrixToQuat(hand.rotationMatrix, pose.rotation);

    Matrix orientation = hand.worldMatrix;
    const bool isMirrored = hand.kind != kFoot && limb.limbSide != kLeft;
    if (isMirrored) NegateZAxis(orientation);
    MatrixToQuat(orientation, pose.orientation);
}

void SetDigitLinkFromNodeMatrix(HandFootRecord& hand, DigitChain& digit, int link, DigitRecord& pose,
                                const float node[16]) {
    const Matrix world = LinkOfNode(node, digit.links[link].box);
    Matrix start = digit.worldBase, turn;
    if (link > 0) {
        digit.UpdateTransforms(pose, link, hand.kind);
        MatrixMultiply(digit.worldBase, digit.chain, start);
    }
    MatrixInverseMultiply(start, world, turn);
    DigitRecord::Link& linkPose = pose.links[link];
    MatrixToQuat(turn, linkPose.rotation);
    if (link > 0 && hand.kind == kFoot) {
        EulerAngles angles;
        QuatToEulerTriple(linkPose.rotation, angles);
        linkPose.angles[2] = angles[2];
    }
}

}  // namespace kavel
