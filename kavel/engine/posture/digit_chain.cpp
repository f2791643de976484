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
    const Vec end = {link.length, 0, 0};
    link.local = Matrix();
    SetTurn(link.local, QuatToMatrix(pose.links[i].rotation));
    link.local.origin = AffineTransformPoint(end, link.local);
}

void StartChain(DigitChain& digit, const DigitRecord& pose) {
    digit.chain = Matrix();
    SetTurn(digit.chain, QuatToMatrix(pose.links[0].rotation));
}

void AddLink(DigitChain& digit, const DigitRecord& pose, int i, bool isToe) {
    PoseLink(digit.links[i], pose, i, isToe);
    digit.chain = digit.chain * digit.links[i].local;
}

}  // namespace

void DigitLink::UpdateLinkBendMatrix(float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    const Matrix bent = {{c, s, 0, 0},
                         {-s * tiltCosine, c * tiltCosine, tiltSine, 0},
                         {s * tiltSine, -c * tiltSine, tiltCosine, 0},
                         {length * c, length * s, 0, 1}};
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
    const Matrix turn = EulerToMatrix(angles[1], angles[2], angles[0]);
    base = base * turn;
}

void DigitChain::UpdateTransforms(const DigitRecord& pose, int count, bool isToe) {
    StartChain(*this, pose);
    for (int i = 0; i < std::min(count, linkCount); ++i) AddLink(*this, pose, i, isToe);
    linkEnd = worldBase * chain;
}

DigitChain::Lowest DigitChain::UpdateTransformsFindLowest(const DigitRecord& pose, bool isToe) {
    Lowest lowest;
    StartChain(*this, pose);
    for (int i = 0; i < linkCount; ++i) {
        AddLink(*this, pose, i, isToe);
        linkEnd = worldBase * chain;
        links[i].node = linkEnd;
        if (i > 0 && linkEnd.origin.y >= lowest.position.y) continue;
        lowest.position = Vec(linkEnd.origin);
        lowest.chainPosition = Vec(chain.origin);
        lowest.link = i;
    }
    return lowest;
}

}  // namespace kavel
