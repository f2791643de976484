/*
 * Multiplies the links of a finger or toe into one chain matrix, to find where the links end in
 * the world. StartChain puts in the turn of the first link, AddLink appends link after link, and
 * worldBase carries the result into the world, so it must be set before either update.
 */
#include <algorithm>
#include <cmath>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

// The matrix of a link relative to the one before it. Links run along their x axis.
Matrix PoseLink(const DigitLink& link, const DigitRecord& pose, int i, bool isToe) {
    // The first link's turn is already in the chain from StartChain, so it only adds its length
    // here. Toes bend about z alone: length 2 at 90 degrees ends at (0, 2, 0).
    if (i == 0 || isToe) {
        const float angle = i == 0 ? 0 : pose.GetBendAngle(i);
        const float c = std::cos(angle), s = std::sin(angle);
        return {{c, s, 0, 0}, {-s, c, 0, 0}, {0, 0, 1, 0}, {link.length * c, link.length * s, 0, 1}};
    }
    const Vec end = {link.length, 0, 0};
    Matrix local;
    SetTurn(local, QuatToMatrix(pose.links[i].rotation));
    // The origin is still zero here, so this is the turned length alone.
    local.origin = AffineTransformPoint(end, local);
    return local;
}

void StartChain(DigitChain& digit, const DigitRecord& pose) {
    digit.chain = Matrix();
    SetTurn(digit.chain, QuatToMatrix(pose.links[0].rotation));
}

void AddLink(DigitChain& digit, const DigitRecord& pose, int i, bool isToe) {
    digit.chain = digit.chain * PoseLink(digit.links[i], pose, i, isToe);
}

}  // namespace

Matrix DigitLink::GetBox() const {
    Matrix box = AffineScale(boxSize.x, boxSize.y, boxSize.z);
    // Set after scaling, so the shift is not scaled.
    box.origin.x = boxShift;
    return box;
}

void DigitChain::ResetPose(bool scaledDisplay) {
    base = worldBase = Matrix();
    for (DigitLink& link : links) UpdateLinkBoxMatrix(link, scaledDisplay);
}

void DigitChain::UpdateTransforms(const DigitRecord& pose, int count, bool isToe) {
    StartChain(*this, pose);
    // With a count of 0, linkEnd is the base with the first link's turn.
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
        // The first link is taken unseen, so lowest needs no starting height. On a tie the earlier
        // link stays: heights 3, 1 and 1 give link 1.
        if (i > 0 && linkEnd.origin.y >= lowest.position.y) continue;
        lowest.position = Vec(linkEnd.origin);
        lowest.chainPosition = Vec(chain.origin);
        lowest.link = i;
    }
    return lowest;
}

}  // namespace kavel
