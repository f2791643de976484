#include "kavel/engine/gait/foot_contact_search.h"

#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

constexpr int kFirstHeelCorner = -1;
constexpr int kSecondHeelCorner = -2;

// In the foot's own frame, whose x axis points down to the sole and whose y axis points to the toes.
Point HeelCorner(const HandFootRecord& foot, int corner) {
    const float side = corner == kFirstHeelCorner ? -0.5f : 0.5f;
    return {{foot.size[1], -foot.size[3], side * foot.size[2], 1}};
}

// The lowest point of the foot, whose world matrix is set. A point wins over those before it only when it is
// lower.
struct LowestPoint {
    explicit LowestPoint(LimbRecord& leg) {
        constexpr float kAnyHeight = 1e7f;
        HandFootRecord& foot = leg.hand;
        position[1] = kAnyHeight;
        for (int d = 0; d < std::min(foot.digitCount, kMaxDigits); ++d) {
            DigitChain& digit = foot.digits[d];
            if (digit.linkCount == 0) continue;
            MatrixMultiply(foot.worldMatrix, digit.base, digit.worldBase);
            const DigitChain::Lowest lowest =
                digit.UpdateTransformsFindLowest(leg.current.pose.digits[d], foot.kind);
            if (lowest.position[1] >= position[1]) continue;
            pivot = d;
            toeLink = lowest.link;
            position = lowest.position;
            MatrixTransformVec4(digit.base, lowest.chainPosition, inFoot);
        }
        for (int corner : {kFirstHeelCorner, kSecondHeelCorner}) {
            const Point local = HeelCorner(foot, corner);
            Point world;
            MatrixTransformVec4(foot.worldMatrix, local, world);
            if (world[1] >= position[1]) continue;
            pivot = corner;
            toeLink = 0;
            position = world;
            inFoot = local;
        }
    }

    int pivot = kFirstHeelCorner;
    int toeLink = 0;
    Point position;  // in the world
    Point inFoot;
};

// Where the point of a contact lies now.
Point ContactPosition(const HandFootRecord& foot, const FootContact& contact) {
    const int digits = std::min(foot.digitCount, kMaxDigits);
    Point position;
    if (contact.pivot < 0 || digits == 0) {
        MatrixTransformVec4(foot.worldMatrix, HeelCorner(foot, contact.pivot), position);
    } else {
        const DigitChain& digit = foot.digits[std::min(contact.pivot, digits - 1)];
        const int link = std::clamp(contact.toeLink, 0, std::max(digit.linkCount - 1, 0));
        VecCopy(digit.links[link].node + 12, position);
    }
    return position;
}

void Store(FootContact& contact, const LowestPoint& lowest, int time) {
    contact.time = time;
    contact.pivot = lowest.pivot;
    contact.toeLink = lowest.toeLink;
}

}  // namespace

void FindFootContactPoint(LimbRecord& leg, float ankleOffset[4], float contactOffset[4], FootContact& contact,
                          int time) {
    const HandFootPose& pose = leg.current.pose;
    leg.hand.worldMatrix = Matrix();
    MatrixSetRotationFromQuat(pose.orientation, leg.hand.worldMatrix);
    const LowestPoint lowest(leg);

    // The same point of a level foot with the same heading tells where it belongs on the footstep.
    Rotation level = {{0, 0, 0.70710678f, 0.70710678f}};
    const float heading[3] = {pose.angles[0], 0, 0};
    QuatRotateByEuler(level, heading);
    Matrix levelFoot;
    MatrixSetRotationFromQuat(level, levelFoot);
    MatrixTransformVec4(levelFoot, lowest.inFoot, contactOffset);
    contactOffset[1] = 0;
    contactOffset[3] = 1;
    Store(contact, lowest, time);
    std::copy_n(contactOffset, 4, contact.position.value);
    VecSubtract(contactOffset, lowest.position, ankleOffset);
    ankleOffset[3] = 1;
}

bool TrackFootContactPoint(LimbRecord& leg, FootContact& contact, int time) {
    Matrix& foot = leg.hand.worldMatrix;
    MatrixSetRotationFromQuat(leg.current.pose.orientation, foot);
    foot[13] = 0;
    const LowestPoint lowest(leg);
    const bool stays = lowest.pivot == contact.pivot && lowest.toeLink == contact.toeLink;
    if (!stays) {
        // The foot rolls on over the ground as far as its two points are apart.
        float roll[3];
        VecSubtract(lowest.position, ContactPosition(leg.hand, contact), roll);
        const double length = VecLength(roll);
        roll[1] = 0;
        VecNormalize(roll);
        VecScale(float(length), roll);
        VecAdd(contact.position, roll, contact.position);
    }
    Store(contact, lowest, time);
    float toAnkle[3];
    VecSubtract(foot + 12, lowest.position, toAnkle);
    VecAdd(contact.position, toAnkle, foot + 12);
    return stays;
}

}  // namespace kavel
