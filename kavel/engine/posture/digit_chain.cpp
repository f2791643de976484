#include <algorithm>
#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// The matrix of a link relative to the one before it. Links run along their x axis.
void PoseLink(DigitLink& link, const DigitRecord& pose, int i, bool isToe) {
    if (i == 0 || isToe) return link.UpdateLinkBendMatrix(i == 0 ? 0 : pose.GetBendAngle(i));
    const float end[3] = {link.length, 0, 0};
    link.local = Matrix();
    QuatToMatrix(pose.links[i].rotation, link.local);
    AffineTransformPoint(end, link.local, link.local + 12);
}

void StartChain(DigitChain& digit, const DigitRecord& pose) {
    digit.chain = Matrix();
    QuatToMatrix(pose.links[0].rotation, digit.chain);
}

void AddLink(DigitChain& digit, const DigitRecord& pose, int i, bool isToe) {
    PoseLink(digit.links[i], pose, i, isToe);
    MatrixMultiply(digit.chain, digit.links[i].local, digit.chain);
}

}  // namespace

void DigitLink::UpdateLinkBendMatrix(float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    const Matrix bent = {{c, s, 0, 0,                                    //
                          -s * tiltCosine, c * tiltCosine, tiltSine, 0,  //
                          s * tiltSine, -c * tiltSine, tiltCosine, 0,    //
                          length * c, length * s, 0, 1}};
    local = bent;
}

void DigitLink::SetLinkBendAngle(float angle, bool scaledDisplay) {
    tiltSine = 0;
    tiltCosine = 1;
    UpdateLinkBendMatrix(angle);
    UpdateLinkBoxMatrix(*this, scaledDisplay);
}

void DigitChain::ResetPose(bool scaledDisplay) {
    base = worldBase = Matrix();
    for (DigitLink& link : links) link.SetLinkBendAngle(0, scaledDisplay);
}

void DigitChain::RotateBase(int axis, float angle) {
    if (axis < 0 || axis > 2) return;
    float angles[3] = {0, 0, 0};
    angles[axis] = angle;
    Matrix turn;
    EulerToMatrix(angles[1], angles[2], angles[0], turn);
    MatrixMultiply(base, turn, base);
}

void DigitChain::UpdateTransforms(const DigitRecord& pose, int count, bool isToe) {
    StartChain(*this, pose);
    for (int i = 0; i < std::min(count, linkCount); ++i) AddLink(*this, pose, i, isToe);
    MatrixMultiply(worldBase, chain, linkEnd);
}

DigitChain::Lowest DigitChain::UpdateTransformsFindLowest(const DigitRecord& pose, bool isToe) {
    Lowest lowest;
    StartChain(*this, pose);
    for (int i = 0; i < linkCount; ++i) {
        AddLink(*this, pose, i, isToe);
        MatrixMultiply(worldBase, chain, linkEnd);
        links[i].node = linkEnd;
        if (i > 0 && linkEnd[13] >= lowest.position[1]) continue;
        VecCopy(linkEnd + 12, lowest.position);
        VecCopy(chain + 12, lowest.chainPosition);
        lowest.link = i;
    }
    return lowest;
}

}  // namespace kavel
