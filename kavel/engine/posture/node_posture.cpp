/*
 * Derives the posture of one part from a new node matrix. The setters share a pattern: take off
 * the node's mounting and the host's axes, remove scale where scaled display may have put it,
 * express the result relative to the parent and store it as a quaternion or angles. They read the
 * parents' matrices as they stand, so these must be up to date before a call.
 */
#include "kavel/engine/posture/node_posture.h"

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/host_axes.h"
#include "kavel/engine/posture/limbs/limb_evaluation.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

constexpr int kLeft = 1;
constexpr int kFoot = 1;

// From a node's matrix to that of its link: without the host's axes and the box.
Matrix LinkOfNode(const Matrix& node, const Matrix& box) {
    // The box is inverted through the host's general inverse, since it may hold more than a
    // rotation and a shift, which is all that InverseRigid can undo.
    Matrix3 inverse;
    MatrixToHostMatrix3(box, inverse);
    inverse.Invert();
    Matrix link = node;
    TurnToEngineAxes(link);
    const Matrix unbox = HostMatrix3ToMatrix(inverse);
    // The inverse box is applied first, in the node's own axes, and cancels what was put between
    // link and node.
    link = AffineMultiply(unbox, link);
    return link;
}

// The sizes of scaled display.
void RemoveScale(Matrix& m) {
    for (int column = 0; column < 3; ++column) m.Column(column) = Unit(m.Column(column));
}

void NegateZAxis(Matrix& m) {
    m.z *= -1;
}

}  // namespace

void SetClavicleFromNodeMatrix(SkeletonRecord& record, int arm, const Matrix& node) {
    LimbRecord& limb = record.arms[arm];
    Matrix clavicle = LinkOfNode(node, ClavicleNodeMount());
    RemoveScale(clavicle);
    // From here on the clavicle is relative to the end of the spine that carries it.
    clavicle = InverseRigid(record.spine.endWorld) * clavicle;
    const float side = arm == kLeft ? -1 : 1;
    // The left side is brought to the right's handedness before angles are taken, and side then
    // turns their sign. The roll is dropped, as a clavicle keeps two angles.
    if (arm == kLeft) NegateZAxis(clavicle);
    float angles[2], roll;
    MatrixToEulerReversed(&angles[0], &roll, &angles[1], clavicle);
    for (int i = 0; i < 2; ++i) {
        const float figure = record.figureMode ? 0 : limb.second.clavicle[i];
        // Outside figure mode the posture holds the difference from the figure's angle: a left
        // angle of 0.5 with a figure of 0.1 is stored as -0.5 - 0.1 = -0.6.
        limb.current.clavicle[i] = side * angles[i] - figure;
    }
    UpdateClavicleMatrices(record);
}

void SetHeadFromNodeMatrix(SkeletonRecord& record, const Matrix& node) {
    Matrix& head = record.headLink.local;
    head = LinkOfNode(node, HeadNodeMount());
    RemoveScale(head);
    // The head's rotation is relative to the centre of mass, not to the spine or neck.
    const Matrix turn = InverseRigid(record.comMatrix) * head;
    record.headCurrent.rotation = MatrixToQuat(turn);
}

void SetPelvisFromNodeMatrix(SkeletonRecord& record, const Matrix& node) {
    Matrix3 host;
    const Matrix mounted = AffineMultiply(InverseRigid(PelvisNodeMount()), node);
    MatrixToHostMatrix3(mounted, host);
    record.pelvisWorld = Matrix3ToMatrix4SwapYZ(host);

    // Only the rotation is taken over. The pelvis keeps its place relative to the centre of mass,
    // which the product would overwrite.
    const Vec origin = record.pelvisLocal.origin;
    record.pelvisLocal = InverseRigid(record.comMatrix) * record.pelvisWorld;
    record.pelvisLocal.origin = origin;
    record.pelvisCurrent.rotation = MatrixToQuat(record.pelvisLocal);
}

void SetLimbLinkFromNodeMatrix(LimbRecord& limb, int link, const Matrix& node) {
    Matrix& world = limb.lastLinkWorld;
    Matrix& local = limb.links[link].local;
    world = node;
    TurnToEngineAxes(world);
    RemoveScale(world);
    // The joint's place is saved across the product, so that a moved node turns the link without
    // detaching it.
    const Vec start = local.origin;
    local = InverseRigid(limb.baseWorld) * world;
    local.origin = start;
    SetLimbLinkFromMatrix(limb, local, link);
    LimbForwardKinematics(limb);  // the links below come along, and all stay in the plane of the bend
}

void SetChainLinkFromNodeMatrix(ChainRecord& chain, int link, const Matrix& node) {
    Matrix start = chain.baseWorld, local;
    for (int k = 0; k < link; ++k) {
        // Links without length add no turn, and their rotations must be left out here to arrive at
        // the right start.
        if (!(chain.links[k].length > 0)) continue;
        SetTurn(local, QuatToMatrix(chain.current.rotations[k]));
        start = start * local;
    }
    // What remains after the links before this one is its own rotation.
    local = InverseRigid(start) * LinkOfNode(node, chain.links[link].box);
    chain.current.rotations[link] = MatrixToQuat(local);
}

void SetHandFootFromNodeMatrix(LimbRecord& limb, const Matrix& parent, const Matrix& node) {
    HandFootRecord& hand = limb.hand;
    HandFootPose& pose = limb.current.pose;
    hand.worldMatrix = LinkOfNode(node, hand.baseMatrix);
    hand.parentMatrix = parent;
    hand.rotationMatrix = InverseRigid(parent) * hand.worldMatrix;
    // The product also holds the distance to the parent, which has no place in a rotation.
    hand.rotationMatrix.origin.x = hand.rotationMatrix.origin.y = hand.rotationMatrix.origin.z = 0;
    pose.rotation = MatrixToQuat(hand.rotationMatrix);

    Matrix orientation = hand.worldMatrix;
    // The orientation is kept in world space with a common handedness, for which right hands are
    // mirrored and feet are not.
    const bool isMirrored = hand.kind != kFoot && limb.limbSide != kLeft;
    if (isMirrored) NegateZAxis(orientation);
    pose.orientation = MatrixToQuat(orientation);
}

void SetDigitLinkFromNodeMatrix(HandFootRecord& hand, DigitChain& digit, int link, DigitRecord& pose,
                                const Matrix& node) {
    const Matrix world = LinkOfNode(node, digit.links[link].GetBox());
    Matrix start = digit.worldBase;
    if (link > 0) {
        // Gathers the turns of the links before this one in digit.chain. The first link starts at
        // the digit's base and needs none.
        digit.UpdateTransforms(pose, link, hand.kind);
        start = digit.worldBase * digit.chain;
    }
    const Matrix turn = InverseRigid(start) * world;
    DigitRecord::Link& linkPose = pose.links[link];
    linkPose.rotation = MatrixToQuat(turn);
    // Toe links past the first also keep the third Euler angle, which must agree with the
    // quaternion just stored.
    if (link > 0 && hand.kind == kFoot) {
        Vec angles = QuatToEulerTriple(linkPose.rotation);
        linkPose.angles[2] = angles[2];
    }
}

}  // namespace kavel
